/*
 * Decides from the order as the screen holds it whether it may go on to payment. The answer is the
 * first reason against it, with a place for the focus where one is known, or undefined when
 * nothing stands in the way. The checks run in a fixed order and stop at the first hit, so the
 * cashier deals with one thing at a time. Numbers that could not be read are looked for in a
 * separate function, because printing depends on them too. Nothing is written or remembered here.
 */
import { lineNeedsApproval, lineStopsOrder, type StockLine } from "#shared/business/stock/stock-line.ts";
import { exceedsMoneyLimit } from "#shared/utils/money.ts";
import { isLiveRecord } from "#ui/db/store/index-helpers.ts";
import { clothPendingText } from "#ui/features/cloth/cloth-notes.tsx";
import { QUANTITY_ID, TRIAL_GROUP_ID } from "#ui/features/garment-form/field-anchors.ts";
import type { OrderInProgress } from "#ui/screens/new-order/useOrderInProgress.ts";
import { fill } from "#ui/strings/fill.ts";
import type { Strings } from "#ui/strings/string-table.ts";

/** The place that the screen sends the cashier to. */
export type ObstaclePlace =
  | { readonly kind: "garment"; readonly lineId: string; readonly fieldId?: string | undefined }
  | { readonly kind: "goods" | "cloth"; readonly lineId: string }
  | { readonly kind: "business-line" | "customer" | "discount" | "scans" };

/**
 * The place is left out where the check names none, as for an order without garments, prices that
 * are still loading or a total that is too large.
 */
export interface Obstacle {
  readonly notice: string;
  readonly place?: ObstaclePlace;
}

/**
 * Returns the first thing that keeps the order from being taken. The commit checks again, but by then the customer has
 * paid.
 */
export function firstObstacle(order: OrderInProgress, t: Strings): Obstacle | undefined {
  const { draft, refusals, work } = order;
  if (draft.garments.length === 0) return { notice: t.orderNoGarments };
  if (order.isLineSwitchedOff) return { notice: t.orderLineSwitchedOff };
  // The checks on the total and the discounts come later, so they do not judge an order that has
  // no prices yet.
  if (!order.isPriced) return { notice: t.loading };
  const unread = firstUnreadNumber(order, t);
  if (unread) return unread;
  if (exceedsMoneyLimit(order.totals.computedGrossTotal.amount)) return { notice: t.orderTotalTooLarge };
  if (order.discountTooBig) return { notice: t.orderDiscountTooBig, place: { kind: "discount" } };
  if (order.discountNotAllowed) return { notice: t.orderDiscountNotAllowed, place: { kind: "discount" } };
  // This holds the id of the cloth line instead of a yes or no, so the same notice as for the
  // order's discount can lead to the right garment.
  if (order.clothDiscountNotAllowed) {
    return { notice: t.orderDiscountNotAllowed, place: { kind: "cloth", lineId: order.clothDiscountNotAllowed } };
  }

  // A garment can be listed with no issues at all, for instance only because its cloth is pending.
  // Such an entry is passed over here and met further down.
  for (const { garmentId: lineId, issues } of refusals) {
    const [issue] = issues;
    if (issue) return { notice: t.orderBlockedAnnounce, place: { kind: "garment", lineId, fieldId: issue.fieldId } };
  }
  // The notice speaks for all stopped goods together, while the focus goes to the first of them.
  const goodsNote = goodsStopNote(order, t);
  const stoppedGoods = order.goods.find(lineStopsOrder);
  if (goodsNote && stoppedGoods) {
    return { notice: goodsNote, place: { kind: "goods", lineId: stoppedGoods.orderDetailId } };
  }
  // Only "fabric" can still be pending here, since firstUnreadNumber has already returned for
  // every other kind.
  const unfinished = refusals.find(({ clothPending }) => clothPending);
  if (unfinished?.clothPending) {
    const notice = clothPendingText(unfinished.clothPending, t);
    return { notice, place: { kind: "cloth", lineId: unfinished.garmentId } };
  }
  // Garments without cloth and those whose cloth may be sold both become an empty list, so flatMap
  // leaves just the stopped lines.
  const stoppedCloth = work.flatMap(({ cloth }) => (cloth && lineStopsOrder(cloth) ? cloth : []));
  if (stoppedCloth[0]) {
    const notice = stopNote(stoppedCloth, t.clothStopOne, t.clothStopMany, t);
    return { notice, place: { kind: "cloth", lineId: stoppedCloth[0].orderDetailId } };
  }
  if (!draft.businessLine) return { notice: t.orderPickLineFirst, place: { kind: "business-line" } };
  if (!order.customer) return { notice: t.orderCustomerRequired, place: { kind: "customer" } };
  if (!isLiveRecord("customers", order.customer)) {
    return { notice: t.orderCustomerArchived, place: { kind: "customer" } };
  }
  // No place is given here, unlike for the trial days below, which belong to a garment.
  if (order.isPromisePassed) return { notice: `${t.orderPromisedDate}: ${t.orderDayPassed}` };
  if (order.passedTrialId) {
    return {
      notice: `${t.trialGarmentLabel}: ${t.orderDayPassed}`,
      place: { kind: "garment", lineId: order.passedTrialId, fieldId: TRIAL_GROUP_ID },
    };
  }
  // A trial on the 3rd for an order promised on the 2nd is late. One on the 2nd is not.
  if (order.lateTrialId) {
    return {
      notice: t.errorTrialAfterReady,
      place: { kind: "garment", lineId: order.lateTrialId, fieldId: TRIAL_GROUP_ID },
    };
  }
  return undefined;
}

/** What keeps the order's papers from being printed: they would carry the number from before, or none. */
export function firstUnreadNumber({ draft, goods, refusals }: OrderInProgress, t: Strings): Obstacle | undefined {
  const notice = t.moneyRefusedBeforeSave;
  if (draft.unreadDiscount !== undefined) return { notice, place: { kind: "discount" } };
  for (const { garmentId: lineId, issues, clothPending, isQuantityUnread } of refusals) {
    // Goods and garments share one list of refusals, so the id has to be looked up among the goods
    // to tell which kind of line it is.
    if (isQuantityUnread) {
      const isGoods = goods.some(({ orderDetailId }) => orderDetailId === lineId);
      return { notice, place: isGoods ? { kind: "goods", lineId } : { kind: "garment", lineId, fieldId: QUANTITY_ID } };
    }
    const answer = issues.find(({ code }) => code === "number_unreadable");
    if (answer) return { notice, place: { kind: "garment", lineId, fieldId: answer.fieldId } };
    // Cloth that is pending as "fabric" does not hold back the papers. firstObstacle refuses it
    // later, before the payment.
    if (clothPending && clothPending !== "fabric") {
      return { notice: clothPendingText(clothPending, t), place: { kind: "cloth", lineId } };
    }
  }
  return undefined;
}

export function goodsStopNote({ goods }: OrderInProgress, t: Strings): string | undefined {
  const stopped = goods.filter(lineStopsOrder);
  return stopped.length > 0 ? stopNote(stopped, t.goodsBlockedFooterOne, t.goodsBlockedFooterMany, t) : undefined;
}

/**
 * Words the notice by how many of the stopped lines need approval, not by how many are stopped.
 * With three stopped lines of which two need approval, n is 2 and goes into the text for many.
 * With none it falls back to the general notice.
 */
function stopNote(stopped: readonly StockLine[], one: string, many: string, t: Strings): string {
  const n = stopped.filter(lineNeedsApproval).length;
  if (n === 0) return t.orderBlockedAnnounce;
  return n === 1 ? one : fill(many, { n });
}
