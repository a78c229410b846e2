import {
  type GarmentAnswers,
  numericValue,
  questionById,
  type SizedAnswers,
  typedCode,
} from "#pattern/design/answers.ts";
import { engineTile, revisionOf, type TileDocument } from "#pattern/design/engine-tiles.ts";
import { itemsOf, sharedVariant } from "#pattern/design/sheet-items.ts";
import { emptyStateOf, paramsOf } from "#pattern/design/stored-state.ts";
import { buildGarment, templateFor, type Unavailable } from "#pattern/design/stored-template.ts";
import { findTile, indexTiles, type TileIndex } from "#pattern/design/tile-lookup.ts";
import type { TileLibrary } from "#pattern/render/tile.ts";
import type { BuiltGeometry } from "#pattern/template/built-geometry.ts";
import { clampParam, type ParamMap } from "#pattern/template/params.ts";
import { sizedParams, wajabOf } from "#pattern/template/sizing.ts";
import { balochiSet, type TemplateDef } from "#pattern/template/templates.ts";
import { effectiveGroupId, shownTileIds } from "#pattern/template/tile-resolution.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";
import type { GroupBinding } from "#shared/business/tappe/sets.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import { MAX_TAPPE_PARAM_VALUE, TAPPE_SET_CHOICE_GROUP } from "#shared/constants/patterns.ts";
import { groupBy } from "#shared/utils/group-by.ts";

interface GroupOutcome {
  readonly groupId: string;
  readonly tileId: string | null;
  /** As typed, where the group is bound to a question that was answered. */
  readonly code?: string;
  /** Why nothing is drawn: no usable binding, no answer, or no tile of that code. */
  readonly gap?: "unbound" | "unfilled" | "not-found";
}

export interface ReadyResolution {
  readonly status: "ready";
  readonly set: TappeSet;
  readonly built: BuiltGeometry;
  readonly state: SetState;
  readonly library: TileLibrary;
  readonly usedTiles: readonly TileDocument[];
  /** In the order of the set's bindings. */
  readonly groups: readonly GroupOutcome[];
  readonly itemCount: number;
  readonly filledCount: number;
  readonly missingCodes: readonly string[];
  /** Libraries in which a code was sought and that hold no tile at all. */
  readonly emptyLibraries: readonly string[];
  /** Changes whenever anything that the renderer reads changes. */
  readonly renderKey: string;
}

export type TappeSetResolution = ReadyResolution | Unavailable;

export interface SetSources extends SizedAnswers {
  readonly set: TappeSet;
  readonly tiles: readonly TileDocument[];
  /** What an ordered garment keeps, whatever the set and its answers ask for. */
  readonly kept?: {
    readonly params: ParamMap;
    readonly groups: readonly GroupOutcome[];
    /** They replace the library's tiles of the same ids. */
    readonly tiles: readonly TileDocument[];
  };
}

