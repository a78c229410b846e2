/*
 * Checks text lookup and language switching, and that Persian covers the template's labels and the
 * built-in texts. The current language belongs to the whole process and starts as Persian, so
 * tests that do not set it rely on its being put back after each one.
 */
import * as fc from "fast-check";
import { afterEach, expect, test, vi } from "vitest";
import { builtInDictionaries } from "#pattern/strings/built-in.ts";
import { getLang, ltr, onLangChange, setLang, setStringOverrides, t, withLang } from "#pattern/strings/lookup.ts";
import {
  localizeBuilt,
  optHint,
  optLabel,
  paramText,
  tileName,
  trE,
  trLabel,
} from "#pattern/strings/template-texts.ts";
import { build } from "#pattern/template/build.ts";
import { PARAMS } from "#pattern/template/params.ts";
import { PRESETS } from "#pattern/template/sizing.ts";
import { anyParams } from "#pattern/testing/any-params.ts";

afterEach(() => setLang("fa"));

test("a lookup prefers overrides, then the form for one, and fills in what it is given", () => {
  setLang("en");
  const filled = (n: number | string) => t("start.filledToast", { n }).slice(0, 14);
  // "$&" has a special meaning in a replacement string. It stays literal because `t` replaces
  // through a function.
  expect([filled(1), filled(2), filled("$&")]).toEqual(["One group was ", "2 groups were ", "$& groups were"]);
  // `vars` only inherits `toString`, so that placeholder is left as it stands.
  expect(t("no {such} {toString}", { such: "key" })).toBe("no key {toString}");

  const releaseFirst = setStringOverrides({ "start.filledToast": "first" });
  const releaseSecond = setStringOverrides({ "start.filledToast": "second" });
  // The key now holds "second", so releasing "first" must not remove it. This plain override also
  // beats the built-in form for one.
  releaseFirst();
  expect(filled(1)).toBe("second");
  releaseSecond();
  expect(filled(2)).toBe("2 groups were ");
});

test("listeners are notified only of real changes, and a temporary language is restored", () => {
  const listener = vi.fn<(lang: string) => void>();
  const unsubscribe = onLangChange(listener);
  // Persian is already current, so the listener is not called. `withLang` does not call it either.
  setLang("fa");
  expect(() => withLang("en", () => JSON.parse("{"))).toThrow(SyntaxError);
  expect([getLang(), ltr("1 × 2")]).toEqual(["fa", "\u20661 × 2\u2069"]);
  setLang("en");
  unsubscribe();
  setLang("fa");
  expect(listener.mock.calls).toEqual([["en"]]);
});

test("composed names are translated part by part", () => {
  // The lane comes off first, then the side, and the remaining piece is translated last.
  expect(trLabel("Back side column, left, lane 2")).toBe("ستون کناری پشت، چپ، ردیف 2");
  expect(trLabel("Sleeve (aasteen) 2, lane 1")).toBe("آستین 2، ردیف 1");
  expect(["Border 12", "border", "Rose"].map((name) => tileName({ name }))).toEqual(["حاشیهٔ 12", "border", "Rose"]);
  expect(["Border 12", "107"].map((name) => tileName({ name, code: "107" }))).toEqual(["107 · حاشیهٔ 12", "107"]);
});

test("every text of the template has a Persian wording", () => {
  const labels = fc.sample(anyParams, { numRuns: 200, seed: 1 }).flatMap((params) => {
    const { parts, lanes, stamps, fills, frames } = localizeBuilt(build(params));
    return [
      ...parts,
      ...lanes,
      ...stamps,
      ...fills,
      ...frames,
      ...frames.flatMap(({ handles, dimensions }) => [...handles, ...dimensions]),
    ];
  });
  const texts = [
    ...labels.map(({ label }) => label),
    ...PARAMS.flatMap((param) => Object.values(paramText(param))),
    ...PARAMS.flatMap(({ options = [] }) => options.flatMap((option) => [optLabel(option), optHint(option) ?? ""])),
    ...Object.keys(PRESETS).map(trE),
  ];
  // A phrase without a translation comes back in English, so a Latin letter gives it away.
  expect([...new Set(texts)].filter((text) => /[a-z]/i.test(text))).toEqual([]);
});

test("every built-in text exists in Persian, with the same placeholders", () => {
  const { en, fa } = builtInDictionaries();
  // The prefix keeps a text without placeholders ("in ") apart from a missing one (`undefined`).
  const placeholdersOf = (text: string | undefined) =>
    text && `in ${[...new Set(text.match(/\{\w+\}/g))].sort().join()}`;
  // A Persian form for one may repeat the plural with its {n} where the English one spells the
  // number out, so matching either English form is enough.
  const differing = [...en].filter(
    ([key, english]) =>
      ![english, en.get(key.replace(/\.one$/, ""))].map(placeholdersOf).includes(placeholdersOf(fa.get(key))),
  );
  expect(differing).toEqual([]);
});
