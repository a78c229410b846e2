import { code128, drawingSVG, ean13, qrcode } from "@bwip-js/browser";
import { rememberLast } from "#shared/utils/remember-last.ts";

const PLAIN = { scale: 3, includetext: false };

/** A longer symbol, stretched over 42 mm, has modules of little more than two dots, and rounding to dots garbles them. */
const MOST_STRETCHED_MODULES = 145;
/** Two dots of a 203 dpi head, in CSS pixels. */
const TWO_DOTS_PX = (2 * 96) / 203;
/** In modules. A driver blackens every dot that a bar touches. */
const BAR_REDUCTION = 0.15;

interface Code128 {
  /** It stretches to its box: a lower box must not make the bars narrower. */
  readonly svg: string;
  /** For a long text, the width at which every module is exactly two dots. */
  readonly widthPx?: number;
}

export const code128Symbol = rememberLast((text: string): Code128 => {
  // The writer would take other letters as bytes, which no scanner turns back into the text.
  if (/\P{ASCII}/u.test(text)) throw new Error(`A Code 128 barcode cannot hold "${text}".`);
  const bars = barsOf(code128({ bcid: "code128", text, scale: 1 }, drawingSVG()));
  const modules = Math.max(...bars.map(({ start, width }) => start + width));
  if (modules <= MOST_STRETCHED_MODULES) return { svg: filledBars(bars, modules) };
  // The browser rounds a box to whole pixels, so the box is rounded here and the rest of it left white.
  const widthPx = Math.ceil(modules * TWO_DOTS_PX);
  return { svg: filledBars(bars, widthPx / TWO_DOTS_PX), widthPx };
});

/** In modules. */
interface Bar {
  readonly start: number;
  readonly width: number;
}

/** The writer draws one path for each width of bar, with a line down the middle of each bar. */
const barsOf = (svg: string): Bar[] =>
  [...svg.matchAll(/stroke-width="(\d)" d="([^"]*)"/g)].flatMap(([, width, lines = ""]) =>
    [...lines.matchAll(/M([\d.]+)/g)].map(([, middle]) => ({
      start: Number(middle) - Number(width) / 2,
      width: Number(width),
    })),
  );

/** Areas, not lines: drivers move lines onto their dots, each by another amount. */
function filledBars(bars: readonly Bar[], modules: number): string {
  const outlines = bars.map(({ start, width }) => `M${start} 0V1H${start + width - BAR_REDUCTION}V0z`);
  return `<svg viewBox="0 0 ${modules} 1" preserveAspectRatio="none"><path d="${outlines.join("")}"/></svg>`;
}

/** With its quiet zones the symbol is 113 modules wide. */
export const ean13Svg = rememberLast((text: string) =>
  ean13({ ...PLAIN, bcid: "ean13", text, height: 7.5, paddingleft: 11, paddingright: 7 }, drawingSVG()),
);

/** A module is two of the writer's units, so the quiet zone is four modules. */
export const qrSvg = rememberLast((text: string) =>
  qrcode({ ...PLAIN, bcid: "qrcode", text, padding: 8 }, drawingSVG()),
);

/** For a symbol of 7 mm: as few modules as can hold the text, and no quiet zone, which the stylesheet leaves around it. */
export function bareQrSvg(text: string): string {
  const options = { ...PLAIN, bcid: "qrcode", text, eclevel: "L" };
  return qrcode(options, drawingSVG());
}
