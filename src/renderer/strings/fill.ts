import { Children, cloneElement, isValidElement, type ReactNode } from "react";
import type { LanguageCode } from "#shared/constants/languages.ts";
import { hasArabicScript, isolateForDisplay, POP_DIRECTIONAL_ISOLATE } from "#shared/utils/bidi.ts";

declare const placeholders: unique symbol;

/** A text with placeholders in braces. Their names are in the type, so a missing value does not compile. */
export type Template<Placeholder extends string = string> = string & { readonly [placeholders]?: Placeholder };

export type PlaceholdersIn<Text extends string> = Text extends `${string}{${infer Placeholder}}${infer Rest}`
  ? Placeholder | PlaceholdersIn<Rest>
  : never;

type ValuesFor<Placeholder extends string, Value> = Readonly<Record<NoInfer<Placeholder>, Value>>;

/** The text with every placeholder replaced by its value. A value that itself contains braces stays as it is. */
export const fill = <Placeholder extends string>(
  template: Template<Placeholder>,
  values: ValuesFor<Placeholder, string | number>,
): string =>
  template.replace(PLACEHOLDERS, (written) => {
    const name = written.slice(1, -1);
    return hasValueFor(values, name) ? isolatedIn(template, String(values[name])) : written;
  });

/** Like `fill`, for values that are elements: an amount with its currency, a name in bold, a link. */
export const fillNodes = <Placeholder extends string>(
  template: Template<Placeholder>,
  values: ValuesFor<Placeholder, ReactNode>,
): ReactNode[] =>
  Children.toArray(
    template.split(PLACEHOLDERS).map((piece, at) => {
      const name = piece.slice(1, -1);
      if (!piece.startsWith("{") || !hasValueFor(values, name)) return piece;
      const value = values[name];
      if (isValidElement(value)) return cloneElement(value, { key: at });
      return typeof value === "string" ? isolatedIn(template, value) : value;
    }),
  );

/** Picks the singular or the plural sentence, and fills in `{n}`. */
export const plural = (language: LanguageCode, n: number, one: string, other: string): string =>
  // Persian's plural rules put zero in "one", but our singular sentences spell out 1.
  fill(n !== 0 && rulesFor(language).select(n) === "one" ? one : other, { n });

const PLACEHOLDERS = /(\{[A-Za-z]+\})/g;

/**
 * Isolates a value whose direction differs from its sentence. Otherwise ticket 001-1042 would show as 1042-001 in
 * Persian. Amounts are already isolated.
 */
function isolatedIn(template: string, value: string): string {
  if (BARE_NUMBER.test(value) || value.includes(POP_DIRECTIONAL_ISOLATE)) return value;
  const isForeign = hasArabicScript(template) ? LATIN_OR_DIGIT.test(value) : hasArabicScript(value);
  return isForeign ? isolateForDisplay(value) : value;
}

const BARE_NUMBER = /^[\d.,:/]*$/;
const LATIN_OR_DIGIT = /[a-z\d]/i;

const hasValueFor = <Values extends object>(values: Values, name: PropertyKey): name is keyof Values =>
  Object.hasOwn(values, name);

const rules = new Map<LanguageCode, Intl.PluralRules>();

function rulesFor(language: LanguageCode): Intl.PluralRules {
  let found = rules.get(language);
  if (!found) {
    found = new Intl.PluralRules(language);
    rules.set(language, found);
  }
  return found;
}
