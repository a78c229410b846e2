import type { PrintedCode } from "#bridge/print-job.ts";
import { bareQrSvg, code128Svg, ean13Svg, qrSvg } from "#print/primitives/barcode-writer.ts";

interface SymbolProps {
  readonly code: PrintedCode;
}

// Each throws for a value that its symbology cannot hold. The stylesheet sizes the boxes.
export const Barcode = ({ code }: SymbolProps) => <InlineSvg box="barcode" svg={code128Svg(code.value)} />;
export const PieceTagBarcode = ({ code }: SymbolProps) => <InlineSvg box="ptag-bars" svg={code128Svg(code.value)} />;
export const TagBarcode = ({ code }: SymbolProps) => <InlineSvg box="tag-bars" svg={ean13Svg(code.value)} />;
export const QrCode = ({ code }: SymbolProps) => <InlineSvg box="qr" svg={qrSvg(code.value)} />;
export const FbrQrCode = ({ code }: SymbolProps) => <InlineSvg box="qr-fbr" svg={bareQrSvg(code.value)} />;

/** The markup holds the writer's paths only, never the encoded text. */
const InlineSvg = ({ box, svg }: { readonly box: string; readonly svg: string }) => (
  <div className={box} dangerouslySetInnerHTML={{ __html: svg }} />
);
