import { MAX_DOCUMENTS, type PrintDocumentOf } from "#bridge/print-job.ts";
import type { WorkNote } from "#shared/business/workshop/work-notes.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { appError } from "#shared/errors.ts";
import { printStringsFor } from "#shared/printing/print-strings.ts";
import {
  footerFor,
  type GarmentPaperContext,
  letterheadFor,
  printedDay,
  type PrintedEmbroidery,
  workTicketPaperFor,
} from "#ui/papers/context.ts";
import {
  attributeRows,
  clothTicketRows,
  embroideryRows,
  lineTotalText,
  type PrintedGarment,
} from "#ui/papers/receipt-lines.ts";
import { type MoneyStyle, type PrintedTotals, receiptTotalsFor } from "#ui/papers/receipt-totals.ts";
import { fillPlaceholders } from "#ui/papers/wording.ts";

export type WorkTicket = PrintDocumentOf<"designer_ticket">;

interface TicketMoney {
  readonly orderTotals?: MoneyStyle;
  readonly garmentPrice?: true;
}

/** Which figures each line's artisans get to see. */
const TICKET_MONEY: Readonly<Record<BusinessLine, TicketMoney>> = {
  tappe: { orderTotals: "balance", garmentPrice: true },
  sareeg: { orderTotals: "none", garmentPrice: true },
  zehdoozi: { orderTotals: "none", garmentPrice: true },
  mens: { orderTotals: "balance" },
  womens: { orderTotals: "balance" },
  alterations: { orderTotals: "balance" },
  retail: {},
  cleaning: {},
};

/** What a work ticket says of the order, or of the draft, that its garment belongs to. */
interface OrderFacts {
  readonly businessLine: BusinessLine;
  readonly heading: Omit<WorkTicket["heading"], "storeName" | "brandName" | "logoDataUrl" | "rush">;
  readonly totals: PrintedTotals;
}

interface TicketGarment extends PrintedGarment, Pick<OrderDetail, "pricingTier" | "notes"> {
  readonly embroidery?: PrintedEmbroidery | undefined;
  readonly workNotes?: readonly WorkNote[] | undefined;
}

export function workTicketFor(
  garment: TicketGarment,
  { businessLine, heading, totals }: OrderFacts,
  context: GarmentPaperContext,
): WorkTicket {
  if (!Object.hasOwn(TICKET_MONEY, businessLine)) throw new Error(`No ticket price rule exists for ${businessLine}.`);
  const { orderTotals, garmentPrice } = TICKET_MONEY[businessLine];
  return {
    kind: "designer_ticket",
    paper: workTicketPaperFor(context, businessLine),
    businessLine,
    heading: {
      ...letterheadFor(context),
      brandName: context.brand.name,
      ...heading,
      rush: garment.pricingTier === "rush" ? printStringsFor(context.language).ticketRush : undefined,
    },
    corrections: garment.workNotes?.map((note) => correctionFor(note, context)),
    rows: [
      ...clothTicketRows(garment, context),
      ...(garment.embroidery ? embroideryRows(garment.embroidery, garment, context) : []),
      ...attributeRows(garment, context, businessLine),
    ],
    notes: garment.notes || undefined,
    orderTotals: orderTotals && receiptTotalsFor(totals, orderTotals),
    garmentPrice: garmentPrice && lineTotalText(garment, context),
    footer: footerFor(context),
  };
}

function correctionFor({ kind, at, text }: WorkNote, context: GarmentPaperContext) {
  const t = printStringsFor(context.language);
  const heading = kind === "fault" ? t.ticketFault : t.ticketTrialChanges;
  return { heading: fillPlaceholders(heading, { date: printedDay(at, context) }), text };
}

/** A sheet for each piece. Throws for more than a job holds: copying a million sheets would freeze the till. */
export function ticketCopies(ticket: WorkTicket, quantity: number): WorkTicket[] {
  const length = Number.isFinite(quantity) ? Math.max(1, Math.trunc(quantity)) : 1;
  if (length > MAX_DOCUMENTS) throw appError("VALIDATION_FAILED", `${length} tickets are too many for one job.`);
  return Array.from({ length }, () => ticket);
}
