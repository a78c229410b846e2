import { exceedsMoneyLimit } from "#shared/utils/money.ts";
import { clothStopped } from "#ui/features/cloth/cloth-lines.ts";
import type { ClothPending } from "#ui/features/cloth/useClothEditor.ts";
import { TRIAL_GROUP_ID } from "#ui/features/garment-form/field-anchors.ts";
import { blockingIssuesOf } from "#ui/features/garment-form/issues.ts";
import { lineStopsOrder } from "#ui/features/goods/goods-ticket.ts";
import type { Ticket } from "#ui/screens/new-order/useTicket.ts";
import { fill } from "#ui/strings/fill.ts";
import type { Strings } from "#ui/strings/string-table.ts";

/** The place that the screen sends the cashier to. */
export type ObstaclePlace =
  | { readonly kind: "garment"; readonly lineId: string; readonly fieldId?: string | undefined }
  | { readonly kind: "goods" | "cloth"; readonly lineId: string }
  | { readonly kind: "pending-cloth" | "business-line" | "customer" };

interface Obstacle {
  readonly notice: string;
  readonly place?: ObstaclePlace;
}

interface UnsavedInput {
  /** A money field holds text that is no amount. */
  readonly isMoneyRefused: boolean;
  readonly clothPending: ClothPending;
  readonly unfinishedCloth: Readonly<Record<string, ClothPending>>;
}

/**
 * Returns the first thing that keeps the order from being taken. The commit checks again, but by then the customer has
 * paid.
 */
export function firstObstacle(
  ticket: Ticket,
  { isMoneyRefused, clothPending, unfinishedCloth }: UnsavedInput,
  t: Strings,
): Obstacle | undefined {
  const { draft, composed, goods, cloth, figures } = ticket;
  if (draft.garments.length === 0) return { notice: t.orderNoGarments };
  if (ticket.isLineSwitchedOff) return { notice: t.orderLineSwitchedOff };
  if (!ticket.isPriced) return { notice: t.loading };
  if (isMoneyRefused) return { notice: t.moneyRefusedBeforeSave };
  if (exceedsMoneyLimit(figures.gross + figures.taxOnTop)) return { notice: t.orderTotalTooLarge };
  if (ticket.discountTooBig) return { notice: t.orderDiscountTooBig };
  if (ticket.discountNotAllowed) return { notice: t.orderDiscountNotAllowed };
  if (ticket.clothDiscountNotAllowed) {
    return { notice: t.orderDiscountNotAllowed, place: { kind: "cloth", lineId: ticket.clothDiscountNotAllowed } };
  }

  for (const { garment, result } of composed) {
    const [issue] = blockingIssuesOf(result.issues);
    if (!issue) continue;
    return {
      notice: t.orderBlockedAnnounce,
      place: { kind: "garment", lineId: garment.orderDetailId, fieldId: issue.fieldId },
    };
  }
  const stoppedGoods = goods.lines.find(lineStopsOrder);
  if (stoppedGoods) {
    return {
      notice: goodsStopNote(goods, t) ?? t.orderBlockedAnnounce,
      place: { kind: "goods", lineId: stoppedGoods.orderDetailId },
    };
  }
  const [firstGoods] = goods.lines;
  if (firstGoods && !goods.enabled) {
    return { notice: t.goodsIssueInventoryOff, place: { kind: "goods", lineId: firstGoods.orderDetailId } };
  }
  if (clothPending) return { notice: clothPendingNote(clothPending, t), place: { kind: "pending-cloth" } };
  // Going there ends the stop: the cashier sees what the garment has, and presses again.
  for (const { garment } of composed) {
    const need = unfinishedCloth[garment.orderDetailId];
    if (need) return { notice: clothPendingNote(need, t), place: { kind: "cloth", lineId: garment.orderDetailId } };
  }
  const stoppedCloth = [...cloth.lines.values()].find(clothStopped);
  if (stoppedCloth) {
    const notice = stopNote(cloth.needsApproval, t.clothStopOne, t.clothStopMany, t);
    return { notice, place: { kind: "cloth", lineId: stoppedCloth.orderDetailId } };
  }
  if (!draft.businessLine) return { notice: t.orderPickLineFirst, place: { kind: "business-line" } };
  if (!ticket.customer) return { notice: t.orderCustomerRequired, place: { kind: "customer" } };
  if (ticket.isPromisePassed) return { notice: `${t.orderPromisedDate}: ${t.orderDayPassed}` };
  if (ticket.passedTrialId) {
    return {
      notice: `${t.trialGarmentLabel}: ${t.orderDayPassed}`,
      place: { kind: "garment", lineId: ticket.passedTrialId, fieldId: TRIAL_GROUP_ID },
    };
  }
  if (ticket.lateTrialId) {
    return {
      notice: t.errorTrialAfterReady,
      place: { kind: "garment", lineId: ticket.lateTrialId, fieldId: TRIAL_GROUP_ID },
    };
  }
  return undefined;
}

const clothPendingNote = (need: NonNullable<ClothPending>, t: Strings): string =>
  need === "length" ? t.clothPendingLength : t.clothPendingFabric;

export const goodsStopNote = ({ stopping, needsApproval }: Ticket["goods"], t: Strings): string | undefined =>
  stopping === 0 ? undefined : stopNote(needsApproval, t.goodsBlockedFooterOne, t.goodsBlockedFooterMany, t);

function stopNote(needsApproval: number, one: string, many: string, t: Strings): string {
  if (needsApproval === 0) return t.orderBlockedAnnounce;
  return needsApproval === 1 ? one : fill(many, { n: needsApproval });
}
