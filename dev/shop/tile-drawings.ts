/*
 * Builds sample tiles for embroidery as path data, in four lists: strips and motifs, each in a
 * plain and a stitched set. The lists are computed once, when the module loads, so the helper
 * constants they call must stand above them. Plain tiles combine a few outlines, and nested ones
 * cut holes in each other. Stitched tiles draw each thread as a thin leaf of its own, through
 * satin, stitchedLeaf and mirror. Nothing here is random, so each load gives the same paths.
 */
import {
  around,
  type At,
  box,
  circle,
  curved,
  diamond,
  leaf,
  petals,
  polygon,
  satin,
  sharedDiamond,
  star,
  times,
} from "#dev/shop/stitches.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";

/** Strips repeat along a lane, motifs are stamped. What the paths fill under the even-odd rule is thread. */
export interface TileDrawing {
  /**
   * Unique across the four lists. It is text, not a number, as "203K" shows.
   */
  readonly code: string;
  readonly names: Readonly<Record<LanguageCode, string>>;
  /**
   * The distance after which a strip repeats. A shape that touches x = 0 must continue at x =
   * widthUnits, or a seam shows.
   */
  readonly widthUnits: number;
  /**
   * 100 for each strip here, which the helpers for the edges rely on.
   */
  readonly heightUnits: number;
  /**
   * Filled together, not one by one: an outline cuts a hole only when it is counted along with the
   * one around it.
   */
  readonly paths: readonly string[];
}

/**
 * Bands from 0 to 6 and from 94 to 100, so they fit only a tile 100 units high. They span the full
 * width and join up with the next repeat.
 */
const edges = (width: number): string[] => [box(0, 0, width, 6), box(0, 94, width, 6)];

/** Edges of slanting stitches between two threads. */
const cordedEdges = (width: number): string[] =>
  [0, 87].flatMap((top) => [
    box(0, top, width, 2),
    box(0, top + 11, width, 2),
    ...satin(width / 4, 2.6, (share) => [
      [share * width, top + 2.5],
      [share * width, top + 10.5],
    ]),
  ]);

/**
 * Nested outlines alternate between thread and gap. In 102, diamonds of 78, 54, 32 and 12 give
 * thread between 78 and 54, a gap down to 32, thread down to 12 and a hole in the middle.
 */
export const STRIPS: readonly TileDrawing[] = [
  {
    code: "101",
    names: { fa: "دندان موشی", ur: "دندانہ", en: "Teeth" },
    widthUnits: 56,
    heightUnits: 100,
    paths: [
      ...edges(56),
      polygon([2, 89], [28, 13], [54, 89]),
      polygon([15, 80], [28, 42], [41, 80]),
      ...sharedDiamond(56, 28, 24),
    ],
  },
  {
    code: "102",
    names: { fa: "لوزی", ur: "ڈائمنڈ", en: "Diamonds" },
    widthUnits: 80,
    heightUnits: 100,
    paths: [
      ...edges(80),
      ...[78, 54, 32, 12].map((size) => diamond([40, 50], size)),
      ...[22, 78].flatMap((y) => sharedDiamond(80, y, 22)),
    ],
  },
  {
    code: "103",
    names: { fa: "زیگزاگ", ur: "لہریا", en: "Zigzag" },
    widthUnits: 60,
    heightUnits: 100,
    paths: [
      ...edges(60),
      polygon([0, 66], [30, 12], [60, 66], [60, 88], [30, 34], [0, 88]),
      circle([30, 76], 9),
      ...sharedDiamond(60, 24, 22),
    ],
  },
  {
    code: "104",
    names: { fa: "پله‌ای", ur: "سیڑھی", en: "Steps" },
    widthUnits: 72,
    heightUnits: 100,
    paths: [
      ...edges(72),
      ...times(4, (step) => box(3 + 9 * step, 71 - 19 * step, 66 - 18 * step, 16)),
      ...[18, 36, 54].map((x) => diamond([x, 79], 10)),
      ...sharedDiamond(72, 26, 24),
    ],
  },
  {
    code: "105",
    names: { fa: "گل چهارپر", ur: "چار پتی", en: "Four petals" },
    widthUnits: 84,
    heightUnits: 100,
    paths: [
      ...edges(84),
      ...petals([42, 50], 4, [8, 52], 24, 0.5),
      ...petals([42, 50], 4, [19, 42], 8, 0.5),
      circle([42, 50], 5),
      ...sharedDiamond(84, 50, 22),
    ],
  },
  {
    code: "106",
    names: { fa: "پر مرغی", ur: "پر", en: "Feathers" },
    widthUnits: 36,
    heightUnits: 100,
    paths: [...edges(36), box(0, 48, 36, 4), leaf([2, 46], [34, 11], 15, -3), leaf([2, 54], [34, 89], 15, 3)],
  },
  {
    code: "107",
    names: { fa: "شطرنجی", ur: "خانے دار", en: "Checks" },
    widthUnits: 52,
    heightUnits: 100,
    paths: [
      ...edges(52),
      ...times(3, (row) => {
        // Odd rows move by half the tile: row 1 starts at x = 26, y = 37. The three rows fill 11
        // to 89, and the diamond inside each box is a hole.
        const [x, y] = [26 * (row % 2), 11 + 26 * row];
        return [box(x, y, 26, 26), diamond([x + 13, y + 13], 14)];
      }),
    ],
  },
  {
    code: "108",
    names: { fa: "موج", ur: "موج", en: "Wave" },
    widthUnits: 120,
    heightUnits: 100,
    paths: [
      ...edges(120),
      curved(
        [0, 45],
        [
          [20, 2],
          [40, 2],
          [60, 45],
        ],
        [
          [80, 88],
          [100, 88],
          [120, 45],
        ],
        [
          [120, 48],
          [120, 52],
          [120, 55],
        ],
        [
          [100, 98],
          [80, 98],
          [60, 55],
        ],
        [
          [40, 12],
          [20, 12],
          [0, 55],
        ],
      ),
      leaf([44, 42], [14, 86], 19, 6),
      leaf([104, 58], [74, 14], 19, -6),
      circle([48, 80], 6),
      circle([108, 20], 6),
    ],
  },
];

