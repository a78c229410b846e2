import type { EngineTile } from "#pattern/render/tile.ts";

/** What a builder shows when its host gives no library, or the library fails to load. */
export const fallbackTiles = (): EngineTile[] => [
  squareStrip("demo-zigzag", "Demo zigzag", 40, "M 0 38 L 10 4 L 20 38 L 30 4 L 40 38 L 40 40 L 0 40 Z"),
  squareStrip("demo-dots", "Demo dots", 30, "M 5 5 L 25 5 L 25 25 L 5 25 Z M 10 10 L 20 10 L 20 20 L 10 20 Z"),
];

const squareStrip = (id: string, name: string, size: number, path: string): EngineTile => ({
  id,
  name,
  widthUnits: size,
  heightUnits: size,
  paths: [path],
  meta: { sourceWidthPx: size, sourceHeightPx: size, periodPx: size, watermarkMasked: false, threshold: 128 },
});
