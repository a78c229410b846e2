export type GarmentIssueCode =
  | "required_selection_missing"
  | "too_many_selections"
  | "text_required"
  | "text_too_long"
  | "number_required"
  | "number_unreadable"
  | "number_out_of_range"
  | "number_in_other_unit"
  | "variable_amount_missing"
  | "option_not_priced"
  | "option_currency_mismatch"
  | "quantity_clamped"
  | "option_unavailable"
  | "no_longer_taken";

export interface GarmentIssue {
  readonly code: GarmentIssueCode;
  readonly fieldId: string;
  readonly groupLabel: string;
  readonly fieldLabel?: string;
  readonly optionId?: string;
  readonly optionLabel?: string;
  /** The limit that was exceeded, the quantity that was used instead, or the answer that is no longer taken. */
  readonly expected?: string;
  /** `expected` is the least that is allowed, and not the most. */
  readonly isMinimum?: boolean;
}

/** What a check found, before the field and its labels are added. */
export type Finding = Omit<GarmentIssue, "fieldId" | "groupLabel" | "fieldLabel">;

/** A clamped quantity has been corrected already. Every other issue stops the garment from being saved. */
export const hasBlockingIssue = (issues: readonly Pick<GarmentIssue, "code">[]): boolean =>
  issues.some(({ code }) => code !== "quantity_clamped");

/** The issues that a measurement can cause, and so the only ones that can be mended by measuring again. */
export const measurementIssuesOf = (issues: readonly GarmentIssue[]): readonly GarmentIssue[] =>
  issues.filter(({ code }) =>
    ["number_required", "number_unreadable", "number_out_of_range", "number_in_other_unit"].includes(code),
  );
