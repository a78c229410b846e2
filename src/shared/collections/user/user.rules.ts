/*
 * Decides what may change on a user and what deleting one does to other collections. The
 * credential is deleted along with the account, while records of pay, attendance, orders and day
 * closings that name the person block the deletion. Retiring the account through `active` leaves
 * those records as they are.
 */
import { cascadeDelete, defineRules, person, restrict } from "#shared/rules/model.ts";

/**
 * Once `salaryEndDate` is set, only the fields in `editableWhenFrozen` stay open: the person can
 * still be renamed, moved to other branches or retired, but the pay terms are closed. The username
 * rule has no `where` on `active`, so a retired account keeps its username: while `clerk1` exists,
 * `Clerk1` is refused in the same brand. The restrictions name `designerId` or `userId` according
 * to the field that each collection uses.
 */
export const USER_RULES = defineRules("users", {
  references: {
    "salaryChanges.recordedById": person("salaryChanges.recordedByName", {
      required: true,
      invariants: ["SAME_BRAND"],
    }),
    // Not `SAME_BRAND`: the platform's support staff may withdraw a pay change for a brand.
    "salaryChanges.cancelledById": person("salaryChanges.cancelledByName"),
    "handRateExceptions.optionId": {
      target: "attribute_options",
      required: true,
      allowInactiveTarget: true,
      invariants: ["SAME_BRAND"],
    },
  },
  unique: [
    {
      fields: ["brandId", "username"],
      scope: "brand",
      caseInsensitive: true,
      message: "This username is already taken. Usernames must be distinct so a sign-in always identifies one person.",
    },
  ],
  invariants: ["CURRENCY_MATCHES_BRAND"],
  cascades: [
    cascadeDelete("user_credentials", "userId", "No hash may outlive its account; no history needs a credential."),
    restrict("designer_assignments", "designerId", "Spells feed earnings and attribute work."),
    restrict("designer_payments", "designerId", "Payout evidence names the payee."),
    restrict("designer_pay_corrections", "designerId", "It must keep naming whose pay it changed."),
    restrict("salary_adjustments", "designerId", "They explain the derived salary figure."),
    restrict("work_patterns", "userId", "It decides which past days were workdays."),
    restrict("leave_marks", "userId", "It explains absence; unpaid leave reduces pay."),
    restrict("time_punches", "userId", "Attendance history."),
    restrict("wage_places", "userId", "They place the person's wage days at terminals."),
    restrict("salary_payments", "designerId", "Wage evidence names the payee."),
    restrict("orders", "createdById", "Receipts print the order taker; this audit reference is required on orders."),
    restrict("day_closings", "closedById", "The signer is the point of a close."),
  ],
  immutable: {
    // A person's earnings are derived from these on every read, so changing one would restate past months.
    fields: ["compensationModel", "workScope", "salaryAmount", "salaryStartDate"],
    frozenOnceSet: "salaryEndDate",
    editableWhenFrozen: ["active", "name", "username", "phone", "languageCode", "storeIds"],
  },
});
