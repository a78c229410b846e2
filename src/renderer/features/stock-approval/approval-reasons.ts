/*
 * Gives each reason for a stock override its label in the current language.
 */
import type { StockOverride } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { StringKey, Strings } from "#ui/strings/string-table.ts";

export type ApprovalReason = StockOverride["reason"];

/**
 * `satisfies` stops the build when a reason has no label, and `as const` keeps the keys exact.
 */
const REASON_LABELS = {
  customer_holding: "approvalReasonHolding",
  count_wrong: "approvalReasonCount",
  arrived_not_received: "approvalReasonArrived",
} as const satisfies Record<ApprovalReason, StringKey>;

export const approvalReasonLabel = (reason: ApprovalReason, t: Strings): string => t[REASON_LABELS[reason]];
