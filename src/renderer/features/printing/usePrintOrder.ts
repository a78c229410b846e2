/*
 * Pairs one screen's printer with the composers for order, draft and design papers. Each print
 * method hands `print` a callback that builds the context its paper needs from the till and then
 * composes the job from it. The reading therefore happens inside `print`, where a failure is
 * reported instead of thrown at the caller. The two availability checks stand apart from this path
 * and depend on the business line alone.
 */
import { hasDesignerTicket } from "#shared/business/workshop/business-line-workflow.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { appError } from "#shared/errors.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { referenceForTickets } from "#ui/db/orders/old-tickets.ts";
import { type OrderView, readOrderView } from "#ui/db/orders/order-view.ts";
import {
  draftContextFor,
  type DraftToPrint,
  orderContextFor,
  paperContextFor,
  type PrintingTill,
  receiptContextFor,
} from "#ui/features/printing/paper-contexts.ts";
import { printablePicture } from "#ui/features/printing/printable-picture.ts";
import { usePrinter } from "#ui/features/printing/usePrinter.ts";
import { composeTappeDesign, type DesignToPrint } from "#ui/papers/design-sheet.ts";
import {
  composeCustomerReceipt,
  composeDraftBundle,
  composeGarmentTicket,
  composeOrderBundle,
} from "#ui/papers/order-jobs.ts";
import { composePieceTags } from "#ui/papers/piece-tags.ts";

export type OrderPrinter = ReturnType<typeof usePrintOrder>;

/** Prints the papers of an order or a draft. Disable the controls while `printing` or `halted`. */
export function usePrintOrder(brand: Brand | undefined) {
  // `print` stays out of the returned object, so callers get the state and the ready-made methods
  // but not the bare printer.
  const { print, ...state } = usePrinter(brand);
  return {
    ...state,

    /** An id is read afresh, so that the papers have what was just written. */
    printBundle: (order: OrderView | string) =>
      print(async (till) => composeOrderBundle(await receiptContextFor(till, await viewOf(till, order)))),
    printReceipt: (view: OrderView) =>
      print(async (till) => composeCustomerReceipt(await receiptContextFor(till, view))),
    printTicket: (order: OrderView | string, orderDetailId: string) =>
      print(async (till) => {
        const reference = referenceForTickets(till.database, [orderDetailId]);
        const ticket = composeGarmentTicket(await orderContextFor(till, await viewOf(till, order)), orderDetailId);
        // Without the guard, spreading an `undefined` ticket would still give an object with a
        // reference, and `print` would send it as a job instead of ending with nothing to print.
        return ticket && { ...ticket, reference };
      }),
    printPieceTags: (view: OrderView) => print(async (till) => composePieceTags(await orderContextFor(till, view))),

    printDraftBundle: (draft: DraftToPrint) =>
      print(async (till) => composeDraftBundle(await draftContextFor(till, draft))),
    printDraftTicket: (draft: DraftToPrint, orderDetailId: string) =>
      print(async (till) => composeGarmentTicket(await draftContextFor(till, draft), orderDetailId)),

    printTappeDesign: (design: Omit<DesignToPrint, "svg">, draw: () => Promise<string>) =>
      print(async (till) => {
        // `draw` runs inside the callback, so nothing is drawn while printing is halted or without
        // a brand, and a failed drawing is reported like other failures.
        const svg = await printablePicture(await draw());
        return composeTappeDesign({ ...(await paperContextFor(till)), ...design, svg, now: nowAsDateString() });
      }),

    ticketsAvailable: ({ order }: OrderView) => hasDesignerTicket(order.businessLine),
    draftTicketsAvailable: (line: BusinessLine | undefined) => line !== undefined && hasDesignerTicket(line),
  };
}

/**
 * A view passed in is used as it stands; only an id causes a read. After a write, pass the id, or
 * the paper shows the state in which the view was read.
 */
async function viewOf({ database, brand }: PrintingTill, order: OrderView | string): Promise<OrderView> {
  if (typeof order !== "string") return order;
  const view = await readOrderView(database, order, brand.currencyCode);
  if (!view) throw appError("RECORD_NOT_FOUND", "That order could not be read back to print it.");
  return view;
}
