import type { PrinterRouting } from "#bridge/contract.ts";
import type { PrintDocument, PrintPaper } from "#bridge/print-job.ts";
import type { DocumentType } from "#shared/constants/papers.ts";
import { resolveRouting } from "#shared/printing/printer-routing.ts";

interface Destination {
  /** Absent: the system's default printer, or in a preview the one that the operator picks. */
  readonly printer?: string | undefined;
  /** Absent: the printer decides. */
  readonly paper: PrintPaper | undefined;
}
/** The documents that one window lays out. */
export interface PrintGroup extends Destination {
  readonly documents: PrintDocument[];
}

const DOCUMENT_TYPE_OF: Readonly<Record<PrintDocument["kind"], DocumentType>> = {
  customer_receipt: "customer_receipt",
  return_slip: "customer_receipt",
  tappe_design: "customer_receipt",
  designer_ticket: "designer_ticket",
  product_tag: "product_tag",
  piece_tag: "product_tag",
};

export const groupByDestination = (documents: readonly PrintDocument[], routing: PrinterRouting): PrintGroup[] =>
  groupDocuments(documents, (document) => ({ printer: resolveRoutingFor(document, routing), paper: document.paper }));

export const groupByPaper = (documents: readonly PrintDocument[]): PrintGroup[] =>
  groupDocuments(documents, ({ paper }) => ({ paper }));

function resolveRoutingFor(document: PrintDocument, routing: PrinterRouting): string | undefined {
  const line = document.kind === "designer_ticket" ? document.businessLine : undefined;
  return resolveRouting(routing, DOCUMENT_TYPE_OF[document.kind], line);
}

/** Groups come in the order of their first documents, and each keeps the job's order. */
function groupDocuments(
  documents: readonly PrintDocument[],
  destinationOf: (document: PrintDocument) => Destination,
): PrintGroup[] {
  const groups = new Map<string, PrintGroup>();
  for (const document of documents) {
    const destination = destinationOf(document);
    const key = JSON.stringify([destination.printer ?? null, destination.paper ?? null]);
    const group = groups.get(key) ?? { ...destination, documents: [] };
    group.documents.push(document);
    groups.set(key, group);
  }
  return [...groups.values()];
}
