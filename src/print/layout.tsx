import { Fragment, type ReactNode } from "react";
import type { PrintPayload } from "#bridge/contract.ts";
import type { PrintDocument } from "#bridge/print-job.ts";
import { CustomerReceipt } from "#print/layouts/CustomerReceipt.tsx";
import { DesignerTicket } from "#print/layouts/DesignerTicket.tsx";
import { LetterReceipt } from "#print/layouts/LetterReceipt.tsx";
import { PieceTag } from "#print/layouts/PieceTag.tsx";
import { ProductTag } from "#print/layouts/ProductTag.tsx";
import type { LayoutProps } from "#print/layouts/props.ts";
import { ReturnSlip } from "#print/layouts/ReturnSlip.tsx";
import { Roll80Receipt } from "#print/layouts/Roll80Receipt.tsx";
import { TappeDesign } from "#print/layouts/TappeDesign.tsx";
import { PreviewBar } from "#print/PreviewBar.tsx";
import { printStringsFor, type PrintDirection, type PrintLanguage } from "#shared/printing/print-strings.ts";

/** The page's content. Sheets must stay siblings: the stylesheet breaks pages and picks the docked foot by that. */
export function layout(jobId: string, { job, preview, paper, previewIndex, previewCount }: PrintPayload): ReactNode {
  return (
    <>
      {preview && (
        <PreviewBar
          jobId={jobId}
          t={printStringsFor(job.language)}
          configuredPaper={paper}
          sheetIndex={previewIndex}
          sheetCount={previewCount}
        />
      )}
      {job.documents.map((document, place) => (
        <Fragment key={place}>{layoutOne(document, job.language, job.direction)}</Fragment>
      ))}
    </>
  );
}

export function layoutOne(document: PrintDocument, language: PrintLanguage, direction: PrintDirection): ReactNode {
  const setting = { language, direction };
  switch (document.kind) {
    case "customer_receipt":
      return <ReceiptForPaper document={document} {...setting} />;
    case "designer_ticket":
      return <DesignerTicket document={document} {...setting} />;
    case "product_tag":
      return <ProductTag document={document} {...setting} />;
    case "piece_tag":
      return <PieceTag document={document} {...setting} />;
    case "return_slip":
      return <ReturnSlip document={document} {...setting} />;
    case "tappe_design":
      return <TappeDesign document={document} {...setting} />;
    default:
      throw new Error(`No print layout exists for ${JSON.stringify(document satisfies never)}.`);
  }
}

function ReceiptForPaper(props: LayoutProps<"customer_receipt">) {
  if (props.document.paper === "roll80") return <Roll80Receipt {...props} />;
  if (props.document.paper === "letter") return <LetterReceipt {...props} />;
  return <CustomerReceipt {...props} />;
}
