/*
 * Treats a punch as a lasting record: its facts are fixed, and a correction is a further row that
 * points at the one it replaces.
 */
import { defineRules, person, restrict } from "#shared/rules/model.ts";

/**
 * `clientPunchId` is unique across all brands, so sending a punch again cannot count it twice. An
 * inactive branch is still a valid target.
 */
export const TIME_PUNCH_RULES = defineRules("time_punches", {
  references: {
    storeId: { target: "stores", required: true, allowInactiveTarget: true, invariants: ["SAME_BRAND"] },
    userId: person("userName", { required: true, invariants: ["SAME_BRAND"] }),
    replacesPunchId: {
      target: "time_punches",
      required: false,
      allowInactiveTarget: true,
      invariants: ["SAME_BRAND"],
    },
  },
  unique: [{ fields: ["clientPunchId"], scope: "global", message: "This punch has already been recorded." }],
  cascades: [restrict("time_punches", "replacesPunchId", "A correction needs the punch it replaces as its record.")],
  immutable: {
    fields: [
      "clientPunchId",
      "storeId",
      "userId",
      "userName",
      "kind",
      "at",
      "businessDate",
      "trustedAt",
      "source",
      "reason",
      "replacesPunchId",
    ],
  },
});
