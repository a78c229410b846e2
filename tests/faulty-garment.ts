/*
 * Searches the sample archive for a delivered garment whose hand work was paid and never reworked,
 * then rewrites it as returned so that a fault can be reported on it. One commit changes the
 * brand's workflow and the garment together. The caller gets the original work step, a second
 * artisan and the printed tag to look for.
 */
import { changed } from "#dev/head-office/devices.ts";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { usesHandRateCard } from "#shared/business/pay/artisan-pay.ts";
import type { RunningTill } from "./running-till.ts";

/** Brings an old garment back to the counter, and names an artisan other than its maker. */
export function prepareFault({ office: { archive } }: RunningTill) {
  const [brand] = archive.all("brands");
  // Garments with a pay correction, a fault fix or a redo are passed over, so the fault under test
  // is the first on its garment.
  const touched = new Set([
    ...archive.all("designer_pay_corrections").map(({ orderDetailId }) => orderDetailId),
    ...archive
      .all("designer_assignments")
      .flatMap((spell) => (spell.faultFix || spell.redoOfAssignmentId ? spell.orderDetailId : [])),
  ]);
  for (const step of archive.all("designer_assignments")) {
    const order = archive.get("orders", step.orderId);
    const stored = archive.get("order_details", step.orderDetailId);
    // Subtracting the flags in the order b minus a puts artisans on the hand rate card first (1 -
    // 0 is positive); others serve only when there is none.
    const other = archive
      .all("users")
      .filter(
        ({ id, role, compensationModel }) =>
          role === "hand_designer" && compensationModel !== "agreed" && id !== step.designerId,
      )
      .toSorted((a, b) => Number(usesHandRateCard(b)) - Number(usesHandRateCard(a)))[0];
    if (!order || !other || stored?.status !== "delivered" || stored.trials || touched.has(stored.id)) continue;
    if (!step.commissionAmount || step.designerRole !== "hand_designer") continue;
    const workflow = { [order.businessLine]: { requiresDesignerStep: true, faultToAnotherArtisan: true } };
    // A returned garment must not keep its delivery time, so the field is dropped here rather than
    // overwritten.
    const { deliveredAt: _, ...garment } = stored;
    archive.commit([
      ["brands", changed(brand!, { businessLineWorkflow: { ...brand?.businessLineWorkflow, ...workflow } })],
      ["order_details", changed(garment, { status: "returned_from_designer" })],
    ]);
    return {
      step,
      other,
      garmentId: garment.id,
      tag: formatOrderNumber({ ...order, detailNumber: garment.detailNumber }),
    };
  }
  throw new Error("The sample shop has no paid hand work.");
}