/**
 * Motifs need not join up at their sides. In 201, the four diamonds make two thin frames around an
 * empty field, so the petals inside are thread again, and the smaller petals cut slits into them.
 */
export const MOTIFS: readonly TileDrawing[] = [
  {
    code: "201",
    names: { fa: "ترنج", ur: "ترنج", en: "Medallion" },
    widthUnits: 100,
    heightUnits: 100,
    paths: [
      ...[100, 92, 86, 82].map((size) => diamond([50, 50], size)),
      ...petals([50, 50], 4, [9, 36], 11),
      ...petals([50, 50], 4, [16, 29], 3.5),
      ...petals([50, 50], 4, [10, 26], 6, 0.5),
      circle([50, 50], 7),
      circle([50, 50], 4),
    ],
  },
  {
    code: "202",
    names: { fa: "خال", ur: "بوٹی", en: "Spot" },
    widthUnits: 60,
    heightUnits: 60,
    paths: [...petals([30, 30], 6, [9, 30], 11), circle([30, 30], 7), circle([30, 30], 3.5)],
  },
  {
    code: "203K",
    names: { fa: "سرتاج", ur: "تاج", en: "Cap" },
    widthUnits: 80,
    heightUnits: 80,
    paths: [
      polygon([2, 80], [40, 16], [78, 80]),
      polygon([14, 73], [40, 30], [66, 73]),
      leaf([40, 70], [40, 42], 11),
      circle([40, 8], 7),
    ],
  },
  {
    code: "204",
    names: { fa: "ستاره", ur: "ستارہ", en: "Star" },
    widthUnits: 100,
    heightUnits: 100,
    paths: [
      star([50, 50], 8, 50, 35),
      star([50, 50], 8, 41, 28),
      ...petals([50, 50], 8, [9, 33], 8),
      circle([50, 50], 6),
    ],
  },
];

/** A small mirror, held by a ring of stitches. */
const mirror = (centre: At, radius: number, stitches: number): string[] => [
  circle(centre, 0.5 * radius),
  circle(centre, 0.4 * radius),
  ...petals(centre, stitches, [0.54 * radius, radius], (3.3 * radius) / stitches),
];

/** A leaf worked in herringbone from its middle vein. */
function stitchedLeaf(from: At, to: At, width: number, stitches: number): string[] {
  const [dx, dy] = [to[0] - from[0], to[1] - from[1]];
  const length = Math.hypot(dx, dy);
  // Goes along the vein by a share of its length, then sideways by `aside` in tile units. For a
  // vein from [0, 0] to [0, -10], at(0.5, 2) is [2, -5]. The two ends must differ, as the length
  // is a divisor.
  const at = (share: number, aside: number): At => [
    from[0] + dx * share - (dy * aside) / length,
    from[1] + dy * share + (dx * aside) / length,
  ];
  // Each side gets its own set, so a leaf has twice `stitches` threads. On a vein of 35 with 12
  // stitches, threads are 1.6 thick and about 2.5 apart. The gaps matter, because overlapping
  // threads would cancel each other out.
  return [-1, 1].flatMap((side) =>
    satin(stitches, (0.55 * length) / stitches, (share) => {
      // The sine runs from 0.08 to 0.94 of a half turn, so the leaf is widest near its middle and
      // narrow, but not zero, at both ends.
      const reach = (width / 2) * Math.sin(Math.PI * (0.08 + 0.86 * share));
      // Stitches start 0.3 beside the vein, which keeps the two halves apart. Their outer ends lie
      // further along by half their reach, which gives the slant. Starting points stop at 0.85 of
      // the vein to leave room for it.
      return [at(0.85 * share, 0.3 * side), at(0.85 * share + (0.5 * reach) / length, (0.3 + reach) * side)];
    }),
  );
}

