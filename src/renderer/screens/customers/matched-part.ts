import { foldDigitsToAscii } from "#shared/utils/text-folding.ts";

/**
 * Where a written phone number shows the digits that somebody looked for: from the beginning if it is there, else at the
 * end. A number written with its country's code lacks the zero that it is dialled with.
 */
export function matchedPart(phone: string, typed: string): readonly [start: number, end: number] {
  const places = [...foldDigitsToAscii(phone).matchAll(/\d/g)];
  const digits = places.join("");
  const dialled = typed.replace(/^0+/, "");
  const [wanted, at] =
    digits.startsWith(typed) || !digits.includes(dialled)
      ? [typed, digits.indexOf(typed)]
      : digits.endsWith(typed)
        ? [typed, digits.length - typed.length]
        : [dialled, digits.indexOf(dialled)];
  const [first, last] = [places[at], places[at + wanted.length - 1]];
  return first && last ? [first.index, last.index + 1] : [0, 0];
}
