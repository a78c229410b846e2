import * as fc from "fast-check";
import { afterEach, expect, test, vi } from "vitest";
import { builtInDictionaries } from "#pattern/strings/built-in.ts";
import {
  fmtNum,
  getLang,
  ltr,
  onLangChange,
  registerStrings,
  setLang,
  setStringOverrides,
  t,
  withLang,
} from "#pattern/strings/lookup.ts";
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

test("a lookup prefers overrides, then the plural form, then the current language", () => {
  registerStrings({
    en: { "test.count": "{n} thing {x}", "test.count.many": "{n} things" },
    fa: { "test.count": "{n} چیز {x}" },
  });
  expect([t("test.count", { n: 1 }), t("test.count", { n: 2 }), t("test.count", { n: "2", x: "$&" })]).toEqual([
    "1 چیز {x}",
    "2 things",
    "2 چیز $&",
  ]);
  expect(t("no {such} {toString}", { such: "key" })).toBe("no key {toString}");

  const releaseFirst = setStringOverrides({ "test.count": "first" });
  const releaseSecond = setStringOverrides({ "test.count": "second" });
  releaseFirst();
  expect(t("test.count", { n: 2 })).toBe("second");
  releaseSecond();
  expect(t("test.count", { n: 2 })).toBe("2 things");
});

test("listeners are notified only of real changes, and a temporary language is restored", () => {
  const listener = vi.fn<(lang: string) => void>();
  const unsubscribe = onLangChange(listener);
  setLang("fa");
  expect(() => withLang("en", () => JSON.parse("{"))).toThrow(SyntaxError);
  expect([getLang(), ltr("1 × 2")]).toEqual(["fa", "\u20661 × 2\u2069"]);
  setLang("en");
  unsubscribe();
  setLang("fa");
  expect(listener.mock.calls).toEqual([["en"]]);
});

test("numbers are formatted, and composed names are translated part by part", () => {
  expect([fmtNum(1.5), fmtNum(1 / 3), fmtNum(2, 2), fmtNum(Infinity)]).toEqual(["1.5", "0.333333", "2.00", "-"]);
  expect(trLabel("Back side column, left, lane 2")).toBe("ستون کناری پشت، چپ، ردیف 2");
  expect(trLabel("Sleeve (aasteen) 2, lane 1")).toBe("آستین 2، ردیف 1");
  expect(["Border 12", "border", "Rose"].map((name) => tileName({ name }))).toEqual(["حاشیهٔ 12", "border", "Rose"]);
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
  expect([...new Set(texts)].filter((text) => /[a-z]/i.test(text))).toEqual([]);
});

test("every built-in text exists in Persian, with the same placeholders", () => {
  const { en, fa } = builtInDictionaries();
  const placeholdersOf = (text: string | undefined) =>
    text && `in ${[...new Set(text.match(/\{\w+\}/g))].sort().join()}`;
  const differing = [...en].filter(
    ([key, english]) =>
      ![english, en.get(key.replace(/\.one$/, ""))].map(placeholdersOf).includes(placeholdersOf(fa.get(key))),
  );
  expect(differing).toEqual([]);
});
