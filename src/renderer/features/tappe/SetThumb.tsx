import { memo, type ReactNode, type RefObject, startTransition, useEffect, useMemo, useRef, useState } from "react";
import { setToState } from "#pattern/design/editing.ts";
import { engineTile, revisionOf } from "#pattern/design/engine-tiles.ts";
import { buildStored, templateFor } from "#pattern/design/stored-template.ts";
import type { TappeField } from "#pattern/design/tappe-fields.ts";
import { indexTiles } from "#pattern/design/tile-lookup.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { cn } from "#ui/components/cn.ts";
import { NO_FIELDS } from "#ui/features/tappe/tappe-reads.ts";
import { createThumbCache, type Thumb } from "#ui/features/tappe/thumb-cache.ts";
import { drawSheetPicture } from "#ui/images/sheet-pictures.ts";

const NEAR = "300px";
const NEVER_ABORTED = new AbortController().signal;

const thumbs = createThumbCache();

interface SetThumbProps {
  readonly set: TappeSet;
  readonly tiles: readonly TappeTile[];
  readonly fields?: readonly TappeField[] | undefined;
  /** Groups that a question fills show an example. */
  readonly sample?: boolean;
  /** The width of the bitmap, which is then fitted into the box. */
  readonly widthPx: number;
  readonly className: string;
  /** Shown when the set cannot be drawn. */
  readonly fallback?: ReactNode;
}

/**
 * A thumbnail of a set, drawn when it comes near the visible area. It includes the outlines, or a new design would be blank.
 */
export const SetThumb = memo(function SetThumb({ className, ...picture }: SetThumbProps) {
  const box = useRef<HTMLSpanElement>(null);
  const isStarted = useHasNearedViewport(box);
  return (
    <span ref={box} className={cn("block shrink-0 overflow-hidden rounded-chip bg-paper", className)}>
      {isStarted && <ThumbPicture {...picture} />}
    </span>
  );
});

function useHasNearedViewport(box: RefObject<Element | null>): boolean {
  const [hasNeared, setHasNeared] = useState(false);
  useEffect(() => {
    if (hasNeared || !box.current) return undefined;
    // The margin of the window alone would be cut off by the list that scrolls inside it.
    const margins = { rootMargin: NEAR, scrollMargin: NEAR };
    const observer = new IntersectionObserver((entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) startTransition(() => setHasNeared(true));
    }, margins);
    observer.observe(box.current);
    return () => observer.disconnect();
  }, [box, hasNeared]);
  return hasNeared;
}

function ThumbPicture(props: Omit<SetThumbProps, "className">) {
  const { set, tiles, fields = NO_FIELDS, sample = true, widthPx, fallback } = props;
  const drawing = useMemo(
    () => drawingOf(set, setToState(set, tiles, fields, { sample }), tiles, widthPx),
    [set, tiles, fields, sample, widthPx],
  );
  const [thumb, setThumb] = useState<Thumb>();
  useEffect(() => {
    const shown = new AbortController();
    void thumbs.hold(drawing.key, drawing.draw, shown.signal).then((held) => held && setThumb(held));
    return () => shown.abort();
  }, [drawing]);
  if (!thumb) return null;
  return thumb.url ? <img src={thumb.url} alt="" decoding="async" className="size-full object-contain" /> : fallback;
}

/** The key changes with the state and with the tiles that it shows, and with no other tile. */
function drawingOf(set: TappeSet, state: SetState, tiles: readonly TappeTile[], widthPx: number) {
  const ids = new Set(Object.values(state.groupAssignments));
  const used = [...ids].flatMap((id) => indexTiles(tiles).byId.get(id ?? "") ?? []);
  return {
    key: JSON.stringify([set.id, set.templateVersion, widthPx, state, used.map(revisionOf)]),
    draw: async () => {
      const template = templateFor(set);
      if (template.status === "unavailable") return undefined;
      const sheet = {
        built: buildStored(template.def, state.params),
        state: { ...state, includeOutlines: true },
        library: { tiles: used.map(engineTile) },
      };
      return drawSheetPicture(sheet, widthPx, NEVER_ABORTED);
    },
  };
}
