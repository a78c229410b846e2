/**
 * What every operation's input is made of. README.md beside this file says what the blocks have in common and lists those
 * of money, tax, lists and queries, which have files of their own.
 */
import { BUSINESS_LINES } from "#shared/constants/business-lines.ts";
import { US_PICKER_TIME_ZONES } from "#shared/constants/countries.ts";
import {
  MAX_LONG_TEXT_LENGTH,
  MAX_REASON_LENGTH,
  MAX_SHORT_TEXT_LENGTH,
  MAX_URL_LENGTH,
} from "#shared/constants/field-limits.ts";
import { z } from "#shared/inputs/zod.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { normalizePhoneForMatching } from "#shared/utils/phone.ts";
import { quantityFitsPrecision } from "#shared/utils/quantities.ts";
import { foldDigitsToAscii } from "#shared/utils/text-folding.ts";

/** Longer than a stored id may be: whether an id exists is for the operation to say, this only keeps out nonsense. */
export const MAX_ID_INPUT_LENGTH = 128;

// ── Objects ──────────────────────────────────────────────────────────────────

/** Drops the keys that it does not declare. */
export const plainObject = <const Shape extends z.core.$ZodLooseShape>(shape: Shape) => z.object(shape).check(settle);

/** Refuses the keys that it does not declare. */
export const strictObject = <const Shape extends z.core.$ZodLooseShape>(shape: Shape) =>
  z.strictObject(shape).check(settle);

/**
 * A field without a value, such as a blank text, leaves no key behind: a writer that lays the result over a stored
 * record would remove the field otherwise. And an undeclared key weighs as much as a value of the wrong type: the rules
 * of the objects around it are not run.
 */
function settle({ value, issues }: z.core.ParsePayload<object>): void {
  for (const [key, field] of Object.entries(value)) {
    if (field === undefined) Reflect.deleteProperty(value, key);
  }
  for (const [index, issue] of issues.entries()) {
    if (issue.code === "unrecognized_keys") issues[index] = { ...issue, continue: undefined };
  }
}

/** For an edit that may not be empty, refused as "nothing_to_change": `null` is a change, a blank text is none. */
export const changesSomething = (edit: object): boolean =>
  Object.keys(edit).some((key) => key !== "brandId" && key !== "expectedRevision");

// ── Builders ─────────────────────────────────────────────────────────────────

/** Runs the function on the raw input, then judges what it returned. Its parameter's type is the input's type. */
export const preprocess = z.preprocess;

/** Turns its input into a number first: query parameters arrive as text. */
export const number = z.coerce.number;

/** One of the codes that key the registry. A plain list of codes goes to `z.enum` instead. */
export const enumOf = <Code extends string>(registry: Readonly<Record<Code, unknown>>) => z.enum(keysOf(registry));

export function id(label = "id") {
  const message = `A valid ${label} is required.`;
  return z.string(message).min(1, message).max(MAX_ID_INPUT_LENGTH, message);
}

/** An untrimmed text that passes the check, with one message for whatever is wrong with it. */
export const brandedString = (check: z.ZodType, message: string) =>
  z.string(message).refine((value) => check.safeParse(value).success, message);

/** An empty or blank text is an absent one, before any check. */
export const optionalText = <Schema extends z.ZodType>(schema: Schema) =>
  preprocess(
    (value: z.input<Schema> | undefined): unknown =>
      typeof value === "string" && value.trim() === "" ? undefined : value,
    schema.optional(),
  );

/** Limits the decimal places. Checks by rounding, because a float division always leaves a remainder. */
export const decimals =
  (places: number, message?: string) =>
  (value: number, context: z.core.$RefinementCtx): void => {
    if (quantityFitsPrecision(value, places)) return;
    context.addIssue({ code: "not_multiple_of", origin: "number", divisor: 1 / 10 ** places, input: value, message });
  };

// ── Ids and versions ─────────────────────────────────────────────────────────

/** Created by the caller, so that a write sent twice is done once. */
export const clientIdSchema = brandedString(z.string().min(1).max(MAX_ID_INPUT_LENGTH), "A client id is required.");

