import { useState } from "react";
import { resolveDefaultPaymentMethod } from "#shared/business/payments/payment-method.ts";
import { proposeRefundSplit, splitFits } from "#shared/business/payments/refund-split.ts";
import type { Settlement } from "#shared/business/returns/return-visit.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { money } from "#shared/utils/money.ts";
import type { MoneyRow } from "#ui/db/returns/return-body.ts";

/** The edit applies only while the refund amount is unchanged. */
interface SplitEdit {
  readonly refund: number;
  readonly takes: ReadonlyMap<string, number>;
}

export type VisitMoney = ReturnType<typeof useVisitMoney>;

/** Which receipts a refund comes off, or how the difference is paid. Amounts are in minor units. */
export function useVisitMoney(settlement: Settlement, payments: readonly Payment[], brand: Brand) {
  const [method, setMethod] = useState(() => resolveDefaultPaymentMethod(brand));
  const [edit, setEdit] = useState<SplitEdit>();

  const refund = settlement.kind === "refund" ? settlement.amount : 0;
  const collect = settlement.kind === "collect" ? settlement.minimum : 0;
  const proposal = refund > 0 ? proposeRefundSplit(refund, payments) : [];
  const split =
    edit?.refund === refund ? proposal.map((row) => ({ ...row, take: edit.takes.get(row.paymentId) ?? 0 })) : proposal;
  const fits = splitFits(split, refund);

  const refunds = split
    .filter(({ take }) => take > 0)
    .map((row): MoneyRow => ({
      type: "refund",
      method: row.method,
      amount: money(row.take, brand.currencyCode),
      refundsPaymentId: row.paymentId,
    }));
  const receipt: MoneyRow = { type: "payment", method, amount: money(collect, brand.currencyCode) };

  return {
    refund,
    collect,
    stillToPay: settlement.kind === "collect" ? settlement.maximum - settlement.minimum : 0,
    split,
    fits,
    rows: collect > 0 ? [receipt] : refunds,
    method,
    setMethod,
    setSplitTake: (paymentId: string, take: number): void => {
      setEdit({ refund, takes: new Map(split.map((row) => [row.paymentId, row.take])).set(paymentId, take) });
    },
    /** Only the confirmation can edit the split, so one that does not fit must not outlast it. */
    dropUnfitEdit(): void {
      if (!fits) setEdit(undefined);
    },
  };
}
