/** Rounded to at most six decimals, halves upward, without trailing zeros, exponent or minus zero. */
export const decimals = (value: number, digits: 3 | 5 | 6): string =>
  String(Math.round(value * 10 ** digits) / 10 ** digits);
