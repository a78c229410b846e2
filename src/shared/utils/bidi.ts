/** Values of either direction side by side: each is isolated, so that it cannot reorder its neighbours. */
export const FIRST_STRONG_ISOLATE = "\u2068";
export const RIGHT_TO_LEFT_ISOLATE = "\u2067";
export const POP_DIRECTIONAL_ISOLATE = "\u2069";

/** Whether the text has a letter. Digits of any script, signs and spaces do not set a direction. */
export const hasStrongDirectionalCharacter = (value: string): boolean => /\p{L}/u.test(value);

export const hasArabicScript = (value: string): boolean => /\p{Script=Arabic}/u.test(value);

/**
 * The value in one isolate, laid out by its own first letter. One without letters reads left to right, or with
 * `rtlFallback` right to left.
 */
export function isolateForDisplay(value: string, rtlFallback = false): string {
  if (value === "") return "";
  const opening = rtlFallback && !hasStrongDirectionalCharacter(value) ? RIGHT_TO_LEFT_ISOLATE : FIRST_STRONG_ISOLATE;
  return opening + value + POP_DIRECTIONAL_ISOLATE;
}

/** The separator stays outside the isolates: its spaces keep a short code from swapping places with its neighbour. */
export const joinRowValues = (values: readonly string[], separator = " + ", rtlFallback = false): string =>
  values
    .filter((value) => value !== "")
    .map((value) => isolateForDisplay(value, rtlFallback))
    .join(separator);
