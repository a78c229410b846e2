import { appError } from "#shared/errors.ts";
import { FORMATTING_LOCALE } from "#shared/utils/locale.ts";

/** @param description What the number is, as in "a quantity". */
export function assertFiniteAmount(value: number, description: string): void {
  if (!Number.isFinite(value)) throw appError("INTERNAL_ERROR", `${value} is not ${description}.`);
}

/** The number grouped, with exactly the decimals asked for, or with as many as it has, at most three. */
export const formatNumber = (value: number, decimals?: number): string => formatterFor(decimals).format(value);

const formatters = new Map<number | undefined, Intl.NumberFormat>();

/** Cached, because creating a formatter costs a hundred times as much as using it. */
function formatterFor(decimals: number | undefined): Intl.NumberFormat {
  let formatter = formatters.get(decimals);
  if (!formatter) {
    formatter = new Intl.NumberFormat(FORMATTING_LOCALE, {
      minimumFractionDigits: decimals ?? 0,
      maximumFractionDigits: decimals ?? 3,
      signDisplay: "negative", // no minus before a zero
    });
    formatters.set(decimals, formatter);
  }
  return formatter;
}
