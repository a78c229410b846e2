import { MAX_STOCK_QUANTITY } from "#shared/constants/stock.ts";
import { fragment } from "#shared/schema/fragment.ts";

/** In the product's own unit, without a sign. Zero passes here and is refused where the amount must be positive. */
export const stockQuantityProperty = (description: string) =>
  fragment({ type: "number", minimum: 0, maximum: MAX_STOCK_QUANTITY, description });