/** Applies a garment's answers to a set: sizes from its numbers, tiles from its codes. Retired tiles are ignored. */
export function resolveTappeSet({ set, tiles, kept, ...answers }: SetSources): TappeSetResolution {
  const template = templateFor(set);
  if (template.status === "unavailable") return template;

  const index = indexTiles(tiles);
  const tileOf = (id: string) => kept?.tiles.find((tile) => tile.id === id) ?? index.byId.get(id);
  const unassigned = { ...emptyStateOf(set), params: kept?.params ?? boundParams(set, template.def, answers) };
  const built = buildGarment(template.def, unassigned.params);
  const items = itemsOf(built);
  const members = groupBy(items, (item) => effectiveGroupId(unassigned, item));
  const bindings = set.groupBindings.filter(({ groupId }) => groupId !== TAPPE_SET_CHOICE_GROUP);
  const groups = bindings.map(
    (binding) =>
      kept?.groups.find(({ groupId }) => groupId === binding.groupId) ??
      resolveGroup(binding, sharedVariant(members.get(binding.groupId) ?? []), { set, index, answers }),
  );
  const state = {
    ...unassigned,
    groupAssignments: Object.fromEntries(groups.map(({ groupId, tileId }) => [groupId, tileId])),
  };

  const shownIds = shownTileIds(state, items);
  const usedIds = distinct([...shownIds, ...groups.flatMap(({ tileId }) => tileId ?? [])]);
  const usedTiles = usedIds.flatMap((id) => tileOf(id) ?? []);
  const unmatchedLookups = bindings
    .filter((_, at) => groups[at]?.gap === "not-found")
    .map((binding) => libraryOf(binding, answers));
  return {
    status: "ready",
    set,
    built,
    state,
    library: { tiles: usedTiles.map(engineTile) },
    usedTiles,
    groups,
    itemCount: items.length,
    filledCount: shownIds.length,
    missingCodes: distinct(groups.flatMap(({ tileId, code }) => (tileId === null && code !== undefined ? [code] : []))),
    // Any code may be found in the unnamed library, so no library is reported as empty while that one has a tile.
    emptyLibraries: index.libraries.has("")
      ? []
      : distinct(unmatchedLookups.filter((name) => name !== "" && !index.libraries.has(name))),
    renderKey: renderKeyOf(set, state, usedTiles),
  };
}

export function boundParams(set: TappeSet, def: TemplateDef, answers: SizedAnswers): ParamMap {
  const own = paramsOf(set);
  let params: ParamMap = own;
  // The size of the whole set goes first, so that a single bound size overrides what it gives.
  const bindings = set.paramBindings.toSorted(
    (a, b) => Number(b.paramKey === "wajab") - Number(a.paramKey === "wajab"),
  );
  for (const { paramKey, fieldId } of bindings) {
    const question = questionById(answers, fieldId);
    const answer = question && numericValue(question, answers);
    if (answer === undefined) continue;
    const param = def.params.find(({ key }) => key === paramKey);
    const value = param && param.kind !== "choice" ? clampParam(param, answer) : storable(answer);
    if (paramKey !== "wajab" || def !== balochiSet) params = { ...params, [paramKey]: value };
    // At its own size a set keeps the sizes that the shop gave its pieces.
    else params = value === wajabOf(own) ? own : { ...own, ...sizedParams(value) };
  }
  return params;
}

/** A frozen design with a larger number would be refused, and the order with it. */
const storable = (value: number) => Math.max(-MAX_TAPPE_PARAM_VALUE, Math.min(MAX_TAPPE_PARAM_VALUE, value));

function resolveGroup(
  binding: GroupBinding,
  variant: string | undefined,
  { set, index, answers }: { readonly set: TappeSet; readonly index: TileIndex; readonly answers: GarmentAnswers },
): GroupOutcome {
  const { groupId, source, tileId, fieldId } = binding;
  if (source === "fixed" && tileId !== undefined && index.byId.has(tileId)) return { groupId, tileId };
  const question = source === "field" ? questionById(answers, fieldId) : undefined;
  if (!question) return { groupId, tileId: null, gap: "unbound" };
  const code = typedCode(question, answers);
  if (code === undefined) return { groupId, tileId: null, gap: "unfilled" };
  const tile = findTile(index, set.codeAliases, { code, library: libraryOf(binding, answers), variant });
  return tile ? { groupId, tileId: tile.id, code } : { groupId, tileId: null, code, gap: "not-found" };
}

const libraryOf = ({ fieldId }: GroupBinding, answers: GarmentAnswers) =>
  questionById(answers, fieldId)?.imageLibrary?.trim() ?? "";

function renderKeyOf(set: TappeSet, state: SetState, usedTiles: readonly TileDocument[]): string {
  const sorted = (map: object) => Object.entries(map).sort(([a], [b]) => (a < b ? -1 : 1));
  const tiles = usedTiles.map((tile) => `${tile.id}:${revisionOf(tile)}`).sort();
  return JSON.stringify([set.id, revisionOf(set), sorted(state.params), sorted(state.groupAssignments), tiles]);
}

const distinct = (values: readonly string[]) => [...new Set(values)];
