import { hasArtisanStep } from "#shared/business/workshop/business-line-workflow.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { type LengthUnit, PRODUCT_UNITS, type ProductUnit } from "#shared/constants/products.ts";
import { quantityFitsPrecision } from "#shared/utils/quantities.ts";

export type InventorySettings = NonNullable<Brand["inventorySettings"]>;

type StockBrand = Pick<Brand, "inventoryEnabled" | "inventorySettings"> | undefined;

export const DEFAULT_INVENTORY_SETTINGS: InventorySettings = {
  countMode: "blind",
  crossBranchReturns: false,
  tagFields: ["productName", "variantLabel", "price", "skuText"],
};

export const DEFAULT_QUICK_LENGTHS: Readonly<Record<LengthUnit, readonly number[]>> = {
  m: [1, 1.5, 2, 2.5, 3, 4],
  gaz: [1, 1.5, 2, 2.5, 3, 4],
  cm: [50, 100, 150, 200],
};

/** The brand's settings over the defaults. The lists are copies. */
export function resolveInventorySettings(brand: StockBrand): InventorySettings {
  const { tagFields, quickLengths, ...settings } = { ...DEFAULT_INVENTORY_SETTINGS, ...brand?.inventorySettings };
  const copies = Object.entries(quickLengths ?? {}).map(([unit, lengths]) => [unit, [...lengths]]);
  return { ...settings, tagFields: [...tagFields], ...(quickLengths && { quickLengths: Object.fromEntries(copies) }) };
}

export const isInventoryEnabled = (brand: StockBrand): boolean => brand?.inventoryEnabled === true;

export const isClothOnTicketsEnabled = (brand: StockBrand): boolean =>
  isInventoryEnabled(brand) && brand?.inventorySettings?.clothOnTickets === true;

/** Returns why garments of the line cannot have cloth, or `undefined` when they can. */
export function clothGate(
  brand: StockBrand,
  line: BusinessLine,
): "inventory_off" | "cloth_off" | "not_production" | undefined {
  if (!isInventoryEnabled(brand)) return "inventory_off";
  if (!isClothOnTicketsEnabled(brand)) return "cloth_off";
  return hasArtisanStep(line) ? undefined : "not_production";
}

/** The decimals that a quantity may have: the product's, but never more than its unit allows. */
export const precisionOf = (unit: ProductUnit, quantityPrecision: number): number =>
  Math.min(quantityPrecision, PRODUCT_UNITS[unit].maxPrecision);

/** The lengths offered as buttons; none for goods sold by the piece. */
export function quickLengthsFor(brand: StockBrand, unit: ProductUnit, precision: number): number[] {
  if (unit === "pcs") return [];
  const lengths = brand?.inventorySettings?.quickLengths?.[unit] ?? DEFAULT_QUICK_LENGTHS[unit];
  return lengths.filter((length) => quantityFitsPrecision(length, precision));
}
