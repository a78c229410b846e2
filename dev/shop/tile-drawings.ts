import type { LanguageCode } from "#shared/constants/languages.ts";

/** Strips repeat along a lane, motifs are stamped. Drawn from plain shapes; everything inside a path is thread. */
export interface TileDrawing {
  readonly code: string;
  readonly names: Readonly<Record<LanguageCode, string>>;
  readonly widthUnits: number;
  readonly heightUnits: number;
  readonly paths: readonly string[];
}

type Point = readonly [x: number, y: number];

const number = (value: number): string => String(Math.round(value * 100) / 100);
const at = ([x, y]: Point): string => `${number(x)} ${number(y)}`;

const polygon = (...points: readonly Point[]): string => `M ${points.map(at).join(" L ")} Z`;

const box = (x: number, y: number, width: number, height: number): string =>
  polygon([x, y], [x + width, y], [x + width, y + height], [x, y + height]);

const diamond = (x: number, y: number, width: number, height = width): string =>
  polygon([x, y - height / 2], [x + width / 2, y], [x, y + height / 2], [x - width / 2, y]);

/** The outline of a diamond, as four bars, so that the field inside stays cloth. */
const diamondFrame = (x: number, y: number, size: number, thread: number): string[] => {
  const outer = size / 2;
  const inner = outer - thread;
  const corners: readonly Point[] = [
    [0, -1],
    [1, 0],
    [0, 1],
    [-1, 0],
  ];
  return corners.map(([dx, dy], index) => {
    const [nextX, nextY] = corners[(index + 1) % corners.length] ?? [0, 0];
    return polygon(
      [x + dx * outer, y + dy * outer],
      [x + nextX * outer, y + nextY * outer],
      [x + nextX * inner, y + nextY * inner],
      [x + dx * inner, y + dy * inner],
    );
  });
};

/** Petals around a centre, pointed at both ends. */
const petals = (x: number, y: number, count: number, from: number, to: number, width: number): string[] =>
  Array.from({ length: count }, (_, index) => {
    const angle = (index / count) * 2 * Math.PI;
    const along = (distance: number, aside: number): Point => [
      x + Math.cos(angle) * distance - Math.sin(angle) * aside,
      y + Math.sin(angle) * distance + Math.cos(angle) * aside,
    ];
    const third = (to - from) / 3;
    const side = (sign: number) => [along(from + third, sign * width), along(to - third, sign * width)];
    const [out1, out2] = side(1);
    const [back1, back2] = side(-1);
    if (!out1 || !out2 || !back1 || !back2) return "";
    return `M ${at(along(from, 0))} C ${at(out1)} ${at(out2)} ${at(along(to, 0))} C ${at(back2)} ${at(back1)} ${at(along(from, 0))} Z`;
  });

const edges = (width: number): string[] => [box(0, 0, width, 7), box(0, 93, width, 7)];

export const STRIPS: readonly TileDrawing[] = [
  {
    code: "101",
    names: { fa: "دندان موشی", ur: "دندانہ", en: "Teeth" },
    widthUnits: 40,
    heightUnits: 100,
    paths: [...edges(40), polygon([2, 90], [20, 16], [38, 90])],
  },
  {
    code: "102",
    names: { fa: "لوزی", ur: "ڈائمنڈ", en: "Diamonds" },
    widthUnits: 80,
    heightUnits: 100,
    paths: [...edges(80), ...diamondFrame(40, 50, 74, 9), diamond(40, 50, 26)],
  },
  {
    code: "103",
    names: { fa: "زیگزاگ", ur: "لہریا", en: "Zigzag" },
    widthUnits: 60,
    heightUnits: 100,
    paths: [...edges(60), polygon([0, 66], [30, 16], [60, 66], [60, 86], [30, 36], [0, 86])],
  },
  {
    code: "104",
    names: { fa: "پله‌ای", ur: "سیڑھی", en: "Steps" },
    widthUnits: 72,
    heightUnits: 100,
    paths: [...edges(72), box(4, 70, 64, 18), box(15, 50, 42, 18), box(26, 30, 20, 18)],
  },
  {
    code: "105",
    names: { fa: "گل چهارپر", ur: "چار پتی", en: "Four petals" },
    widthUnits: 84,
    heightUnits: 100,
    paths: [...edges(84), ...petals(42, 50, 4, 6, 38, 16), diamond(84, 50, 12), diamond(0, 50, 12)],
  },
  {
    code: "106",
    names: { fa: "پر مرغی", ur: "پر", en: "Feathers" },
    widthUnits: 36,
    heightUnits: 100,
    paths: [
      ...edges(36),
      polygon([0, 50], [24, 14], [36, 14], [12, 50]),
      polygon([0, 50], [24, 86], [36, 86], [12, 50]),
    ],
  },
  {
    code: "107",
    names: { fa: "شطرنجی", ur: "خانے دار", en: "Checks" },
    widthUnits: 40,
    heightUnits: 100,
    paths: [...edges(40), box(0, 14, 20, 24), box(20, 38, 20, 24), box(0, 62, 20, 24)],
  },
  {
    code: "108",
    names: { fa: "موج", ur: "موج", en: "Wave" },
    widthUnits: 80,
    heightUnits: 100,
    paths: [
      ...edges(80),
      "M 0 40 C 20 0 20 0 40 40 C 60 80 60 80 80 40 L 80 62 C 60 100 60 100 40 62 C 20 24 20 24 0 62 Z",
    ],
  },
];

export const MOTIFS: readonly TileDrawing[] = [
  {
    code: "201",
    names: { fa: "ترنج", ur: "ترنج", en: "Medallion" },
    widthUnits: 100,
    heightUnits: 100,
    paths: [...diamondFrame(50, 50, 98, 7), ...petals(50, 50, 8, 8, 34, 9), diamond(50, 50, 10)],
  },
  {
    code: "202",
    names: { fa: "خال", ur: "بوٹی", en: "Spot" },
    widthUnits: 60,
    heightUnits: 60,
    paths: [...petals(30, 30, 4, 4, 28, 10)],
  },
  {
    code: "203K",
    names: { fa: "سرتاج", ur: "تاج", en: "Cap" },
    widthUnits: 80,
    heightUnits: 80,
    paths: [polygon([4, 78], [40, 6], [76, 78], [62, 78], [40, 34], [18, 78]), diamond(40, 62, 16)],
  },
  {
    code: "204",
    names: { fa: "ستاره", ur: "ستارہ", en: "Star" },
    widthUnits: 100,
    heightUnits: 100,
    paths: [...petals(50, 50, 6, 12, 48, 12), diamond(50, 50, 16)],
  },
];
