import { precisionOf } from "#shared/business/stock/inventory-settings.ts";
import type { Product } from "#shared/collections/product/product.schema.ts";
import type { CountryCode } from "#shared/constants/country-code.ts";
import { MAX_STOCK_QUANTITY } from "#shared/constants/stock.ts";
import { smallestQuantityStep } from "#shared/utils/quantities.ts";
import { foldDecimalToAscii } from "#shared/utils/text-folding.ts";
import { readNumber } from "#shared/utils/typed-number.ts";

export const KEYPAD_ROWS = [
  ["1", "2", "3"],
  ["4", "5", "6"],
  ["7", "8", "9"],
  [".", "0", "delete"],
] as const;

export type KeypadKey = (typeof KEYPAD_ROWS)[number][number];

/** How many decimals a length of the product may have. */
export const lengthPrecision = (product: Pick<Product, "unit" | "quantityPrecision">): number =>
  precisionOf(product.unit, product.quantityPrecision);

/** Returns `undefined` unless the text is a length above 0 with at most `precision` decimals. */
export function parseLength(text: string, precision: number, country: CountryCode | undefined): number | undefined {
  const min = smallestQuantityStep(precision);
  const rules = { kind: "quantity", country, decimals: precision, min, max: MAX_STOCK_QUANTITY } as const;
  const reading = readNumber(text, rules);
  return reading.kind === "value" ? reading.value : undefined;
}

/** Returns the text after one key of the on-screen keypad. */
export function pressKey(text: string, key: KeypadKey, precision: number): string {
  if (key === "delete") return text.slice(0, -1);
  const folded = foldDecimalToAscii(text);
  const point = folded.indexOf(".");
  if (key === ".") return precision === 0 || point >= 0 ? text : `${folded || "0"}.`;
  if (point >= 0 && folded.length - point - 1 >= precision) return text;
  return folded === "0" ? key : folded + key;
}
