/*
 * Defines the stored shape of a brand, from its fixed identity to its optional settings. Small
 * fields are declared in place, while workflow, inventory, attendance and tax blocks come from
 * factories in other modules. Six fields of its own are required beside the shared ones; the rest
 * may be missing, and their descriptions often say what absence means. A change to one of those
 * defaults therefore changes the behaviour of existing brands that never stored the field.
 */
import {
  attendanceSettingsProperty,
  businessLineWorkflowProperty,
  designerTicketPaperProperty,
  inventorySettingsProperty,
} from "#shared/collections/brand/brand.blocks.ts";
import { BUSINESS_LINES } from "#shared/constants/business-lines.ts";
import { CALENDAR_SYSTEMS } from "#shared/constants/calendars.ts";
import { SUPPORTED_COUNTRIES } from "#shared/constants/countries.ts";
import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { SUPPORTED_LANGUAGES } from "#shared/constants/languages.ts";
import { PAPER_SIZES } from "#shared/constants/papers.ts";
import { PAYMENT_METHODS } from "#shared/constants/payments.ts";
import { defineSchema, type DocumentOf, frozen } from "#shared/schema/fragment.ts";
import {
  assetRefProperty,
  auditableProperties,
  BASE_ENTITY_INDEXES,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  commissionRateProperty,
  countProperty,
  enumProperty,
  liveIndex,
  longTextProperty,
  positiveCountProperty,
  registryEnumProperty,
  shortTextProperty,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
  timestampProperty,
} from "#shared/schema/properties.ts";
import {
  cashRoundingModeProperty,
  fbrTierHistoryProperty,
  fbrTierProperty,
  salesTaxableLinesProperty,
  taxRegistrationProperty,
  taxSettingsProperty,
  timeZoneProperty,
} from "#shared/schema/tax-blocks.ts";
import { keysOf } from "#shared/utils/keys-of.ts";

/**
 * Four optional timestamps record the end of a brand's life in order: closed, eligible for
 * purging, purge started, purged. A missing one means that the stage has not been reached, and
 * reopening is possible until `purgeStartedAt` is set. `enabledBusinessLines` takes its upper
 * limit from the registry's key count: with three lines in the registry it holds one to three
 * entries without repeats, and a line added there raises the limit by itself. For
 * `deliverableRetentionDays`, 0 and absent mean different things, so a truthiness test would
 * confuse them.
 */
export const brandSchema = defineSchema({
  title: "brands",
  description: "One customer business: the root to which every other document of a tenant belongs.",
  version: 26,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...auditableProperties(),
    name: shortTextProperty(),
    currencyCode: frozen(
      registryEnumProperty(SUPPORTED_CURRENCIES, "The currency of every amount ever recorded under the brand."),
    ),
    countryCode: frozen(
      registryEnumProperty(SUPPORTED_COUNTRIES, "Decides the currency, the tax regime and every country-only field."),
    ),
    defaultLanguageCode: registryEnumProperty(SUPPORTED_LANGUAGES, "The language that a new user starts with."),
    calendarSystem: registryEnumProperty(
      CALENDAR_SYSTEMS,
      "How dates are shown and months of salary counted. Never changes, or past months would be paid anew.",
    ),
    enabledBusinessLines: {
      type: "array",
      items: registryEnumProperty(BUSINESS_LINES),
      minItems: 1,
      maxItems: keysOf(BUSINESS_LINES).length,
      uniqueItems: true,
      description: "The lines that the brand offers.",
    },
    smsProvider: shortTextProperty("The chosen messaging provider; its credential stays at head office."),
    deliverableRetentionDays: countProperty(
      "Days for which new artwork files are kept: 0 for ever, absent the built-in number.",
    ),
    maxOfflineOrders: positiveCountProperty(
      "How many orders a terminal may hold before it must synchronise; absent means no cap.",
    ),
    businessLineWorkflow: businessLineWorkflowProperty(),
    handDesignerCommissionRate: commissionRateProperty(
      "The share of a garment's total paid to a hand designer who has no rate of their own.",
    ),
    closedAt: timestampProperty("When the brand stopped trading; it can be reopened."),
    purgeEligibleAt: timestampProperty("From when the brand's data may be purged; starts nothing by itself."),
    purgeStartedAt: timestampProperty("Set when destruction begins: from then on the brand cannot be reopened."),
    purgedAt: timestampProperty("Set when the purge is finished; this document stays as a tombstone."),
    instagramHandle: shortTextProperty("With its leading at sign."),
    logo: assetRefProperty("Printed on customer documents."),
    reportFooterText: longTextProperty("Printed on reports beneath the platform operator's footer."),
    showTerminalNameOnReceipt: {
      type: "boolean",
      description: "Whether a receipt names the counter that took the order.",
    },
    customerReceiptPaper: enumProperty(PAPER_SIZES, "Absent means the printer's own setting."),
    designerTicketPaper: designerTicketPaperProperty(),
    defaultPaymentMethod: registryEnumProperty(
      PAYMENT_METHODS,
      "The tender that payment dialogs open on; absent means card.",
    ),
    inventoryEnabled: { type: "boolean", description: "Set by the platform operator only." },
    inventorySettings: inventorySettingsProperty(),
    attendanceEnabled: { type: "boolean" },
    attendanceSettings: attendanceSettingsProperty(),
    readyAtFrom: timestampProperty(
      "Since when garments are stamped with the moment they became ready. Written once, by head office.",
    ),
    quickSwitchEnabled: { type: "boolean", description: "Whether staff may switch quickly at the terminal." },
    crmEnabled: {
      type: "boolean",
      description: "Customer tags, groups and campaigns; off is written as absence.",
    },
    fbrTier: fbrTierProperty("Absent means 1, not registered."),
    taxRegistration: taxRegistrationProperty("Each branch inherits these key by key."),
    taxSettings: taxSettingsProperty(),
    fbrTierHistory: fbrTierHistoryProperty(),
    timeZone: timeZoneProperty("United States only: the zone of the brand's home; a branch's own goes before it."),
    salesTaxableLines: salesTaxableLinesProperty(),
    cashRounding: cashRoundingModeProperty(),
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    ...SOFT_DELETE_REQUIRED,
    "name",
    "currencyCode",
    "defaultLanguageCode",
    "calendarSystem",
    "enabledBusinessLines",
    "countryCode",
  ],
  indexes: [...BASE_ENTITY_INDEXES, liveIndex("name"), liveIndex("purgeEligibleAt"), liveIndex("logo.assetId")],
});

/**
 * Computed from the schema constant, so a property is declared once, above, and the type follows
 * it. Code that reads a brand should expect the fields outside `required` to be missing.
 */
export type Brand = DocumentOf<typeof brandSchema>;
