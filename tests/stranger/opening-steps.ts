import type { Archive } from "#dev/head-office/archive.ts";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import type { Stranger } from "./stranger.ts";

type OpeningSteps = (stranger: Stranger, archive: Archive) => Promise<void>;

/** Scripted first steps for screens where random moves would seldom get further. None of them has to succeed. */
export const OPENING_STEPS: Readonly<Record<string, OpeningSteps>> = {
  async [ROUTES.newOrder.path](stranger, archive) {
    await stranger.click("orderBusinessLine");
    const phones = archive.all("customers").map(({ phone }) => phone);
    if (phones.length > 0) await stranger.enter("orderCustomerSearch", stranger.random.pick(phones));
    await stranger.closeDialogs();
    await stranger.click(stranger.random.chance(0.3) ? "goodsModeGoods" : "orderAddGarment");
  },

  async [ROUTES.returns.path](stranger, archive) {
    const sold = archive.all("order_details").filter(({ goodsLine }) => goodsLine);
    if (sold.length === 0) return;
    const { orderId, goodsLine } = stranger.random.pick(sold.slice(-15));
    const order = archive.get("orders", orderId);
    const barcode = archive.get("product_variants", goodsLine?.variantId ?? "")?.barcodes[0]?.value ?? "";
    if (order && stranger.random.chance(0.7)) {
      await stranger.enter("retScanLabel", formatOrderNumber(order));
      await stranger.enter("retScanCart", barcode);
      await stranger.click("retReasonTooSmall");
    } else {
      await stranger.click("urEntry");
      await stranger.enter("urScanLabel", barcode);
    }
  },
};
