import { completeMeta } from "#pattern/design/engine-tiles.ts";
import type { TappeSetResolution } from "#pattern/design/resolve.ts";
import { linkEntriesOf, linkMapOf, paramsOf } from "#pattern/design/stored-state.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";
import { drawingKeyOf } from "#shared/collections/garment-design/drawing-key.ts";
import type { FrozenTile } from "#shared/collections/garment-design/garment-design.blocks.ts";
import type { GarmentDesignFields } from "#shared/collections/garment-design/garment-design.schema.ts";
import { imageCodeSchema } from "#shared/inputs/image-libraries.ts";

/** A frozen design that can be drawn without its set and without the tile library. */
export interface DesignSnapshot extends Omit<GarmentDesignFields, "state"> {
  readonly state: SetState;
}

export const isStorableCode = (code: string): boolean => imageCodeSchema.safeParse(code).success;

/** Returns `null` when there is nothing to draw. */
export function snapshotFromResolution(resolution: TappeSetResolution): DesignSnapshot | null {
  if (resolution.status !== "ready" || resolution.filledCount === 0) return null;
  const { set, groups, usedTiles } = resolution;
  const state = JSON.parse(JSON.stringify(resolution.state)) as SetState;
  const tiles = usedTiles.map(freezeTile);
  return {
    setId: set.id,
    setName: set.name,
    templateId: set.templateId,
    templateVersion: set.templateVersion,
    state,
    tiles,
    // A typed "12.5" or "a/b" cannot be stored, and is left out so that it does not block the sale.
    codes: groups.flatMap(({ groupId, code, tileId }) =>
      code !== undefined && isStorableCode(code) ? [{ groupId, code, found: tileId !== null }] : [],
    ),
    drawingKey: drawingKeyOf(set.id, state, set.templateVersion, tiles),
  };
}

export function garmentDesignFieldsFromSnapshot({ state, ...snapshot }: DesignSnapshot): GarmentDesignFields {
  const { infoBlock = false, cropMarks = false, workspaceGuides = false } = state.exportOptions ?? {};
  return {
    ...copyOfContent(snapshot),
    state: {
      params: Object.entries(state.params).map(([key, value]) => ({ key, value })),
      groupAssignments: Object.entries(state.groupAssignments).map(([groupId, tileId]) => ({
        groupId,
        ...(tileId !== null && { tileId }),
      })),
      linkMap: linkEntriesOf(state),
      includeOutlines: state.includeOutlines,
      unit: state.unit,
      exportOptions: { infoBlock, cropMarks, workspaceGuides },
      locked: [...(state.locked ?? [])],
    },
  };
}

/** The key is taken as stored, and never computed again. */
export const snapshotFromGarmentDesign = ({ state, ...design }: GarmentDesignFields): DesignSnapshot => ({
  ...copyOfContent(design),
  state: {
    templateId: design.templateId,
    params: paramsOf(state),
    groupAssignments: Object.fromEntries(
      state.groupAssignments.map(({ groupId, tileId }) => [groupId, tileId ?? null]),
    ),
    laneOverrides: {},
    ...(state.linkMap.length > 0 && { linkMap: linkMapOf(state) }),
    includeOutlines: state.includeOutlines,
    unit: state.unit,
    exportOptions: { ...state.exportOptions },
    ...(state.locked.length > 0 && { locked: [...state.locked] }),
  },
});

/** Lists each field, so that a stored document's identity fields are not copied into the design. */
const copyOfContent = ({
  setId,
  setName,
  templateId,
  templateVersion,
  tiles,
  codes,
  drawingKey,
}: Omit<DesignSnapshot, "state">) => ({
  setId,
  setName,
  templateId,
  templateVersion,
  tiles: tiles.map(freezeTile),
  codes: codes.map((entry) => ({ ...entry })),
  drawingKey,
});

const freezeTile = ({ id, code, library, kind, widthUnits, heightUnits, paths, meta }: FrozenTile): FrozenTile => ({
  id,
  code,
  ...(library ? { library } : {}),
  kind,
  widthUnits,
  heightUnits,
  paths: [...paths],
  ...(meta && { meta: completeMeta(meta) }),
});
