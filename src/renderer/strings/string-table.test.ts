import { expect, it } from "vitest";
import { STRINGS, stringsFor } from "#ui/strings/string-table.ts";

const placesOf = (text: string) => [...new Set(text.match(/\{[^}]*\}?/g))].sort().join();

it("says something in every language, with the same places to fill", () => {
  const { en, ...others } = STRINGS;
  const wrong = Object.entries(others).flatMap(([language, table]) =>
    Object.entries(en)
      .map(([key, english]) => ({ key, english, text: table[key as keyof typeof en] }))
      .filter(({ english, text }) => !english.trim() || !text.trim() || placesOf(english) !== placesOf(text))
      .map(({ key, english, text }) => `${language}.${key}: "${text}" for "${english}"`),
  );
  expect(wrong).toEqual([]);
});

it("has every dictionary, and no key in two of them", () => {
  const modules = import.meta.glob<Record<string, Record<string, string>>>("./dictionaries/*.ts", { eager: true });
  const keys = Object.values(modules).flatMap((dictionaries) =>
    Object.entries(dictionaries).flatMap(([name, texts]) => (name.endsWith("En") ? Object.keys(texts) : [])),
  );
  expect(keys.filter((key, index) => keys.indexOf(key) !== index)).toEqual([]);
  expect(keys.sort()).toEqual(Object.keys(STRINGS.en).sort());
});

it("names the product in each script, and speaks English when asked for a language it lacks", () => {
  expect([stringsFor("fa").appName, stringsFor("en").appName]).toEqual(["کوروانست", "Korvanest"]);
  expect(stringsFor("ar")).toBe(stringsFor("en"));
});
