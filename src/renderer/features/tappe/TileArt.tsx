import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { cn } from "#ui/components/cn.ts";

/** One repeat of a strip, or a motif, in ink on paper. */
export const TileArt = ({ tile, className }: { readonly tile: TappeTile; readonly className: string }) => (
  <span className={cn("block shrink-0 rounded-chip bg-paper p-0.5", className)}>
    <svg aria-hidden viewBox={`0 0 ${tile.widthUnits} ${tile.heightUnits}`} className="size-full">
      <path d={tile.paths.join(" ")} fillRule="evenodd" />
    </svg>
  </span>
);
