/*
 * Amounts of adjustments and corrections are stored without a sign; `direction` gives it: `in` adds, `out` subtracts,
 * `none` moves nothing.
 */

/** Adjustments to one month of a salaried person's pay. */
export const SALARY_ADJUSTMENT_TYPES = {
  bonus: { code: "bonus", name: "Bonus", nativeName: "پاداش", direction: "in" },
  deduction: { code: "deduction", name: "Deduction", nativeName: "کسر", direction: "out" },
} as const;
export type SalaryAdjustmentType = keyof typeof SALARY_ADJUSTMENT_TYPES;

/** Corrections to one finished step of an artisan's piece-rate work. */
export const PAY_CORRECTION_TYPES = {
  bonus: { code: "bonus", name: "Bonus", direction: "in" },
  deduction: { code: "deduction", name: "Deduction", direction: "out" },
  /**
   * A manager's decision that the maker of a faulty step keeps its pay although somebody else fixed it. Its amount is 0.
   * Never offered beside the other two; cancelling it makes the pay undecided again.
   */
  kept: { code: "kept", name: "Pay kept", direction: "none" },
} as const;
export type PayCorrectionType = keyof typeof PAY_CORRECTION_TYPES;

/**
 * The dated rows that say where a salaried wage is paid from. `personal`: a row names one person. Choices take effect on
 * the first day of a month of the brand's calendar, placements on the day the staff record was saved.
 */
export const WAGE_PLACE_KINDS = {
  brand_choice: { code: "brand_choice", name: "Brand default", personal: false },
  person_choice: { code: "person_choice", name: "Personal setting", personal: true },
  /** Where the person works. Written automatically by head office. */
  placement: { code: "placement", name: "Placement", personal: true },
  /**
   * A placement dated at the salary's start. It is recorded with the first change, so that earlier months do not
   * change.
   */
  baseline: { code: "baseline", name: "As it stood", personal: true },
} as const;
export type WagePlaceKind = keyof typeof WAGE_PLACE_KINDS;

export const BRAND_WAGE_PLACE_CHOICES = ["till", "head_office"] as const;

/** The choices for one person. `default` follows the brand's choice. */
export const WAGE_PLACE_CHOICES = ["default", ...BRAND_WAGE_PLACE_CHOICES] as const;
