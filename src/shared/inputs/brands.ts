/*
 * Validates the requests that create, edit, switch and erase a brand. `brandEditableFields` holds
 * one schema for each field, and creating and editing both draw on it, so a limit changed there
 * applies to both. An edit distinguishes three cases: a field left out stays as it is, a value
 * replaces it, and null removes it where the schema allows null. Objects made with `plainObject`
 * drop unknown keys, while those made with `strictObject` refuse them.
 */
import { CALENDAR_SYSTEMS } from "#shared/constants/calendars.ts";
import { SUPPORTED_COUNTRIES } from "#shared/constants/countries.ts";
import { SUPPORTED_LANGUAGES } from "#shared/constants/languages.ts";
import { SMS_PROVIDERS } from "#shared/constants/messaging.ts";
import { PAPER_SIZES } from "#shared/constants/papers.ts";
import { PAYMENT_METHODS } from "#shared/constants/payments.ts";
import {
  assetRefSchema,
  commissionRateSchema,
  countSchema,
  enumOf,
  id,
  instagramHandleSchema,
  lineSchema,
  optionalLongTextSchema,
  plainObject,
  positiveCountSchema,
  shortTextSchema,
  strictObject,
  versioned,
} from "#shared/inputs/blocks.ts";
import { list } from "#shared/inputs/blocks/lists.ts";
import { currencyCodeSchema } from "#shared/inputs/blocks/money.ts";
import {
  businessLineWorkflowMapSchema,
  designerTicketPaperMapSchema,
  inventorySettingsSchema,
} from "#shared/inputs/brand-settings.ts";
import { z } from "#shared/inputs/zod.ts";

// ── Brands ───────────────────────────────────────────────────────────────────

/** The fields of a new brand. All but the calendar can be edited later, so a field added here becomes editable too. */
export const brandEditableFields = {
  name: shortTextSchema,
  defaultLanguageCode: enumOf(SUPPORTED_LANGUAGES),
  calendarSystem: enumOf(CALENDAR_SYSTEMS),
  enabledBusinessLines: list(lineSchema).min(1, "Enable at least one business line."),
  smsProvider: enumOf(SMS_PROVIDERS).optional(),
  /** 0 keeps the files for ever. */
  deliverableRetentionDays: countSchema.optional(),
  maxOfflineOrders: positiveCountSchema.optional(),
  businessLineWorkflow: businessLineWorkflowMapSchema.optional(),
  handDesignerCommissionRate: commissionRateSchema.optional(),
  instagramHandle: instagramHandleSchema,
  logo: assetRefSchema.optional(),
  reportFooterText: optionalLongTextSchema,
  showTerminalNameOnReceipt: z.boolean().optional(),
  customerReceiptPaper: z.enum(PAPER_SIZES).optional(),
  designerTicketPaper: designerTicketPaperMapSchema.optional(),
  defaultPaymentMethod: enumOf(PAYMENT_METHODS).optional(),
  inventorySettings: inventorySettingsSchema.optional(),
};

/** Head office checks which time zones the country allows. */
const timeZoneSchema = shortTextSchema.optional();

/**
 * Null is refused for the optional fields, since a new brand has nothing to remove.
 * `deliverableRetentionDays: 0` passes as a count, but `maxOfflineOrders: 0` is too small.
 */
export const createBrandSchema = plainObject({
  ...brandEditableFields,
  currencyCode: currencyCodeSchema,
  countryCode: enumOf(SUPPORTED_COUNTRIES),
  timeZone: timeZoneSchema,
  inventoryEnabled: z.boolean().optional(),
});

const fields = brandEditableFields;

/**
 * Lists its fields by hand: a new entry in `brandEditableFields` is accepted for a new brand at
 * once, but an edit drops it until it gets a line here. Calendar, currency, country and
 * `inventoryEnabled` are left out, so an edit that sends them succeeds without changing them. Use
 * `nullish` for a field that may be removed and `optional` for one that may only be replaced. A
 * blank `instagramHandle` is dropped and leaves the old one; null removes it.
 */
export const updateBrandSchema = plainObject({
  ...versioned("brand"),
  name: fields.name.optional(),
  defaultLanguageCode: fields.defaultLanguageCode.optional(),
  timeZone: timeZoneSchema,
  enabledBusinessLines: fields.enabledBusinessLines.optional(),
  smsProvider: fields.smsProvider,
  deliverableRetentionDays: fields.deliverableRetentionDays.nullish(),
  maxOfflineOrders: fields.maxOfflineOrders,
  businessLineWorkflow: fields.businessLineWorkflow,
  handDesignerCommissionRate: fields.handDesignerCommissionRate.nullish(),
  instagramHandle: fields.instagramHandle.nullish(),
  reportFooterText: fields.reportFooterText.nullish(),
  showTerminalNameOnReceipt: fields.showTerminalNameOnReceipt,
  logo: fields.logo.nullish(),
  customerReceiptPaper: fields.customerReceiptPaper.nullish(),
  designerTicketPaper: fields.designerTicketPaper.nullish(),
  defaultPaymentMethod: fields.defaultPaymentMethod,
  inventorySettings: fields.inventorySettings.nullish(),
});

// ── Switches and erasure ─────────────────────────────────────────────────────

/** The platform's administrators alone switch a brand's inventory. */
export const setBrandInventorySchema = plainObject({ enabled: z.boolean() });
/**
 * Strict, unlike the inventory switch above: `{ enabled: true, other: 1 }` is refused here, while
 * there `other` is dropped.
 */
export const setBrandQuickSwitchSchema = strictObject({ enabled: z.boolean() });
export const setBrandCrmSchema = strictObject({ enabled: z.boolean() });

/**
 * Checks form alone. `confirmName` can be any valid short text at this point, because comparing it
 * with the real name takes the stored brand.
 */
export const purgeBrandSchema = plainObject({
  id: id("brand"),
  /** The brand's name, typed again. */
  confirmName: shortTextSchema,
  eraseBeforeEligible: z.boolean().optional(),
});
