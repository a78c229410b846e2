import type { z } from "#shared/inputs/zod.ts";

/**
 * For tests. Returns the parsed copy of a valid input, or every issue of an invalid one as "path: message". An issue
 * without a custom message shows its code, such as "lines: too_big".
 */
export function outcomeOf(schema: z.ZodType, input: unknown): unknown {
  const result = schema.safeParse(input, { error: ({ code }) => code });
  if (result.success) return result.data;
  return result.error.issues.map(({ path, message }) => `${path.join(".")}: ${message}`);
}
