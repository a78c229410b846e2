import { useRef, useState } from "react";
import { log } from "#bridge/page/client.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { shortReason } from "#shared/utils/unknown-values.ts";
import { useMoneyRefusals } from "#ui/components/money-refusals.tsx";
import type { PartialSave, TenderRow } from "#ui/db/payments/outcome.ts";
import {
  afterPartialSave,
  followBalance,
  openForm,
  paymentFigures,
  type PaymentTerms,
  tendersOf,
} from "#ui/features/payments/payment-form.ts";

export interface PaymentFormInputs extends PaymentTerms {
  readonly open: boolean;
  readonly saving: boolean;
  readonly currencyCode: CurrencyCode;
  /** Head office has revoked this till, so it could number neither the order nor a receipt. */
  readonly isRevoked: boolean;
  /**
   * No tenders: the order is taken unpaid. Resolve with a `PartialSave` to keep the rest on screen. Once all are saved,
   * pass `change` to `showChangeDue`.
   */
  readonly onConfirm: (
    tenders: TenderRow[],
    change: Money | undefined,
  ) => Promise<PartialSave | undefined | void> | void;
}

export type PaymentFormModel = ReturnType<typeof usePaymentForm>;

/** What is typed while the payment dialog is open once, and its confirmation. */
export function usePaymentForm(inputs: PaymentFormInputs) {
  const { mode, open, saving, balanceDue, currencyCode, isRevoked } = inputs;
  const [dueAtFirst] = useState(balanceDue);
  const [held, change] = useState(() => openForm(inputs));
  // Once the payment is written, the balance drops.
  const state = open && !saving ? followBalance(held, inputs) : held;
  if (state !== held) change(state);
  const refusals = useMoneyRefusals();
  const isConfirming = useRef(false);
  const ownFigures = paymentFigures(state, inputs);
  const isBlocked = isRevoked || ownFigures.isBlocked || (state.payNow && refusals.anyRefused);
  const figures = { ...ownFigures, isBlocked };

  async function confirm() {
    if (isConfirming.current || !open || saving || isBlocked) return;
    isConfirming.current = true;
    change((current) => ({ ...current, partial: undefined }));
    try {
      const { changeDue } = figures;
      const moneyBack = changeDue === undefined ? undefined : money(changeDue, currencyCode);
      const partial = await inputs.onConfirm(tendersOf(figures), moneyBack);
      if (partial) change((current) => afterPartialSave(current, partial));
    } catch (error) {
      log.warn("payments", "a payment confirm rejected", { reason: shortReason(error) });
    } finally {
      isConfirming.current = false;
    }
  }

  return {
    state,
    change,
    figures,
    refusals,
    /** The balance when the dialog opened. */
    dueAtFirst,
    isFree: mode === "checkout" && balanceDue === 0 && !state.payNow,
    confirm,
  };
}
