import { BUSINESS_LINES } from "#shared/constants/business-lines.ts";
import { MAX_PRODUCT_TAG_COUNT } from "#shared/constants/companion.ts";
import { PAPER_SIZES } from "#shared/constants/papers.ts";
import { PAYMENT_METHODS } from "#shared/constants/payments.ts";
import { enumOf } from "#shared/inputs/blocks.ts";
import { z } from "#shared/inputs/zod.ts";

/**
 * What a page may send to be printed: finished display text in the job's language, and a few fixed codes that select
 * layout, page size and printer. It holds no record ids, paths or raw amounts, so it cannot make the host look anything
 * up. A field that is not listed here is silently dropped before the print page sees it.
 */
export type PrintJob = z.output<typeof printJobSchema>;
export type PrintDocument = PrintJob["documents"][number];
export type PrintDocumentOf<Kind extends PrintDocument["kind"]> = Extract<PrintDocument, { readonly kind: Kind }>;
export type PrintPaper = NonNullable<PrintDocument["paper"]>;
export type PrintedCode = z.output<typeof printedCode>;
export type PrintedIdentity = z.output<typeof identity>;
export type PrintedFooter = z.output<typeof footer>;
export type DescriptionRow = z.output<typeof descriptionRow>;
export type ReceiptTotals = z.output<typeof receiptTotals>;
export type ReceiptFiscal = NonNullable<z.output<typeof fiscal>>;

/** One receipt and a work ticket for each of 500 garments. */
export const MAX_DOCUMENTS = 501;
const MAX_LINES = 500;
export const MAX_PIECES = 999;
export const MAX_PRINT_TEXT = 2000;
export const MAX_CODE_LENGTH = 256;
/** The values, or the boxes, of one row. */
export const MAX_ROW_VALUES = 30;
export const LOGO_DATA_URL_LIMIT = 2_000_000;
export const TAPPE_DESIGN_IMAGE_LIMIT = 8_000_000;
const SVG_DATA_URI = "data:image/svg+xml;base64,";

// ── Shared pieces ────────────────────────────────────────────────────────────

/** Counted in UTF-16 code units; the library's own `max` counts a surrogate pair once. */
const text = z.string().check(({ value, issues }) => {
  if (value.length <= MAX_PRINT_TEXT) return;
  issues.push({
    code: "too_big",
    origin: "string",
    maximum: MAX_PRINT_TEXT,
    inclusive: true,
    input: value,
    continue: true,
  });
});
const optionalText = text.optional();
/** Omit the flag for false. */
const flag = z.literal(true).optional();
const paper = z.enum(PAPER_SIZES).optional();
const tagPaper = z.literal("tag50x25");
const logo = z.string().max(LOGO_DATA_URL_LIMIT).optional();
const reference = z.string().min(1).max(64);
const taxWording = z.literal("vat").optional();

/** Printed as a barcode or a QR code. */
const printedCode = z.object({ value: z.string().min(1).max(MAX_CODE_LENGTH) });

/** A number with its barcode, or the notice printed instead until the order is taken. */
const identity = z.discriminatedUnion("registered", [
  z.object({ registered: z.literal(true), printedNumber: text, barcode: printedCode }),
  z.object({ registered: z.literal(false), notice: text }),
]);

const footer = z.object({ address: optionalText, phone: optionalText, instagramHandle: optionalText });

const descriptionRow = z.object({
  label: optionalText,
  values: z.array(text).max(MAX_ROW_VALUES),
  grid: z
    .array(z.object({ label: text, value: text }))
    .max(MAX_ROW_VALUES)
    .optional(),
});

const receiptLine = z.object({
  /** A garment's cloth has the same position as the garment. */
  position: z.int().min(1).max(MAX_LINES),
  detailNumber: text,
  description: z.array(descriptionRow).max(30),
  quantity: text,
  unitAmount: text,
  lineTotal: text,
  cancelled: z.boolean(),
});

const receiptTotals = z.object({
  grossTotal: text,
  discount: optionalText,
  payable: text,
  amountPaid: text,
  cashRounding: optionalText,
  amountPaidIncludingRounding: optionalText,
  balanceDue: text,
  paidVia: optionalText,
});

const taxRegistration = z.object({ strn: text, ntn: optionalText, taxOffice: optionalText }).optional();
const taxOfRate = z.object({ rate: text, tax: text });

const paymentMethod = enumOf(PAYMENT_METHODS);

const fiscal = z
  .object({
    kind: z.enum(["invoice", "final", "credit"]),
    standing: z.discriminatedUnion("state", [
      z.object({ state: z.literal("accepted"), fbrNumber: printedCode }),
      z.object({ state: z.literal("offline") }),
    ]),
    usin: reference,
    invoiceNumber: reference,
    paymentMode: z.union([z.literal("mixed"), paymentMethod]),
    methods: z.array(paymentMethod).max(3).optional(),
    softwareRegNo: optionalText,
    fee: z.object({ mode: z.literal("charged"), charged: text, payToday: text }).optional(),
    /** The records that this one settles or corrects. */
    refs: z.array(reference).max(50).optional(),
    /** The credits of an invoice whose payment was refunded or voided. */
    creditedBy: z.array(reference).max(50).optional(),
    reprintedWithNumber: flag,
  })
  .optional();

// ── The kinds of document ────────────────────────────────────────────────────

