import { MAX_TAX_RATE_PERCENT, TAX_AUTHORITIES } from "#shared/constants/tax.ts";
import { fragment, type ValueOf } from "#shared/schema/fragment.ts";
import {
  enumProperty,
  longTextProperty,
  moneyProperty,
  positiveQuantityProperty,
  shortTextProperty,
  timestampProperty,
} from "#shared/schema/properties.ts";

/** `ims_local` is the fiscal program on this computer, the only one that a terminal uses. */
export const FISCAL_CHANNELS = ["ims_local", "fbr_cloud"] as const;

/**
 * `unknown`: sent, but no readable response came back, so it must be investigated before it is resent. `unreachable`:
 * nothing was sent.
 */
export const FISCAL_OUTCOMES = ["accepted", "rejected", "unknown", "unreachable"] as const;
export type FiscalOutcome = (typeof FISCAL_OUTCOMES)[number];

/** One record's share of a garment, of goods or of the cloth of a garment. */
export type FiscalLine = ValueOf<ReturnType<typeof fiscalLineProperty>>;

export const fiscalLineProperty = () =>
  fragment({
    type: "object",
    properties: {
      key: shortTextProperty(
        "The garment's id, followed by `:cloth` for its cloth. The same in all records of an order, which is how a final one subtracts what was declared before.",
      ),
      name: shortTextProperty("[SNAPSHOT] The line's name as declared."),
      pctCode: shortTextProperty("[SNAPSHOT] The tariff code as declared."),
      quantity: positiveQuantityProperty(),
      ratePercent: { type: "number", minimum: 0, maximum: MAX_TAX_RATE_PERCENT },
      authority: enumProperty(TAX_AUTHORITIES),
      excl: moneyProperty("The share without its tax."),
      tax: moneyProperty("The tax in the share."),
      total: moneyProperty("Both together."),
    },
    required: ["key", "name", "quantity", "ratePercent", "authority", "excl", "tax", "total"],
    additionalProperties: false,
  });

/** One attempt to deliver a record, or its response. It has no id, and is identified by its whole content. */
export type FiscalAttempt = ValueOf<ReturnType<typeof fiscalAttemptProperty>>;

export const fiscalAttemptProperty = () =>
  fragment({
    type: "object",
    properties: {
      at: timestampProperty(),
      channel: enumProperty(FISCAL_CHANNELS),
      outcome: enumProperty(FISCAL_OUTCOMES),
      fbrInvoiceNumber: shortTextProperty("The authority's number, on accepted attempts only."),
      fbrCode: shortTextProperty("The authority's response code."),
      message: longTextProperty("The authority's message, or that of the program that sent the record."),
    },
    required: ["at", "channel", "outcome"],
    additionalProperties: false,
  });
