import type { PrintedIdentity } from "#bridge/print-job.ts";
import { garmentContributionOf } from "#shared/business/orders/order-figures.ts";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { garmentsAsCounted } from "#shared/business/orders/order-totals.ts";
import { expectedTrialDay } from "#shared/business/workshop/trials.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { printStringsFor } from "#shared/printing/print-strings.ts";
import { type BillContext, printedInstant, type ReceiptContext } from "#ui/papers/context.ts";
import type { PrintedGarment } from "#ui/papers/receipt-lines.ts";
import { customerPaperStrings } from "#ui/papers/wording.ts";

export type OrderGarment = PrintedGarment &
  Pick<OrderDetail, "id" | "detailNumber" | "pricingTier" | "trialDate" | "notes">;

/** By number, and cancelled wherever the totals count them as cancelled. */
export const garmentsToPrint = ({ view }: BillContext): OrderGarment[] =>
  garmentsAsCounted(view.order, view.garments).map((garment) => {
    const { id, detailNumber, pricingTier, notes, goodsLine, cloth, appliedAttributes: applied } = garment;
    return {
      ...garmentContributionOf(garment),
      id,
      detailNumber,
      pricingTier,
      trialDate: expectedTrialDay(garment),
      notes,
      goodsLine,
      cloth,
      applied,
    };
  });

/** The order's number, or with a detail number a garment's. */
export const numberOn = ({ view: { order } }: ReceiptContext, detailNumber?: number): string =>
  formatOrderNumber({ deviceCode: order.deviceCode, orderNumber: order.orderNumber, detailNumber });

/** What the heads of the receipt and of a work ticket both say. */
export function orderHeadingFor(context: BillContext, detailNumber?: number) {
  const { order } = context.view;
  return {
    identity: identityFor(context, detailNumber),
    customerName: order.customerName || undefined,
    customerPhone: order.customerPhone || undefined,
    takenBy: order.createdByName || undefined,
    editedBy: context.editedBy,
    takenAt: order.createdAt && printedInstant(order.createdAt, context),
  };
}

function identityFor(context: BillContext, detailNumber: number | undefined): PrintedIdentity {
  const { deviceCode, orderNumber } = context.view.order;
  if (!deviceCode || orderNumber === undefined) {
    const t = detailNumber === undefined ? customerPaperStrings(context) : printStringsFor(context.language);
    return { registered: false, notice: t.ticketProvisional };
  }
  const printedNumber = formatOrderNumber({ deviceCode, orderNumber, detailNumber });
  return { registered: true, printedNumber, barcode: { value: printedNumber } };
}
