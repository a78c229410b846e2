import { log } from "#bridge/page/client.ts";
import { canTransitionOrderDetailStatus } from "#shared/business/workshop/garment-status.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { requireGarment, type Acting, requireCapability } from "#ui/db/acting.ts";
import { patchWithAudit } from "#ui/db/audit.ts";
import { prepareFinalInvoice, recordFinalInvoice } from "#ui/db/fiscal/final-invoice.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { BOOKS, type Books } from "#ui/db/payments/books.ts";
import type { PaymentOutcome, TenderRow } from "#ui/db/payments/outcome.ts";
import { recordPayments } from "#ui/db/payments/record-payments.ts";
import { refuseNotReady } from "#ui/db/shelves/shelving.ts";
import type { Steps } from "#ui/db/store/port.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export interface HandOverReport {
  readonly delivered: readonly string[];
  readonly alreadyGone: readonly string[];
  /** A final fiscal record written here carries the visit's payments. */
  readonly visitFolded: boolean;
  /** An order's last garment has left, but its final fiscal record could not be written. */
  readonly finalFailed: boolean;
}

/**
 * Delivers garments, and in the same transaction declares each order that this finishes. Throws for the first garment
 * that cannot be delivered; those before it stay delivered.
 */
export async function handOverGarments(
  database: TillDatabase,
  garmentIds: readonly string[],
  context: Acting,
): Promise<HandOverReport> {
  const step = await prepareHandOver(database, garmentIds, context);
  const { report, stop } = await database.write(BOOKS, (books) => step(books, []));
  if (stop) throw stop.failure;
  logHandOver(garmentIds, report);
  return report;
}

interface Attempt {
  readonly report: HandOverReport;
  /** Why a garment, and those after it, were not delivered. */
  readonly stop: { readonly failure: unknown } | undefined;
}

/** The step never throws. */
async function prepareHandOver(database: TillDatabase, garmentIds: readonly string[], context: Acting) {
  const orderIds = new Set((await database.order_details.getMany(garmentIds)).map(({ orderId }) => orderId));
  const finals = await Promise.all(
    [...orderIds].map(async (orderId) => ({ orderId, write: await prepareFinalInvoice(database, orderId, context) })),
  );
  return function* (books: Books, visitPayments: readonly Payment[]): Steps<Attempt> {
    const { touchedOrders, stop, ...garments } = yield* deliver(books, garmentIds, context);
    const report = { ...garments, visitFolded: false, finalFailed: false };
    // Runs even after a refusal: if the refused garment was a cancelled one, no later hand-over would write the final.
    for (const { orderId, write } of finals) {
      const payments = visitPayments.filter((payment) => payment.orderId === orderId);
      const outcome = write && touchedOrders.has(orderId) ? yield* write(books, payments) : "not_due";
      report.visitFolded ||= outcome === "written" && payments.length > 0;
      report.finalFailed ||= outcome === "failed";
    }
    return { report, stop };
  };
}

function logHandOver(garmentIds: readonly string[], { delivered, alreadyGone }: HandOverReport): void {
  const counts = { asked: garmentIds.length, delivered: delivered.length, alreadyGone: alreadyGone.length };
  log.info("orders", "handed garments over", { ...counts, ids: delivered.join(",") });
}

function* deliver({ order_details }: Books, garmentIds: readonly string[], context: Acting) {
  const done = { delivered: [] as string[], alreadyGone: [] as string[], touchedOrders: new Set<string>() };
  const changes = { status: "delivered", deliveredAt: nowAsDateString(), shelfId: undefined } as const;
  try {
    requireCapability(context, "work.deliver", "This action");
    for (const id of garmentIds) {
      const { status, orderId } = requireGarment(yield* order_details.get(id), id);
      if (status === "delivered") {
        done.alreadyGone.push(id);
        continue;
      }
      if (!canTransitionOrderDetailStatus(status, "delivered")) refuseNotReady();
      yield* patchWithAudit(order_details, id, changes, context.actor);
      done.delivered.push(id);
      done.touchedOrders.add(orderId);
    }
    return { ...done, stop: undefined };
  } catch (failure) {
    return { ...done, stop: { failure } };
  }
}

/** With a failed tender there is neither `report` nor `handOverFailure`: no hand-over was tried. */
export interface PaidHandOver {
  readonly outcome: PaymentOutcome;
  readonly report?: HandOverReport;
  /** What stopped the hand-over after the money was taken. The money stays recorded. */
  readonly handOverFailure?: unknown;
}

/**
 * Money, garments and fiscal record are one transaction, so that a power cut leaves no payment undeclared. The payments go
 * on the order's final record if this visit writes it, and are advances otherwise.
 */
export async function handOverWithPayment(
  database: TillDatabase,
  orderId: string,
  garmentIds: readonly string[],
  rows: readonly TenderRow[],
  context: Acting,
): Promise<PaidHandOver> {
  const step = await prepareHandOver(database, garmentIds, context);
  let attempt = undefined as Attempt | undefined;
  const outcome = await recordPayments(database, orderId, rows, context, {
    *handOver(books, written) {
      attempt = yield* step(books, written);
      return attempt.report.visitFolded;
    },
  });
  if (!attempt || outcome.failed.length > 0) return { outcome };

  const { report, stop } = attempt;
  // The advances may have left nothing for a final to declare.
  const finalFailed = report.finalFailed && (await recordFinalInvoice(database, orderId, context)) === "failed";
  if (stop) return { outcome, handOverFailure: stop.failure };
  logHandOver(garmentIds, report);
  return { outcome, report: { ...report, finalFailed } };
}
