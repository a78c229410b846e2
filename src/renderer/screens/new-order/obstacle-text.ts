/*
 * Turns an obstacle's code into display text from the string table passed in. A code normally maps
 * straight to one string, but the two passed-date codes gain a label, and goods_refused and
 * cloth_refused first count the draft lines whose stock needs approval.
 */
import type { Obstacle, ObstacleCode } from "#shared/business/orders/order-obstacles.ts";
import type { DraftLine } from "#shared/business/orders/price-draft.ts";
import { lineNeedsApproval, type StockLine } from "#shared/business/stock/stock-line.ts";
import { fill } from "#ui/strings/fill.ts";
import type { StringKey, Strings } from "#ui/strings/string-table.ts";

/**
 * The Record type makes the compiler demand an entry for each ObstacleCode, so a new code cannot
 * be left without text.
 */
const TEXTS: Readonly<Record<ObstacleCode, StringKey>> = {
  no_garments: "orderNoGarments",
  line_switched_off: "orderLineSwitchedOff",
  not_priced_yet: "loading",
  discount_unread: "moneyRefusedBeforeSave",
  number_unread: "moneyRefusedBeforeSave",
  cloth_length_missing: "clothPendingLength",
  total_too_large: "orderTotalTooLarge",
  discount_too_big: "orderDiscountTooBig",
  discount_not_allowed: "orderDiscountNotAllowed",
  answer_refused: "orderBlockedAnnounce",
  goods_refused: "orderBlockedAnnounce",
  cloth_missing: "clothPendingFabric",
  cloth_refused: "orderBlockedAnnounce",
  no_business_line: "orderPickLineFirst",
  no_customer: "orderCustomerRequired",
  customer_archived: "orderCustomerArchived",
  promise_passed: "orderDayPassed",
  trial_passed: "orderDayPassed",
  trial_after_promise: "errorTrialAfterReady",
};

/** What the cashier is told. Where a manager can approve what stops the order, that is said instead. */
export function obstacleText({ code }: Obstacle, lines: readonly DraftLine[], t: Strings): string {
  const text = t[TEXTS[code]];
  // Both date codes share orderDayPassed, so the label is what tells the cashier which date to
  // change.
  if (code === "promise_passed") return `${t.orderPromisedDate}: ${text}`;
  if (code === "trial_passed") return `${t.trialGarmentLabel}: ${text}`;
  // With no line needing approval, approvalText gives undefined and the general blocked text
  // stands.
  if (code === "goods_refused") {
    return (
      approvalText(
        lines.map(({ goods }) => goods),
        t.goodsBlockedFooterOne,
        t.goodsBlockedFooterMany,
      ) ?? text
    );
  }
  if (code === "cloth_refused") {
    return (
      approvalText(
        lines.map(({ cloth }) => cloth),
        t.clothStopOne,
        t.clothStopMany,
      ) ?? text
    );
  }
  return text;
}

/**
 * Entries may be undefined, for a line without that stock, and are not counted. Two needing
 * approval out of three gives the many text with n = 2.
 */
function approvalText(drawn: readonly (StockLine | undefined)[], one: string, many: string): string | undefined {
  const n = drawn.filter((line) => line && lineNeedsApproval(line)).length;
  if (n === 0) return undefined;
  return n === 1 ? one : fill(many, { n });
}
