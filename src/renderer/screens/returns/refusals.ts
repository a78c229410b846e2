import { toAppError } from "#shared/errors.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import type { StringKey, Strings } from "#ui/strings/string-table.ts";

export interface ReturnRefusal {
  readonly message: string;
  /** The order has changed at head office, so the cart should be put together again. */
  readonly reload: boolean;
}

type Kind = "return" | "unlinked";
type Rule = readonly [constraints: readonly string[], sentence: StringKey, reload?: "reload"];

const SETTLEMENT_CODES = [
  "settle_mismatch",
  "unknown_receipt",
  "REFUND_WITHIN_RECEIPTS",
  "RECEIPT_WITHIN_BALANCE_DUE",
  "NO_RECEIPT_AGAINST_CANCELLED_ORDER",
];
const PIECE_CODES = [
  "not_on_sale",
  "out_of_stock_blocked",
  "amount_rounds_to_zero",
  "currency_mismatch",
  "goods_line_changed",
];
const LINE_CODES = ["unknown_line", "not_a_goods_line", "line_cancelled", "quantity_shape"];

const COMMON_RULES: readonly Rule[] = [
  [["cannot_return"], "retRefusedCannotReturn"],
  [["cannot_unlinked_refund"], "retRefusedCannotUnlinked"],
  [["cannot_return_late"], "retRefusedCannotLate"],
  [["outside_window"], "retRefusedOutsideWindow"],
  [["over_returned"], "retRefusedOverReturned", "reload"],
  [SETTLEMENT_CODES, "retRefusedSettle", "reload"],
  [["returns_not_released"], "retRefusedNotReleased"],
  [["returns_devices_outdated"], "retRefusedDevicesOutdated"],
  [["inventory_not_enabled"], "retRefusedInventoryOff"],
  [["too_many_returns"], "retRefusedTooMany", "reload"],
  [["other_branch"], "retRefusedOtherBranch"],
  [["price_above_current"], "retRefusedPriceAbove"],
];

const RULES: Readonly<Record<Kind, readonly Rule[]>> = {
  return: [...COMMON_RULES, [PIECE_CODES, "retRefusedPiece"], [LINE_CODES, "retRefusedLine", "reload"]],
  unlinked: [...COMMON_RULES, [["amount_rounds_to_zero"], "urPriceZero"], [["not_on_sale"], "urNotOnSale"]],
};

export function returnRefusal(failure: unknown, t: Strings, kind: Kind): ReturnRefusal {
  const { code, params } = toAppError(failure);
  const constraint = String(params["constraint"] ?? params["invariant"] ?? "");
  const isAboutPiece = constraint === "quantity_shape" && String(params["field"]).startsWith("exchangeLines");
  if (kind === "return" && isAboutPiece) return { message: t.retRefusedPiece, reload: false };

  const rule = RULES[kind].find(([constraints]) => constraints.includes(constraint));
  if (rule) return { message: t[rule[1]], reload: rule[2] === "reload" };
  const isConflict = code === "STATE_CONFLICT" || code === "WRITE_CONFLICT";
  if (kind === "return" && isConflict) return { message: t.retRefusedSettle, reload: true };
  return { message: errorText(renderError(failure, t)), reload: false };
}