/** The middle line of a paisley, which curls to the left at its tip, and a point beside it. */
function paisley(share: number, aside: number): At {
  // Zero at shares 0 and 1, so both sides meet there, and about 29 at its widest, near 0.29.
  // Shares outside 0 to 1 give NaN.
  const halfWidth = 30 * Math.sqrt(share) * (1 - share) ** 1.2 * 2.7;
  // Follows an arc that tightens from a radius of 66 to 54, from about [38, 104] at share 0 to [3,
  // 7] at share 1. An `aside` of 1 or -1 lies on the outline, and 0 on the middle line.
  return around([-10, 59], 66 - 12 * share ** 3 + aside * halfWidth, 0.37 - 0.33 * share);
}

/** Drawn stitch by stitch, with thousands of points each, as a tile is that was traced from a photograph. */
export const STITCHED_STRIPS: readonly TileDrawing[] = [
  {
    code: "109",
    names: { fa: "آینه‌دوزی", ur: "شیشے کا کام", en: "Mirror work" },
    widthUnits: 120,
    heightUnits: 100,
    paths: [
      ...cordedEdges(120),
      ...mirror([60, 50], 34, 48),
      ...[12, 108].flatMap((x) => [
        ...stitchedLeaf([x, 48], [x, 13], 20, 12),
        ...stitchedLeaf([x, 52], [x, 87], 20, 12),
      ]),
      ...times(4, (corner) => mirror([corner % 2 === 0 ? 29 : 91, corner < 2 ? 21 : 79], 6, 12)),
    ],
  },
  {
    code: "110",
    names: { fa: "پیچک", ur: "بیل", en: "Vine" },
    widthUnits: 160,
    heightUnits: 100,
    paths: [
      ...cordedEdges(160),
      ...satin(64, 1.9, (share) => {
        // The wave is at 50 at both ends of the tile, so repeats join. The 64 threads are 2.5
        // apart and 1.9 thick, which leaves narrow gaps.
        const y = 50 - 27 * Math.sin(2 * Math.PI * share);
        return [
          [160 * share, y - 6],
          [160 * share, y + 6],
        ];
      }),
      ...stitchedLeaf([46, 34], [10, 86], 26, 20),
      ...stitchedLeaf([126, 66], [90, 14], 26, 20),
      ...mirror([62, 70], 13, 24),
      ...mirror([142, 30], 13, 24),
    ],
  },
];

/**
 * The leaves of 205 aim at 54 from the centre, beyond the tile's 50, but their stitches stop early
 * and reach only about 49. In 206, the satin covers the outer third of the half width, from 0.68
 * to 1, and the mirrors are small enough for the space left inside. The power of 1.4 crowds the
 * threads towards the round end: share 0.5 becomes 0.38.
 */
export const STITCHED_MOTIFS: readonly TileDrawing[] = [
  {
    code: "205",
    names: { fa: "شمسه", ur: "شمسہ", en: "Rosette" },
    widthUnits: 100,
    heightUnits: 100,
    paths: [
      ...mirror([50, 50], 17, 40),
      ...times(12, (i) => stitchedLeaf(around([50, 50], 19, i / 12), around([50, 50], 54, i / 12), 13, 14)),
      ...times(12, (i) => circle(around([50, 50], 46, (i + 0.5) / 12), 2.2)),
    ],
  },
  {
    code: "206",
    names: { fa: "بته جقه", ur: "کیری", en: "Paisley" },
    widthUnits: 90,
    heightUnits: 120,
    paths: [
      ...[-1, 1].flatMap((side) =>
        satin(70, 1.1, (share) => [paisley(share ** 1.4, 0.68 * side), paisley(share ** 1.4, side)]),
      ),
      ...mirror(paisley(0.26, 0), 16, 36),
      ...mirror(paisley(0.54, 0), 8, 20),
      ...mirror(paisley(0.7, 0), 4.5, 12),
    ],
  },
];
