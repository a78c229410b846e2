import { fragment } from "#shared/schema/fragment.ts";
import { TRACKING_TOKEN_LENGTH, TRACKING_TOKEN_PATTERN } from "#shared/utils/codes.ts";

/** Drafts hold their order's token in the same shape, so that a malformed one is refused before the order is written. */
export const trackingTokenProperty = () =>
  fragment({
    type: "string",
    minLength: TRACKING_TOKEN_LENGTH,
    maxLength: TRACKING_TOKEN_LENGTH,
    pattern: TRACKING_TOKEN_PATTERN,
    description: "Cannot be guessed; printed as a QR code by which the customer follows the order.",
  });
