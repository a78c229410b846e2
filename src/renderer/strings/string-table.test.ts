/*
 * Guards the dictionaries as a whole: their translations, their registration, their keys and the
 * use of their texts. Most checks collect the offenders into a list and expect it to be empty, so
 * a failure prints the keys or files to mend. The last one covers the lookup by language code.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { DICTIONARIES, stringsFor, textsIn } from "#ui/strings/string-table.ts";

/**
 * Placeholders as a comparable text: "{b} {a} {a}" gives "{a},{b}", so order and repetition may
 * differ between languages. The closing brace is optional in the pattern, so that an unclosed "{a"
 * is found and differs from "{a}".
 */
const placesOf = (text: string) => [...new Set(text.match(/\{[^}]*\}?/g))].sort().join();

it("has a text in every language, with the same placeholders", () => {
  const en = textsIn("en");
  const others = { fa: textsIn("fa"), ur: textsIn("ur") };
  const wrong = Object.entries(others).flatMap(([language, table]) =>
    Object.entries(en)
      .map(([key, english]) => ({ key, english, text: table[key as keyof typeof en] }))
      .filter(({ english, text }) => !english.trim() || !text.trim() || placesOf(english) !== placesOf(text))
      .map(({ key, english, text }) => `${language}.${key}: "${text}" for "${english}"`),
  );
  expect(wrong).toEqual([]);
});

it("leaves no English in the other languages, apart from codes", () => {
  const en = textsIn("en");
  const codes = new Set(["devBuildBadge", "pairingCodePlaceholder", "goodsSku"]);
  // Placeholders are removed first, as their names are Latin in every language. Two Latin letters
  // in a row then count as English, so a text of only digits, signs or a single letter may be the
  // same.
  const untranslated = [textsIn("fa"), textsIn("ur")].flatMap((table) =>
    Object.entries(table).filter(
      ([key, text]) =>
        text === en[key as keyof typeof en] && /[a-z]{2}/i.test(text.replaceAll(/\{\w+\}/g, "")) && !codes.has(key),
    ),
  );
  expect(untranslated).toEqual([]);
});

it("lists every dictionary", () => {
  const modules = import.meta.glob<Record<string, unknown>>("./dictionaries/*.ts", { eager: true });
  // Compared by identity: a module passes when one of its exports is the very object in
  // `DICTIONARIES`.
  const listed = new Set<unknown>(DICTIONARIES);
  const unlisted = Object.entries(modules).filter(
    ([, exports]) => !Object.values(exports).some((one) => listed.has(one)),
  );
  expect(unlisted.map(([file]) => file)).toEqual([]);
});

// `textsIn` merges with `Object.assign`, where a later dictionary would silently replace the text
// of an earlier one.
it.each(["en", "constraints"] as const)("has no key of `%s` in two dictionaries", (table) => {
  const keys = DICTIONARIES.flatMap((dictionary) => Object.keys(dictionary[table] ?? {}));
  // Keeps each occurrence after the first: a, b, a leaves a.
  expect(keys.filter((key, index) => keys.indexOf(key) !== index)).toEqual([]);
});

it("has no text that no code names", () => {
  const root = join(import.meta.dirname, "../..");
  // Dictionaries are skipped because they would name all their own keys, and tests because use in
  // a test alone does not count.
  const code = readdirSync(root, { recursive: true, encoding: "utf8" })
    .filter((file) => /(?<!\.test)\.tsx?$/.test(file) && !file.includes("dictionaries"))
    .map((file) => readFileSync(join(root, file), "utf8"));
  // Any whole word counts, even one in a comment, so a key that is also a common word can go
  // unnoticed.
  const named = new Set(code.flatMap((text) => text.match(/\w+/g) ?? []));
  // The values under `constraints` are text keys too, and count as named although no other source
  // file spells them out.
  for (const { constraints } of DICTIONARIES)
    for (const key of Object.values<string>(constraints ?? {})) named.add(key);
  expect(Object.keys(textsIn("en")).filter((key) => !named.has(key))).toEqual([]);
});

it("names the product in each script, and falls back to English for an unknown language", () => {
  expect([stringsFor("fa").appName, stringsFor("en").appName]).toEqual(["کوروانست", "Korvanest"]);
  // The very same object, since `stringsFor` caches by the language it settles on and not by the
  // code it was asked for.
  expect(stringsFor("ar")).toBe(stringsFor("en"));
});
