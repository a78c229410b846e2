import { MAX_EXTERNAL_REF_LENGTH } from "#shared/constants/products.ts";
import { fragment } from "#shared/schema/fragment.ts";

/** The ids of a product or a variant in external sales channels. */
export const externalRefsProperty = () =>
  fragment({
    type: "object",
    properties: { shopifyGid: { type: "string", maxLength: MAX_EXTERNAL_REF_LENGTH } },
    additionalProperties: false,
  });
