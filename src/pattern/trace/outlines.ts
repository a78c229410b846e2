import type { Point, Polygon } from "#pattern/geometry/point.ts";
import { signedArea } from "#pattern/geometry/polygons.ts";
import type { Plane } from "#pattern/trace/pixels.ts";

const MAX_SAMPLE_RADIUS = 4;

/**
 * The boundaries between ink and ground, each as the pixel corners along it, one step apart. The inside of each
 * boundary is inverted once it is found, which erases the shape and turns its holes into the next shapes.
 */
export function* outlinesOf(grid: Plane, turdSize: number): Generator<Polygon> {
  const remaining = { ...grid, data: grid.data.slice() };
  for (let at = remaining.data.indexOf(1); at >= 0; at = remaining.data.indexOf(1, at)) {
    const outline = walkAround(remaining, grid, { x: at % grid.width, y: Math.floor(at / grid.width) });
    invertInside(remaining, outline);
    if (Math.abs(signedArea(outline)) > turdSize) yield outline;
  }
}

const pixel = ({ width, height, data }: Plane, x: number, y: number): number =>
  x >= 0 && x < width && y >= 0 && y < height ? data[y * width + x]! : 0;

/** Starts at the shape's top left corner and keeps the shape on its right. */
function walkAround(remaining: Plane, original: Plane, start: Point): Point[] {
  const points: Point[] = [];
  const colour = pixel(original, start.x, start.y);
  let { x, y } = start;
  let [dx, dy] = [1, 0];
  do {
    points.push({ x, y });
    x += dx;
    y += dy;
    const aheadLeft = pixel(remaining, x + (dx + dy - 1) / 2, y + (dy - dx - 1) / 2);
    const aheadRight = pixel(remaining, x + (dx - dy - 1) / 2, y + (dy + dx - 1) / 2);
    if (aheadLeft && (aheadRight || minorityAround(original, x, y) === colour)) [dx, dy] = [dy, -dx];
    else if (!aheadRight) [dx, dy] = [-dy, dx];
  } while (x !== start.x || y !== start.y);
  return points;
}

/** Where pixels touch only at a corner, those of the rarer colour are joined, so that thin lines stay whole. */
function minorityAround(grid: Plane, x: number, y: number): number {
  for (let reach = 2; reach <= MAX_SAMPLE_RADIUS; reach++) {
    let inkLead = 0;
    for (let row = y - reach; row < y + reach; row++) {
      for (let column = x - reach; column < x + reach; column++) inkLead += pixel(grid, column, row) ? 1 : -1;
    }
    if (inkLead !== 0) return inkLead < 0 ? 1 : 0;
  }
  return 1;
}

/** Inverts each row between every upright step and one fixed column. What lies outside is inverted twice. */
function invertInside({ width, data }: Plane, outline: Polygon): void {
  const column = outline[0]!.x;
  let previous = outline.at(-1)!;
  for (const point of outline) {
    if (point.y !== previous.y) {
      const row = Math.min(point.y, previous.y) * width;
      const end = row + Math.max(point.x, column);
      for (let at = row + Math.min(point.x, column); at < end; at++) data[at]! ^= 1;
    }
    previous = point;
  }
}
