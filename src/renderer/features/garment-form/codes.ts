import { pickDefaultSet } from "#shared/business/tappe/sets.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { foldDigitsToAscii } from "#shared/utils/text-folding.ts";

/** Returns the typed text with ASCII digits if only so it is the beginning of a code. */
export function asKnownCode(codes: readonly string[], typed: string): string {
  const folded = foldDigitsToAscii(typed);
  const begins = (text: string) => codes.some((code) => code.toLowerCase().startsWith(text.toLowerCase()));
  return folded !== typed && !begins(typed) && begins(folded) ? folded : typed;
}

/** Returns the code that starts with the typed text, or `undefined` once the text is a whole code. */
export function firstCompletion(codes: readonly string[], typed: string, maxLength = Infinity): string | undefined {
  const lowerTyped = typed.toLowerCase();
  if (typed === "" || codes.some((code) => code.toLowerCase() === lowerTyped)) return undefined;
  const fitting = codes.filter((code) => code.length > typed.length && code.length <= maxLength);
  return (
    fitting.find((code) => code.startsWith(typed)) ?? fitting.find((code) => code.toLowerCase().startsWith(lowerTyped))
  );
}

const RIGHT_TO_LEFT = /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFF]/;
const LEFT_TO_RIGHT = /[A-Za-z\u00C0-\u02FF\u0370-\u058F]/;

export function firstStrongDir(text: string): "rtl" | "ltr" | undefined {
  for (const character of text) {
    if (RIGHT_TO_LEFT.test(character)) return "rtl";
    if (LEFT_TO_RIGHT.test(character)) return "ltr";
  }
  return undefined;
}

/** The codes of the tiles that a field of this library may name, then the aliases of the line's sets. */
export function tileCodesOf(sets: readonly TappeSet[], tiles: readonly TappeTile[], library: string): string[] {
  const defaultSet = pickDefaultSet(sets);
  if (!defaultSet) return [];
  const usable = tiles.filter((tile) => tile.active && (!tile.library || tile.library === library));
  const otherSets = sets.filter((set) => set.active && set !== defaultSet);
  const aliases = [defaultSet, ...otherSets].flatMap((set) => set.codeAliases ?? []);
  return withNewCodes(
    [],
    [...usable, ...aliases].map(({ code }) => code),
  );
}

/** Appends the codes that are not there yet in any letter case. */
export function withNewCodes(codes: readonly string[], more: readonly string[]): string[] {
  const all = [...codes];
  const known = new Set(codes.map((code) => code.toLowerCase()));
  for (const code of more) {
    if (code === "" || known.has(code.toLowerCase())) continue;
    known.add(code.toLowerCase());
    all.push(code);
  }
  return all;
}
