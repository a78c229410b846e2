import {
  MAX_TAPPE_CODE_LENGTH,
  MAX_TAPPE_LIBRARY_LENGTH,
  TAPPE_CODE_PATTERN,
  TAPPE_LIBRARY_PATTERN,
} from "#shared/constants/patterns.ts";
import { fragment } from "#shared/schema/fragment.ts";

/*
 * An image is asked for by the name of its library and its code in it, and a pattern tile by the same two. Each terminal
 * maps the name to a folder of its own, so neither may hold anything that could lead out of that folder. The patterns
 * stand in the document schemas because documents that arrive by replication pass no other check.
 */

export const imageLibraryProperty = (description: string) =>
  fragment({
    type: "string",
    minLength: 1,
    maxLength: MAX_TAPPE_LIBRARY_LENGTH,
    pattern: TAPPE_LIBRARY_PATTERN,
    description,
  });

export const imageCodeProperty = (description: string) =>
  fragment({
    type: "string",
    minLength: 1,
    maxLength: MAX_TAPPE_CODE_LENGTH,
    pattern: TAPPE_CODE_PATTERN,
    description,
  });
