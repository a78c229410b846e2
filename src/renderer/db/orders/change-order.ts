import type { Order } from "#shared/collections/order/order.schema.ts";
import type { Acting } from "#ui/db/acting.ts";
import { amendedBy, patchWithAudit } from "#ui/db/audit.ts";
import { newId, nowAsDateString } from "#ui/db/ids.ts";
import { BOOKS, type Books } from "#ui/db/payments/books.ts";
import { mirrorPaymentStatus } from "#ui/db/payments/payment-status.ts";
import { refuse } from "#ui/db/refuse.ts";
import type { SagaPlan } from "#ui/db/sagas/plan.ts";
import { type FailedRun, failureOf, runSagaWithSequel } from "#ui/db/sagas/run-at-once.ts";
import type { Steps } from "#ui/db/store/port.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/* What the writers that amend and cancel have in common. */

export function refuseIfCancelled(
  order: Order,
  message = "This order has been cancelled and cannot be changed.",
): void {
  if (order.cancelledAt) refuse("orderId", "cancelled", message);
}

/** The part of a plan's input that says who changes the order, and when. */
export const changeBy = ({ actor }: Acting) => ({
  executionId: newId(),
  by: { id: actor.userId, name: actor.name },
  now: nowAsDateString(),
});

/** Extra writes in the same transaction as a change, after the order's payment status is updated. */
type FollowUpWrites = (books: Books) => Steps<unknown>;

/** Runs a plan together with the order's payment status. Resolves to `undefined` when it is written. */
export async function runOrderChange(
  database: TillDatabase,
  orderId: string,
  plan: SagaPlan,
  context: Acting,
  followUp?: FollowUpWrites,
): Promise<FailedRun | undefined> {
  const run = await runSagaWithSequel(database, plan, context.actor.userId, {
    collections: BOOKS,
    write: (books) => settleOrder(books, orderId, context, followUp),
  });
  return failureOf(run);
}

/**
 * Ends every amendment and cancellation. It stamps the order also if only a garment of it was changed, so that a merge
 * notices when another till meanwhile gave a discount on the whole order.
 */
export function* settleOrder(books: Books, orderId: string, context: Acting, followUp?: FollowUpWrites): Steps<void> {
  yield* patchWithAudit(books.orders, orderId, amendedBy(context.actor), context.actor);
  yield* mirrorPaymentStatus(books, orderId, context);
  if (followUp) yield* followUp(books);
}
