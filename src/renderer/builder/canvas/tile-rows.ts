import { type ParsedPath, pathBBox } from "#pattern/geometry/path-data.ts";
import type { Affine, Box } from "#pattern/geometry/point.ts";
import { Memo2, perObject } from "#pattern/render/memo.ts";
import { type AffineRun, copiesOf } from "#pattern/render/sheet.ts";
import { pathOfTile } from "#ui/images/paint-sheet.ts";

/*
 * A sheet has thousands of tile copies, and each canvas call is costly. A draft fills a whole row of them with one
 * call.
 */

export const INK = "#111";

/** Few copies larger than this are visible at once, so filling their paths is cheaper than using a picture. */
const MAX_PICTURE_PX = 256;
const SIZES_PER_DOUBLING = 4;
const PICTURES_KEPT = 8;
/** Smoothing is half the cost of a pattern fill. A picture is smoothed once, by enlarging it, and then used as it is. */
const ENLARGEMENT = 2;
/** Between two copies of a row, in widths of the tile. A lane's are two apart, with the mirrored ones between. */
const MAX_PERIOD = 4;
const TOLERANCE = 1e-4;

type ParsedTile = readonly ParsedPath[];

/** Copies that differ only by equal steps along the tile's x axis. */
interface TileRow {
  readonly first: Affine;
  count: number;
  /** In tile units, and negative where the tile is mirrored. */
  step: number;
}

export const boxOfTile = perObject((tile: ParsedTile): Box => pathBBox({ nums: tile.flatMap(({ nums }) => nums) }));

export const scaleOf = ([a, b, c, d]: Affine): number => Math.sqrt(Math.max(a * a + b * b, c * c + d * d));

export const rowsOf = perObject((run: AffineRun): readonly TileRow[] => {
  const { x0, x1 } = boxOfTile(run.pp);
  const rows: TileRow[] = [];
  for (const copy of copiesOf(run)) {
    const row = rows.at(-1);
    const step = row && stepTo(row, copy);
    const period = Math.abs(step ?? 0) / (x1 - x0);
    if (row && step && period >= 1 && period <= MAX_PERIOD) Object.assign(row, { count: row.count + 1, step });
    else rows.push({ first: copy, count: 1, step: 2 * (x1 - x0) });
  }
  return rows;
});

/** Returns the row's step if the copy continues it. */
function stepTo({ first: [a, b, c, d, e, f], count, step }: TileRow, copy: Affine): number | undefined {
  const along = count > 1 ? step * count : ((copy[4] - e) * a + (copy[5] - f) * b) / (a * a + b * b);
  const expected = [a, b, c, d, e + a * along, f + b * along];
  return expected.every((value, index) => Math.abs(value - copy[index]!) < TOLERANCE) ? along / count : undefined;
}

/** `scale` is in pixels per tile unit. */
export function suitsPicture(tile: ParsedTile, scale: number): boolean {
  const { x0, y0, x1, y1 } = boxOfTile(tile);
  return x1 > x0 && scale > 0 && Math.max(x1 - x0, y1 - y0) * scale <= MAX_PICTURE_PX;
}

/** Fills a row with a repeating picture of its tile. The context's transform is that of the row's first copy. */
export function fillRow(context: CanvasRenderingContext2D, tile: ParsedTile, row: TileRow, scale: number): void {
  const { x0, y0, x1 } = boxOfTile(tile);
  const period = Math.abs(row.step);
  // Both are rounded, so that the rows of a sheet and the steps of a drag share a few pictures.
  const pictureScale = 2 ** (Math.ceil(Math.log2(scale) * SIZES_PER_DOUBLING) / SIZES_PER_DOUBLING);
  const inkShare = Math.round(((x1 - x0) / period) * 64) / 64;
  const picture = picturesOf(tile).get(`${pictureScale}|${inkShare}`, () => drawPicture(tile, pictureScale, inkShare));
  const left = x0 + Math.min(0, row.step * (row.count - 1));
  context.transform(period / picture.width, 0, 0, 1 / (pictureScale * ENLARGEMENT), left, y0 - 1 / pictureScale);
  context.imageSmoothingEnabled = false;
  context.fillStyle = picture.pattern;
  context.fillRect(0, 0, picture.width * (row.count - 1 + inkShare), picture.height);
}

interface Picture {
  readonly pattern: CanvasPattern;
  readonly width: number;
  readonly height: number;
}

const picturesOf = perObject<ParsedTile, Memo2<Picture>>(() => new Memo2(PICTURES_KEPT));

/** One period of a row, with an empty line above and below so that those edges are smoothed like the rest. */
function drawPicture(tile: ParsedTile, scale: number, inkShare: number): Picture {
  const { x0, y0, x1, y1 } = boxOfTile(tile);
  const width = Math.ceil(((x1 - x0) * scale) / inkShare);
  const height = Math.ceil((y1 - y0) * scale) + 2;
  const context = new OffscreenCanvas(width, height).getContext("2d")!;
  const scaleX = (width * inkShare) / (x1 - x0);
  context.setTransform(scaleX, 0, 0, scale, -x0 * scaleX, 1 - y0 * scale);
  context.fillStyle = INK;
  context.fill(pathOfTile(tile), "evenodd");
  return enlarged(context.canvas);
}

function enlarged(picture: OffscreenCanvas): Picture {
  const [width, height] = [picture.width * ENLARGEMENT, picture.height * ENLARGEMENT];
  const context = new OffscreenCanvas(width, height).getContext("2d")!;
  context.scale(ENLARGEMENT, ENLARGEMENT);
  // As a pattern, so that its two ends are smoothed into each other.
  context.fillStyle = context.createPattern(picture, "repeat")!;
  context.fillRect(0, 0, picture.width, picture.height);
  return { pattern: context.createPattern(context.canvas, "repeat")!, width, height };
}
