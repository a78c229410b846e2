/*
 * Turns a phone's request into a paper and sends it to the printer. It pulls the order's
 * collections, watches the local database until the order is complete or the wait runs out, pulls
 * the fiscal records, composes the paper for the kind of request, and sends the job. The order
 * matters, since the paper is composed from what has arrived by then. Expected problems come back
 * as a failed outcome with a code and a reason, not as an exception.
 */
import { filter, firstValueFrom, of, tap, timeout } from "rxjs";
import type { PrintJob } from "#bridge/print-job.ts";
import { hasDesignerTicket } from "#shared/business/workshop/business-line-workflow.ts";
import { referenceForTickets } from "#ui/db/orders/old-tickets.ts";
import { lacksPayments, type OrderView, orderView$ } from "#ui/db/orders/order-view.ts";
import { pullCollections } from "#ui/db/replication/pull-collections.ts";
import { returnsByOrder } from "#ui/db/returns/online-reads.ts";
import type { PrintRequest } from "#ui/features/print-requests/requests.ts";
import { orderContextFor, type PrintingTill, receiptContextFor } from "#ui/features/printing/paper-contexts.ts";
import { notPrinted, type PrintFailure, type PrintOutcome } from "#ui/features/printing/print-outcome.ts";
import { sendJob } from "#ui/features/printing/send-job.ts";
import { composeCustomerReceipt, composeGarmentTicket, composeOrderBundle } from "#ui/papers/order-jobs.ts";
import { composeReturnSlip } from "#ui/papers/return-slips.ts";

const FRESH_COLLECTIONS = ["orders", "order_details", "payments"] as const;
/**
 * Counted from the start of the watching, so the pull before it does not shorten the wait.
 */
const ARRIVAL_WAIT_MS = 60_000;

/**
 * A composer may give a job, a refusal with its own reason, or nothing at all; `printOrderRequest`
 * tells the three apart.
 */
type Composed = PrintJob | PrintFailure | undefined;

/** Waits for the order to reach this till, then prints the paper. Never previews: nobody is at the screen for it. */
export async function printOrderRequest(till: PrintingTill, request: PrintRequest): Promise<PrintOutcome> {
  await pullCollections(till.database, FRESH_COLLECTIONS);
  const view = await waitForOrder(till, request);
  if (!view) return notPrinted("RECORD_NOT_FOUND", "The order did not reach this till in time.");
  const reference = referenceForTickets(till.database, ticketsOf(view, request));
  // Not before the payments are here: their till sends the fiscal records separately, for the receipt's FBR block.
  await pullCollections(till.database, ["fiscal_invoices"]);
  const composed = await composeFor(till, view, request);
  if (!composed) return notPrinted("INTERNAL_ERROR", "The document could not be composed.");
  // Only a failure has an `ok` field, a job has none. It is returned as it is, so its own code and
  // reason are reported.
  if ("ok" in composed) return composed;
  return sendJob({ ...composed, reference }, false);
}

function ticketsOf({ garments }: OrderView, { kind, orderDetailId = "" }: PrintRequest): readonly string[] {
  // A bundle refers to the tickets of all garments on the order, a garment ticket to its own one,
  // and the other kinds to none.
  if (kind === "order_bundle") return garments.map(({ id }) => id);
  return kind === "garment_ticket" ? [orderDetailId] : [];
}

/** Without all its payments, an order is returned only at the end of the wait. */
function waitForOrder({ database, brand }: PrintingTill, { orderId, orderDetailId, garmentCount = 0 }: PrintRequest) {
  // Every order has a line, and a receipt without one is refused.
  const isWhole = ({ garments }: OrderView) =>
    garments.length >= Math.max(1, garmentCount) && (!orderDetailId || garments.some(({ id }) => id === orderDetailId));
  // Holds the newest view that has its garments but may lack payments. It stays null if no such
  // view came: with a `garmentCount` of 3 and two garments here, the request ends as not found.
  let latest: OrderView | null = null;
  // The timeout comes after both filters, so an order that is whole but not fully paid does not
  // stop the clock. `with` is called when the time is up, and so gives the latest view of that
  // moment.
  return firstValueFrom(
    orderView$(database, orderId, brand.currencyCode).pipe(
      filter((view) => view !== null && isWhole(view)),
      tap((view) => (latest = view)),
      filter((view) => view !== null && !lacksPayments(view)),
      timeout({ first: ARRIVAL_WAIT_MS, with: () => of(latest) }),
    ),
  );
}

async function composeFor(till: PrintingTill, view: OrderView, request: PrintRequest): Promise<Composed> {
  switch (request.kind) {
    case "customer_receipt":
      return composeCustomerReceipt(await receiptContextFor(till, view));
    case "order_bundle":
      return composeOrderBundle(await receiptContextFor(till, view));
    case "garment_ticket":
      return garmentTicketFor(till, view, request);
    case "return_slip":
      return returnSlipFor(till, view, request);
    default:
      // `satisfies never` makes a new kind without a case a type error. A kind unknown at run time
      // becomes a failure.
      return notPrinted("INTERNAL_ERROR", `No document for request kind ${String(request.kind satisfies never)}.`);
  }
}

async function garmentTicketFor(
  till: PrintingTill,
  view: OrderView,
  { orderDetailId }: PrintRequest,
): Promise<Composed> {
  // The wait has already made sure of a garment that the request names. A request without an
  // `orderDetailId` passes the wait and ends here.
  const garment = view.garments.find(({ id }) => id === orderDetailId);
  if (!garment) return notPrinted("RECORD_NOT_FOUND", "That garment is not on this order on this till.");
  if (garment.status === "cancelled") return notPrinted("INVARIANT_VIOLATED", "A cancelled garment gets no ticket.");
  if (!hasDesignerTicket(view.order.businessLine)) {
    return notPrinted("INVARIANT_VIOLATED", "This business line has no garment ticket.");
  }
  return composeGarmentTicket(await orderContextFor(till, view), garment.id);
}

async function returnSlipFor(till: PrintingTill, view: OrderView, { returnId }: PrintRequest): Promise<Composed> {
  const { order, garments } = view;
  // Unlike the order, the return is not awaited in the local database: it is read once, and a
  // failed read fails the request.
  const returns = await returnsByOrder(order.id);
  if (returns.status === "offline") {
    return notPrinted("NETWORK_UNAVAILABLE", "This till cannot reach head office to read the return.");
  }
  // Passes on the code of the refusal, so that it is not mistaken for a lost connection.
  if (returns.status === "unavailable")
    return notPrinted(returns.code, "Head office would not give this till the return.");
  const record = returns.value.items.find(({ id }) => id === returnId);
  if (!record) return notPrinted("RECORD_NOT_FOUND", "That return is not on this order.");
  return composeReturnSlip({ ...(await orderContextFor(till, view)), record, order, garments });
}
