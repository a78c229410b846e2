/*
 * Turns scanned text into a verdict on one variant. The index maps stored barcodes to a variant
 * and its product; a lookup normalises the scan first, then judges the product and last the
 * variant, so a known barcode that is not on sale still names its goods.
 */
import type { ProductVariant } from "#shared/collections/product-variant/product-variant.schema.ts";
import type { Product } from "#shared/collections/product/product.schema.ts";
import { ean13Of } from "#shared/utils/codes.ts";
import { foldDigitsToAscii, withoutDirectionMarks } from "#shared/utils/text-folding.ts";

export type BarcodeIndex = ReadonlyMap<string, { readonly variant: ProductVariant; readonly product?: Product }>;

export type BarcodeVerdict =
  | { readonly kind: "found"; readonly variant: ProductVariant; readonly product: Product }
  | {
      readonly kind: "not_on_sale";
      readonly variant: ProductVariant;
      readonly product?: Product;
      readonly why: "product_not_active" | "variant_inactive";
    }
  | { readonly kind: "unknown"; readonly scanned: string };

export function buildBarcodeIndex(
  products: ReadonlyMap<string, Product>,
  variants: readonly ProductVariant[],
): BarcodeIndex {
  return new Map(
    variants.flatMap((variant) => {
      const entry = { variant, product: products.get(variant.productId) };
      // A variant without barcodes adds nothing. If two variants share a value, the later one in
      // `variants` wins.
      return variant.barcodes.map(({ value }) => [value, entry] as const);
    }),
  );
}

/** A scanner types through the current keyboard layout, so its digits may be Persian. */
export function resolveBarcode(index: BarcodeIndex, text: string): BarcodeVerdict {
  const scanned = ean13Of(foldDigitsToAscii(withoutDirectionMarks(text)).replace(/\s/g, ""));
  const entry = index.get(scanned);
  if (!entry) return { kind: "unknown", scanned };
  const { variant, product } = entry;
  // A missing product also stops here, so below this line `product` is defined, as "found"
  // requires. If both are inactive, the product is the reason given.
  if (product?.status !== "active") return { kind: "not_on_sale", variant, product, why: "product_not_active" };
  if (!variant.active) return { kind: "not_on_sale", variant, product, why: "variant_inactive" };
  return { kind: "found", variant, product };
}
