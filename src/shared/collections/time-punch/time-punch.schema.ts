/*
 * Defines one shape for live punches and for corrections, which add a reason and usually the id of
 * the punch replaced. The person's name and the business day are stored with the punch, so neither
 * has to be worked out again from records that may have changed.
 */
import { PUNCH_KINDS, PUNCH_SOURCES } from "#shared/constants/attendance.ts";
import { defineSchema, type DocumentOf, frozen } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  businessDateProperty,
  enumProperty,
  finalIdProperty,
  idProperty,
  reasonProperty,
  shortTextProperty,
  storeScopedProperties,
  timestampProperty,
} from "#shared/schema/properties.ts";

/**
 * With a device clock at 09:00 and head office last heard from at 09:10, `at` is 09:00 and
 * `trustedAt` 09:10; the gap shows that the device runs behind. The optional `trustedAt`, `reason`
 * and `replacesPunchId` are not frozen here: the collection's rules list them as immutable.
 */
export const timePunchSchema = defineSchema({
  title: "time_punches",
  description: "One clock-in or clock-out at a branch, or the correction of one.",
  version: 0,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...brandScopedProperties(),
    ...storeScopedProperties(),
    ...auditableProperties(),
    clientPunchId: finalIdProperty("Minted where the punch was made; two rows with one key are the same punch twice."),
    userId: finalIdProperty("The person who clocked in or out."),
    userName: frozen(shortTextProperty("[SNAPSHOT] The person's name when the punch was made.")),
    kind: frozen(enumProperty(PUNCH_KINDS)),
    at: frozen(timestampProperty("The device's clock for a live punch, the corrected time for a correction.")),
    businessDate: frozen(businessDateProperty("The branch's business day on which `at` falls.")),
    trustedAt: timestampProperty(
      "The later of the device's clock and the last time heard from head office; absent if it was never reached.",
    ),
    source: frozen(enumProperty(PUNCH_SOURCES, "Where the punch was made.")),
    reason: reasonProperty("Corrections only."),
    replacesPunchId: idProperty("Corrections only: the punch replaced; absent where a missing punch is added."),
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    "brandId",
    "storeId",
    "clientPunchId",
    "userId",
    "userName",
    "kind",
    "at",
    "businessDate",
    "source",
  ],
  indexes: [["clientPunchId"], ["brandId", "storeId", "businessDate"], ["brandId", "userId", "businessDate"]],
});

export type TimePunch = DocumentOf<typeof timePunchSchema>;
