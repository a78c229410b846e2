/** A brand's automatic messages to its customers, and the accounts that send them. */
import {
  MAX_SMS_SENTENCE_LENGTH,
  SMS_READY_GRANULARITIES,
  type SmsMessageKind,
  unknownSmsTokens,
} from "#shared/constants/messaging.ts";
import { enumOf, optionalShortTextSchema, strictObject } from "#shared/inputs/blocks.ts";
import { optionalCustomerEmailSchema } from "#shared/inputs/customers.ts";
import { z } from "#shared/inputs/zod.ts";

const MAX_API_KEY_LENGTH = 500;

/**
 * Trimming comes first, so wording of spaces only becomes empty and gets the message for that. The
 * parsed value is the trimmed text, and the length limit counts that text.
 */
export const smsSentenceSchema = z
  .string()
  .trim()
  .min(1, "Message wording cannot be empty.")
  .max(MAX_SMS_SENTENCE_LENGTH)
  .refine(
    (sentence) => unknownSmsTokens(sentence).length === 0,
    "That wording names a placeholder that does not exist.",
  );

/**
 * `null` and an absent key stay distinct in the parsed value, so code that reads it must not treat
 * them alike.
 */
const ownWording = smsSentenceSchema.nullish();

/** `null` goes back to the built-in wording of that kind. */
export const messageTemplatesSchema = strictObject({
  welcome: ownWording,
  order_taken: ownWording,
  order_ready: ownWording,
  collection_reminder: ownWording,
  fbr_late_number: ownWording,
  trial_ready: ownWording,
  trial_reminder: ownWording,
} satisfies Record<SmsMessageKind, typeof ownWording>);

export const readyGranularitySchema = enumOf(SMS_READY_GRANULARITIES);

/**
 * Each setting is optional, so a request can carry just the ones that change. An unknown key is
 * refused, not dropped.
 */
export const updateMessagingSettingsSchema = strictObject({
  messageTemplates: messageTemplatesSchema.optional(),
  messagingEnabled: z.boolean().optional(),
  welcomeEnabled: z.boolean().optional(),
  orderTakenEnabled: z.boolean().optional(),
  orderReadyEnabled: z.boolean().optional(),
  trialReadyEnabled: z.boolean().optional(),
  includeTrackingLink: z.boolean().optional(),
  receiptEnabled: z.boolean().optional(),
  readyGranularity: readyGranularitySchema.optional(),
});

/**
 * A key that is sent must have content after trimming. A blank one is an error and does not count
 * as leaving the key out or removing it.
 */
export const updateSmsProviderSchema = strictObject({
  apiKey: z.string().trim().min(1, "An API key is required.").max(MAX_API_KEY_LENGTH).optional(),
  senderLine: optionalShortTextSchema,
  otpTemplateName: optionalShortTextSchema,
});

/**
 * For `replyToEmail`, a blank text is dropped from the result, while `null` is kept and means that
 * there is no address any more.
 */
export const updateEmailMessagingSchema = strictObject({
  messagingEnabled: z.boolean().optional(),
  messageTemplates: messageTemplatesSchema.optional(),
  replyToEmail: optionalCustomerEmailSchema.nullish(),
});
