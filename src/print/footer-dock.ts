import type { PrintDocument, PrintDocumentOf, PrintJob } from "#bridge/print-job.ts";
import { ticketRendersFoot } from "#print/layouts/work-ticket-rules.ts";

/** All or nothing, because a docked footer is printed on every page of the window, including labels and tags. */
export const jobDocksItsFooter = ({ documents }: PrintJob): boolean =>
  documents.length > 0 && documents.every(documentDocksItsFooter);

/** A roll has no page footer, and the letter layout positions its own. */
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
