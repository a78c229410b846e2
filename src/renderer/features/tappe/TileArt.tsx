/*
 * Draws a tile as an SVG whose viewBox is measured in the tile's own units, so the class name
 * alone sets the size on screen. A motif's path is placed directly, while a strip's path becomes a
 * pattern that fills a rectangle.
 */
import { memo, useId, useMemo } from "react";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { MIN_TAPPE_TILE_UNITS } from "#shared/constants/patterns.ts";
import { cn } from "#ui/components/cn.ts";

/** A strip that is longer than this many heights shows its rhythm in one repeat. */
const LONG_STRIP = 6;

interface TileArtProps {
  readonly tile: Pick<TappeTile, "kind" | "widthUnits" | "heightUnits" | "paths">;
  readonly className?: string;
  readonly repeats?: number;
}

/** A motif once, or a strip as a run of repeats, in ink on paper. */
export const TileArt = memo(function TileArt({ tile, className, repeats = 6 }: TileArtProps) {
  // The id has to be unique in the whole page, since `url(#…)` finds the pattern by it.
  const patternId = `tile${useId().replaceAll(":", "")}`;
  const drawing = useMemo(() => tile.paths.join(" "), [tile.paths]);
  // A viewBox with a zero side draws nothing, so both sides get a lower bound.
  const width = Math.max(tile.widthUnits, MIN_TAPPE_TILE_UNITS);
  const height = Math.max(tile.heightUnits, MIN_TAPPE_TILE_UNITS);
  const isMotif = tile.kind === "motif";
  // A strip of 20 by 4 is within 24, so it runs to 120; one of 25 by 4 stays at 25.
  const runWidth = isMotif || width > LONG_STRIP * height ? width : width * repeats;
  const path = <path d={drawing} fill="currentColor" fillRule="evenodd" />;
  return (
    <span className={cn("block shrink-0 rounded-chip bg-paper p-0.5 text-ink", className)}>
      <svg aria-hidden viewBox={`0 0 ${runWidth} ${height}`} className="size-full">
        {isMotif ? (
          path
        ) : (
          <>
            <pattern id={patternId} width={width} height={height} patternUnits="userSpaceOnUse">
              {path}
            </pattern>
            <rect width={runWidth} height={height} fill={`url(#${patternId})`} />
          </>
        )}
      </svg>
    </span>
  );
});
