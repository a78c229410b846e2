/*
 * Times three entries of a return at the counter: a phone number, a ticket and a barcode. All
 * three texts come from one past sale in head office's archive, so each entry leads to the next.
 * After every round the cart is discarded, which brings back the search for the following one.
 */
import { expect, test } from "vitest";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { Cashier } from "../cashier.ts";
import { startStockedTill } from "../stocked-till.ts";
import { median, textOf, timeKey } from "./keys.ts";
import { recordWait } from "./waits.ts";

const LIMIT = 300;
const HEADLINE = textOf("[data-slot=headline]");

test.each(["small", "large"] as const)(
  "%s shop: a sale is found, opened and scanned into without a wait",
  async (size) => {
    const till = await startStockedTill(size);
    try {
      const { archive } = till.office;
      // Looks for a sale of goods counted in pieces and follows it to its order, variant and
      // customer. A missing link in that chain stops the test here, before anything is timed.
      const line = archive.all("order_details").findLast(({ goodsLine }) => goodsLine?.unit === "pcs")!;
      const order = archive.get("orders", line.orderId)!;
      const barcode = archive.get("product_variants", line.goodsLine!.variantId)!.barcodes[0]!.value;
      const phone = archive.get("customers", order.customerId)!.phone;
      const cashier = await Cashier.signIn(till);
      const { page, t } = cashier;
      const times: Record<string, number[]> = {};
      async function timeEntry(what: string, box: string, text: string, watched: string) {
        // Filling the box isn't timed, only the Enter that submits it.
        await cashier.enter(page.getByLabel(box), text);
        (times[what] ??= []).push(Math.round(await timeKey(cashier, "Enter", watched)));
      }

      await cashier.press("F6");
      for (let visit = 0; visit < 5; visit++) {
        await timeEntry("a phone lists its sales", t.retScanLabel, phone, textOf("main section h3"));
        await timeEntry("a ticket opens its cart", t.retScanLabel, formatOrderNumber(order), HEADLINE);
        await timeEntry("a scan changes the cart", t.retScanCart, barcode, textOf("main form [role=status]"));
        // Leaves the opened ticket and drops what the scan changed, so all five rounds start from
        // the same state.
        await cashier.use(cashier.button(t.retChangeTicket));
        await cashier.use(cashier.button(t.orderDiscardChanges));
      }
      console.log(times);
      for (const [what, taken] of Object.entries(times)) {
        recordWait(`Returns: ${what}`, { [size]: median(taken) }, LIMIT);
        expect(median(taken)).toBeLessThan(LIMIT);
      }
    } finally {
      await till.stop();
    }
  },
  1_200_000,
);
