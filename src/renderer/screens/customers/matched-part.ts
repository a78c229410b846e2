import { foldDigitsToAscii } from "#shared/utils/text-folding.ts";

/**
 * Returns the range of a formatted phone number that matches the search, preferring its start, then its end. `key` is
 * the typed digits without their country code: "9891" may be one, or the last digits of a number. A number stored with a
 * country code has no leading zero, so typed zeros are skipped there.
 */
export function matchedPart(phone: string, typedDigits: string, key: string): readonly [start: number, end: number] {
  const positions = [...foldDigitsToAscii(phone).matchAll(/\d/g)];
  const digits = positions.join("");
  const typed = digits.includes(typedDigits) ? typedDigits : key;
  const dialled = typed.replace(/^0+/, "");
  const [wanted, at] =
    digits.startsWith(typed) || !digits.includes(dialled)
      ? [typed, digits.indexOf(typed)]
      : digits.endsWith(typed)
        ? [typed, digits.length - typed.length]
        : [dialled, digits.indexOf(dialled)];
  const [first, last] = [positions[at], positions[at + wanted.length - 1]];
  return first && last ? [first.index, last.index + 1] : [0, 0];
}
