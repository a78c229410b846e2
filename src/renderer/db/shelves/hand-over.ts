import { log } from "#bridge/page/client.ts";
import { canTransitionOrderDetailStatus } from "#shared/business/workshop/garment-status.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { toAppError } from "#shared/errors.ts";
import { type Actor, patchWithAudit } from "#ui/db/audit.ts";
import { prepareFinalInvoice, recordFinalInvoice } from "#ui/db/fiscal/final-invoice.ts";
import { orderHasFinal } from "#ui/db/fiscal/records.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { requireGarment } from "#ui/db/orders/change-order.ts";
import { readGarments } from "#ui/db/orders/order-view.ts";
import { BOOKS, type Books } from "#ui/db/payments/books.ts";
import type { PaymentOutcome, TenderRow } from "#ui/db/payments/outcome.ts";
import { declareDeferredPayments, recordPayments } from "#ui/db/payments/record-payments.ts";
import { type PaymentWriteContext, requireCapability } from "#ui/db/payments/write-context.ts";
import { refuseNotReady } from "#ui/db/shelves/shelving.ts";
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
 * Delivers garments, and in the same transaction declares each order that is thereby finished. The first garment that
 * cannot go stops the rest and is thrown; those before it stay delivered.
 */
export async function handOverGarments(
  database: TillDatabase,
  garmentIds: readonly string[],
  context: PaymentWriteContext,
  visitPayments: readonly Payment[] = [],
): Promise<HandOverReport> {
  requireCapability(context, "work.deliver", "This action");
  const orderIds = new Set((await database.order_details.getMany(garmentIds)).map(({ orderId }) => orderId));
  const finals = await Promise.all(
    [...orderIds].map(async (orderId) => {
      const payments = visitPayments.filter((payment) => payment.orderId === orderId);
      return { orderId, payments, write: await prepareFinalInvoice(database, orderId, context, payments) };
    }),
  );

  const { report, stop } = await database.write(BOOKS, function* (books) {
    const { touchedOrders, stop, ...garments } = yield* deliver(books, garmentIds, context.actor);
    const report = { ...garments, visitFolded: false, finalFailed: false };
    // Also after a refusal: if the refused garment was a cancelled one, no later hand-over would write the final.
    for (const { orderId, payments, write } of finals) {
      const outcome = write && touchedOrders.has(orderId) ? yield* write(books) : "not_due";
      report.visitFolded ||= outcome === "written" && payments.length > 0;
      report.finalFailed ||= outcome === "failed";
    }
    return { report, stop };
  });
  if (stop) throw stop.failure;

  const { delivered, alreadyGone } = report;
  const counts = { asked: garmentIds.length, delivered: delivered.length, alreadyGone: alreadyGone.length };
  log.info("orders", "handed garments over", { ...counts, ids: delivered.join(",") });
  return report;
}

function* deliver({ order_details }: Books, garmentIds: readonly string[], actor: Actor) {
  const done = { delivered: [] as string[], alreadyGone: [] as string[], touchedOrders: new Set<string>() };
  const changes = { status: "delivered", deliveredAt: nowAsDateString(), shelfId: undefined } as const;
  try {
    for (const id of garmentIds) {
      const { status, orderId } = requireGarment(yield* order_details.get(id), id);
      if (status === "delivered") {
        done.alreadyGone.push(id);
        continue;
      }
      if (!canTransitionOrderDetailStatus(status, "delivered")) refuseNotReady();
      yield* patchWithAudit(order_details, id, changes, actor);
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

/** The payments go on the order's final fiscal record if this visit writes it, and are advances otherwise. */
export async function handOverWithPayment(
  database: TillDatabase,
  orderId: string,
  garmentIds: readonly string[],
  rows: readonly TenderRow[],
  context: PaymentWriteContext,
): Promise<PaidHandOver> {
  const folds = await visitCompletesOrder(database, orderId, garmentIds);
  const outcome = await recordPayments(database, orderId, rows, context, { fiscal: folds ? "final" : "advance" });
  const deferred = folds ? outcome.written : [];
  const result: PaidHandOver =
    outcome.failed.length > 0
      ? { outcome }
      : await handOverGarments(database, garmentIds, context, deferred).then(
          (report) => ({ outcome, report }),
          (handOverFailure: unknown) => ({ outcome, handOverFailure }),
        );
  if (!result.report?.visitFolded) await declareDeferredPayments(database, orderId, deferred, context);
  if (!result.report?.finalFailed) return result;
  // The advances may have left nothing for a final to declare.
  const finalFailed = (await recordFinalInvoice(database, orderId, context)) === "failed";
  return { outcome, report: { ...result.report, finalFailed } };
}

async function visitCompletesOrder(
  database: TillDatabase,
  orderId: string,
  garmentIds: readonly string[],
): Promise<boolean> {
  try {
    const order = await database.orders.get(orderId);
    if (!order || (await orderHasFinal(database, order))) return false;
    const garments = await readGarments(database, order);
    const others = garments.filter(({ id }) => !garmentIds.includes(id));
    return (
      others.length < garments.length && others.every(({ status }) => status === "cancelled" || status === "delivered")
    );
  } catch (error) {
    const message = "could not tell whether the hand-over completes the order; payment taken as an advance";
    log.warn("fbr", message, { orderId, code: toAppError(error).code });
    return false;
  }
}
