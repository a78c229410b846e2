import type { EngineTile } from "#pattern/render/tile.ts";
import { tileName } from "#pattern/strings/template-texts.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { someContain } from "#shared/utils/text-folding.ts";
import { BUILTIN, collator, NONE } from "#ui/builder/library/constants.ts";
import { isUserTile } from "#ui/builder/tile-kind.ts";

/** A user's tile may name the folder that it came from. */
type ListedTile = EngineTile & { readonly group?: string };

export interface Bucket {
  readonly key: string;
  readonly tiles: readonly EngineTile[];
}

/** The host's tiles in the host's order, then the user's by folder and name, those without a folder last. */
export function buckets(tiles: readonly ListedTile[]): Bucket[] {
  const rank = (key: string) => Number(key === NONE) - Number(key === BUILTIN);
  return [...groupBy(tiles, (tile) => (isUserTile(tile) ? tile.group || NONE : BUILTIN))]
    .sort(([a], [b]) => rank(a) - rank(b) || collator.compare(a, b))
    .map(([key, members]) => ({
      key,
      tiles: key === BUILTIN ? members : members.sort((a, b) => collator.compare(a.name, b.name)),
    }));
}

/** `query` is folded by `foldLettersForMatching`. */
export const matchesQuery = (tile: ListedTile, query: string): boolean =>
  someContain([tile.name, tileName(tile), tile.code ?? tile.id, isUserTile(tile) ? tile.group : undefined], query);
