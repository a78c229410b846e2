/** A brand's own WhatsApp account. */
import { strictObject } from "#shared/inputs/blocks.ts";
import { z } from "#shared/inputs/zod.ts";

const MAX_CREDENTIAL_LENGTH = 4096;

const metaId = z
  .string()
  .trim()
  .regex(/^[0-9]{5,30}$/, "Must be the numeric id Meta shows.");

/** Takes the code that Meta issues after the brand has given its consent there. */
export const connectWhatsAppSchema = strictObject({
  code: z.string().trim().min(1).max(MAX_CREDENTIAL_LENGTH),
  wabaId: metaId,
  phoneNumberId: metaId.optional(),
});

export const connectWhatsAppManuallySchema = strictObject({
  appId: metaId,
  appSecret: z
    .string()
    .trim()
    .regex(/^[0-9a-f]{32}$/i, "An app secret is 32 hexadecimal characters."),
  accessToken: z.string().trim().min(20, "That does not look like an access token.").max(MAX_CREDENTIAL_LENGTH),
  wabaId: metaId,
  phoneNumberId: metaId,
});

export const setWhatsAppAttestationSchema = strictObject({ attested: z.boolean() });

/** Meta validates the number. */
export const setWhatsAppPhoneSchema = strictObject({ phone: z.string().trim().min(7).max(30) });
