/*
 * Fixes a filed day closing: its figures, day, store and signatory cannot change afterwards.
 * Corrections go into `amendments`, which is left out of the immutable list for that reason, as is
 * `notes`.
 */
import { defineRules, person } from "#shared/rules/model.ts";

/**
 * A whole-store close has no `deviceId`, so the unique key does not see it as a clash with a
 * terminal's close of the same day; a separate invariant covers that mix.
 */
export const DAY_CLOSING_RULES = defineRules("day_closings", {
  references: {
    storeId: { target: "stores", required: true, invariants: ["SAME_BRAND"] },
    deviceId: { target: "devices", required: false, invariants: ["SAME_STORE"] },
    closedById: person("closedByName", { required: true, invariants: ["SAME_BRAND"] }),
    "amendments.amendedById": person("amendments.amendedByName", { required: true, invariants: ["SAME_BRAND"] }),
  },
  unique: [
    {
      fields: ["storeId", "businessDate", "deviceId"],
      scope: "store",
      message:
        "This day has already been closed for this terminal. Open the existing close rather than filing a second one.",
    },
    { fields: ["clientDayClosingId"], scope: "global", message: "This close has already been filed." },
  ],
  invariants: ["CURRENCY_MATCHES_BRAND", "ONE_CLOSING_GRANULARITY_PER_DAY", "ONE_CLOSING_LINE_PER_METHOD"],
  immutable: {
    fields: [
      "clientDayClosingId",
      "storeId",
      "businessDate",
      "deviceId",
      "openingFloat",
      "lines",
      "countedCash",
      "closedAt",
      "closedById",
      "closedByName",
    ],
  },
});
