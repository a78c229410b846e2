import type { Money } from "#shared/utils/money.ts";

interface PriceFields {
  readonly price: Money;
  /** The previous price, shown beside the current one. */
  readonly compareAtPrice?: Money;
}

/** The variant's option values, as in "Large / Red"; `undefined` for a product without options. */
export function variantLabelFor(
  product: {
    readonly options: readonly { readonly values: readonly { readonly id: string; readonly label: string }[] }[];
  },
  variant: { readonly optionValueIds: readonly string[] },
): string | undefined {
  const values = product.options.flatMap((option) => option.values);
  const labels = variant.optionValueIds.flatMap((id) => values.find((value) => value.id === id)?.label ?? []);
  return labels.length > 0 ? labels.join(" / ") : undefined;
}

/** A branch's own price also replaces the variant's compare-at price, even if it has none. */
export function resolveVariantPrice(variant: PriceFields, branchPrice: PriceFields | undefined): PriceFields {
  const { price, compareAtPrice } = branchPrice ?? variant;
  return { price, ...(compareAtPrice && { compareAtPrice }) };
}

/** Whether the pair is valid; amounts that are missing or in two currencies are not compared. */
export const compareAtPriceIsAbovePrice = (price: Money | undefined, compareAtPrice: Money | undefined): boolean =>
  price === undefined ||
  compareAtPrice === undefined ||
  price.currencyCode !== compareAtPrice.currencyCode ||
  compareAtPrice.amount > price.amount;
