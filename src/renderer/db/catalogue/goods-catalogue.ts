import { combineLatest, map, type Observable } from "rxjs";
import type { SaleSource } from "#shared/business/stock/goods-verdicts.ts";
import { resolveVariantPrice } from "#shared/business/stock/variants.ts";
import type { ProductCategory } from "#shared/collections/product-category/product-category.schema.ts";
import type { ProductVariantStorePrice } from "#shared/collections/product-variant-store-price/product-variant-store-price.schema.ts";
import type { ProductVariant } from "#shared/collections/product-variant/product-variant.schema.ts";
import type { Product } from "#shared/collections/product/product.schema.ts";
import { compareText } from "#shared/utils/compare-text.ts";
import { foldDigitsToAscii, withoutDirectionMarks } from "#shared/utils/text-folding.ts";
import { keptForSession } from "#ui/db/branch-reads.ts";
import { type BarcodeIndex, buildBarcodeIndex } from "#ui/db/catalogue/barcodes.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** All goods of a brand that are not deleted, on sale or not, with one branch's prices. Never changed once built. */
export interface GoodsCatalogue {
  readonly products: ReadonlyMap<string, Product>;
  readonly variants: ReadonlyMap<string, ProductVariant>;
  /** In the order of their SKUs. */
  readonly variantsByProduct: ReadonlyMap<string, readonly ProductVariant[]>;
  readonly barcodes: BarcodeIndex;
  /** By variant id. A variant without an entry uses the brand's price. */
  readonly branchPrices: ReadonlyMap<string, ProductVariantStorePrice>;
  readonly categories: readonly ProductCategory[];
}

/** Read once per session and then updated from the change feed, so every subscriber gets it at once. */
export const goodsCatalogue$ = keptForSession((database, { brandId, storeId }): Observable<GoodsCatalogue> =>
  combineLatest([
    productsOf$(database, brandId),
    variantsOf$(database, brandId),
    branchPricesOf$(database, storeId),
    categoriesOf$(database, brandId),
  ]).pipe(map((documents) => assemble(...documents))),
);

export function assemble(
  productList: readonly Product[],
  variantList: readonly ProductVariant[],
  branchPrices: readonly ProductVariantStorePrice[],
  categories: readonly ProductCategory[],
): GoodsCatalogue {
  const products = new Map(productList.map((product) => [product.id, product]));
  const variantsByProduct = new Map<string, ProductVariant[]>();
  for (const variant of variantList) {
    const siblings = variantsByProduct.get(variant.productId);
    if (siblings) siblings.push(variant);
    else variantsByProduct.set(variant.productId, [variant]);
  }
  for (const siblings of variantsByProduct.values()) siblings.sort(bySku);
  return {
    products,
    variants: new Map(variantList.map((variant) => [variant.id, variant])),
    variantsByProduct,
    barcodes: buildBarcodeIndex(products, variantList),
    branchPrices: new Map(branchPrices.map((price) => [price.variantId, price])),
    categories,
  };
}

/** What the variant costs at the catalogue's branch. */
export const priceOf = (catalogue: GoodsCatalogue, variant: ProductVariant) =>
  resolveVariantPrice(variant, catalogue.branchPrices.get(variant.id));

/** `undefined` when the variant or its product is not in the catalogue. */
export function saleSourceOf(catalogue: GoodsCatalogue, variantId: string): SaleSource | undefined {
  const variant = catalogue.variants.get(variantId);
  const product = variant && catalogue.products.get(variant.productId);
  return product && { product, variant, branchPrice: catalogue.branchPrices.get(variantId) };
}

/** Also finds variants that are not on sale. Ignores letter case and the script of the digits. */
export function variantBySku(catalogue: GoodsCatalogue, typed: string): ProductVariant | undefined {
  const wanted = foldDigitsToAscii(withoutDirectionMarks(typed)).trim().toUpperCase();
  return [...catalogue.variants.values()].find(({ sku }) => sku.toUpperCase() === wanted);
}

const bySku = (a: ProductVariant, b: ProductVariant): number => compareText(a.sku, b.sku);

const BY_BRAND = ["deletedAt", "brandId"] as const;

const productsOf$ = (database: TillDatabase, brandId: string) =>
  database.products.find({ selector: { deletedAt: "", brandId }, index: BY_BRAND }).$;

const variantsOf$ = (database: TillDatabase, brandId: string) =>
  database.product_variants.find({ selector: { deletedAt: "", brandId }, index: BY_BRAND }).$;

/** Does not use the index that begins with `parentId`, which leaves out the top-level categories. */
const categoriesOf$ = (database: TillDatabase, brandId: string) =>
  database.product_categories.find({ selector: { deletedAt: "", brandId }, index: BY_BRAND }).$;

const branchPricesOf$ = (database: TillDatabase, storeId: string) =>
  database.product_variant_store_prices.find({
    selector: { deletedAt: "", storeId },
    index: ["deletedAt", "storeId", "variantId"],
  }).$;
