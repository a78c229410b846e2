/** By these names each terminal looks for images in folders of its own. Neither can lead out of them. */
import { z } from "#shared/inputs/zod.ts";
import {
  IMAGE_CODE_PATTERN,
  IMAGE_LIBRARY_PATTERN,
  MAX_IMAGE_CODE_LENGTH,
  MAX_IMAGE_LIBRARY_LENGTH,
} from "#shared/schema/image-library.ts";

export const imageLibrary = (refusal: string) => nameOf(IMAGE_LIBRARY_PATTERN, MAX_IMAGE_LIBRARY_LENGTH, refusal);

export const imageCodeSchema = nameOf(
  IMAGE_CODE_PATTERN,
  MAX_IMAGE_CODE_LENGTH,
  "A code cannot contain a slash, a backslash or a dot.",
);

/** The refusal is about its characters: an empty name is refused for its length alone. */
function nameOf(pattern: string, maxLength: number, refusal: string) {
  const expression = new RegExp(pattern);
  return z
    .string()
    .trim()
    .min(1)
    .max(maxLength)
    .refine((name) => name === "" || expression.test(name), refusal);
}
