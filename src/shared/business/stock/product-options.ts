/*
 * Checks the options of a product and collects the problems instead of stopping at the first. One
 * pass goes over the options and, inside each, over its values, while sets of normalised keys
 * remember what came before. An empty list means that no problem was found.
 */
import { MAX_PRODUCT_OPTION_VALUES, MAX_PRODUCT_OPTIONS } from "#shared/constants/products.ts";

/**
 * Indexes count from 0, and `max` is the limit, not the number found.
 */
export type ProductOptionProblem =
  | { readonly kind: "too_many_options"; readonly max: number }
  | { readonly kind: "duplicate_option_name" | "no_values"; readonly optionIndex: number }
  | { readonly kind: "too_many_values"; readonly optionIndex: number; readonly max: number }
  | {
      readonly kind: "duplicate_value_label" | "duplicate_value_code";
      readonly optionIndex: number;
      readonly valueIndex: number;
    };

interface ProductOption {
  readonly name: string;
  readonly values: readonly { readonly label: string; readonly code: string }[];
}

/** Every problem of a product's options, in the order of the form. Of two equal names, the later one is reported. */
export function checkProductOptions(options: readonly ProductOption[]): ProductOptionProblem[] {
  const problems: ProductOptionProblem[] = [];
  if (options.length > MAX_PRODUCT_OPTIONS) problems.push({ kind: "too_many_options", max: MAX_PRODUCT_OPTIONS });

  const names = new Set<string>();
  for (const [optionIndex, { name, values }] of options.entries()) {
    if (isRepeated(names, nameKey(name))) problems.push({ kind: "duplicate_option_name", optionIndex });
    if (values.length === 0) problems.push({ kind: "no_values", optionIndex });
    if (values.length > MAX_PRODUCT_OPTION_VALUES) {
      problems.push({ kind: "too_many_values", optionIndex, max: MAX_PRODUCT_OPTION_VALUES });
    }

    // New sets for each option: "Red" may occur under both Colour and Cut, but not twice under
    // Colour.
    const labels = new Set<string>();
    const codes = new Set<string>();
    for (const [valueIndex, { label, code }] of values.entries()) {
      if (isRepeated(labels, nameKey(label))) {
        problems.push({ kind: "duplicate_value_label", optionIndex, valueIndex });
      }
      if (isRepeated(codes, code.trim().toUpperCase())) {
        problems.push({ kind: "duplicate_value_code", optionIndex, valueIndex });
      }
    }
  }
  return problems;
}

/**
 * Only the ends are trimmed: " red " equals "Red", but a doubled space inside a name still makes
 * it different.
 */
const nameKey = (name: string) => name.trim().toLowerCase();

/**
 * Also records the key, so call it once per name: a second call with the same key would report a
 * repeat.
 */
function isRepeated(seen: Set<string>, key: string): boolean {
  const repeated = seen.has(key);
  seen.add(key);
  return repeated;
}
