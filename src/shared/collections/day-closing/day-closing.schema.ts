/*
 * Records the cash count and takings of one trading day for a store or a single terminal. Takings
 * are stored as one line per payment method, copied at closing, and the original count stays as
 * filed. A later correction is appended as an amendment, so the history of counts can be read from
 * the document itself.
 */
import { MAX_DAY_CLOSING_AMENDMENTS } from "#shared/constants/field-limits.ts";
import { PAYMENT_METHODS } from "#shared/constants/payments.ts";
import { defineSchema, type DocumentOf, fragment, frozen } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  businessDateProperty,
  finalIdProperty,
  idProperty,
  longTextProperty,
  moneyProperty,
  reasonProperty,
  registryEnumProperty,
  shortTextProperty,
  storeScopedProperties,
  timestampProperty,
} from "#shared/schema/properties.ts";
import { keysOf } from "#shared/utils/keys-of.ts";

/**
 * Receipts and refunds are kept apart and both are required, so a method with no refunds stores 0.
 * With 500 received and 80 refunded, the net of 420 is left for the reader to work out.
 */
const dayClosingLineProperty = () =>
  fragment({
    type: "object",
    properties: {
      method: registryEnumProperty(PAYMENT_METHODS),
      receiptsAmount: moneyProperty("[SNAPSHOT] What came in by this method that day."),
      refundsAmount: moneyProperty("[SNAPSHOT] What was paid back by this method that day."),
    },
    required: ["method", "receiptsAmount", "refundsAmount"],
  });

/**
 * The last amendment gives the count in force. A drawer filed at 1000 and amended to 980 and then
 * to 990 stands at 990, while the filed `countedCash` still says 1000.
 */
const dayClosingAmendmentProperty = () =>
  fragment({
    type: "object",
    properties: {
      countedCash: moneyProperty("The corrected count, which supersedes every count before it."),
      amendedAt: timestampProperty(),
      amendedById: idProperty(),
      amendedByName: shortTextProperty("[SNAPSHOT] That person's name as it was then."),
      reason: reasonProperty(),
    },
    required: ["countedCash", "amendedAt", "amendedById", "amendedByName", "reason"],
  });

/**
 * Carries no soft-delete properties, unlike the customer and brand schemas, and its indexes are
 * plain field lists. A missing `openingFloat` may be read as zero, but a missing `countedCash` may
 * not: it means that nobody counted. The count includes the float, so a drawer that opened with
 * 100 and gained 400 is counted as 500.
 */
export const dayClosingSchema = defineSchema({
  title: "day_closings",
  description: "The cash reconciliation of one store, or of one terminal's drawer, for one trading day.",
  version: 2,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...brandScopedProperties(),
    ...storeScopedProperties(),
    ...auditableProperties(),
    clientDayClosingId: finalIdProperty("Minted on the terminal, so that a close sent twice stays one close."),
    businessDate: frozen(businessDateProperty("The trading day closed, in the store's own zone.")),
    deviceId: idProperty("The terminal whose drawer is covered; absent means the whole store."),
    openingFloat: moneyProperty("Cash in the drawer before the day's trade; absent counts as zero."),
    lines: frozen({
      type: "array",
      items: dayClosingLineProperty(),
      maxItems: keysOf(PAYMENT_METHODS).length,
      description: "[SNAPSHOT] The day's takings per payment method when it was closed, never worked out again.",
    }),
    countedCash: moneyProperty("The drawer's cash as counted at filing, the float included; absent if not counted."),
    amendments: {
      type: "array",
      items: dayClosingAmendmentProperty(),
      maxItems: MAX_DAY_CLOSING_AMENDMENTS,
      description: "Later corrections of the count, oldest first; only ever appended to.",
    },
    closedAt: frozen(timestampProperty()),
    closedById: finalIdProperty("Who counted and filed it."),
    closedByName: frozen(shortTextProperty("[SNAPSHOT] That person's name as it was then.")),
    notes: longTextProperty("Explains a shortfall or surplus; the one field that stays editable."),
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    "brandId",
    "storeId",
    "clientDayClosingId",
    "businessDate",
    "lines",
    "closedAt",
    "closedById",
    "closedByName",
  ],
  indexes: [["brandId", "storeId", "businessDate"], ["clientDayClosingId"]],
});

/**
 * Derived from the schema; `deviceId`, `countedCash` and `amendments` are among the fields that
 * may be undefined.
 */
export type DayClosing = DocumentOf<typeof dayClosingSchema>;
