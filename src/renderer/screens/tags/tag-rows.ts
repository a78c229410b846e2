import { MAX_PRODUCT_TAG_COUNT } from "#shared/constants/companion.ts";
import type { ProductUnit, TagField } from "#shared/constants/products.ts";
import { type GoodsCatalogue, saleSourceOf } from "#ui/db/catalogue/goods-catalogue.ts";
import type { Delivery } from "#ui/db/tags/deliveries.ts";

export interface TagRow {
  readonly variantId: string;
  /** Absent on a row that was added by search. */
  readonly received?: number;
  readonly count: number;
}

type Rows = readonly TagRow[];

export function rowsOfDelivery(
  delivery: Delivery | undefined,
  catalogue: GoodsCatalogue,
): { rows: Rows; missing: number } {
  const lines = delivery?.rows ?? [];
  const rows = lines.flatMap(({ variantId, quantity }) => {
    const source = saleSourceOf(catalogue, variantId);
    return source ? [{ variantId, received: quantity, count: defaultCount(source.product.unit, quantity) }] : [];
  });
  return { rows, missing: lines.length - rows.length };
}

export function addToRows(rows: Rows, variantId: string): Rows {
  const row = rows.find((one) => one.variantId === variantId);
  return row ? withCount(rows, variantId, row.count + 1) : [...rows, { variantId, count: 1 }];
}

export const withCount = (rows: Rows, variantId: string, count: number): Rows =>
  rows.map((row) => (row.variantId === variantId ? { ...row, count: clampCount(count) } : row));

export const withoutRow = (rows: Rows, variantId: string): Rows => rows.filter((row) => row.variantId !== variantId);

/** A sticker for each piece, and one for a length of cloth. */
const defaultCount = (unit: ProductUnit, received: number): number =>
  unit === "pcs" ? Math.max(1, clampCount(received)) : 1;

const clampCount = (count: number): number =>
  Number.isFinite(count) ? Math.min(Math.max(0, Math.trunc(count)), MAX_PRODUCT_TAG_COUNT) : 0;

export const SWITCHED_FIELDS = ["productName", "variantLabel", "skuText", "price"] as const;

/** A field that is not named follows the brand. */
export type FieldSwitches = Readonly<Partial<Record<TagField, boolean>>>;

export const fieldsToPrint = (brandFields: readonly TagField[], switches: FieldSwitches): TagField[] => [
  ...brandFields.filter((field) => switches[field] !== false),
  ...SWITCHED_FIELDS.filter((field) => switches[field] && !brandFields.includes(field)),
];
