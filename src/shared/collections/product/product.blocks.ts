import { MAX_EXTERNAL_REF_LENGTH } from "#shared/constants/products.ts";
import { fragment } from "#shared/schema/fragment.ts";

/** What a product or a variant is called in the sales channels outside the system. */
export const externalRefsProperty = () =>
  fragment({
    type: "object",
    properties: { shopifyGid: { type: "string", maxLength: MAX_EXTERNAL_REF_LENGTH } },
    additionalProperties: false,
  });
