import { revisionOf } from "#pattern/design/engine-tiles.ts";
import { readinessOf, type SetReadiness } from "#pattern/design/readiness.ts";
import type { TappeField } from "#pattern/design/tappe-fields.ts";
import { perObject } from "#pattern/render/memo.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";

const READINESS_MAX = 128;

const tileSignature = perObject((tiles: readonly TappeTile[]) =>
  tiles.map((tile) => `${tile.id}:${revisionOf(tile)}:${tile.active}`).join("|"),
);
const fieldSignature = perObject((fields: readonly TappeField[]) => JSON.stringify(fields));

/** The signatures are kept once and not in every key: that of a large library is 100 kB. */
let cache = { tiles: "", fields: "", verdicts: new Map<string, SetReadiness>() };

/** Checking a set builds its sheet, so the result is cached until the set, the tiles or the questions change. */
export function cachedReadiness(
  set: TappeSet,
  tiles: readonly TappeTile[],
  fields: readonly TappeField[],
): SetReadiness {
  const signatures = { tiles: tileSignature(tiles), fields: fieldSignature(fields) };
  const isSame = signatures.tiles === cache.tiles && signatures.fields === cache.fields;
  const verdicts = isSame ? cache.verdicts : new Map<string, SetReadiness>();
  cache = { ...signatures, verdicts };

  const key = `${set.id}:${revisionOf(set)}`;
  const verdict = verdicts.get(key) ?? readinessOf(set, tiles, fields);
  verdicts.set(key, verdict);
  for (const oldest of [...verdicts.keys()].slice(0, -READINESS_MAX)) verdicts.delete(oldest);
  return verdict;
}
