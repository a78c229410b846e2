import { code128, drawingSVG, ean13, qrcode } from "@bwip-js/browser";

const PLAIN = { scale: 3, includetext: false };

/** The SVG stretches to its box: a scanner needs the bars' width, so a lower box must not make them narrower. */
export const code128Svg = rememberLast((text) => {
  // The writer would take other letters as bytes, which no scanner turns back into the text.
  if (/\P{ASCII}/u.test(text)) throw new Error(`A Code 128 barcode cannot hold "${text}".`);
  const svg = code128({ ...PLAIN, bcid: "code128", text, height: 10 }, drawingSVG());
  return svg.replace("<svg ", '<svg preserveAspectRatio="none" ');
});

/** With its quiet zones the symbol is 113 modules wide. */
export const ean13Svg = rememberLast((text) =>
  ean13({ ...PLAIN, bcid: "ean13", text, height: 7.5, paddingleft: 11, paddingright: 7 }, drawingSVG()),
);

/** A module is two of the writer's units, so the quiet zone is four modules. */
export const qrSvg = rememberLast((text) => qrcode({ ...PLAIN, bcid: "qrcode", text, padding: 8 }, drawingSVG()));

/** For a symbol of 7 mm: as few modules as can hold the text, and no quiet zone, which the stylesheet leaves around it. */
export function bareQrSvg(text: string): string {
  const options = { ...PLAIN, bcid: "qrcode", text, eclevel: "L" };
  return qrcode(options, drawingSVG());
}

/** A stack of tags asks for the same symbol hundreds of times in a row. */
function rememberLast(draw: (text: string) => string): (text: string) => string {
  let last: { readonly text: string; readonly svg: string } | undefined;
  return (text) => {
    if (last?.text !== text) last = { text, svg: draw(text) };
    return last.svg;
  };
}
