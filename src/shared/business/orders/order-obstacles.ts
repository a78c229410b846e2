/*
 * Works out what keeps an order draft from being taken, as a stream of codes with the place to
 * mend them where there is one. `obstaclesOf` runs its checks in a fixed order and takes in two
 * helper generators, one for numbers that could not be read and one for discounts. Problems of
 * single lines come from the refusals of the pricing; the rest is judged from the draft, the
 * totals, the brand, the customer and the day. Because it is a generator, a caller that takes only
 * the first obstacle runs none of the later checks.
 */
import { orderDiscountExceedsSubtotal } from "#shared/business/orders/order-figures.ts";
import type { OrderTotals } from "#shared/business/orders/order-totals.ts";
import type { LineRefusal, PricedDraft } from "#shared/business/orders/price-draft.ts";
import { hasClothDiscount } from "#shared/business/stock/draft-stock.ts";
import { isProductionLine, offersTrial } from "#shared/business/workshop/business-line-workflow.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";
import { type BusinessDate, trialDateProblem } from "#shared/utils/business-date.ts";
import { exceedsMoneyLimit } from "#shared/utils/money.ts";

/** Something that keeps an order from being taken. */
export interface Obstacle {
  readonly code: ObstacleCode;
  /** Where a person can remove it. */
  readonly place?: ObstaclePlace;
}

export type ObstacleCode =
  | "no_garments"
  | "line_switched_off"
  | "not_priced_yet"
  | "discount_unread"
  /** On a line. */
  | "number_unread"
  | "cloth_length_missing"
  | "total_too_large"
  | "discount_too_big"
  | "discount_not_allowed"
  | "answer_refused"
  | "goods_refused"
  | "cloth_missing"
  | "cloth_refused"
  | "no_business_line"
  | "no_customer"
  | "customer_archived"
  | "promise_passed"
  | "trial_passed"
  | "trial_after_promise";

/**
 * `lineId` is the `orderDetailId` of the draft's garment, which refusals carry as `garmentId`.
 */
export type ObstaclePlace =
  | { readonly kind: "garment"; readonly lineId: string; readonly fieldId?: string | undefined }
  | { readonly kind: "quantity" | "trial" | "cloth"; readonly lineId: string }
  | { readonly kind: "goods"; readonly lineId: string }
  | { readonly kind: "business-line" | "customer" | "discount" | "promised-day" };

interface OrderToTake {
  readonly draft: OrderDraft;
  /** `undefined` without a business line, and while prices or stock are being read. */
  readonly priced:
    | (Pick<PricedDraft, "refusals"> & {
        readonly totals: Pick<OrderTotals, "computedGrossTotal" | "computedSubtotal">;
      })
    | undefined;
  readonly brand: Pick<Brand, "enabledBusinessLines" | "businessLineWorkflow">;
  readonly customer: Pick<Customer, "deletedAt"> | null | undefined;
  readonly canDiscount: boolean;
  readonly today: BusinessDate;
}

/**
 * Yields all that stops the order, in the order in which people are told. The screen names the first before anybody pays,
 * and the commit refuses it.
 */
