import { variantLabelFor } from "#shared/business/stock/variants.ts";
import type { ProductVariant } from "#shared/collections/product-variant/product-variant.schema.ts";
import type { Product } from "#shared/collections/product/product.schema.ts";
import type { ProductUnit } from "#shared/constants/products.ts";
import { ean13Of } from "#shared/utils/codes.ts";
import type { Money } from "#shared/utils/money.ts";
import { sumStockQuantities } from "#shared/utils/quantities.ts";
import { foldDigitsToAscii, foldLettersForMatching, withoutDirectionMarks } from "#shared/utils/text-folding.ts";
import { categoryScope } from "#ui/db/catalogue/categories.ts";
import { type GoodsCatalogue, priceOf } from "#ui/db/catalogue/goods-catalogue.ts";
import type { OnHandByVariant } from "#ui/db/stock/on-hand.ts";

const GOODS_SEARCH_LIMIT = 40;

export interface GoodsQuery {
  /** As typed. Every word must be found, in the product's title or code or in the variant's SKU, label or barcodes. */
  readonly text: string;
  readonly categoryId?: string;
  readonly unit?: ProductUnit;
}

export interface GoodsHit {
  readonly product: Product;
  /** The active ones, in the order of their SKUs. */
  readonly variants: readonly ProductVariant[];
  readonly matched: readonly ProductVariant[];
  /** The variant whose SKU or barcode is the whole query. */
  readonly exact?: ProductVariant;
  readonly priceFrom: Money;
  readonly priceTo: Money;
  /** The total of the tracked variants. `null` when none is tracked. */
  readonly onHand: number | null;
  readonly stock: "untracked" | "in" | "out";
}

export interface GoodsSearchResult {
  readonly hits: readonly GoodsHit[];
  readonly total: number;
  /** More products matched than `hits` holds. */
  readonly capped: boolean;
}

/**
 * Ranks an exact SKU or barcode first and what is out of stock last; within those, titles that begin with the first
 * word come first, then alphabetical order. Fast enough for every key press.
 */
export function searchGoods(
  catalogue: GoodsCatalogue,
  onHand: OnHandByVariant,
  { text, categoryId, unit }: GoodsQuery,
): GoodsSearchResult {
  const wanted = searchKeysOf(text);
  const scope = categoryId === undefined ? undefined : categoryScope(catalogue.categories, categoryId);
  const matches = keysFor(catalogue).flatMap((keys) => {
    const { categoryId: filedUnder, unit: soldBy } = keys.product;
    if (scope && (filedUnder === undefined || !scope.has(filedUnder))) return [];
    if (unit && unit !== soldBy) return [];
    return matchOf(keys, wanted, onHand) ?? [];
  });
  // The keys are in the order of the titles, and the sort is stable.
  const best = matches.sort((a, b) => a.rank - b.rank).slice(0, GOODS_SEARCH_LIMIT);
  return {
    hits: best.map((match) => hitOf(match, catalogue, onHand)),
    total: matches.length,
    capped: matches.length > GOODS_SEARCH_LIMIT,
  };
}

interface SearchKeys {
  readonly terms: readonly string[];
  readonly sku: string;
  readonly barcode: string;
}

function searchKeysOf(text: string): SearchKeys {
  const typed = withoutDirectionMarks(text);
  const folded = foldLettersForMatching(typed);
  return {
    terms: folded === "" ? [] : folded.split(" "),
    sku: folded,
    barcode: ean13Of(foldDigitsToAscii(typed).trim()),
  };
}

interface Match extends Pick<GoodsHit, "product" | "variants" | "matched" | "exact" | "stock"> {
  readonly rank: number;
}

function matchOf(keys: ProductKeys, { terms, sku, barcode }: SearchKeys, onHand: OnHandByVariant): Match | undefined {
  const open = terms.filter((term) => !keys.key.includes(term));
  const matched = keys.variantKeys.filter(({ key }) => open.every((term) => key.includes(term)));
  if (matched.length === 0) return undefined;

  const exact = matched.find(
    (one) => one.sku === sku || one.variant.barcodes.some(({ value }) => value === barcode),
  )?.variant;
  const { product, variants } = keys;
  const stock = stockOf(variants, onHand);
  const band = exact ? 0 : stock === "out" ? 2 : 1;
  const hasPrefix = terms[0] !== undefined && keys.title.startsWith(terms[0]);
  const rank = band * 2 + (hasPrefix ? 0 : 1);
  return { product, variants, matched: matched.map(({ variant }) => variant), exact, stock, rank };
}

function stockOf(variants: readonly ProductVariant[], onHand: OnHandByVariant): GoodsHit["stock"] {
  if (!variants.some(({ tracked }) => tracked)) return "untracked";
  return variants.some(({ id, tracked }) => !tracked || (onHand.get(id) ?? 0) > 0) ? "in" : "out";
}

function hitOf({ rank: _rank, ...match }: Match, catalogue: GoodsCatalogue, onHand: OnHandByVariant): GoodsHit {
  const prices = match.variants.map((variant) => priceOf(catalogue, variant).price);
  const tracked = match.variants.filter((variant) => variant.tracked);
  return {
    ...match,
    priceFrom: prices.reduce((lowest, price) => (price.amount < lowest.amount ? price : lowest)),
    priceTo: prices.reduce((highest, price) => (price.amount > highest.amount ? price : highest)),
    onHand: tracked.length === 0 ? null : sumStockQuantities(tracked.map(({ id }) => onHand.get(id) ?? 0)),
  };
}

/** A product on sale, with its texts folded for matching. */
interface ProductKeys {
  readonly product: Product;
  readonly title: string;
  readonly key: string;
  readonly variants: readonly ProductVariant[];
  readonly variantKeys: readonly { readonly variant: ProductVariant; readonly sku: string; readonly key: string }[];
}

const searchKeys = new WeakMap<GoodsCatalogue, readonly ProductKeys[]>();

/** Folded and sorted by title once per catalogue. */
function keysFor(catalogue: GoodsCatalogue): readonly ProductKeys[] {
  let keys = searchKeys.get(catalogue);
  if (!keys) {
    const alphabet = new Intl.Collator();
    keys = [...catalogue.products.values()]
      .filter(({ status }) => status === "active")
      .sort((a, b) => alphabet.compare(a.title, b.title))
      .map((product) => keysOf(product, catalogue.variantsByProduct.get(product.id) ?? []));
    searchKeys.set(catalogue, keys);
  }
  return keys;
}

function keysOf(product: Product, allVariants: readonly ProductVariant[]): ProductKeys {
  const variants = allVariants.filter(({ active }) => active);
  return {
    product,
    title: foldLettersForMatching(product.title),
    key: foldLettersForMatching(`${product.title} ${product.code}`),
    variants,
    variantKeys: variants.map((variant) => {
      const texts = [
        variant.sku,
        variantLabelFor(product, variant) ?? "",
        ...variant.barcodes.map(({ value }) => value),
      ];
      return { variant, sku: foldLettersForMatching(variant.sku), key: foldLettersForMatching(texts.join(" ")) };
    }),
  };
}
