import { BUILD_COUNTRY } from "#shared/constants/build.ts";
import { type LanguageCode, SUPPORTED_LANGUAGES } from "#shared/constants/languages.ts";
import { DEFAULT_LANGUAGE } from "#shared/utils/locale.ts";
import { fillProductTokens } from "#shared/utils/product-tokens.ts";
import * as dictionaries from "#ui/strings/dictionary-list.ts";
import type { Translated } from "#ui/strings/dictionary.ts";
import type { PlaceholdersIn, Template } from "#ui/strings/fill.ts";

export const DICTIONARIES = Object.values(dictionaries);

type English = Intersection<(typeof DICTIONARIES)[number]["en"]>;
type Intersection<Union> = (Union extends unknown ? (each: Union) => void : never) extends (all: infer All) => void
  ? All
  : never;
export type StringKey = keyof English;

/** The texts of one language. A text with placeholders must go through `fill`. */
export type Strings = {
  readonly [Key in StringKey]: [TokensOf<Key>] extends [never] ? string : Template<TokensOf<Key>>;
};
type TokensOf<Key extends StringKey> = Exclude<PlaceholdersIn<English[Key]>, "product">;

/** All dictionaries of one language, before the product's name is filled in. */
export const textsIn = (language: LanguageCode): Translated<English> =>
  Object.assign({}, ...DICTIONARIES.map((dictionary) => dictionary[language]));

const FILLED = new Map<string, Strings>();

/** Returns a language's texts as a stable reference. An unknown language gets the default one. */
export function stringsFor(code: string): Strings {
  const language = isLanguage(code) ? code : DEFAULT_LANGUAGE;
  let strings = FILLED.get(language);
  if (!strings) {
    strings = fillProductTokens(textsIn(language), BUILD_COUNTRY, language);
    FILLED.set(language, strings);
  }
  return strings;
}

const isLanguage = (code: string): code is LanguageCode => Object.hasOwn(SUPPORTED_LANGUAGES, code);