export function* obstaclesOf(order: OrderToTake): Generator<Obstacle, void> {
  const { draft, priced, brand, customer, today } = order;
  const { garments, businessLine } = draft;
  // Without prices the loops over refusals yield nothing. With a business line, `not_priced_yet`
  // then keeps that silence from passing for an order without faults.
  const refusals = priced?.refusals ?? [];

  if (garments.length === 0) yield { code: "no_garments" };
  if (businessLine && !brand.enabledBusinessLines.includes(businessLine)) yield { code: "line_switched_off" };
  // Without a business line there can be no prices, and `no_business_line` further down is what
  // people need to hear.
  if (businessLine && !priced) yield { code: "not_priced_yet" };
  yield* unreadNumbersOf(draft, refusals);
  // The gross total is tested, so a discount cannot bring an order back under the limit: 2e12 is
  // refused even when the subtotal is 400.
  if (priced && exceedsMoneyLimit(priced.totals.computedGrossTotal.amount)) yield { code: "total_too_large" };
  yield* refusedDiscountsOf(order);

  // Each kind of refusal has its own pass, so that all refused answers come before the first
  // refused goods. A single loop would group the obstacles by garment and change which one is
  // named first.
  for (const { garmentId: lineId, issues } of refusals) {
    // An unreadable number is an issue like the others here, so it is yielded a second time after
    // `unreadNumbersOf`.
    for (const { fieldId } of issues) yield { code: "answer_refused", place: { kind: "garment", lineId, fieldId } };
  }
  for (const { garmentId: lineId, goodsIssues } of refusals) {
    // The presence of the list counts, not its length: an empty `goodsIssues` is a refusal too.
    // The same holds for `clothIssues` below.
    if (goodsIssues) yield { code: "goods_refused", place: { kind: "goods", lineId } };
  }
  for (const { garmentId: lineId, clothPending } of refusals) {
    // The other pending values, `length` and `discount`, are numbers to be read and belong to
    // `unreadNumbersOf`.
    if (clothPending === "fabric") yield { code: "cloth_missing", place: { kind: "cloth", lineId } };
  }
  for (const { garmentId: lineId, clothIssues } of refusals) {
    if (clothIssues) yield { code: "cloth_refused", place: { kind: "cloth", lineId } };
  }

  if (!businessLine) yield { code: "no_business_line", place: { kind: "business-line" } };
  if (!customer) yield { code: "no_customer", place: { kind: "customer" } };
  else if (customer.deletedAt !== "") yield { code: "customer_archived", place: { kind: "customer" } };

  // Whether days matter depends on the business line, so nothing below can be judged without one.
  if (!businessLine) return;
  const { promisedDeliveryDate: promised } = draft;
  // Dates written as year, month and day compare correctly as text. Today itself is still allowed:
  // on 2026-05-10 a promise for 2026-05-09 has passed, one for 2026-05-10 has not.
  if (isProductionLine(businessLine) && promised && promised < today) {
    yield { code: "promise_passed", place: { kind: "promised-day" } };
  }
  // Ends the generator for lines without trials, so a check that concerns every order has to stand
  // above this.
  if (!offersTrial(brand.businessLineWorkflow, businessLine)) return;
  for (const { orderDetailId: lineId, trialDate } of garments) {
    if (trialDate && trialDate < today) yield { code: "trial_passed", place: { kind: "trial", lineId } };
  }
  // A garment's own promised day wins over that of the order, which fills in only where the
  // garment's is `undefined`.
  for (const { orderDetailId: lineId, trialDate, promisedDeliveryDate = promised } of garments) {
    if (trialDateProblem(trialDate, promisedDeliveryDate)) {
      yield { code: "trial_after_promise", place: { kind: "trial", lineId } };
    }
  }
}

/** Whether it keeps the order's papers from being printed too: they would carry the number from before, or none. */
export const isUnreadNumber = ({ code }: Obstacle): boolean =>
  code === "discount_unread" || code === "number_unread" || code === "cloth_length_missing";

/**
 * Goes line by line, unlike the passes in `obstaclesOf`: quantity, answers and cloth of one
 * garment, then the next. While there are no prices, only the unread order discount can be found.
 */
function* unreadNumbersOf(draft: OrderDraft, refusals: readonly LineRefusal[]): Generator<Obstacle, void> {
  if (draft.unreadDiscount !== undefined) yield { code: "discount_unread", place: { kind: "discount" } };
  for (const { garmentId: lineId, issues, clothPending, isQuantityUnread } of refusals) {
    if (isQuantityUnread) {
      // The draft tells whether the line is goods, and with it where the quantity can be mended.
      const isGoods = draft.garments.some(({ orderDetailId, goods }) => goods && orderDetailId === lineId);
      yield { code: "number_unread", place: { kind: isGoods ? "goods" : "quantity", lineId } };
    }
    for (const { code, fieldId } of issues) {
      if (code === "number_unreadable") yield { code: "number_unread", place: { kind: "garment", lineId, fieldId } };
    }
    if (clothPending === "length") yield { code: "cloth_length_missing", place: { kind: "cloth", lineId } };
    // An unread cloth discount shares the code of other unread numbers; only the place tells it
    // apart.
    if (clothPending === "discount") yield { code: "number_unread", place: { kind: "cloth", lineId } };
  }
}

/**
 * Asks two separate things: whether the order discount is too large, which stops everybody, and
 * whether this person may give discounts at all.
 */
function* refusedDiscountsOf({ draft, priced, canDiscount }: OrderToTake): Generator<Obstacle, void> {
  const { garments, discountAmount = 0, unreadDiscount } = draft;
  const place = { kind: "discount" } as const;
  // The subtotal is known only with prices. A discount of 500 on a subtotal of 400 is too big.
  if (priced && orderDiscountExceedsSubtotal(priced.totals.computedSubtotal.amount, discountAmount)) {
    yield { code: "discount_too_big", place };
  }
  if (canDiscount) return;
  // Text that could not be read counts as a discount as well, since the amount may still be 0
  // while something has been typed.
  if (discountAmount > 0 || unreadDiscount !== undefined) yield { code: "discount_not_allowed", place };
  for (const { orderDetailId: lineId } of garments.filter(hasClothDiscount)) {
    yield { code: "discount_not_allowed", place: { kind: "cloth", lineId } };
  }
}
