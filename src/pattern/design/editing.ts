import { foldCode, normaliseCode } from "#pattern/design/answers.ts";
import { describeLinkGroups, type LinkGroupInfo } from "#pattern/design/descriptions.ts";
import type { TileDocument } from "#pattern/design/engine-tiles.ts";
import { emptyStateOf, linkEntriesOf } from "#pattern/design/stored-state.ts";
import type { TappeField } from "#pattern/design/tappe-fields.ts";
import { indexTiles } from "#pattern/design/tile-lookup.ts";
import { templates } from "#pattern/template/templates.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";
import { type GroupBinding, liveGroupBindings } from "#shared/business/tappe/sets.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";

/* Converts a stored set to a builder state, and an edited state back to the set's bindings. */

/** With `sample`, groups that the order form fills show an example. */
export function setToState(
  set: TappeSet,
  tiles: readonly TappeTile[],
  fields: readonly TappeField[],
  { sample }: { readonly sample: boolean },
): SetState {
  const state = emptyStateOf(set);
  if (!templates.has(set.templateId)) return state;
  const groups = sample ? describeLinkGroups(state, "en") : [];
  const activeTiles = indexTiles(tiles).byId;

  const tileOf = ({ groupId, source, tileId = "", fieldId }: GroupBinding) => {
    // Includes pieces that are switched off. Otherwise switching one on in the builder would save it as empty.
    if (source === "fixed") return activeTiles.get(tileId);
    const group = source === "field" ? groups.find(({ id }) => id === groupId) : undefined;
    return (
      group &&
      sampleTileFor(
        group,
        fields.find(({ id }) => id === fieldId),
        tiles,
      )
    );
  };
  const assignments = liveGroupBindings(set).flatMap((binding) => {
    const tile = tileOf(binding);
    return tile ? [[binding.groupId, tile.id] as const] : [];
  });
  return { ...state, groupAssignments: Object.fromEntries(assignments) };
}

/** Returns a tile that the question could be answered with, else any of the right kind. */
export function sampleTileFor(
  group: Pick<LinkGroupInfo, "class">,
  field: TappeField | undefined,
  tiles: readonly TappeTile[],
): TileDocument | undefined {
  if (!field) return undefined;
  const fits = ({ active, kind }: TileDocument) => active && kind === group.class;
  const { byCode, byFoldedCode } = indexTiles(tiles);
  const offered = (field.inputType === "SELECT" ? field.choices : []).flatMap((choice) => [
    ...(byCode.get(normaliseCode(choice)) ?? []),
    ...(byFoldedCode.get(foldCode(choice)) ?? []),
  ]);
  return (
    offered.find(fits) ??
    tiles.find((tile) => fits(tile) && (tile.library || null) === field.imageLibrary) ??
    tiles.find(fits)
  );
}

/**
 * Returns the bindings that an edited state stands for. Call it after every change, with its last result as `previous`
 * and `liveGroupBindings(set)` at first: a dissolved group's binding is then gone before its id is used again.
 */
export function bindingsFromState(
  state: SetState,
  previous: readonly GroupBinding[],
  groups: readonly Pick<LinkGroupInfo, "id">[],
  activeTileIds: ReadonlySet<string>,
): GroupBinding[] {
  const onSheet = groups.flatMap(({ id: groupId }): GroupBinding[] => {
    const before = previous.find((binding) => binding.groupId === groupId);
    const tileId = state.groupAssignments[groupId] ?? undefined;
    // Keep both kinds of binding: a question's group shows only a sample, and a retired tile cannot be shown.
    if (before?.source === "field") return [before];
    if (before?.source === "fixed" && tileId === undefined && !activeTileIds.has(before.tileId ?? "")) return [before];
    if (tileId !== undefined && activeTileIds.has(tileId)) return [{ groupId, source: "fixed", tileId }];
    return before ? [{ groupId, source: "none" }] : [];
  });
  const offSheet = previous.filter(({ groupId }) => !groups.some(({ id }) => id === groupId));
  return [...onSheet, ...liveGroupBindings({ groupBindings: offSheet, linkMap: linkEntriesOf(state) })];
}
