import { formatMeasurement, type MeasurementStyle } from "#shared/business/customers/measurements.ts";
import { type GarmentIssue, type GarmentIssueCode, hasBlockingIssue } from "#shared/business/pricing/garment-issues.ts";
import type { ProfileNotice } from "#shared/collections/order-draft/order-draft.blocks.ts";
import { isolateForDisplay } from "#shared/utils/bidi.ts";
import type { StringKey, Strings } from "#ui/strings/string-table.ts";

/** These only say that something is not filled in yet. */
const ABSENCE_CODES: ReadonlySet<GarmentIssueCode> = new Set([
  "required_selection_missing",
  "text_required",
  "number_required",
  "variable_amount_missing",
]);

/** An empty field is no error until somebody has tried to save. */
export const visibleIssues = (issues: readonly GarmentIssue[], attempted: boolean): readonly GarmentIssue[] =>
  attempted ? issues : issues.filter(({ code }) => !ABSENCE_CODES.has(code));

export const blockingIssuesOf = (issues: readonly GarmentIssue[]): readonly GarmentIssue[] =>
  issues.filter((issue) => hasBlockingIssue([issue]));

const ISSUE_PHRASES = {
  required_selection_missing: "orderIssueRequiredSelection",
  too_many_selections: "orderIssueTooManySelections",
  text_required: "orderIssueTextRequired",
  text_too_long: "orderIssueTextTooLong",
  number_required: "orderIssueNumberRequired",
  number_unreadable: "orderIssueNumberUnreadable",
  number_out_of_range: "orderIssueNumberTooLarge",
  number_in_other_unit: "orderIssueNumberInOtherUnit",
  variable_amount_missing: "orderIssueVariableAmountMissing",
  option_not_priced: "orderIssueOptionNotPriced",
  option_currency_mismatch: "orderIssueOptionCurrencyMismatch",
  quantity_clamped: "orderIssueQuantityClamped",
  option_unavailable: "orderIssueOptionUnavailable",
  no_longer_taken: "orderIssueNoLongerTaken",
} as const satisfies Record<GarmentIssueCode, StringKey>;

/** Stands under the field itself. What is missing there needs no name, and fits in the line that is kept for it. */
export function fieldErrorText(issue: GarmentIssue, t: Strings, style: MeasurementStyle): string {
  return ABSENCE_CODES.has(issue.code) ? t[ISSUE_PHRASES[issue.code]] : issueText(issue, t, style);
}

/** Only the issues whose phrase ends in a colon carry `expected`. */
export function issueText(issue: GarmentIssue, t: Strings, style: MeasurementStyle): string {
  const { code, optionLabel, fieldLabel, groupLabel, expected = "" } = issue;
  const subject = optionLabel ?? (fieldLabel?.trim() || groupLabel || t.orderQuestionDeleted);
  let follows = expected;
  if (code === "no_longer_taken") follows = isolateForDisplay(expected || t.orderOptionDeleted);
  else if (code === "number_out_of_range") follows = formatMeasurement(Number(expected), style);
  const phrase = issue.isMinimum ? t.orderIssueNumberTooSmall : t[ISSUE_PHRASES[code]];
  return `${subject} — ${phrase} ${follows}`.trim();
}

/** Each phrase, and which of the notice's values follows it. */
const NOTICE_PHRASES: Record<ProfileNotice["code"], readonly [StringKey, ("previous" | "current")?]> = {
  field_gone: ["noticeFieldGone"],
  field_retired: ["noticeFieldRetired"],
  field_type_changed: ["noticeFieldTypeChanged"],
  option_gone: ["noticeOptionGone", "previous"],
  option_renamed: ["noticeOptionRenamed", "current"],
  option_replaced: ["noticeOptionReplaced", "previous"],
  needs_amount: ["noticeNeedsAmount"],
  quantity_clamped: ["noticeQuantityClamped", "current"],
  number_out_of_range: ["noticeNumberOutOfRange", "previous"],
  unit_changed: ["noticeUnitChanged", "previous"],
  text_too_long: ["noticeTextTooLong"],
};

export function noticeText(notice: ProfileNotice, t: Strings, style: MeasurementStyle): string {
  const [phrase, follows] = NOTICE_PHRASES[notice.code];
  let value = (follows && notice[follows]) ?? "";
  if (notice.code === "number_out_of_range") value = formatMeasurement(Number(value), style);
  const subject = isolateForDisplay(notice.fieldLabel ?? notice.groupLabel);
  return `${subject} — ${t[phrase]} ${isolateForDisplay(value)}`.trim();
}
