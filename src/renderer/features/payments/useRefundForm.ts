/*
 * Holds what is typed in the refund dialog and sends it as rows, one for each receipt that gets
 * money back. Amounts, changed methods and the reason are state, while the figures and the block
 * on confirming are derived from them on every render. After a partial save, the rows that were
 * written are emptied and the rest stays on screen for another try.
 */
import { useRef, useState } from "react";
import { log } from "#bridge/page/client.ts";
import type { RefundTarget } from "#shared/business/payments/refund-split.ts";
import type { PaymentMethod } from "#shared/constants/payments.ts";
import { shortReason } from "#shared/utils/unknown-values.ts";
import { useMoneyRefusals } from "#ui/components/money-refusals.tsx";
import { newClientId } from "#ui/db/ids.ts";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import type { PartialSave, RefundRow } from "#ui/db/payments/outcome.ts";
import { type RefundAmounts, refundFigures, spreadTotal, withShares } from "#ui/features/payments/refund-form.ts";

export interface RefundFormInputs {
  readonly view: OrderView;
  readonly targets: readonly RefundTarget[];
  readonly saving: boolean;
  /** Never rejects. Resolves to a `PartialSave` when only some rows were written. */
  readonly onConfirm: (rows: readonly RefundRow[]) => Promise<PartialSave | undefined>;
}

export type RefundFormModel = ReturnType<typeof useRefundForm>;

/** What is typed in the refund dialog, and its confirmation. */
export function useRefundForm({ view, targets, saving, onConfirm }: RefundFormInputs) {
  const refusals = useMoneyRefusals();
  // `undefined` means that the offer is still the order's overpaid amount.
  const [typed, setAmounts] = useState<RefundAmounts>();
  // Holds just the receipts whose method was changed. The others fall back to the method of their
  // receipt in `methodOf`.
  const [methods, setMethods] = useState<Readonly<Record<string, PaymentMethod>>>({});
  const [reason, setReason] = useState("");
  const [partial, setPartial] = useState<PartialSave>();
  /** By receipt. A row that is sent again keeps its id, so that it is never recorded twice. */
  const clientIds = useRef(new Map<string, string>());

  // Until something is typed the offer follows the order: the change that opened this dialog may arrive a moment later.
  const amounts = typed ?? spreadTotal(view.totals.computedOverpaidAmount.amount || undefined, targets);
  const figures = refundFigures(amounts, targets, view);
  // `owedAgain` is not among the conditions, as it only warns. A reason made of spaces counts as
  // empty.
  const isBlocked = figures.refundTotal <= 0 || figures.isTooMuch || reason.trim() === "" || refusals.anyRefused;
  const methodOf = ({ paymentId, method }: RefundTarget) => methods[paymentId] ?? method;

  // Stores a new id before the row is sent, so that a second attempt for the same receipt finds
  // it.
  function rowOf({ target, amount }: (typeof figures.lines)[number]): RefundRow {
    const { paymentId } = target;
    const clientPaymentId = clientIds.current.get(paymentId) ?? newClientId();
    clientIds.current.set(paymentId, clientPaymentId);
    return { clientPaymentId, refundsPaymentId: paymentId, method: methodOf(target), amount, notes: reason.trim() };
  }

  async function confirm() {
    if (saving || isBlocked) return;
    setPartial(undefined);
    const rows = figures.lines.map(rowOf);
    // A rejection is logged and becomes `undefined`, so it ends at the check below. The amounts
    // and the ids stay as they were, and confirming again sends the same ids.
    const result = await onConfirm(rows).catch((error: unknown) => {
      log.warn("payments", "a refund confirm rejected", { reason: shortReason(error) });
    });
    if (!result) return;
    const savedIds = new Set(result.saved.map(({ clientPaymentId }) => clientPaymentId));
    const saved = rows.filter(({ clientPaymentId }) => savedIds.has(clientPaymentId));
    // The id has been used up. A later refund to the same receipt is a new payment and must get a
    // new one.
    for (const { refundsPaymentId } of saved) clientIds.current.delete(refundsPaymentId);
    // Of shares of 300 and 200 where the 300 was saved, 200 remains as both the share and the
    // total, so a second confirm sends just that row.
    setAmounts(withShares(amounts, Object.fromEntries(saved.map((row) => [row.refundsPaymentId, undefined]))));
    setPartial(result);
  }

  return {
    amounts,
    figures: { ...figures, isBlocked },
    reason,
    partial,
    refusals,
    methodOf,
    confirm,
    // Spreads the total afresh, which replaces shares that were typed one by one. `changeShare`
    // goes the other way: it keeps the other shares and sums up a new total.
    changeTotal: (total: number | undefined) => setAmounts(spreadTotal(total, targets)),
    changeShare: (paymentId: string, amount: number | undefined) =>
      setAmounts(withShares(amounts, { [paymentId]: amount })),
    changeMethod: (paymentId: string, method: PaymentMethod) => setMethods({ ...methods, [paymentId]: method }),
    changeReason: (text: string) => {
      // Fixes the amounts on offer once a reason is typed, so that they no longer change under the
      // user when the order does.
      setAmounts(amounts);
      setReason(text);
    },
  };
}
