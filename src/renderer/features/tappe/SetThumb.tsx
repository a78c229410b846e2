import { memo, useMemo } from "react";
import { setToState } from "#pattern/design/editing.ts";
import { engineTile, revisionOf } from "#pattern/design/engine-tiles.ts";
import { buildStored, templateFor } from "#pattern/design/stored-template.ts";
import { indexTiles } from "#pattern/design/tile-lookup.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { cn } from "#ui/components/cn.ts";
import { useSheetPicture } from "#ui/features/tappe/sheet/sheet-picture.ts";

const THUMB_WIDTH_PX = 96;

interface SetThumbProps {
  readonly set: TappeSet;
  readonly tiles: readonly TappeTile[];
  readonly className: string;
}

/** A set with its fixed tiles. Its outlines stand for the rest, which an order fills. */
export const SetThumb = memo(function SetThumb({ set, tiles, className }: SetThumbProps) {
  const drawing = useMemo(() => drawingOf(set, tiles), [set, tiles]);
  return (
    <span className={cn("shrink-0 overflow-hidden rounded-chip bg-paper", className)}>
      {drawing && <ThumbPicture drawing={drawing} />}
    </span>
  );
});

function ThumbPicture({ drawing }: { readonly drawing: NonNullable<ReturnType<typeof drawingOf>> }) {
  const { picture } = useSheetPicture(drawing, THUMB_WIDTH_PX);
  return picture && <img src={picture.url} alt="" className="size-full object-contain" />;
}

function drawingOf(set: TappeSet, tiles: readonly TappeTile[]) {
  const template = templateFor(set);
  if (template.status === "unavailable") return undefined;
  const state = { ...setToState(set, tiles, [], { sample: false }), includeOutlines: true };
  const used = [...new Set(Object.values(state.groupAssignments))].flatMap(
    (id) => indexTiles(tiles).byId.get(id ?? "") ?? [],
  );
  return {
    built: buildStored(template.def, state.params),
    state,
    library: { tiles: used.map(engineTile) },
    renderKey: JSON.stringify([state, used.map(revisionOf)]),
  };
}
