/* Small pictures for the options of a choice, in a box of 24 by 24, found by the option's English wording. */

const SVG = "http://www.w3.org/2000/svg";

/**
 * `look` ends up as the path's class; no stroke or fill is set in this code.
 */
interface Shape {
  readonly d: string;
  readonly look: "line" | "thin" | "dashed" | "filled";
}

/** The first pattern that the label matches gives the shapes. */
type Family = readonly (readonly [RegExp, ...Shape[]])[];

const line = (d: string): Shape => ({ d, look: "line" });
const thin = (d: string): Shape => ({ d, look: "thin" });
const dashed = (d: string): Shape => ({ d, look: "dashed" });
/**
 * Several paths can share one element because each starts with its own absolute move.
 */
const filled = (...paths: string[]): Shape => ({ d: paths.join(""), look: "filled" });

/**
 * A diamond around x,y, drawn clockwise from its top: `dia(12, 12, 7)` passes 12,5, 19,12, 12,19
 * and 5,12.
 */
const dia = (x: number, y: number, r: number) => `M${x} ${y - r}l${r} ${r}l${-r} ${r}l${-r} ${-r}z`;
/**
 * Two half circles, because an arc that ends where it starts draws nothing.
 */
const dot = (x: number, y: number, r: number) =>
  `M${x - r} ${y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0z`;
const bar = (top: number, bottom: number) => `M3 ${top}H21V${bottom}H3z`;
/**
 * Two bends of 8 units each, from y 4 down to y 20.
 */
const wave = (x: number) => `M${x} 4c3 2.5-3 5.5 0 8s-3 5.5 0 8`;
/**
 * Pairs every x with every y, so three of each give nine shapes. `dot` fits as well, having the
 * same signature as `dia`.
 */
const grid = (shape: typeof dia, xs: number[], ys: number[], r: number) =>
  xs.flatMap((x) => ys.map((y) => shape(x, y, r))).join("");

const SHAPE: Family = [
  [/point|triang|peak|v\b|tip/, line("M6 4H18V14L12 21L6 14z")],
  [/rect|bib|square|flat|straight/, line("M6 4H18V21H6z")],
  [/arch|round|curve|dome/, line("M6 21V10a6 6 0 0 1 12 0V21z")],
];

/**
 * Order matters, as the words also match inside longer ones: "none" contains "one" and would get
 * the single medallion if the first row came later.
 */
const FILL: Family = [
  [/none|empty|no |^no$|plain|off/, dashed("M6 5H18V19H6z")],
  [
    /column|stripe|vertical|line|stem/,
    thin("M12 3V21"),
    filled(grid(dia, [12], [6.5, 17.5], 2.4)),
    filled(dia(12, 12, 3.4)),
  ],
  [/medal|single|one|centre|center|rosette|star/, filled(dia(12, 12, 7)), thin(dia(12, 12, 3.2))],
  [/grid|lattice|check/, filled(grid(dia, [6, 12, 18], [4, 12, 20], 2.3))],
  [
    /all|repeat|texture|diaper|chevron/,
    filled(grid(dot, [6, 12, 18], [5, 14], 1.3), grid(dot, [9, 15, 21], [9.5, 18.5], 1.3)),
  ],
  [/zig|stagger|scatter|diagonal/, filled(grid(dia, [8], [5, 14], 2.6), grid(dia, [16], [9.5, 18.5], 2.6))],
];

/**
 * Spans x 9 to 15, which leaves room for the flank motifs on both sides.
 */
const POCKET = thin("M9 5H15V15L12 20L9 15z");

const FLANK: Family = [
  [/none|no |^no$|off|empty/, POCKET],
  [/vine|tree|wave|creep/, POCKET, thin(wave(4) + wave(20)), filled(grid(dot, [4, 20], [12], 1.2))],
  [/stagger|zig|scatter/, POCKET, filled(grid(dia, [4, 20], [6, 16], 1.9), grid(dia, [6, 18], [11], 1.9))],
  [/straight|column|stripe|line|band|vertical/, POCKET, filled(grid(dia, [4.5, 19.5], [6, 11, 16], 1.9))],
];

/**
 * "Double band" matches both the third and the last row, so the row for several bands has to come
 * first.
 */
const HEM: Family = [
  [/none|no |^no$|off|empty/, dashed("M3 15H21")],
  [/peak|tooth|teeth|batt|arrow|point|triang/, thin("M3 12H21"), filled("M3 12l3 6l3-6l3 6l3-6l3 6l3-6z")],
  [/multi|stack|many|double|three|bands/, filled(bar(8, 10), bar(12, 13), bar(15.5, 18.5))],
  [/single|one|band|plain/, filled(bar(11, 16))],
];

/**
 * Expects a lower-case key, and the first hit wins: "pocketshape" gives the outlines, "pocketfill"
 * the fillings. A key that fits nowhere gets an empty family, and so no icon.
 */
function familyOf(key: string): Family {
  if (key.includes("shape")) return SHAPE;
  if (key.includes("flank")) return FLANK;
  if (key.includes("hem")) return HEM;
  return /fill|field|inside|yoke/.test(key) && !key.includes("corner") ? FILL : [];
}

export function iconFor(paramKey: string, optionLabel: string): SVGSVGElement | undefined {
  // Both texts are lower-cased because the patterns and key parts are written in lower case.
  const found = familyOf(paramKey.toLowerCase()).find(([words]) => words.test(optionLabel.toLowerCase()));
  if (!found) return undefined;
  const [, ...shapes] = found;
  const icon = document.createElementNS(SVG, "svg");
  icon.setAttribute("viewBox", "0 0 24 24");
  icon.setAttribute("class", "ic choice-icon");
  icon.setAttribute("aria-hidden", "true");
  // Later shapes are painted over earlier ones, so their order in a family's row is also their
  // stacking order.
  for (const { d, look } of shapes) {
    const path = icon.appendChild(document.createElementNS(SVG, "path"));
    path.setAttribute("d", d);
    path.setAttribute("class", look);
  }
  return icon;
}
