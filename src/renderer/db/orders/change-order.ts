import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { SagaExecution } from "#shared/collections/saga-execution/saga-execution.schema.ts";
import { appError } from "#shared/errors.ts";
import { newId, nowAsDateString } from "#ui/db/ids.ts";
import { BOOKS, type Books } from "#ui/db/payments/books.ts";
import { mirrorPaymentStatus } from "#ui/db/payments/payment-status.ts";
import type { PaymentWriteContext } from "#ui/db/payments/write-context.ts";
import { refuse } from "#ui/db/refuse.ts";
import type { SagaPlan } from "#ui/db/sagas/plan.ts";
import { runSagaWithSequel } from "#ui/db/sagas/run-at-once.ts";
import type { Steps } from "#ui/db/store/port.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/* What the writers that amend and cancel have in common. */

export type ActionContext = PaymentWriteContext;

/** A failed run. It was either undone, or its undo did not finish and a person must resolve it. */
export type FailedRun =
  | { readonly kind: "needs_attention"; readonly executionId: string }
  | { readonly kind: "rolled_back"; readonly failureReason?: string };

export function requireOrder(order: Order | undefined, id: string): Order {
  if (order) return order;
  throw appError("RECORD_NOT_FOUND", "That order is not on this terminal.", { collection: "orders", id });
}

export function requireGarment(garment: OrderDetail | undefined, id: string): OrderDetail {
  if (garment) return garment;
  throw appError("RECORD_NOT_FOUND", "That garment is not on this terminal.", { collection: "order_details", id });
}

export const orderOf = async (database: TillDatabase, id: string): Promise<Order> =>
  requireOrder(await database.orders.get(id), id);

export function refuseIfCancelled(
  order: Order,
  message = "This order has been cancelled and cannot be changed.",
): void {
  if (order.cancelledAt) refuse("orderId", "cancelled", message);
}

export const changedElsewhere = (collection: "orders" | "order_details" | "designer_assignments", documentId: string) =>
  appError("WRITE_CONFLICT", "Someone else changed this since it was opened.", { collection, documentId });

/** The part of a plan's input that says who changes the order, and when. */
export const changeBy = ({ actor }: ActionContext) => ({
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
  context: ActionContext,
  followUp?: FollowUpWrites,
): Promise<FailedRun | undefined> {
  const run = await runSagaWithSequel(database, plan, context.actor.userId, {
    collections: BOOKS,
    write: (books) => settleOrder(books, orderId, context, followUp),
  });
  return failureOf(run);
}

export function* settleOrder(
  books: Books,
  orderId: string,
  context: ActionContext,
  followUp?: FollowUpWrites,
): Steps<void> {
  yield* mirrorPaymentStatus(books, orderId, context);
  if (followUp) yield* followUp(books);
}

/** `undefined` when the run completed. */
export function failureOf({ id, state, failureReason }: SagaExecution): FailedRun | undefined {
  if (state === "completed") return undefined;
  if (state === "needs_attention") return { kind: "needs_attention", executionId: id };
  return { kind: "rolled_back", ...(failureReason && { failureReason }) };
}
