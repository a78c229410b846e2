import { toAppError } from "#shared/errors.ts";
import type { z } from "#shared/inputs/zod.ts";

/** Returns the input as its schema parses it. Throws an `AppError` with one item for each invalid field. */
export function checkedInput<Schema extends z.ZodType>(
  schema: Schema,
  input: ReadOnly<z.input<Schema>>,
): z.output<Schema> {
  const { data, error } = schema.safeParse(input);
  if (error) throw toAppError(error);
  return data;
}

/** Zod's input types have mutable arrays; documents and screen state are read-only. */
type ReadOnly<T> = T extends object ? { readonly [K in keyof T]: ReadOnly<T[K]> } : T;
