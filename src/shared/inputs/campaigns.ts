/** Offers sent to a group of customers. To change or send a campaign, its id goes in the URL. */
import {
  BUILT_IN_GROUPS,
  CAMPAIGN_NAME_TOKEN,
  MAX_CAMPAIGN_BODY,
  MAX_CAMPAIGN_BUTTON_LABEL,
} from "#shared/constants/messaging.ts";
import {
  countSchema,
  dateStringSchema,
  expectedVersionSchema,
  shortTextSchema,
  strictObject,
} from "#shared/inputs/blocks.ts";
import { z } from "#shared/inputs/zod.ts";

const MAX_BUTTON_VALUE_LENGTH = 2000;

/**
 * Trimming comes first, so a token followed only by spaces still counts as the end of the message.
 * Splitting on the token yields one part more than its occurrences: none gives 1 part, one gives
 * 2, and two give 3, which is refused.
 */
export const campaignBodySchema = z
  .string()
  .trim()
  .min(1)
  .max(MAX_CAMPAIGN_BODY)
  .refine((body) => body.split(CAMPAIGN_NAME_TOKEN).length <= 2, `Use ${CAMPAIGN_NAME_TOKEN} at most once.`)
  .refine(
    (body) => !body.startsWith(CAMPAIGN_NAME_TOKEN) && !body.endsWith(CAMPAIGN_NAME_TOKEN),
    `The message cannot begin or end with ${CAMPAIGN_NAME_TOKEN}.`,
  );

const isWebsite = (value: string): boolean => !/\s/.test(value) && /^https:\/\/[^/]+\../.test(value);
const isInternationalNumber = (value: string): boolean => /^\+[0-9]{8,15}$/.test(value);

/**
 * The kind decides which test the trimmed value must pass, and a failure is reported on the value,
 * not on the whole button.
 */
export const campaignButtonSchema = strictObject({
  kind: z.enum(["url", "call"]),
  label: z.string().trim().min(1).max(MAX_CAMPAIGN_BUTTON_LABEL),
  value: z.string().trim().min(1).max(MAX_BUTTON_VALUE_LENGTH),
}).refine(({ kind, value }) => (kind === "url" ? isWebsite(value) : isInternationalNumber(value)), {
  error: "A website starts with https://; a phone number with + and the country code.",
  path: ["value"],
});

/**
 * The two comparisons must differ, so sending neither group fails just as sending both does.
 */
export const campaignGroupRefSchema = strictObject({
  builtIn: z.enum(BUILT_IN_GROUPS).optional(),
  savedId: z
    .string()
    .regex(/^[0-9A-HJKMNP-TV-Z]{26}$/)
    .optional(),
}).refine(({ builtIn, savedId }) => (builtIn === undefined) !== (savedId === undefined), "Choose exactly one group.");

export const createCampaignSchema = strictObject({
  name: shortTextSchema,
  body: campaignBodySchema,
  button: campaignButtonSchema.optional(),
  groupRef: campaignGroupRefSchema.optional(),
});

/**
 * The name and body may be left out but not nulled. The button and group also accept null, which
 * stays distinct from an absent key.
 */
export const updateCampaignSchema = strictObject({
  name: shortTextSchema.optional(),
  body: campaignBodySchema.optional(),
  button: campaignButtonSchema.nullish(),
  groupRef: campaignGroupRefSchema.nullish(),
  expectedVersion: expectedVersionSchema,
});

export const sendCampaignSchema = strictObject({
  /**
   * The number of recipients shown to the sender. 0 passes here: head office refuses it after checking the template.
   */
  recipients: countSchema,
  /** Absent: now. */
  sendAt: dateStringSchema.optional(),
  expectedVersion: expectedVersionSchema,
});
