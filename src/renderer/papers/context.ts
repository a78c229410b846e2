import {
  LOGO_DATA_URL_LIMIT,
  MAX_DOCUMENTS,
  type PrintDocument,
  type PrintedFooter,
  type PrintJob,
} from "#bridge/print-job.ts";
import type { OrderTotals } from "#shared/business/orders/order-totals.ts";
import type { DraftRow } from "#shared/business/orders/price-draft.ts";
import type { BusinessBuyer } from "#shared/business/tax/standing.ts";
import type { WorkNote } from "#shared/business/workshop/work-notes.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { FiscalInvoice } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { Store } from "#shared/collections/store/store.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { PaperSize } from "#shared/constants/papers.ts";
import { appError } from "#shared/errors.ts";
import { printDirectionOf, type PrintLanguage } from "#shared/printing/print-strings.ts";
import { formatPhoneForDisplay } from "#shared/utils/phone.ts";
import { brandTradingZone, storeTradingZone, type TradingZone } from "#shared/utils/trading-zone.ts";
import { formatPostalAddress } from "#ui/utils/address-text.ts";
import { dayIn, dayText, dayTimeIn } from "#ui/utils/brand-dates.ts";
import type { TicketGridGroups } from "#ui/utils/garment-description.ts";

/** What every paper needs. */
export interface PaperContext {
  readonly brand: Brand;
  /** Absent while it loads. */
  readonly store?: Store;
  readonly language: PrintLanguage;
  readonly logoDataUrl?: string;
}

export interface BuyerContext {
  readonly businessBuyer?: BusinessBuyer;
  readonly buyerAddress?: string;
}

export interface GarmentPaperContext extends PaperContext {
  /** The label of the till that took the order, which may differ from the one that prints. */
  readonly terminalName?: string;
  readonly gridGroups?: TicketGridGroups;
}

/** What a garment is embroidered with. */
export interface PrintedEmbroidery {
  readonly design: string;
  /** The codes of all strips and motifs on its sheet, also of those that no answer names. */
  readonly codes: readonly string[];
}

/** An order to be billed. A draft is one that has no number yet. */
export interface BillContext extends GarmentPaperContext {
  readonly view: Bill;
  readonly editedBy?: string;
  /** By garment. */
  readonly embroidery?: ReadonlyMap<string, PrintedEmbroidery>;
  /** What is to be put right, by garment. */
  readonly workNotes?: ReadonlyMap<string, readonly WorkNote[]>;
}

export interface Bill {
  readonly order: Pick<Order, "businessLine"> & Partial<Order>;
  readonly garments: readonly (DraftRow & Partial<OrderDetail>)[];
  readonly totals: OrderTotals;
}

/** It has no signed-in user: a reprint names the same people as the first print. */
export interface ReceiptContext extends BillContext, BuyerContext {
  readonly view: {
    readonly order: Order;
    readonly garments: readonly OrderDetail[];
    readonly payments: readonly Payment[];
    readonly totals: OrderTotals;
  };
  readonly platformSettings?: { readonly orderTrackingBaseUrl?: string };
  readonly fiscalRecords: readonly FiscalInvoice[];
}

/** Throws for more than a job holds. The host would refuse them too, but each carries the logo: too much to send. */
export function jobOf(language: PrintLanguage, documents: PrintDocument[]): PrintJob {
  const { length } = documents;
  if (length > MAX_DOCUMENTS) throw appError("VALIDATION_FAILED", `${length} papers are too many for one job.`);
  return { language, direction: printDirectionOf(language), documents };
}

const headingNameFor = ({ brand, store }: PaperContext): string => store?.name ?? brand.name;

/** A logo that is too large is left off, so that the paper still prints. */
const brandMarkFor = ({ logoDataUrl }: PaperContext): string | undefined =>
  logoDataUrl && logoDataUrl.length <= LOGO_DATA_URL_LIMIT ? logoDataUrl : undefined;

export const letterheadFor = (context: PaperContext) => ({
  storeName: headingNameFor(context),
  logoDataUrl: brandMarkFor(context),
});

export const terminalNameFor = ({ brand, terminalName }: GarmentPaperContext): string | undefined =>
  (brand.showTerminalNameOnReceipt && terminalName?.trim()) || undefined;

/** `undefined` leaves the size to the printer. Slips and design sheets go on this paper too. */
export const receiptPaperFor = ({ brand, store }: PaperContext): PaperSize | undefined =>
  store?.customerReceiptPaper ?? brand.customerReceiptPaper;

export const workTicketPaperFor = ({ brand, store }: PaperContext, line: BusinessLine): PaperSize | undefined =>
  store?.designerTicketPaper?.[line] ?? brand.designerTicketPaper?.[line];

export const footerFor = ({ brand, store }: PaperContext): PrintedFooter => ({
  address: formatPostalAddress(store?.address),
  phone: store?.phone ? formatPhoneForDisplay(store.phone, brand.countryCode) : undefined,
  instagramHandle: brand.instagramHandle || undefined,
});

export const printedInstant = (instant: string, context: PaperContext): string =>
  dayTimeIn(context.brand, printZoneFor(context), instant);

export const printedDay = (instant: string, context: PaperContext): string =>
  dayIn(context.brand, printZoneFor(context), instant);

export const printedDate = (day: string | undefined, { brand }: PaperContext): string | undefined =>
  day ? dayText(day, brand) : undefined;

/** In a country with several zones, the brand's zone may differ from the branch's. */
function printZoneFor({ brand, store }: PaperContext): TradingZone | undefined {
  if (store) return storeTradingZone(brand, store);
  const zone = brandTradingZone(brand);
  return zone.kind === "offset" ? zone : undefined;
}
