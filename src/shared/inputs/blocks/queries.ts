/** Fields of queries, which arrive as text. */
import { number } from "#shared/inputs/blocks.ts";
import { z } from "#shared/inputs/zod.ts";

const MAX_PAGE = 500;
const MAX_CURSOR_LENGTH = 512;

export const queryLimit = (max: number) => number().int().min(1).max(max).optional();

/** Opaque: only the server that issued it can read it. */
export const queryCursorSchema = z.string().min(1).max(MAX_CURSOR_LENGTH).optional();

/** The fields by which a list is read in pages. */
export const queryPage = (maxLimit = MAX_PAGE) => ({ limit: queryLimit(maxLimit), cursor: queryCursorSchema });

/** A filter that is either true or omitted. */
export const onlyTrueSchema = z
  .literal("true")
  .transform(() => true as const)
  .optional();

const trueOrFalseSchema = z.stringbool({ truthy: ["true"], falsy: ["false"], case: "sensitive" });

/** An optional filter that is true or false. */
export const queryFlag = trueOrFalseSchema.optional();

/** A form field that is sent beside a file. */
export const multipartFlag = (fallback: boolean) => trueOrFalseSchema.default(fallback);

/** Splits a text at commas, trims the parts, drops empty and repeated ones, and validates the result as a list. */
export const commaList = <Schema extends z.ZodType<unknown, string[]>>(schema: Schema) =>
  z
    .string()
    .transform((text) => [...new Set(text.split(",").map((part) => part.trim()))].filter((part) => part !== ""))
    .pipe(schema);

/** Business dates sort as text. */
export const datesInOrder = ({ from, to }: { readonly from?: string; readonly to?: string }): boolean =>
  from === undefined || to === undefined || from <= to;
