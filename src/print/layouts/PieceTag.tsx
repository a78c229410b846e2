import type { PrintedCode } from "#bridge/print-job.ts";
import type { LayoutProps } from "#print/layouts/props.ts";
import { BidiRow, BidiValue, DOT, Ltr } from "#print/primitives/Bidi.tsx";
import { PieceTagBarcode } from "#print/primitives/Symbols.tsx";
import { printStringsFor } from "#shared/printing/print-strings.ts";

type Props = LayoutProps<"piece_tag">;

/** One sticker for each piece of an order. */
export function PieceTag(props: Props) {
  return props.document.pieces.map((piece, place) => <PieceTagSheet key={place} {...props} {...piece} />);
}

interface PieceTagSheetProps extends Props {
  readonly index: number;
  readonly code: PrintedCode;
}

function PieceTagSheet({ document, index, code, language, direction }: PieceTagSheetProps) {
  const t = printStringsFor(language);
  const place = t.pieceOf.replace("{n}", String(index)).replace("{total}", String(document.total));
  const ready = document.readyDay ? `${t.promised} ${document.readyDay}` : "";
  const facts = [ready, document.customerName ?? ""].filter((fact) => fact !== "");
  return (
    <section className="sheet sheet-tag">
      <div className="tag-face ptag" dir={direction}>
        <div className="ptag-line ptag-head">
          <Ltr>{document.orderNumber}</Ltr>
          {DOT}
          <BidiValue value={place} direction={direction} />
        </div>
        {facts.length > 0 && (
          <div className="ptag-line">
            <BidiRow values={facts} direction={direction} separator={DOT} />
          </div>
        )}
        <div className="ptag-code" dir="ltr">
          <PieceTagBarcode code={code} />
          {code.value}
        </div>
      </div>
    </section>
  );
}
