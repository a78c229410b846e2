import type { PrintDocument, PrintDocumentOf, PrintJob } from "#bridge/print-job.ts";
import { ticketRendersFoot } from "#print/layouts/ticket-rules.ts";

/** All or nothing: a docked foot is printed on every page of the window, labels and tags included. */
export const jobDocksItsFooter = ({ documents }: PrintJob): boolean =>
  documents.length > 0 && documents.every(documentDocksItsFooter);

/** A roll has no page foot, and the letter pushes its own to the bottom. */
const receiptDocksItsFooter = ({ paper }: PrintDocumentOf<"customer_receipt">): boolean =>
  paper !== "roll80" && paper !== "letter";

function documentDocksItsFooter(document: PrintDocument): boolean {
  switch (document.kind) {
    case "customer_receipt":
      return receiptDocksItsFooter(document);
    case "designer_ticket":
      return ticketRendersFoot(document.businessLine);
    case "return_slip":
      return true;
    case "product_tag":
    case "piece_tag":
    case "tappe_design":
      return false;
    default:
      throw new Error(`No footer rule exists for ${JSON.stringify(document satisfies never)}.`);
  }
}
