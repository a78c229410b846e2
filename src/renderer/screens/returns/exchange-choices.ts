import type { ReturnableLine } from "#shared/business/returns/returnable-lines.ts";
import type { SaleSource } from "#shared/business/stock/goods-verdicts.ts";
import type { ProductVariant } from "#shared/collections/product-variant/product-variant.schema.ts";
import { type GoodsCatalogue, saleSourceOf } from "#ui/db/catalogue/goods-catalogue.ts";
import { searchGoods } from "#ui/db/catalogue/goods-search.ts";
import type { OnHandByVariant } from "#ui/db/stock/on-hand.ts";
import { combinations, keyOf, nameOfValues } from "#ui/features/goods/goods-grid.ts";

const MAX_OTHER_PIECES = 8;

type ReturnedVariant = Pick<ReturnableLine, "variantId" | "unit">;

export interface ExchangeCell {
  readonly key: string;
  readonly name: string;
  /** `undefined` for a combination that is not sold. */
  readonly variant: ProductVariant | undefined;
}

interface ExchangeGrid {
  /** The last option's values. */
  readonly columns: readonly string[];
  readonly hasRowHeaders: boolean;
  readonly rows: readonly { readonly name: string; readonly cells: readonly ExchangeCell[] }[];
}

/** The variants of the returned piece's own product; `undefined` when it has none that is active. */
export function exchangeGrid(catalogue: GoodsCatalogue, line: ReturnedVariant): ExchangeGrid | undefined {
  const product = saleSourceOf(catalogue, line.variantId)?.product;
  const variants = product && catalogue.variantsByProduct.get(product.id)?.filter(({ active }) => active);
  if (!product || !variants?.length) return undefined;
  const { options, title } = product;
  const byCombination = new Map(variants.map((variant) => [keyOf(variant.optionValueIds), variant]));
  const columns = combinations(options.slice(-1));
  return {
    columns: options.length > 0 ? columns.map(nameOfValues) : [],
    hasRowHeaders: options.length > 1,
    rows: combinations(options.slice(0, -1)).map((row) => ({
      name: nameOfValues(row),
      cells: columns.map((column) => {
        const values = [...row, ...column];
        const key = keyOf(values.map(({ id }) => id));
        return { key, name: nameOfValues(values) || title, variant: byCombination.get(key) };
      }),
    })),
  };
}

/** Variants of other products that are sold in the same unit. */
export function otherPieces(
  catalogue: GoodsCatalogue,
  onHand: OnHandByVariant,
  { variantId, unit }: ReturnedVariant,
  search: string,
): SaleSource[] {
  const text = search.trim();
  if (!text) return [];
  const ownProductId = catalogue.variants.get(variantId)?.productId;
  return searchGoods(catalogue, onHand, { text, unit })
    .hits.filter(({ product }) => product.id !== ownProductId)
    .flatMap(({ product, matched }) => matched.map((variant) => ({ product, variant })))
    .slice(0, MAX_OTHER_PIECES);
}
