import { type GarmentAnswers, type Question, questionById, typedCode } from "#pattern/design/answers.ts";
import type { TileDocument } from "#pattern/design/engine-tiles.ts";
import { findTile, indexTiles, tilesMeantBy, type TileSpellings } from "#pattern/design/tile-lookup.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import { CAP_VARIANT, TAPPE_SET_CHOICE_GROUP } from "#shared/constants/patterns.ts";

/*
 * Finds answers that draw no strip, without the engine and without the whole library: for every garment of an order, while its
 * form is being typed. A strip's code alone does not tell, because it may be retired or of another library.
 */

type Codes = Pick<TappeSet, "groupBindings" | "codeAliases" | "linkMap">;

/** The tiles that were read, and the ids that were asked for. */
export interface TilesRead {
  readonly ids: readonly string[];
  readonly tiles: readonly TileDocument[];
}

const NOTHING_READ: TilesRead = { ids: [], tiles: [] };

/** Returns the ids of the tiles that have to be read for `unknownCodes` and `untakenCodes`. */
export const tilesAnswered = (set: Codes, answers: GarmentAnswers, spellings: TileSpellings): readonly string[] =>
  [...typedCodes(set, answers), ...codesWithoutLane(set, answers)].flatMap(({ code }) =>
    tilesMeantBy(code, set.codeAliases, spellings),
  );

/** Returns the codes, as typed, for which the design has no strip. Those whose tiles are still being read do not count. */
export function unknownCodes(
  set: Codes,
  answers: GarmentAnswers,
  spellings: TileSpellings,
  { ids: readIds, tiles }: TilesRead = NOTHING_READ,
): readonly string[] {
  const index = indexTiles(tiles);
  const unknown = typedCodes(set, answers).filter(({ code, library, groupId }) => {
    if (!tilesMeantBy(code, set.codeAliases, spellings).every((id) => readIds.includes(id))) return false;
    const variant = isOfCaps(set, groupId) ? CAP_VARIANT : undefined;
    return !findTile(index, set.codeAliases, { code, library, variant });
  });
  return [...new Set(unknown.map(({ code }) => code))];
}

/** Returns the codes that the design does not draw, because none of its lanes is linked to their question. */
export function untakenCodes(
  set: Codes,
  answers: GarmentAnswers,
  { tiles }: TilesRead = NOTHING_READ,
): readonly string[] {
  const index = indexTiles(tiles);
  const isEmpty = set.groupBindings.every(
    ({ source, groupId }) => source === "none" || groupId === TAPPE_SET_CHOICE_GROUP,
  );
  // Where strips are drawn, a code that is none may name a picture.
  const untaken = codesWithoutLane(set, answers).filter(
    (typed) => isEmpty || findTile(index, set.codeAliases, { ...typed, variant: CAP_VARIANT }),
  );
  return [...new Set(untaken.map(({ code }) => code))];
}

/** Only caps have codes with a letter that nobody types. Whoever links items makes a group that the link map lists. */
function isOfCaps({ linkMap }: Codes, groupId: string): boolean {
  const linked = linkMap.filter((entry) => entry.groupId === groupId).map(({ itemId }) => itemId);
  return linked.length > 0 ? linked.every((itemId) => itemId.endsWith(".caps")) : groupId === "cap";
}

const askedLanes = ({ groupBindings }: Codes) =>
  groupBindings.filter(({ groupId, source }) => source === "field" && groupId !== TAPPE_SET_CHOICE_GROUP);

const typedCodes = (set: Codes, answers: GarmentAnswers) =>
  askedLanes(set).flatMap(({ groupId, fieldId }) =>
    codeOf(questionById(answers, fieldId), answers).map((typed) => ({ groupId, ...typed })),
  );

/** Only a question with a library asks for codes. */
const codesWithoutLane = (set: Codes, answers: GarmentAnswers) =>
  answers.fields
    .filter(({ active, imageLibrary }) => active && imageLibrary?.trim())
    .filter(({ id }) => !askedLanes(set).some(({ fieldId }) => fieldId === id))
    .flatMap((question) => codeOf(question, answers));

function codeOf(question: Question | undefined, answers: GarmentAnswers) {
  const code = question && typedCode(question, answers);
  return code === undefined ? [] : [{ code, library: question?.imageLibrary?.trim() ?? "" }];
}
