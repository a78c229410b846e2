import { CONSENT_SOURCES, CONSENT_STATES, MAX_TAG_LENGTH, MAX_TAGS_PER_CUSTOMER } from "#shared/constants/messaging.ts";
import {
  clientIdSchema,
  customerContactEmailSchema,
  id,
  optionalLongTextSchema,
  optionalPhoneSchema,
  optionalShortTextSchema,
  optionalText,
  phoneSchema,
  plainObject,
  shortTextSchema,
  strictObject,
  versioned,
} from "#shared/inputs/blocks.ts";
import { list } from "#shared/inputs/blocks/lists.ts";
import { businessBuyerSchema } from "#shared/inputs/blocks/tax.ts";
import { z } from "#shared/inputs/zod.ts";
import { hasVisibleText } from "#shared/utils/text-folding.ts";

/** The writer checks whether the brand's country offers customer e-mail. */
export const optionalCustomerEmailSchema = optionalText(customerContactEmailSchema);

/** Tags arrive as typed and are tidied before the stored limits apply, so the input limits are this much wider. */
const TYPED_LIMIT_FACTOR = 4;
export const typedTagSchema = z.string().max(TYPED_LIMIT_FACTOR * MAX_TAG_LENGTH);

/** An absent or empty name is left to the schema around it, which reports it once. */
const isNamed = (name: string | undefined): boolean => !name || hasVisibleText(name);
const NAME_REQUIRED = "A name must have a visible character.";

export const createCustomerSchema = plainObject({
  clientCustomerId: clientIdSchema,
  brandId: id("brand"),
  name: shortTextSchema.refine(isNamed, NAME_REQUIRED),
  phone: phoneSchema,
  address: optionalLongTextSchema,
  notes: optionalLongTextSchema,
  email: optionalCustomerEmailSchema,
  businessBuyer: businessBuyerSchema.optional(),
});

/** Address and notes do not accept null here, because the terminal's writer removes them itself. */
export const updateCustomerSchema = plainObject({
  ...versioned("customer"),
  name: optionalShortTextSchema.refine(isNamed, NAME_REQUIRED),
  phone: optionalPhoneSchema,
  address: optionalLongTextSchema,
  notes: optionalLongTextSchema,
  email: optionalCustomerEmailSchema.nullish(),
  /** Replaces the stored list. */
  tags: list(typedTagSchema)
    .max(TYPED_LIMIT_FACTOR * MAX_TAGS_PER_CUSTOMER)
    .nullish(),
  /** Appended to the customer's consent history. */
  consent: strictObject({
    state: z.enum(CONSENT_STATES),
    source: z.enum(CONSENT_SOURCES).exclude(["stop_reply"]),
  }).optional(),
  businessBuyer: businessBuyerSchema.nullish(),
});
