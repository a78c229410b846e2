/*
 * Describes the stored form of one declaration to the tax authority. What is declared is fixed
 * when the record is issued, and delivery is tracked apart from it in a growing list of attempts.
 * No field holds the current status, so it has to be worked out from those attempts. Records point
 * at each other by id: a credit names the record it corrects, and a final one names the advances
 * it completes.
 */
import { fbrPosIdProperty } from "#shared/collections/device/device.blocks.ts";
import { fiscalAttemptProperty, fiscalLineProperty } from "#shared/collections/fiscal-invoice/fiscal-invoice.blocks.ts";
import { PAYMENT_METHODS } from "#shared/constants/payments.ts";
import { defineSchema, type DocumentOf, fragment, frozen } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  enumProperty,
  finalIdProperty,
  idProperty,
  moneyProperty,
  shortTextProperty,
  storeScopedProperties,
  timestampProperty,
} from "#shared/schema/properties.ts";
import { businessBuyerProperty } from "#shared/schema/tax-blocks.ts";
import { keysOf } from "#shared/utils/keys-of.ts";

/**
 * `sale` declares one visit's payments for an order of goods only, and `advance` for any other order. `final` declares
 * at the hand-over what the advances did not. `credit` reverses what was declared for a refunded or voided payment.
 */
export const FISCAL_KINDS = ["advance", "sale", "final", "credit"] as const;

/** `mixed`: the payments declared together used different methods. */
export const FISCAL_PAYMENT_MODES = [...keysOf(PAYMENT_METHODS), "mixed"] as const;
/**
 * Read from the array above, which the schema uses as well, so a payment method added to
 * `PAYMENT_METHODS` becomes a payment mode too.
 */
export type FiscalPaymentMode = (typeof FISCAL_PAYMENT_MODES)[number];

export const MAX_VISIT_PAYMENTS = 50;
/**
 * Larger than the limit for one visit, because a final record cites the advances of the whole
 * order, which may come from many visits.
 */
export const MAX_ADVANCE_USINS = 500;
export const MAX_FISCAL_LINES = 500;
/**
 * Entries are never removed, so a record that keeps failing moves towards this limit with every
 * try.
 */
export const MAX_FISCAL_ATTEMPTS = 1000;

/**
 * An id listed twice makes the document invalid, so callers have to remove duplicates first.
 */
const idArrayProperty = (maxItems: number, description: string) =>
  fragment({ type: "array", items: idProperty(), maxItems, uniqueItems: true, description });

/**
 * A record for one payment sets `paymentId` alone. For payments P1 and P2 it sets `paymentId` to
 * P1 and `paymentIds` to both, so a reader looks at the list first and falls back on the single
 * id. The index on `paymentId` therefore reaches a record by the first of its payments. Lines hold
 * shares: if a garment of 1000 had 400 declared on an advance, the final record declares 600 under
 * the same line key. `posFeeDeclared` and `posFeeCharged` are separate, since the customer may pay
 * less of the fee than is declared.
 */
export const fiscalInvoiceSchema = defineSchema({
  title: "fiscal_invoices",
  description:
    "One declaration to the tax authority. Its id is the number under which it is declared, and nothing but its attempts ever changes.",
  version: 4,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...brandScopedProperties(),
    ...storeScopedProperties(),
    ...auditableProperties(),
    deviceId: finalIdProperty("The terminal that issued the record, and the only one that sends it."),
    posId: frozen(fbrPosIdProperty("[SNAPSHOT] The number under which the counter is registered with the authority.")),
    kind: frozen(enumProperty(FISCAL_KINDS)),
    invoiceNumber: frozen(shortTextProperty("The number that the shop prints.")),
    paymentId: idProperty("The payment declared, the first of several. Absent on a final record without payment."),
    paymentIds: idArrayProperty(MAX_VISIT_PAYMENTS, "All payments declared, when there are two or more."),
    orderId: idProperty(),
    refUsin: idProperty("On a credit: the record that it corrects."),
    advanceUsins: idArrayProperty(MAX_ADVANCE_USINS, "On a final record: the order's advances, the oldest first."),
    issuedAt: frozen(timestampProperty("The time allowed for declaring it runs from here.")),
    lines: {
      type: "array",
      items: fiscalLineProperty(),
      maxItems: MAX_FISCAL_LINES,
      description: "What is declared: of each line this record's share only.",
    },
    posFeeDeclared: moneyProperty("The authority's point-of-sale fee declared with the record; zero for none."),
    posFeeCharged: moneyProperty("What the customer paid of it."),
    paymentMode: enumProperty(FISCAL_PAYMENT_MODES),
    buyer: businessBuyerProperty("[SNAPSHOT] The business buyer as declared."),
    attempts: {
      type: "array",
      items: fiscalAttemptProperty(),
      maxItems: MAX_FISCAL_ATTEMPTS,
      description: "Every try at delivering the record. Entries are only ever added; where the record stands follows.",
    },
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    "brandId",
    "storeId",
    "deviceId",
    "posId",
    "kind",
    "invoiceNumber",
    "issuedAt",
    "lines",
    "posFeeDeclared",
    "posFeeCharged",
    "paymentMode",
    "attempts",
  ],
  indexes: [
    ["brandId", "storeId", "issuedAt"],
    ["brandId", "paymentId"],
    ["brandId", "orderId"],
  ],
});

export type FiscalInvoice = DocumentOf<typeof fiscalInvoiceSchema>;
