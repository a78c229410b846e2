import { useState } from "react";
import { log } from "#bridge/page/client.ts";
import { pieceCountOf } from "#shared/business/orders/order-rules.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { toAppError } from "#shared/errors.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { recordFinalInvoice } from "#ui/db/fiscal/final-invoice.ts";
import { partialSaveOf, type TenderRow } from "#ui/db/payments/outcome.ts";
import { recordPayments } from "#ui/db/payments/record-payments.ts";
import {
  handOverGarments,
  type HandOverReport,
  handOverWithPayment,
  type PaidHandOver,
} from "#ui/db/shelves/hand-over.ts";
import { useTillRefusal } from "#ui/features/fiscal/fiscal-hooks.ts";
import type { CollectResult } from "#ui/features/order-actions/useOrderActions.ts";
import { useOrderView } from "#ui/hooks/orders.ts";
import { useActing } from "#ui/hooks/useActing.ts";
import { useWrite } from "#ui/hooks/useWrite.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface HandOverOptions {
  readonly order: Order;
  /** The garment whose own button was pressed. It is listed first. */
  readonly garmentId?: string | undefined;
  /** The customer has only that garment in hand, so no other is selected at first. */
  readonly othersStay?: boolean;
  /** The caller closes the dialog and shows its own notice. */
  readonly onHandedOver: () => void;
}

export type HandOverModel = ReturnType<typeof useHandOver>;

/** The money, the garments and the fiscal record can each fail separately. The state says which of them succeeded. */
export function useHandOver({ order, garmentId, othersStay, onHandedOver }: HandOverOptions) {
  const t = useStrings();
  const { database } = useBoot();
  const context = useActing();
  const view = useOrderView(order.id) ?? undefined;
  const write = useWrite("orders");
  const [choice, setChoice] = useState<readonly string[] | undefined>(
    othersStay && garmentId !== undefined ? [garmentId] : undefined,
  );
  const [isCollecting, setCollecting] = useState(false);
  const [isFinalMissing, setFinalMissing] = useState(false);
  const [setback, setSetback] = useState<string>();
  const tillRefusal = useTillRefusal();

  const ready = (view?.garments.filter(({ status }) => status === "ready_for_delivery") ?? []).toSorted(
    (a, b) => Number(b.id === garmentId) - Number(a.id === garmentId),
  );
  // Selected only once, because a garment that becomes ready later has not been given to the customer.
  if (view && !choice) setChoice(ready.map(({ id }) => id));
  const gone = view?.garments.filter((garment) => choice?.includes(garment.id) && !ready.includes(garment)) ?? [];
  const chosen = ready.map(({ id }) => id).filter((id) => choice?.includes(id));
  const textOf = (failure: unknown) => errorText(renderError(failure, t));

  function finish({ finalFailed, delivered }: HandOverReport) {
    if (finalFailed) setFinalMissing(true);
    // Otherwise another till was quicker, and the dialog shows that.
    else if (delivered.length > 0) onHandedOver();
  }

  function afterPayment({ outcome, report, handOverFailure }: PaidHandOver): CollectResult {
    const [first] = outcome.failed;
    if (first) {
      const partial = partialSaveOf(outcome);
      return partial ? { kind: "partial", partial } : { kind: "failed", message: textOf(first.failure) };
    }
    write.forgetError();
    setSetback(undefined);
    if (report) finish(report);
    else if (handOverFailure) {
      log.warn("orders", "payment taken, hand-over refused", { code: toAppError(handOverFailure).code });
      setSetback(`${t.shelvesPaidNotHandedOver} ${textOf(handOverFailure)}`);
    }
    return { kind: "written" };
  }

  return {
    view,
    ready,
    /** Chosen, but no longer ready: another till has handed them over or taken them back, or this one was stopped. */
    gone: write.isBusy || isCollecting ? [] : gone,
    chosen,
    pieceCount: pieceCountOf(ready.filter(({ id }) => chosen.includes(id))),
    isCollecting,
    isFinalMissing,
    isSaving: write.isBusy,
    error: setback ?? write.error,
    canHandOver: context !== undefined && chosen.length > 0 && !write.isBusy && !isCollecting,

    toggle: (id: string) => setChoice(chosen.includes(id) ? chosen.filter((other) => other !== id) : [...chosen, id]),

    handOver() {
      if (!context || chosen.length === 0) return;
      setSetback(undefined);
      void write.run("could not hand the garments over", async () =>
        finish(await handOverGarments(database, chosen, context)),
      );
    },

    collect: async (orderId: string, rows: readonly TenderRow[]): Promise<CollectResult> => {
      if (!context) return { kind: "failed", message: t.errorUnexpected };
      setCollecting(true);
      const visit =
        chosen.length > 0
          ? handOverWithPayment(database, orderId, chosen, rows, context)
          : recordPayments(database, orderId, rows, context).then((outcome) => ({ outcome }));
      return visit
        .then(afterPayment, (failure: unknown): CollectResult => {
          log.warn("orders", "could not record the payment", { code: toAppError(failure).code });
          return { kind: "failed", message: textOf(failure) };
        })
        .finally(() => setCollecting(false));
    },

    retryFinal() {
      if (!context) return;
      setSetback(undefined);
      void write.run("could not write the final invoice", async () => {
        if ((await recordFinalInvoice(database, order.id, context)) === "failed") {
          setSetback(tillRefusal ?? t.shelvesFinalFailedAgain);
        } else onHandedOver();
      });
    },
  };
}