/** The version of the record that the writer last read. */
export const expectedVersionSchema = z.int().min(1);

/** The fields by which every change names its record. */
export const versioned = (label: string) => ({ id: id(label), expectedVersion: expectedVersionSchema });

/** The fields by which head office's stock operations name a branch. */
export const branchShape = { brandId: id("brand").optional(), storeId: id("store") };

// ── Numbers ──────────────────────────────────────────────────────────────────

export const countSchema = z.int().min(0);
export const positiveCountSchema = z.int().min(1);
/** Fractions pass: some options are sold by length. */
export const optionQuantitySchema = z.number().positive();
/** A fraction, not a percentage. */
export const commissionRateSchema = z.number().min(0).max(1);

// ── Texts ────────────────────────────────────────────────────────────────────

export const shortTextSchema = z.string().trim().min(1).max(MAX_SHORT_TEXT_LENGTH);
export const longTextSchema = z.string().trim().max(MAX_LONG_TEXT_LENGTH);
export const optionalShortTextSchema = optionalText(shortTextSchema);
export const optionalLongTextSchema = optionalText(longTextSchema);
export const reasonSchema = z.string().trim().min(1, "A reason is required.").max(MAX_REASON_LENGTH);

/** Sign-in folds digits the same way, so that a name typed on a Persian keyboard finds its account. */
export const usernameSchema = z.string().overwrite(foldDigitsToAscii).trim().min(1).max(MAX_SHORT_TEXT_LENGTH);

export const assetRefSchema = plainObject({
  assetId: id("file"),
  fileName: optionalShortTextSchema,
  contentType: optionalShortTextSchema,
});

// ── Instants, days and places ────────────────────────────────────────────────

export const dateStringSchema = brandedString(z.iso.datetime(), "Must be a valid date and time.");
export const businessDateSchema = brandedString(z.iso.date(), "Must be a valid date.");
export const usTimeZoneSchema = z.enum(US_PICKER_TIME_ZONES, "Choose one of the US time zones.");
export const countryCodeSchema = z
  .string()
  .trim()
  .toUpperCase()
  .regex(/^[A-Z]{2}$/, "Use a two-letter country code, e.g. IR or PK.");
export const lineSchema = enumOf(BUSINESS_LINES);

// ── Ways to reach somebody ───────────────────────────────────────────────────

export const PHONE_REFUSAL = "A phone number must contain at least one digit.";

export const reducesToDigits = (text: string): boolean => normalizePhoneForMatching(text) !== "";

export const phoneSchema = z
  .string()
  .overwrite(foldDigitsToAscii)
  .trim()
  .min(1)
  .max(MAX_SHORT_TEXT_LENGTH)
  .refine(reducesToDigits, PHONE_REFUSAL);
export const optionalPhoneSchema = optionalText(phoneSchema);

export const customerContactEmailSchema = emailOf(z.string().trim());
export const customerEmailSchema = emailOf(z.string().trim().toLowerCase());

function emailOf(text: z.ZodString) {
  return text
    .max(MAX_SHORT_TEXT_LENGTH, "This email address is too long.")
    .regex(z.regexes.email, "Enter a valid email address.");
}

export const httpsUrlSchema = z.url({ protocol: /^https$/ }).max(MAX_URL_LENGTH);

/** Takes a handle or the address of a profile; keeps the handle, with its at sign. */
export const instagramHandleSchema = preprocess(
  (value: string | undefined): unknown => (typeof value === "string" ? instagramHandleIn(value) : value),
  z
    .string()
    .regex(
      /^@(?!\.)(?!.*\.\.)[a-z0-9._]{1,30}(?<!\.)$/,
      "An Instagram handle uses letters, numbers, dots and underscores only.",
    )
    .optional(),
);

function instagramHandleIn(text: string): string | undefined {
  const handle = text
    .trim()
    .replace(/^(?:https?:\/\/)?(?:www\.|m\.)?instagram\.com\//i, "")
    .replace(/[/?#].*$/s, "")
    .replace(/^@+/, "")
    .toLowerCase();
  return handle === "" ? undefined : `@${handle}`;
}
