import type { PrintedCode } from "#bridge/print-job.ts";
import { bareQrSvg, code128Symbol, ean13Svg, qrSvg } from "#print/primitives/barcode-writer.ts";

interface SymbolProps {
  readonly code: PrintedCode;
}

// Each throws for a value that its symbology cannot hold. The stylesheet sizes the boxes.
export const Barcode = ({ code }: SymbolProps) => <InlineSvg box="barcode" {...code128Symbol(code.value)} />;
export const PieceTagBarcode = ({ code }: SymbolProps) => <InlineSvg box="ptag-bars" {...code128Symbol(code.value)} />;
export const TagBarcode = ({ code }: SymbolProps) => <InlineSvg box="tag-bars" svg={ean13Svg(code.value)} />;
export const QrCode = ({ code }: SymbolProps) => <InlineSvg box="qr" svg={qrSvg(code.value)} />;
export const FbrQrCode = ({ code }: SymbolProps) => <InlineSvg box="qr-fbr" svg={bareQrSvg(code.value)} />;

interface InlineSvgProps {
  readonly box: string;
  readonly svg: string;
  /** Instead of the stylesheet's width, as far as the sheet has room. */
  readonly widthPx?: number;
}

/** The markup holds paths only, never the encoded text. */
function InlineSvg({ box, svg, widthPx }: InlineSvgProps) {
  const style = widthPx === undefined ? undefined : { width: `min(${widthPx}px, 100cqw - 1mm)` };
  return <div className={box} style={style} dangerouslySetInnerHTML={{ __html: svg }} />;
}
