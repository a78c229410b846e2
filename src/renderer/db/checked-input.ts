import { toAppError } from "#shared/errors.ts";
import type { z } from "#shared/inputs/zod.ts";

/**
 * Returns the input as its schema parses it. Throws an `AppError` with one item for each invalid field. A field that the
 * schema lacks does not compile, because it would be dropped without a word.
 */
export function checkedInput<Schema extends z.ZodType, Input extends ReadOnly<z.input<Schema>>>(
  schema: Schema,
  input: Input & Without<Exclude<keyof Input, keyof z.input<Schema>>>,
): z.output<Schema> {
  const { data, error } = schema.safeParse(input);
  if (error) throw toAppError(error);
  return data;
}

/** Zod's input types have mutable arrays; documents and screen state are read-only. */
type ReadOnly<T> = T extends object ? { readonly [K in keyof T]: ReadOnly<T[K]> } : T;

type Without<Names extends PropertyKey> = { readonly [Name in Names]?: never };
