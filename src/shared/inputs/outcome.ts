import type { z } from "#shared/inputs/zod.ts";

/**
 * For tests: the clean copy of an accepted input, or every issue of a refused one, as "path: message". An issue without a
 * message of ours shows the kind of its fault, such as "lines: too_big".
 */
export function outcomeOf(schema: z.ZodType, input: unknown): unknown {
  const result = schema.safeParse(input, { error: ({ code }) => code });
  if (result.success) return result.data;
  return result.error.issues.map(({ path, message }) => `${path.join(".")}: ${message}`);
}
