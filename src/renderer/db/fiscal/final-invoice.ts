import type { Observable } from "rxjs";
import { log } from "#bridge/page/client.ts";
import { sharedId } from "#shared/business/fiscal/after-sync.ts";
import { finalFiscalRecord, isFinalDue } from "#shared/business/fiscal/fiscal-records.ts";
import { orderFiscalLines, type TaxedOrder } from "#shared/business/fiscal/order-lines.ts";
import { garmentsAsCounted } from "#shared/business/orders/order-totals.ts";
import type { TaxStanding } from "#shared/business/tax/standing.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { Acting } from "#ui/db/acting.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { readTier3Counter } from "#ui/db/fiscal/counter.ts";
import { logFiscalFailure } from "#ui/db/fiscal/log-failure.ts";
import { noteMissingFinal } from "#ui/db/fiscal/missing-finals.ts";
import { issuerOf, orderRecordsQuery, readTaxedOrder } from "#ui/db/fiscal/records.ts";
import { newId, nowAsDateString } from "#ui/db/ids.ts";
import { readOrderView } from "#ui/db/orders/order-view.ts";
import { BOOKS, type Books, readEntries } from "#ui/db/payments/books.ts";
import { refuse } from "#ui/db/refuse.ts";
import { readOrderGap, watchPulls } from "#ui/db/replication/pull-state.ts";
import type { Steps } from "#ui/db/store/port.ts";
import { readFbrStanding } from "#ui/db/tax/standing.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

type FinalInvoiceContext = Omit<Acting, "user" | "roleConfigs">;

/** "not_due": garments are still in the shop, the order has its final, or nothing is left to declare. */
type FinalOutcome = "written" | "not_due" | "failed";

/** `visitPayments` were taken at this hand-over. Unless the outcome is "written", no record carries them. */
type FinalStep = (books: Books, visitPayments?: readonly Payment[]) => Steps<FinalOutcome>;

/** Declares what is left of an order whose last garment was handed over earlier. Never rejects. */
export async function recordFinalInvoice(
  database: TillDatabase,
  orderId: string,
  context: FinalInvoiceContext,
): Promise<FinalOutcome> {
  // Another till may be writing it as well.
  const step = await prepareFinalInvoice(database, orderId, context, sharedId(orderId, "F"));
  const outcome = step
    ? await database.write(BOOKS, (books) => step(books)).catch((error: unknown) => notWritten(error, orderId))
    : "not_due";
  if (outcome !== "failed") noteMissingFinal(orderId, false);
  return outcome;
}

/**
 * `recordFinalInvoice` as a step for the transaction that finishes the last garment, so that a power cut cannot store
 * one without the other. Run it after the garment's change. Returns `undefined` where nothing is declared. Neither this
 * function nor the step throws.
 */
export async function prepareFinalInvoice(
  database: TillDatabase,
  orderId: string,
  context: FinalInvoiceContext,
  id = newId(),
): Promise<FinalStep | undefined> {
  const { brandId, storeId, currencyCode } = context;
  try {
    const standing = await readFbrStanding(database, brandId, storeId);
    // The failure is kept for later: it matters only if something is left to declare.
    const issuer = await readIssuer(database, standing, orderId, context).catch((failure: unknown) => ({ failure }));
    const view = issuer && (await readOrderView(database, orderId, currencyCode));
    if (!issuer || !view) return undefined;
    const taxed = await readTaxedOrder(database, view, standing);
    return (books, visitPayments = []) =>
      writeFinal(books, orderId, { id, taxed, issuer, currencyCode, visitPayments });
  } catch (error) {
    return function* (books) {
      return (yield* readFinishedOrder(books, orderId)) ? notWritten(error, orderId) : "not_due";
    };
  }
}

const DECLARED = ["order_details", "fiscal_invoices"] as const;

/** Whether the final of one of these orders cannot be written before the till is updated. */
export const finalsNeedUpdate$ = (
  database: TillDatabase,
  { orderIds, ...branch }: Branch & { readonly orderIds: readonly string[] },
): Observable<boolean> =>
  watchPulls(database, [], async () => {
    const gaps = await Promise.all(orderIds.map((id) => readOrderGap(database, branch, id, DECLARED)));
    return gaps.includes("unreadable");
  });

type Issuer = ReturnType<typeof issuerOf> & { readonly storeId: string };

/** `undefined` where nothing is declared. Throws while this till cannot issue a final. */
async function readIssuer(
  database: TillDatabase,
  standing: TaxStanding,
  orderId: string,
  { brandId, storeId, deviceId, actor }: FinalInvoiceContext,
): Promise<Issuer | undefined> {
  const counter = await readTier3Counter(database, standing, deviceId);
  if (!counter) return undefined;
  // With part of an order missing, the final would declare its advances again, or leave garments out.
  const gap = await readOrderGap(database, { brandId, storeId }, orderId, DECLARED);
  if (gap === "arriving") {
    refuse(
      "orderId",
      "not_received",
      "This till has not received all garments and fiscal records from head office yet.",
    );
  }
  if (gap) refuse("orderId", "unreadable", "Only a newer version of this till can read all records of this order.");
  return { ...issuerOf(counter, actor), storeId };
}

interface PreparedFinal {
  readonly id: string;
  readonly taxed: TaxedOrder;
  readonly issuer: Issuer | { readonly failure: unknown };
  readonly currencyCode: CurrencyCode;
  readonly visitPayments: readonly Payment[];
}

/** The order and its records are read in the transaction, so that two hand-overs at once write one final. */
function* writeFinal(books: Books, orderId: string, prepared: PreparedFinal): Steps<FinalOutcome> {
  const { id, taxed, issuer, currencyCode, visitPayments } = prepared;
  try {
    const finished = yield* readFinishedOrder(books, orderId);
    if (!finished) return "not_due";
    const { order, garments, payments } = finished;

    const lines = orderFiscalLines({ ...taxed, garments, orderDiscount: order.discount, currencyCode });
    const records = yield* books.fiscal_invoices.find(orderRecordsQuery(order.brandId, orderId));
    if ("failure" in issuer) return isFinalDue(lines, records) ? notWritten(issuer.failure, orderId) : "not_due";
    const issue = { ...issuer, id, now: nowAsDateString() };
    const record = finalFiscalRecord({ ...issue, order, lines, records, payments, visitPayments });
    if (!record) return "not_due";
    const final = yield* books.fiscal_invoices.insert(record);
    if (final.advanceUsins?.length === 0) {
      log.info("fbr", "final invoice with no fiscalised advance: it declares the value no advance did", { orderId });
    }
    return "written";
  } catch (error) {
    return notWritten(error, orderId);
  }
}

/** `undefined` unless all of the order's live garments were handed over. */
function* readFinishedOrder(books: Books, orderId: string) {
  const order = yield* books.orders.get(orderId);
  if (!order) return undefined;
  const entries = yield* readEntries(books, order);
  const live = garmentsAsCounted(order, entries.garments).filter(({ status }) => status !== "cancelled");
  return live.length > 0 && live.every(({ status }) => status === "delivered") ? { order, ...entries } : undefined;
}

function notWritten(error: unknown, orderId: string): "failed" {
  logFiscalFailure("final invoice not written at hand-over", error, { orderId });
  noteMissingFinal(orderId, true);
  return "failed";
}
