import {
  type DesignSources,
  type FrozenDesign,
  isRedrawn,
  resolveGarment,
  withDrawnAnswers,
} from "#pattern/design/capture.ts";
import { frozenEngineTile } from "#pattern/design/engine-tiles.ts";
import type { ReadyResolution, TappeSetResolution } from "#pattern/design/resolve.ts";
import { itemsOf } from "#pattern/design/sheet-items.ts";
import { snapshotFromGarmentDesign } from "#pattern/design/snapshot.ts";
import { buildStored, templateFor } from "#pattern/design/stored-template.ts";
import { resolveTileId } from "#pattern/template/tile-resolution.ts";
import type { GarmentDesignFields } from "#shared/collections/garment-design/garment-design.schema.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";

/** A garment as its order stores it. */
export interface OrderedGarment {
  /** The newest revision. */
  readonly design: FrozenDesign;
  /** The answers before the amendment. */
  readonly entries: readonly GarmentEntry[];
}

/**
 * Returns the design that the order will have if the garment is saved with the answers in `sources`. That is the frozen
 * design, even if its set has changed since, unless the new answers change the drawing.
 */
export function resolveOrderedGarment(sources: DesignSources, ordered: OrderedGarment): TappeSetResolution | undefined {
  const { design, entries } = ordered;
  const drawn = { previous: design, entriesBefore: entries, memoryChoiceId: design.setId };
  const own = withDrawnAnswers({ ...sources, ...drawn });
  const after = resolveGarment(own);
  if (after?.status !== "ready") return after;
  return after.filledCount > 0 && isRedrawn(own, after) ? after : withFrozenDrawing(after, design);
}

function withFrozenDrawing(resolution: ReadyResolution, design: GarmentDesignFields): TappeSetResolution {
  const template = templateFor(design);
  if (template.status === "unavailable") return template;
  const { state } = snapshotFromGarmentDesign(design);
  const built = buildStored(template.def, state.params);
  const items = itemsOf(built);
  // A strip that the library has gained since the order is still missing from the frozen drawing.
  const undrawn = resolution.groups.filter(({ groupId }) => state.groupAssignments[groupId] === null);
  const missingCodes = [...new Set([...resolution.missingCodes, ...undrawn.flatMap(({ code }) => code ?? [])])];
  return {
    ...resolution,
    built,
    state,
    library: { tiles: design.tiles.map(frozenEngineTile) },
    groups: design.codes.map(({ groupId, code }) => ({
      groupId,
      code,
      tileId: state.groupAssignments[groupId] ?? null,
    })),
    itemCount: items.length,
    filledCount: items.filter((item) => resolveTileId(state, item)).length,
    missingCodes,
    renderKey: design.drawingKey,
  };
}
