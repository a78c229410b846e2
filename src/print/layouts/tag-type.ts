import type { PrintDocumentOf } from "#bridge/print-job.ts";

const TEXT_ZONE_MM = 10.3;
const FACE_WIDTH_MM = 46;
const MAX_FONT_MM = 4.4;
const LEADING = 1.2;
const AVERAGE_GLYPH_EM = 0.53;
/** The earlier price's size beside the price, and the space between them; also in tags.css. */
const EARLIER_PRICE_EM = 0.55;
const PRICE_GAP_MM = 1.2;
/** With more lines than this the name never takes a second one. */
const MOST_LINES_BESIDE_A_LONG_NAME = 3;

/** Each line's size, relative to the base size. */
export const WEIGHT = {
  brandName: 0.8,
  productName: 1,
  variantLabel: 1,
  label: 0.85,
  skuText: 0.8,
  price: 1.55,
  taxNote: 0.7,
} as const;
export type TagLine = keyof typeof WEIGHT;

export interface TagType {
  readonly baseMm: number;
  readonly twoLineName: boolean;
}

/** The largest type at which a product tag's lines fit its text zone. */
export function tagTypeFor(tag: PrintDocumentOf<"product_tag">): TagType {
  const lines = (Object.keys(WEIGHT) as TagLine[]).filter((line) => tag[line]);
  const weight = lines.reduce((sum, line) => sum + WEIGHT[line], 0);
  const charactersPerLine = Math.floor(FACE_WIDTH_MM / (baseSizeFor(weight) * AVERAGE_GLYPH_EM));
  const twoLineName =
    lines.length <= MOST_LINES_BESIDE_A_LONG_NAME && (tag.productName ?? "").length > charactersPerLine;
  const baseMm = baseSizeFor(twoLineName ? weight + WEIGHT.productName : weight);
  return { baseMm: Number(baseMm.toFixed(3)), twoLineName };
}

const baseSizeFor = (weight: number) => Math.min(MAX_FONT_MM, TEXT_ZONE_MM / Math.max(weight * LEADING, 0.01));

export type Price = NonNullable<PrintDocumentOf<"product_tag">["price"]>;

/**
 * An amount that is cut off is a wrong price. If both prices are too wide, the earlier one is left out; if the price
 * alone is, it gets smaller. The size is relative to the base size.
 */
export function priceLineFor({ now, was }: Price, baseMm: number): { readonly sizeEm: number; readonly was?: string } {
  const emMm = baseMm * WEIGHT.price;
  const width = boldWidthInEm(now);
  const isRoomForBoth = was && (width + boldWidthInEm(was) * EARLIER_PRICE_EM) * emMm + PRICE_GAP_MM <= FACE_WIDTH_MM;
  return {
    sizeEm: Math.min(WEIGHT.price, FACE_WIDTH_MM / width / baseMm),
    ...(isRoomForBoth && { was }),
  };
}

/** An upper limit for amounts, by the widest glyph of each kind. Direction marks have no width. */
function boldWidthInEm(text: string): number {
  const count = (characters: RegExp) => text.match(characters)?.length ?? 0;
  const [digits, narrow, marks] = [count(/\d/g), count(/[\s.,]/g), count(/[\u200c-\u200f\u2066-\u2069]/g)];
  return digits * 0.58 + narrow * 0.3 + (text.length - digits - narrow - marks) * 0.7;
}
