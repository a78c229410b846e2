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
  const unknown = typedCodes(set, answers).filter(({ code, library, groupId }) => {
    if (!tilesMeantBy(code, set.codeAliases, spellings).every((id) => readIds.includes(id))) return false;
    const variant = isOfCaps(set, groupId) ? CAP_VARIANT : undefined;
    return !findTile(index, set.codeAliases, { code, library, variant });
  });
  return [...new Set(unknown.map(({ code }) => code))];
}

/**
 * Returns the codes that the design does not draw, because none of its lanes is linked to their question. Only questions count
 * that another of the line's designs draws, since the rest ask for a picture, or for something that is not on the sheet.
 */
export function untakenCodes(
  set: Codes | undefined,
  designs: readonly Codes[],
  answers: GarmentAnswers,
): readonly string[] {
  const taken = set ? askedLanes(set) : [];
  const isEmpty = set?.groupBindings.every(
    ({ source, groupId }) => source === "none" || groupId === TAPPE_SET_CHOICE_GROUP,
  );
  const isOfLane = ({ id, imageLibrary }: Question) =>
    // An empty design may be the first, when nothing is linked yet.
    (isEmpty && imageLibrary?.trim()) || designs.flatMap(askedLanes).some(({ fieldId }) => fieldId === id);
  const untaken = answers.fields.filter(
    (question) => question.active && isOfLane(question) && !taken.some(({ fieldId }) => fieldId === question.id),
  );
  return [...new Set(untaken.flatMap((question) => typedCode(question, answers) ?? []))];
}

/** Only caps have codes with a letter that nobody types. Whoever links items makes a group that the link map lists. */
function isOfCaps({ linkMap }: Codes, groupId: string): boolean {
  const linked = linkMap.filter((entry) => entry.groupId === groupId).map(({ itemId }) => itemId);
  return linked.length > 0 ? linked.every((itemId) => itemId.endsWith(".caps")) : groupId === "cap";
}

const askedLanes = ({ groupBindings }: Codes) =>
  groupBindings.filter(({ groupId, source }) => source === "field" && groupId !== TAPPE_SET_CHOICE_GROUP);

const typedCodes = (set: Codes, answers: GarmentAnswers) =>
  askedLanes(set).flatMap(({ groupId, fieldId }) => {
    const question = questionById(answers, fieldId);
    const code = question && typedCode(question, answers);
    return code === undefined ? [] : [{ groupId, code, library: question?.imageLibrary?.trim() ?? "" }];
  });
