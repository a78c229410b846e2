import { FBR_POS_ID_MAX_LENGTH } from "#shared/constants/tax.ts";
import { fragment } from "#shared/schema/fragment.ts";
import { DEVICE_CODE_PATTERN, MAX_DEVICE_CODE_LENGTH } from "#shared/utils/codes.ts";

/** The prefix of every number that a terminal issues. */
export const deviceCodeProperty = (description: string) =>
  fragment({
    type: "string",
    minLength: 1,
    maxLength: MAX_DEVICE_CODE_LENGTH,
    pattern: DEVICE_CODE_PATTERN,
    description,
  });

/** The number under which a counter is registered with the tax authority. It is declared as a number: digits only. */
export const fbrPosIdProperty = (description: string) =>
  fragment({ type: "string", minLength: 1, maxLength: FBR_POS_ID_MAX_LENGTH, pattern: "^[0-9]+$", description });
