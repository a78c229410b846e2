import {
  MAX_TAPPE_CODE_LENGTH,
  MAX_TAPPE_LIBRARY_LENGTH,
  TAPPE_CODE_PATTERN,
  TAPPE_LIBRARY_PATTERN,
} from "#shared/constants/patterns.ts";
import { fragment } from "#shared/schema/fragment.ts";

/*
 * An image or a pattern tile is identified by a library name and a code. Each terminal maps the name to a local folder,
 * so neither may contain anything that could escape that folder. The patterns are in the document schemas because
 * replicated documents pass no other check.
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
