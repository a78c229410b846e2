/*
 * Gives screens three writes on a committed order: collecting payments, cancelling, and amending
 * the terms. Each goes through `run`, which lets one operation through at a time, supplies the
 * acting context and turns a rejection into a `failed` result. The database functions do the
 * writing, and the callbacks here translate their outcomes into results with a message in the
 * user's language. Callers therefore look at `kind` instead of catching errors.
 */
import { useRef, useState } from "react";
import { log } from "#bridge/page/client.ts";
import type { HeaderEdits, OrderTerms } from "#shared/business/orders/amendments.ts";
import type { CancelTarget } from "#shared/business/orders/cancelling.ts";
import { toAppError } from "#shared/errors.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import type { Acting } from "#ui/db/acting.ts";
import { amendOrderHeader } from "#ui/db/orders/amend-terms.ts";
import { cancelGarment, cancelOrder } from "#ui/db/orders/cancel.ts";
import { type PartialSave, partialSaveOf, type TenderRow } from "#ui/db/payments/outcome.ts";
import { recordPayments } from "#ui/db/payments/record-payments.ts";
import { useActing } from "#ui/hooks/useActing.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface Failed {
  readonly kind: "failed";
  readonly message: string;
}

export type CollectResult =
  | Failed
  | { readonly kind: "written" }
  | { readonly kind: "partial"; readonly partial: PartialSave };

/**
 * `failed` comes from a refusal or a rejection. The last two kinds come from a cancellation that
 * ran but did not end as cancelled.
 */
export type CancelResult =
  | Failed
  | { readonly kind: "cancelled"; readonly orderLeftOpen?: true }
  | { readonly kind: "needs_attention" | "rolled_back"; readonly message: string };

type TermsResult = Failed | { readonly kind: "saved" };

export interface OrderActions {
  /** Shared by the three operations. One that is started while this is true fails. */
  readonly saving: boolean;
  readonly collect: (orderId: string, rows: readonly TenderRow[]) => Promise<CollectResult>;
  /** Without `clothBackInStock`, each garment's status decides whether its cloth goes back. */
  readonly cancel: (
    orderId: string,
    target: CancelTarget,
    reason: string,
    clothBackInStock?: readonly string[],
  ) => Promise<CancelResult>;
  readonly amendTerms: (orderId: string, edits: HeaderEdits, seen: OrderTerms) => Promise<TermsResult>;
}

/** The writes of the screens that show a committed order. They never reject: a failure is returned with its message. */
export function useOrderActions(): OrderActions {
  const t = useStrings();
  const { database } = useBoot();
  const context = useActing();
  const [saving, setSaving] = useState(false);
  // The ref changes at once, while `saving` changes with the next render. Two calls in the same
  // tick would both see `saving` as false, so the ref is what keeps the second one out.
  const isRunning = useRef(false);

  // The log gets the error code, and the user gets the translated text.
  function failed(scope: string, note: string, failure: unknown): Failed {
    log.warn(scope, note, { code: toAppError(failure).code });
    return { kind: "failed", message: errorText(renderError(failure, t)) };
  }

  // `work` has to report failure through its promise, because the catch is attached to that.
  // `Result` is what it resolves to, and `Failed` is added for the refusals and rejections.
  async function run<Result>(
    scope: string,
    note: string,
    work: (context: Acting) => Promise<Result>,
  ): Promise<Result | Failed> {
    // A call made while another one runs is not queued: it fails at once and writes nothing. The
    // same happens while there is no acting context.
    if (!context || isRunning.current) return { kind: "failed", message: t.errorUnexpected };
    isRunning.current = true;
    setSaving(true);
    const result = await work(context).catch((failure: unknown) => failed(scope, note, failure));
    // Reached after a failure too, because the catch above has already turned the rejection into a
    // value. Otherwise one failed write would block every later one.
    isRunning.current = false;
    setSaving(false);
    return result;
  }

  return {
    saving,

    collect: (orderId, rows) =>
      run<CollectResult>("payments", "could not record the payment", async (context) => {
        const outcome = await recordPayments(database, orderId, rows, context);
        // The recording can succeed for some rows and fail for others without rejecting, so the
        // failed rows have to be looked at here.
        const [first] = outcome.failed;
        if (!first) return { kind: "written" };
        const counts = { written: outcome.written.length, failed: outcome.failed.length };
        log.error("payments", "some tenders were not recorded", { orderId, ...counts });
        const partial = partialSaveOf(outcome);
        // `partialSaveOf` decides whether something was saved. With a cash row written and a card
        // row refused, the result is `partial`. With no partial save, the failure of the first row
        // speaks for the whole attempt.
        return partial ? { kind: "partial", partial } : failed("payments", "no tender was recorded", first.failure);
      }),

    cancel: (orderId, target, reason, clothBackInStock) =>
      run<CancelResult>("orders", "could not cancel", async (context) => {
        // An order takes the list of garment ids as it is. A single garment takes a yes or no:
        // with `["g2"]`, target `g1` passes false. Without a list it passes undefined, which
        // leaves the decision to the garment's status.
        const outcome = await (target === "order"
          ? cancelOrder(database, orderId, reason, context, { clothBackInStock })
          : cancelGarment(database, target.id, reason, context, {
              clothBackInStock: clothBackInStock?.includes(target.id),
            }));
        // Returned whole, so that `orderLeftOpen` reaches the caller.
        if (outcome.kind === "cancelled") return outcome;
        if (outcome.kind === "rolled_back") return { kind: "rolled_back", message: t.orderCancelUndone };
        // The execution id goes to the log and not into the result, so the log is where this
        // cancellation can be traced.
        log.error("orders", "cancel saga needs attention", { executionId: outcome.executionId });
        return { kind: "needs_attention", message: t.orderNeedsAttention };
      }),

    amendTerms: (orderId, edits, seen) =>
      run("orders", "could not amend the order header", (context) =>
        amendOrderHeader(database, orderId, edits, context, { seen }),
      ),
  };
}
