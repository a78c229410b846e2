/** Inputs for alerts, which head office raises and stores: their triggers, recipients, channels and actions. */
import { ALERT_KINDS, ALERT_MAX_EXTRAS_PER_TYPE, ALERT_TYPES } from "#shared/constants/alerts.ts";
import { MAX_WEEKLY_DAYS_OFF } from "#shared/constants/calendars.ts";
import { timeOfDaySchema, weekdaySchema } from "#shared/inputs/attendance.ts";
import { countSchema, enumOf, id, plainObject, strictObject } from "#shared/inputs/blocks.ts";
import { duplicates, eachOnce, list } from "#shared/inputs/blocks/lists.ts";
import { queryLimit } from "#shared/inputs/blocks/queries.ts";
import { isAllowedPushEndpoint } from "#shared/inputs/push-endpoint.ts";
import { z } from "#shared/inputs/zod.ts";

export const alertTypeSchema = enumOf(ALERT_TYPES);

const uniqueTypes = list(alertTypeSchema).refine((types) => !duplicates(types), "An alert type is listed twice.");

// ── Alert triggers ───────────────────────────────────────────────────────────

const hourSchema = z.int().min(0).max(23);
/** In minor units of the brand's currency. */
const amountSchema = countSchema;
const silentHoursSchema = z.int().min(1).max(720);

export const alertThresholdsSchema = strictObject({
  refund: amountSchema.optional(),
  cashDifference: amountSchema.optional(),
  discountPercent: z.int().min(1).max(100).optional(),
  dayCloseByHour: hourSchema.optional(),
  lateRollupHour: hourSchema.optional(),
  tillSilentHours: silentHoursSchema.optional(),
  /** For a branch that has one terminal only. */
  tillSilentSingleDeviceHours: silentHoursSchema.optional(),
});

export const weeklyDaysOffSchema = list(weekdaySchema)
  .max(MAX_WEEKLY_DAYS_OFF)
  .refine((days) => !duplicates(days), "A weekday is listed twice.");

export const updateAlertSettingsSchema = plainObject({
  /** Whether the channels that cost money are on at all. */
  channels: plainObject({ email: z.boolean(), whatsapp: z.boolean() }),
  paidTypes: plainObject({ email: uniqueTypes, whatsapp: uniqueTypes }),
  /** Extra recipients for each alert type. */
  extras: z.partialRecord(alertTypeSchema, list(id("user")).max(ALERT_MAX_EXTRAS_PER_TYPE).superRefine(eachOnce)),
  thresholds: alertThresholdsSchema,
});

export const updateAlertThresholdsSchema = plainObject({
  thresholds: alertThresholdsSchema,
  closedWeekdays: weeklyDaysOffSchema.optional(),
});

export const branchDaysOffSchema = plainObject({
  usesBrandDaysOff: z.boolean(),
  closedWeekdays: weeklyDaysOffSchema,
});

export const brandDaysOffSchema = plainObject({ daysOff: weeklyDaysOffSchema });

// ── How an alert reaches somebody ────────────────────────────────────────────

/** May run over midnight. */
export const quietHoursSchema = strictObject({ from: timeOfDaySchema, to: timeOfDaySchema }).refine(
  ({ from, to }) => from !== to,
  { error: "quiet_hours_empty", path: ["to"] },
);

/** Absent fields are left unchanged. */
export const updateAlertPreferencesSchema = plainObject({
  muted: uniqueTypes,
  pushMuted: uniqueTypes.optional(),
  quietHours: quietHoursSchema.nullish(),
  emailModes: z.partialRecord(alertTypeSchema, z.enum(["instant", "summary", "off"])).optional(),
  summaryAt: timeOfDaySchema.nullish(),
});

/** The longest address that mail can be sent to. */
const MAX_EMAIL_ADDRESS_LENGTH = 254;

export const alertEmailAddressSchema = z.string().trim().toLowerCase().max(MAX_EMAIL_ADDRESS_LENGTH).check(z.email());

export const setAlertEmailSchema = strictObject({ address: alertEmailAddressSchema });

/** The token from a link in an alert e-mail. */
export const alertEmailTokenSchema = strictObject({ token: z.string().min(16).max(512) });

const PUSH_KEY_REFUSAL = "A push key is base64url.";
export const pushKeySchema = z
  .string()
  .max(256, PUSH_KEY_REFUSAL)
  .regex(/^[A-Za-z0-9_-]+=*$/, PUSH_KEY_REFUSAL);

const MAX_PUSH_ENDPOINT_LENGTH = 1024;

/** Takes a browser's subscription as it is. */
export const subscribePushSchema = plainObject({
  endpoint: z.string().max(MAX_PUSH_ENDPOINT_LENGTH).refine(isAllowedPushEndpoint, "push_endpoint_not_allowed"),
  keys: plainObject({ p256dh: pushKeySchema, auth: pushKeySchema }),
});

export const unsubscribePushSchema = strictObject({ endpoint: z.string().min(1).max(MAX_PUSH_ENDPOINT_LENGTH) });

// ── Lists and actions ────────────────────────────────────────────────────────

const MAX_PAGE = 100;
const DEFAULT_PAGE = 50;
const pageMarkSchema = z.string().max(512).optional();

export const listAlertsSchema = plainObject({
  state: z.enum(["open", "all"]).optional(),
  /** Each person has their own archive. */
  archived: z.enum(["hide", "only"]).optional(),
  kind: z.enum(ALERT_KINDS).optional(),
  storeId: id("branch").optional(),
  /** Selects the next page. `before` selects the previous one. */
  cursor: pageMarkSchema,
  before: pageMarkSchema,
  limit: queryLimit(MAX_PAGE).default(DEFAULT_PAGE),
});

/** Whose alerts a terminal asks for or acts on. */
export const alertUserSchema = strictObject({ userId: id("user") });

export const alertHistorySchema = strictObject({ userId: id("user"), view: z.enum(["handled", "archived"]) });

export const alertActionSchema = z.enum(["read", "review", "archive"]);
