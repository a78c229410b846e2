/** The names with which each terminal looks up images in its local folders. Neither can escape those folders. */
import {
  MAX_TAPPE_CODE_LENGTH,
  MAX_TAPPE_LIBRARY_LENGTH,
  TAPPE_CODE_PATTERN,
  TAPPE_LIBRARY_PATTERN,
} from "#shared/constants/patterns.ts";
import { z } from "#shared/inputs/zod.ts";

export const imageLibrary = (refusal: string) => nameOf(TAPPE_LIBRARY_PATTERN, MAX_TAPPE_LIBRARY_LENGTH, refusal);

export const imageLibrarySchema = imageLibrary(
  "Use lower-case letters, digits and hyphens only — this is a name, not a path.",
);

export const imageCodeSchema = nameOf(
  TAPPE_CODE_PATTERN,
  MAX_TAPPE_CODE_LENGTH,
  "A code cannot contain a slash, a backslash or a dot.",
);

/** `refusal` is the message for invalid characters. An empty name gets only the length error. */
function nameOf(pattern: string, maxLength: number, refusal: string) {
  const expression = new RegExp(pattern);
  return z
    .string()
    .trim()
    .min(1)
    .max(maxLength)
    .refine((name) => name === "" || expression.test(name), refusal);
}
