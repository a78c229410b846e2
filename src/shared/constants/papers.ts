/** What a receipt or work ticket may be set to. */
export const PAPER_SIZES = ["a4", "a5", "a6", "label50", "roll80", "letter"] as const;
export type PaperSize = (typeof PAPER_SIZES)[number];

/** A work ticket never goes on the receipt roll. */
export const TICKET_PAPER_SIZES = ["a4", "a5", "a6", "label50", "letter"] as const satisfies readonly PaperSize[];

/**
 * The label stocks, which have no page-size name of their own. The wider edge is the width, so they are never printed in
 * landscape. `tag50x25` is the fixed stock of product and piece tags and never a setting.
 */
export const PAPER_SIZE_MM = {
  label50: { width: 50, height: 48 },
  tag50x25: { width: 50, height: 25 },
} as const;

/** The document types that a terminal routes to printers. Other kinds of paper use the route of one of these. */
export const DOCUMENT_TYPES = [
  "customer_receipt",
  "designer_ticket",
  "payment_receipt",
  "day_closing_report",
  "product_tag",
] as const;
export type DocumentType = (typeof DOCUMENT_TYPES)[number];
