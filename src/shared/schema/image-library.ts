import { fragment } from "#shared/schema/fragment.ts";

/**
 * An image is asked for by the name of its library and its code in it. Each terminal maps the name to a folder of its
 * own, so neither may hold anything that could lead out of that folder. The patterns stand in the document schemas
 * because documents that arrive by replication pass no other check.
 */
export const IMAGE_LIBRARY_PATTERN = "^[a-z0-9-]+$";
export const MAX_IMAGE_LIBRARY_LENGTH = 64;
export const IMAGE_CODE_PATTERN = String.raw`^[^/\\.]+$`;
export const MAX_IMAGE_CODE_LENGTH = 64;

export const imageLibraryProperty = (description: string) =>
  fragment({
    type: "string",
    minLength: 1,
    maxLength: MAX_IMAGE_LIBRARY_LENGTH,
    pattern: IMAGE_LIBRARY_PATTERN,
    description,
  });

export const imageCodeProperty = (description: string) =>
  fragment({
    type: "string",
    minLength: 1,
    maxLength: MAX_IMAGE_CODE_LENGTH,
    pattern: IMAGE_CODE_PATTERN,
    description,
  });
