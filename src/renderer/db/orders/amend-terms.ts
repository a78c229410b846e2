/*
 * Changes an order's discount, promised day or notes in one transaction. The order and its
 * garments are read inside it, the edits are tested against them, and only then is the order
 * patched and settled. In the edits, undefined leaves a term alone and `null` removes it. A caller
 * that passes the terms it showed as `seen` is stopped if it would overwrite a change it has not
 * shown.
 */
import {
  garmentWithTrialAfter,
  type HeaderEdits,
  type OrderTerms,
  sameTerm,
  TERM_NAMES,
  termsOf,
} from "#shared/business/orders/amendments.ts";
import { orderDiscountExceedsSubtotal } from "#shared/business/orders/order-figures.ts";
import { sortedByNumber } from "#shared/business/orders/order-rules.ts";
import { orderTotals } from "#shared/business/orders/order-totals.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { formatMinorUnits } from "#shared/utils/money-text.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { type Acting, changedElsewhere, requireOrder, requireCapability, type Shown } from "#ui/db/acting.ts";
import { patchWithAudit } from "#ui/db/audit.ts";
import { refuseIfCancelled, settleOrder } from "#ui/db/orders/change-order.ts";
import { BOOKS, readEntries } from "#ui/db/payments/books.ts";
import { refuse } from "#ui/db/refuse.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Changes an order's discount, promised day or notes. Build `edits` with `headerEditsOf`. */
export async function amendOrderHeader(
  database: TillDatabase,
  orderId: string,
  edits: HeaderEdits,
  context: Acting,
  { seen }: Shown<OrderTerms> = {},
): Promise<{ readonly kind: "saved" }> {
  const { discount, promisedDeliveryDate, notes } = edits;
  const { actor, currencyCode } = context;
  requireCapability(context, "order.update", "Changing an order");
  // `null` counts as a change too, so removing a discount needs the capability just as giving one
  // does.
  if (discount !== undefined) requireCapability(context, "order.discount", "Changing a discount");

  await database.write(BOOKS, function* (books) {
    const order = requireOrder(yield* books.orders.get(orderId), orderId);
    refuseIfCancelled(order);
    // Without an edit, nothing is patched or settled and the caller still gets "saved". A
    // cancelled order is refused even then.
    if (TERM_NAMES.every((name) => edits[name] === undefined)) return;
    if (seen && overwritesUnseen(edits, seen, termsOf(order))) throw changedElsewhere("orders", orderId);
    const { garments } = yield* readEntries(books, order);
    // A removed discount is `null` and has no amount to compare with the subtotal.
    if (typeof discount === "number") {
      refuseExcessDiscount(discount, orderTotals(order, garments, [], currencyCode).computedSubtotal);
    }
    if (promisedDeliveryDate) refusePromise(promisedDeliveryDate, garments);

    const changes = {
      ...(discount !== undefined && { discount: discount === null ? undefined : money(discount, currencyCode) }),
      ...(promisedDeliveryDate !== undefined && { promisedDeliveryDate: promisedDeliveryDate ?? undefined }),
      ...(notes !== undefined && { notes: notes || undefined }),
    };
    yield* patchWithAudit(books.orders, orderId, changes, actor);
    yield* settleOrder(books, orderId, context);
  });
  return { kind: "saved" };
}

/**
 * A conflict needs an edited term that has moved since it was shown and does not already hold the
 * new value. With 500 shown and 700 stored, an edit to 600 conflicts and an edit to 700 passes.
 */
const overwritesUnseen = (edits: HeaderEdits, seen: OrderTerms, stored: OrderTerms): boolean =>
  TERM_NAMES.some(
    (name) => edits[name] !== undefined && !sameTerm(stored[name], seen[name]) && !sameTerm(stored[name], edits[name]),
  );

function refuseExcessDiscount(discount: number, { amount: subtotal, currencyCode }: Money): void {
  if (!orderDiscountExceedsSubtotal(subtotal, discount)) return;
  // Both amounts are in minor units and are written in the subtotal's currency.
  const [whole, asked] = [subtotal, discount].map((amount) =>
    formatMinorUnits(amount, SUPPORTED_CURRENCIES[currencyCode]),
  );
  refuse("discount", "max", `This order comes to ${whole}, so a discount of ${asked} is more than the whole of it.`);
}

function refusePromise(day: string, garments: readonly OrderDetail[]): void {
  // Sorted first, so the garment that is named does not depend on the order in which they were
  // read.
  const late = garmentWithTrialAfter(sortedByNumber(garments), day);
  if (!late) return;
  refuse(
    "promisedDeliveryDate",
    "before_trial",
    `Garment ${late.detailNumber} has its trial after that day. Move the trial first.`,
  );
}
