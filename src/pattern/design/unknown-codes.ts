import { type GarmentAnswers, questionById, typedCode } from "#pattern/design/answers.ts";
import type { TileDocument } from "#pattern/design/engine-tiles.ts";
import { findTile, indexTiles, tilesMeantBy, type TileSpellings } from "#pattern/design/tile-lookup.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import { TAPPE_SET_CHOICE_GROUP } from "#shared/constants/patterns.ts";

/*
 * Finds answers that draw no strip, without the engine and without the whole library: for every garment of an order, while its
 * form is being typed. A strip's code alone does not tell, because it may be retired or of another library.
 */

type Codes = Pick<TappeSet, "groupBindings" | "codeAliases">;

/** The tiles that were read, and the ids that were asked for. */
export interface TilesRead {
  readonly ids: readonly string[];
  readonly tiles: readonly TileDocument[];
}

/** Returns the ids of the tiles that have to be read for `unknownCodes`. */
export const tilesAnswered = (set: Codes, answers: GarmentAnswers, spellings: TileSpellings): readonly string[] =>
  typedCodes(set, answers).flatMap(({ code }) => tilesMeantBy(code, set.codeAliases, spellings));

/** Returns the codes, as typed, for which the design has no strip. Those whose tiles are still being read do not count. */
export function unknownCodes(
  set: Codes,
  answers: GarmentAnswers,
  spellings: TileSpellings,
  { ids: readIds, tiles }: TilesRead = { ids: [], tiles: [] },
): readonly string[] {
  const index = indexTiles(tiles);
  const unknown = typedCodes(set, answers).filter(({ code, library }) => {
    const ids = tilesMeantBy(code, set.codeAliases, spellings);
    if (!ids.every((id) => readIds.includes(id))) return false;
    // Only the engine knows which letter a place adds to the code.
    const variants = [undefined, ...ids.map((id) => index.byId.get(id)?.code.slice(-1))];
    return !variants.some((variant) => findTile(index, set.codeAliases, { code, library, variant }));
  });
  return [...new Set(unknown.map(({ code }) => code))];
}

const typedCodes = ({ groupBindings }: Codes, answers: GarmentAnswers) =>
  groupBindings
    .filter(({ groupId, source }) => source === "field" && groupId !== TAPPE_SET_CHOICE_GROUP)
    .flatMap(({ fieldId }) => {
      const question = questionById(answers, fieldId);
      const code = question && typedCode(question, answers);
      return code === undefined ? [] : [{ code, library: question?.imageLibrary?.trim() ?? "" }];
    });
