/**
 * Typed text and stored text are compared only through these functions: people type one name or number on Persian,
 * Urdu, Arabic and Latin keyboards. A folded name is a key; what a person typed is stored and shown as typed.
 */
export const MAX_NAME_TOKENS = 12;

/** Persian and Arabic-Indic digits become ASCII digits; everything else stays. */
export const foldDigitsToAscii = (value: string): string =>
  // Both blocks begin at a multiple of 16, so the digit is the code's last four bits.
  value.replace(/[\u06F0-\u06F9\u0660-\u0669]/g, (digit) => String(digit.charCodeAt(0) & 15));

/** Converts Arabic-script digits and the decimal separator to ASCII, before a number is parsed. */
export const foldDecimalToAscii = (value: string): string => foldDigitsToAscii(value).replaceAll("\u066B", ".");

/**
 * A password is kept as it was typed. Check it in each of these forms, with all its digits Latin, Persian or Arabic, so that
 * it can be typed on any keyboard.
 */
export function passwordForms(typed: string): readonly string[] {
  const latin = foldDigitsToAscii(typed);
  const withDigits = (digits: string) => latin.replace(/\d/g, (digit) => digits.charAt(Number(digit)));
  return [...new Set([typed, latin, withDigits("۰۱۲۳۴۵۶۷۸۹"), withDigits("٠١٢٣٤٥٦٧٨٩")])];
}

/** Our own sentences wrap numbers in invisible direction marks, and a number copied from one brings them along. */
export const withoutDirectionMarks = (value: string): string => value.replace(/\p{Bidi_Control}/gu, "");

/** The key under which a name or a search term is compared. */
export const foldLettersForMatching = (value: string): string =>
  foldDigitsToAscii(value)
    .replace(DISCARDED, "")
    .replace(FAMILY_MEMBERS, (letter) => TARGET_OF_LETTER.get(letter) ?? letter)
    .toLowerCase()
    .replace(/\p{White_Space}+/gu, " ")
    .trim();

/** Whether one of the texts contains a search term. Fold the term first, with `foldLettersForMatching`. */
export const someContain = (texts: readonly (string | undefined)[], term: string): boolean =>
  term === "" || texts.some((text = "") => foldLettersForMatching(text).includes(term));

/** The distinct words of a name, folded, in the order in which they first occur. */
export const nameTokensFor = (name: string): string[] => {
  const words = foldLettersForMatching(name).split(/[^\p{L}\p{N}]+/u);
  return [...new Set(words.filter((word) => word !== ""))].slice(0, MAX_NAME_TOKENS);
};

/**
 * Vowel and Quranic marks, the superscript alef, the stretching stroke, the standalone hamza and everything of no width.
 * Without the zero-width non-joiner, the parts of a Persian compound are one word.
 */
const DISCARDED = /[\u064B-\u0655\u0670\u06D6-\u06ED\u0640\u0621\u200B-\u200F\uFEFF]/g;

/** Each family's canonical letter, and the variants that other keyboards type for it. */
const LETTER_FAMILIES = [
  ["\u06CC", "\u064A\u0649\u06D2\u06D3\u0626"], // yeh
  ["\u06A9", "\u0643\u06AA"], // kaf
  ["\u0627", "\u0622\u0623\u0625\u0671"], // alef
  ["\u0647", "\u0629\u06C0\u06C1\u06C2\u06C3\u06D5"], // heh
  ["\u0648", "\u0624"], // waw
] as const;

const TARGET_OF_LETTER = new Map(
  LETTER_FAMILIES.flatMap(([target, members]) => members.split("").map((member) => [member, target] as const)),
);
const FAMILY_MEMBERS = new RegExp(`[${[...TARGET_OF_LETTER.keys()].join("")}]`, "g");

/** False for a text of only blanks, joiners and direction marks, which `trim` does not remove. */
export const hasVisibleText = (text: string): boolean => /[^\s\p{Default_Ignorable_Code_Point}\p{Cc}]/u.test(text);
