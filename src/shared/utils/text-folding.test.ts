import { expect, test } from "vitest";
import { foldDecimalToAscii, foldLettersForMatching, nameTokensFor } from "#shared/utils/text-folding.ts";

test.each([
  ["Arabic yeh and kaf as the Persian ones", "علي كريمي", "علی کریمی"],
  ["Urdu yeh barree and heh goal", "گلے والہ", "گلی واله"],
  ["alef with madda, composed or not", "آرزو", "\u0627\u0653رزو"],
  ["teh marbuta, hamza on waw", "فاطمة مؤمن", "فاطمه مومن"],
  ["stretched, vowelled, hamza at the end", "مـــحَمَّد ضیاء", "محمد ضیا"],
  ["half-space", "گل‌دوزی", "گلدوزی"],
  ["direction marks, tabs and line breaks", "\u200F Ali\t\nReza \uFEFF", "ali reza"],
  ["digits of both scripts", "کد ۱۲٣", "کد 123"],
])("one key for either spelling: %s", (_, typed, stored) => {
  expect(foldLettersForMatching(typed)).toBe(foldLettersForMatching(stored));
});

test("a key keeps the letters that distinguish names", () => {
  expect(foldLettersForMatching("  O'Neil،  پرویز ")).toBe("o'neil، پرویز");
  expect(foldDecimalToAscii("۱۲٫۵ m")).toBe("12.5 m");
});

test("the tokens of a name are its distinct words, at most twelve", () => {
  expect(nameTokensFor("Ali-Reza O'Neil ALI ۲")).toEqual(["ali", "reza", "o", "neil", "2"]);
  expect(nameTokensFor("« - »")).toEqual([]);
  expect(nameTokensFor("a b c d e f g h i j k l m n o")).toHaveLength(12);
  // A mark that folding does not discard splits a word in two.
  expect(nameTokensFor("رح\u0656من")).toEqual(["رح", "من"]);
});