const customerReceiptDocument = z.object({
  kind: z.literal("customer_receipt"),
  paper,
  heading: z.object({
    storeName: text,
    logoDataUrl: logo,
    identity,
    trackingCode: printedCode.optional(),
    customerName: optionalText,
    customerPhone: optionalText,
    takenBy: optionalText,
    editedBy: optionalText,
    takenAt: optionalText,
    terminalName: optionalText,
  }),
  lines: z.array(receiptLine).min(1).max(MAX_LINES),
  totals: receiptTotals,
  footer,
  promisedDate: optionalText,
  trialDate: optionalText,
  notes: optionalText,
  taxRegistration,
  salesTaxInvoice: z
    .object({
      buyerName: text,
      buyerNtn: optionalText,
      buyerStrn: optionalText,
      buyerAddress: optionalText,
      /** Empty when the lines differ. */
      rate: text,
      lines: z.array(z.object({ excl: text, tax: text, total: text })).max(1000),
      excl: text,
      tax: text,
      total: text,
      afterDiscount: z.object({ excl: text, tax: text }).optional(),
    })
    .optional(),
  taxSummary: z
    .object({ rate: text, tax: text, excl: optionalText, byRate: z.array(taxOfRate).max(10).optional() })
    .optional(),
  taxIncluded: z.array(taxOfRate).max(10).optional(),
  notTaxInvoice: flag,
  taxWording,
  notFbrInvoice: flag,
  fiscal,
});

const designerTicketDocument = z.object({
  kind: z.literal("designer_ticket"),
  /** Selects the work ticket's layout. For choosing the printer, it takes precedence over the document type. */
  businessLine: enumOf(BUSINESS_LINES),
  paper,
  heading: z.object({
    storeName: text,
    brandName: text,
    logoDataUrl: logo,
    identity,
    customerName: optionalText,
    customerPhone: optionalText,
    takenBy: optionalText,
    editedBy: optionalText,
    takenAt: optionalText,
    promisedDate: optionalText,
    trialDate: optionalText,
    rush: optionalText,
  }),
  /** What the artisan is to put right on a garment that was finished before. */
  corrections: z
    .array(z.object({ heading: text, text }))
    .max(5)
    .optional(),
  rows: z.array(descriptionRow).max(60),
  notes: optionalText,
  orderTotals: receiptTotals.optional(),
  garmentPrice: optionalText,
  footer,
});

const productTagDocument = z.object({
  kind: z.literal("product_tag"),
  paper: tagPaper,
  count: z.int().min(1).max(MAX_PRODUCT_TAG_COUNT),
  barcode: printedCode,
  productName: optionalText,
  variantLabel: optionalText,
  price: z.object({ now: text, was: optionalText }).optional(),
  skuText: optionalText,
  label: optionalText,
  brandName: optionalText,
  taxNote: optionalText,
});

const pieceTagDocument = z.object({
  kind: z.literal("piece_tag"),
  paper: tagPaper,
  orderNumber: text,
  total: z.int().min(1).max(MAX_PIECES),
  readyDay: optionalText,
  customerName: optionalText,
  pieces: z
    .array(z.object({ index: z.int().min(1).max(MAX_PIECES), code: printedCode }))
    .min(1)
    .max(MAX_PIECES),
});

const returnSlipPiece = z.object({
  name: text,
  variantLabel: optionalText,
  details: z.array(text).max(10),
  amount: text,
});

const returnSlipDocument = z.object({
  kind: z.literal("return_slip"),
  paper,
  variant: z.enum(["return", "unlinked"]),
  heading: z.object({
    storeName: text,
    logoDataUrl: logo,
    reference: text,
    recordedAt: text,
    originalSale: z.object({ number: text, date: text }).optional(),
    customerName: optionalText,
    customerPhone: optionalText,
    buyer: z.object({ name: text, strn: optionalText, address: optionalText }).optional(),
    recordedBy: text,
    approvedBy: optionalText,
  }),
  comingBack: z.array(returnSlipPiece).min(1).max(500),
  goingOut: z.array(returnSlipPiece).max(500),
  ticketTotal: z.object({ before: text, after: text }).optional(),
  money: z
    .array(
      z.object({ label: text, value: text, strong: z.boolean().optional(), note: z.array(text).max(10).optional() }),
    )
    .max(20),
  windowNote: optionalText,
  code: printedCode.optional(),
  taxRegistration,
  creditNote: z.object({ excl: text, taxReversed: text }).optional(),
  taxWording,
  fiscal,
  footer,
});

const tappeDesignDocument = z.object({
  kind: z.literal("tappe_design"),
  paper,
  heading: z.object({
    storeName: text,
    logoDataUrl: logo,
    customerName: optionalText,
    garmentNumber: optionalText,
    printedOn: text,
  }),
  imageDataUrl: z
    .string()
    .max(TAPPE_DESIGN_IMAGE_LIMIT)
    .startsWith(SVG_DATA_URI, "The picture must be an SVG data URI."),
  codes: z.array(text).max(200),
});

export const printJobSchema = z.object({
  language: z.enum(["fa", "en"]),
  direction: z.enum(["rtl", "ltr"]),
  documents: z
    .array(
      z.discriminatedUnion("kind", [
        customerReceiptDocument,
        designerTicketDocument,
        productTagDocument,
        pieceTagDocument,
        returnSlipDocument,
        tappeDesignDocument,
      ]),
    )
    .min(1)
    .max(MAX_DOCUMENTS),
  /** Chosen by the page, which gets it back in `print:printed`. It means nothing to the host. */
  reference: reference.optional(),
});
