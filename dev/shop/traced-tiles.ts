import type { Actor, ShopBuilder } from "#dev/shop/builder.ts";
import { libraryOf, type PatternLibrary } from "#dev/shop/patterns.ts";
import type { Random } from "#dev/shop/random.ts";
import { MAX_TAPPE_TILE_TOTAL_PATH_CHARS } from "#shared/constants/patterns.ts";

const FIRST_CODE = 1000;
const WIDTH = 1200;
const HEIGHT = 400;
/** One in this many scans is grainy, so that its tracing has the maximum size of a tile. */
const GRAINY_EVERY = 100;
/** This many tiles are used in orders. The others are only in the library. */
const IN_USE = 300;

/** Adds tiles as large as real tracings, with hundreds of curved outlines each. The shapes are meaningless. */
export function withTracedTiles(shop: ShopBuilder, author: Actor, library: PatternLibrary): PatternLibrary {
  const { random, scale, since } = shop;
  const tiles = Array.from({ length: scale.tracedTiles }, (_, index) => {
    const isGrainy = index % GRAINY_EVERY === GRAINY_EVERY - 1;
    const code = String(FIRST_CODE + index);
    const kind = index % 4 === 2 ? "motif" : "strip";
    return shop.add("tappe_tiles", since, author, {
      code,
      name: code,
      kind,
      ...libraryOf(kind),
      widthUnits: WIDTH,
      heightUnits: HEIGHT,
      paths: outlines(random, isGrainy ? MAX_TAPPE_TILE_TOTAL_PATH_CHARS : random.whole(4000, 30_000)),
      active: true,
    });
  });
  // A design with a copy of a grainy tile would exceed the size limit of designs.
  const inUse = tiles.slice(0, IN_USE).filter((_, index) => index % GRAINY_EVERY !== GRAINY_EVERY - 1);
  const stripCodes = inUse.filter(({ kind }) => kind === "strip").map(({ code }) => code);
  return { ...library, tiles: [...library.tiles, ...inUse], stripCodes: [...library.stripCodes, ...stripCodes] };
}

/** Returns as many outlines as fit into `characters`. */
function outlines(random: Random, characters: number): string[] {
  const paths: string[] = [];
  for (let left = characters; ;) {
    const path = outline(random);
    left -= path.length;
    if (left < 0) return paths;
    paths.push(path);
  }
}

/** A closed, uneven ring of curves. */
function outline(random: Random): string {
  const radius = random.between(8, 40);
  const [x, y] = [random.between(50, WIDTH - 50), random.between(50, HEIGHT - 50)];
  const curves = random.whole(12, 24);
  const points = Array.from({ length: 3 * curves }, (_, index) => {
    const angle = (2 * Math.PI * index) / (3 * curves);
    const distance = radius * random.between(0.8, 1.2);
    return `${(x + distance * Math.cos(angle)).toFixed(2)} ${(y + distance * Math.sin(angle)).toFixed(2)}`;
  });
  const closed = [...points.slice(1), points[0]];
  const segments = Array.from(
    { length: curves },
    (_, index) => `C ${closed.slice(3 * index, 3 * index + 3).join(" ")}`,
  );
  return `M ${points[0]} ${segments.join(" ")} Z`;
}
