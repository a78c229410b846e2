import { toAppError } from "#shared/errors.ts";
import type { z } from "#shared/inputs/zod.ts";

/** What a person entered, tidied by its schema; or a refusal with one item for each bad field. */
export function checkedInput<Schema extends z.ZodType>(
  schema: Schema,
  input: ReadOnly<z.input<Schema>>,
): z.output<Schema> {
  const { data, error } = schema.safeParse(input);
  if (error) throw toAppError(error);
  return data;
}

/** The schemas' types allow writing to their lists; what stands in documents and screens is never written to. */
type ReadOnly<T> = T extends object ? { readonly [K in keyof T]: ReadOnly<T[K]> } : T;
