/*
 * Gathers from the till's database what a paper needs besides its own lines. The contexts build on
 * each other: brand, language and logo come first, then the ticket grid and terminal name, then
 * what belongs to an order or a draft. Orders and drafts differ in where their designs come from,
 * but both pass them through `embroideryOfGarments`.
 */
import { firstValueFrom } from "rxjs";
import { resolveOrderEditor } from "#shared/business/orders/order-rules.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { GarmentDesignFields } from "#shared/collections/garment-design/garment-design.schema.ts";
import type { Store } from "#shared/collections/store/store.schema.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";
import { resolvePrintLanguage } from "#shared/printing/print-strings.ts";
import { loadBrandMark } from "#ui/db/assets/brand-mark.ts";
import { findTicketGridGroups } from "#ui/db/catalogue/attribute-chain.ts";
import { awaitFiscalAnswer } from "#ui/db/fiscal/await-answer.ts";
import { findOrderRecords } from "#ui/db/fiscal/records.ts";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import { findPlatformSettings$ } from "#ui/db/readers.ts";
import { type DraftDesignCapturer, draftDesignCapturer, type OrderForm } from "#ui/db/tappe/design-capture.ts";
import { readNewestDesigns } from "#ui/db/tappe/garment-designs.ts";
import { readPaperBuyer } from "#ui/db/tax/standing.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { readWorkNotes } from "#ui/db/workshop/work-notes.ts";
import type { Bill, BillContext, GarmentPaperContext, PaperContext, ReceiptContext } from "#ui/papers/context.ts";
import { findDeviceLabel } from "#ui/session/people.ts";

/** The till that prints. */
export interface PrintingTill {
  readonly database: TillDatabase;
  readonly brand: Brand;
  readonly store?: Store;
  readonly deviceId?: string;
  readonly language: LanguageCode;
}

/**
 * The language here has been resolved for print, so papers should take it from the context and not
 * from the till.
 */
export const paperContextFor = async ({ database, brand, store, language }: PrintingTill): Promise<PaperContext> => ({
  brand,
  store,
  language: resolvePrintLanguage(language),
  logoDataUrl: await loadBrandMark(database, brand.logo),
});

/** For a job with a receipt in it: first gives FBR a moment to answer, so that the receipt carries its number. */
export async function receiptContextFor(till: PrintingTill, view: OrderView): Promise<ReceiptContext> {
  // Must end before `orderContextFor` starts, because that reads the fiscal records once, and an
  // answer that came later would not be on the receipt.
  await awaitFiscalAnswer(till.database, { brandId: till.brand.id, orderId: view.order.id, deviceId: till.deviceId });
  return orderContextFor(till, view);
}

export async function orderContextFor(till: PrintingTill, view: OrderView): Promise<ReceiptContext> {
  const { database } = till;
  const { order } = view;
  // The reads do not depend on each other, so they run together; if one rejects, no context is
  // made. The terminal name is looked up for the device on the order, which may not be the till
  // that prints.
  const [common, buyer, fiscalRecords, platformSettings, embroidery, workNotes] = await Promise.all([
    garmentContextFor(till, order.deviceId),
    readPaperBuyer(database, order),
    findOrderRecords(database, order.brandId, order.id),
    firstValueFrom(findPlatformSettings$(database)),
    readNewestDesigns(database, view).then(embroideryOfGarments),
    readWorkNotes(database, view.garments),
  ]);
  const editedBy = resolveOrderEditor(view)?.name;
  // Later entries win, so a field of `buyer` would replace one of the same name in `common`.
  return { ...common, ...buyer, view, fiscalRecords, platformSettings, embroidery, workNotes, editedBy };
}

/** An order that is not taken yet. */
export interface DraftToPrint {
  /**
   * Becomes the `view` of the context. The other two fields serve only to capture the designs.
   */
  readonly bill: Bill;
  readonly draft: Parameters<DraftDesignCapturer>[0];
  readonly chain: OrderForm;
}

export async function draftContextFor(till: PrintingTill, { bill, draft, chain }: DraftToPrint): Promise<BillContext> {
  // A draft has no device of its own yet, so the printing till's id gives the terminal name.
  const [common, designs] = await Promise.all([
    garmentContextFor(till, till.deviceId),
    draftDesignCapturer(till.database, till.brand.id, chain)(draft),
  ]);
  return { ...common, view: bill, embroidery: await embroideryOfGarments(designs) };
}

/** Loads the pattern engine, which knows what is on a sheet, for lines with designs only. */
async function embroideryOfGarments(designs: ReadonlyMap<string, GarmentDesignFields>) {
  // Without designs the context holds undefined and not an empty map, and the import below is
  // never reached.
  if (designs.size === 0) return undefined;
  const { embroideryOf } = await import("#pattern/design/printed-codes.ts");
  // Keeps the keys of the map it was given, so a paper finds a garment's design name and codes by
  // order detail id.
  return new Map([...designs].map(([id, design]) => [id, embroideryOf(design)]));
}

async function garmentContextFor(
  till: PrintingTill,
  takenOnDeviceId: string | undefined,
): Promise<GarmentPaperContext> {
  // `takenOnDeviceId` may be undefined, and is handed on as it is.
  const [paper, gridGroups, terminalName] = await Promise.all([
    paperContextFor(till),
    findTicketGridGroups(till.database, till.brand.id),
    findDeviceLabel(till.database, takenOnDeviceId),
  ]);
  return { ...paper, gridGroups, terminalName };
}
