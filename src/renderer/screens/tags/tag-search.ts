import { variantLabelFor } from "#shared/business/stock/variants.ts";
import type { ProductVariant } from "#shared/collections/product-variant/product-variant.schema.ts";
import type { Product } from "#shared/collections/product/product.schema.ts";
import { ean13Of } from "#shared/utils/codes.ts";
import { foldDigitsToAscii, foldLettersForMatching } from "#shared/utils/text-folding.ts";
import type { GoodsCatalogue } from "#ui/db/catalogue/goods-catalogue.ts";

export const TAG_SEARCH_LIMIT = 30;

export interface TagHit {
  readonly product: Product;
  readonly variant: ProductVariant;
  readonly label: string | undefined;
}

interface TagSearchResult {
  readonly hits: readonly TagHit[];
  readonly capped: boolean;
  /** The variant whose SKU or barcode equals the text, if there is exactly one. */
  readonly exact?: TagHit;
}

interface Searchable extends TagHit {
  readonly title: string;
  readonly sku: string;
  readonly key: string;
}

/** Drafts are found too: goods are tagged before they go on sale. */
export function searchTagVariants(catalogue: GoodsCatalogue, typed: string): TagSearchResult {
  const folded = foldLettersForMatching(typed);
  if (folded === "") return { hits: [], capped: false };
  const terms = folded.split(" ");
  const scanned = ean13Of(foldDigitsToAscii(typed).trim());
  const isExact = ({ sku, variant }: Searchable) =>
    sku === folded || variant.barcodes.some(({ value }) => value === scanned);
  const rankOf = (hit: Searchable) => (isExact(hit) ? 0 : 2) + (hit.title.startsWith(terms[0] ?? "") ? 0 : 1);

  const matches = keysFor(catalogue).filter(({ key }) => terms.every((term) => key.includes(term)));
  const ranked = matches.map((hit) => ({ hit, rank: rankOf(hit) })).sort((a, b) => a.rank - b.rank);
  const exact = matches.filter(isExact);
  return {
    hits: ranked.slice(0, TAG_SEARCH_LIMIT).map(({ hit }) => hit),
    capped: matches.length > TAG_SEARCH_LIMIT,
    exact: exact.length === 1 ? exact[0] : undefined,
  };
}

const keysOfCatalogue = new WeakMap<GoodsCatalogue, readonly Searchable[]>();

/** By title and SKU, once for each state of the catalogue, so that a keystroke only filters and ranks. */
function keysFor(catalogue: GoodsCatalogue): readonly Searchable[] {
  const known = keysOfCatalogue.get(catalogue);
  if (known) return known;
  const { compare } = new Intl.Collator();
  const keys = [...catalogue.products.values()]
    .filter(({ status }) => status !== "archived")
    .flatMap((product) => searchablesOf(product, catalogue.variantsByProduct.get(product.id) ?? []))
    .sort((a, b) => compare(a.product.title, b.product.title) || (a.variant.sku < b.variant.sku ? -1 : 1));
  keysOfCatalogue.set(catalogue, keys);
  return keys;
}

function searchablesOf(product: Product, variants: readonly ProductVariant[]): Searchable[] {
  const title = foldLettersForMatching(product.title);
  return variants
    .filter(({ active }) => active)
    .map((variant) => {
      const label = variantLabelFor(product, variant);
      const words = [product.code, variant.sku, label, ...variant.barcodes.map(({ value }) => value)];
      const key = `${title} ${foldLettersForMatching(words.join(" "))}`;
      return { product, variant, label, title, sku: foldLettersForMatching(variant.sku), key };
    });
}
