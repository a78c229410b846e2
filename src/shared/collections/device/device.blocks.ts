import { fragment } from "#shared/schema/fragment.ts";
import { DEVICE_CODE_PATTERN, MAX_DEVICE_CODE_LENGTH } from "#shared/utils/codes.ts";

/** The prefix of every number that a terminal hands out. */
export const deviceCodeProperty = (description: string) =>
  fragment({
    type: "string",
    minLength: 1,
    maxLength: MAX_DEVICE_CODE_LENGTH,
    pattern: DEVICE_CODE_PATTERN,
    description,
  });
