/*
 * Turns a stored draft into an order with its payments, and reports every ending as a value, so
 * that the caller needs no catch. An earlier run of the same draft is looked for first, and only a
 * draft that is ready goes on to the commit. The payments' outcome is then reduced to whether all,
 * some or none of the tenders were recorded. Failures are logged by their code, while the failure
 * itself goes back to the caller or, for payments, stays behind.
 */
import { log } from "#bridge/page/client.ts";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";
import { toAppError } from "#shared/errors.ts";
import {
  type AlreadyTaken,
  type CommitContext,
  commitDraft,
  type CommitOutcome,
  prepareStoredDraft,
} from "#ui/db/orders/commit-draft.ts";
import type { PaymentOutcome, TenderRow } from "#ui/db/payments/outcome.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** How many of the typed tenders were recorded. "all" also when there were none. */
export type TendersRecorded = "all" | "some" | "none";

/**
 * Only "ready" carries a draft to go on with. The other kinds end the run.
 */
type RunCheck =
  | (AlreadyTaken & { readonly recorded: TendersRecorded })
  | { readonly kind: "ready"; readonly draft: OrderDraft }
  /** An earlier run of this draft has not ended yet. */
  | { readonly kind: "in_flight" }
  | { readonly kind: "failed"; readonly failure: unknown };

/**
 * A committed order has its list of payments replaced by `recorded`.
 */
export type TakeOutcome =
  | Exclude<RunCheck, { kind: "ready" }>
  | (Omit<Extract<CommitOutcome, { kind: "committed" }>, "payments"> & { readonly recorded: TendersRecorded })
  /** `draft` is the state that was refused. */
  | (Exclude<CommitOutcome, { kind: "committed" }> & { readonly draft: OrderDraft });

/** Looks at the draft's earlier run. Never rejects. */
export async function checkRun(
  database: TillDatabase,
  draftId: string,
  options?: { readonly commitsNow: boolean },
): Promise<RunCheck> {
  try {
    const check = await prepareStoredDraft(database, draftId, options);
    if (check.kind === "ready") return check;
    log.info("orders", "order already taken", { orderNumber: check.orderNumber, deviceCode: check.deviceCode });
    // No tenders are known at this point, so none can be missing. takeOrder corrects this when
    // some were typed.
    return { ...check, recorded: "all" };
  } catch (failure) {
    const { code } = toAppError(failure);
    // A conflict is taken as a sign that the earlier run is still going. It is an answer and not a
    // failure, so it is not logged.
    if (code === "STATE_CONFLICT") return { kind: "in_flight" };
    log.warn("orders", "could not check the order before taking it", { code });
    return { kind: "failed", failure };
  }
}

/** Commits the stored draft with its tenders. Never rejects. */
export async function takeOrder(
  database: TillDatabase,
  draftId: string,
  tenders: readonly TenderRow[],
  context: CommitContext,
): Promise<TakeOutcome> {
  const check = await checkRun(database, draftId, { commitsNow: true });
  // The order exists, but this run has written none of the tenders. Saying "all" would hide that
  // the money is not on record.
  if (check.kind === "already_taken" && tenders.length > 0) return { ...check, recorded: "none" };
  if (check.kind !== "ready") return check;
  const { draft } = check;

  let outcome: CommitOutcome;
  try {
    outcome = await commitDraft(database, draft, context, tenders);
  } catch (failure) {
    log.warn("orders", "could not take the order", { code: toAppError(failure).code });
    return { kind: "failed", failure };
  }
  // This is only logged here. The outcome goes on to the next line and reaches the caller together
  // with its draft.
  if (outcome.kind === "needs_attention")
    log.error("orders", "order saga needs attention", { executionId: outcome.executionId });
  if (outcome.kind !== "committed") return { ...outcome, draft };

  const { payments, ...taken } = outcome;
  const { orderNumber, deviceCode } = taken;
  log.info("orders", "order taken", { orderNumber, deviceCode, garments: draft.garments.length });
  return { ...taken, recorded: tendersRecorded(taken.orderId, payments) };
}

/**
 * Goes by the failures first, so an empty list of tenders counts as "all". With two tenders of
 * which one was refused the answer is "some". Only the first failure's code is logged, whatever
 * the number of failures.
 */
function tendersRecorded(orderId: string, { written, failed }: PaymentOutcome): TendersRecorded {
  const [first] = failed;
  if (!first) return "all";
  const { code } = toAppError(first.failure);
  if (written.length === 0) {
    log.error("payments", "no payment was recorded", { orderId, code });
    return "none";
  }
  log.error("payments", "some tenders were not recorded", {
    orderId,
    written: written.length,
    failed: failed.length,
    code,
  });
  return "some";
}
