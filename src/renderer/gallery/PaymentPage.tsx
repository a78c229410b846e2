/*
 * Opens the payment dialog on one of three sample orders and plays the part of the saving side.
 * Choosing a sample puts it into state; confirming waits briefly, then either closes the dialog or
 * lowers the balance and reports a partial save. Sent tenders are collected as text next to the
 * buttons.
 */
import { useState } from "react";
import type { OrderBill } from "#shared/business/orders/order-bill.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { money } from "#shared/utils/money.ts";
import { Button } from "#ui/components/Button.tsx";
import type { PartialSave, TenderRow } from "#ui/db/payments/outcome.ts";
import { PaymentDialog, type PaymentDialogProps } from "#ui/features/payments/PaymentDialog.tsx";

type Sample = Pick<
  PaymentDialogProps,
  "mode" | "summary" | "balanceDue" | "currencyCode" | "defaultMethod" | "fbrTier3" | "cashRounding"
>;

/**
 * The total is subtotal less discount, with no tax in it: 12,500 less 500 gives 12,000.
 */
const untaxedBill = (currencyCode: CurrencyCode, subtotal: number, discount = 0): OrderBill => ({
  subtotal: money(subtotal, currencyCode),
  discount: money(discount, currencyCode),
  taxOnTop: undefined,
  total: money(subtotal - discount, currencyCode),
  taxIncluded: [],
  tax: undefined,
});

/**
 * In each sample balanceDue must equal the bill's total less amountPaid: 12,500 - 500 - 7,000 =
 * 5,000, and 17,998 + 1,845 tax = 19,843. The taxed bill sets its own total, since the helper
 * leaves tax out.
 */
const SAMPLES: Readonly<Record<string, Sample>> = {
  "New order": {
    mode: "checkout",
    currencyCode: "IRT",
    defaultMethod: "card",
    balanceDue: 10_800_000,
    summary: {
      customerName: "نرگس احمدزاده",
      pieces: { garments: 2, goods: 0 },
      bill: untaxedBill("IRT", 11_020_000, 220_000),
      amountPaid: 0,
    },
  },
  "Integrated branch": {
    mode: "collect",
    currencyCode: "PKR",
    defaultMethod: "cash",
    fbrTier3: true,
    balanceDue: 5000,
    summary: {
      customerName: "عائشہ صدیقی",
      pieces: { garments: 3, goods: 0 },
      bill: untaxedBill("PKR", 12_500, 500),
      amountPaid: 7000,
    },
  },
  "Rounded cash": {
    mode: "checkout",
    currencyCode: "USD",
    defaultMethod: "cash",
    cashRounding: "down_to_5",
    balanceDue: 19_843,
    summary: {
      customerName: "Dana Whitfield",
      pieces: { garments: 1, goods: 4 },
      bill: {
        ...untaxedBill("USD", 17_998),
        taxOnTop: { tax: money(1845, "USD"), byRate: [{ ratePercent: 10.25, tax: money(1845, "USD") }] },
        total: money(19_843, "USD"),
      },
      amountPaid: 0,
    },
  },
};

/** Of several tenders only the first is saved, to show what a partial save looks like. */
export function PaymentPage() {
  const [sample, setSample] = useState<Sample>();
  const [saving, setSaving] = useState(false);
  const [sent, setSent] = useState<readonly string[]>([]);

  async function confirm(tenders: TenderRow[]): Promise<PartialSave | undefined> {
    // Recorded before the wait, so the text shows up while the save is still running.
    setSent((earlier) => [...earlier, tenders.map(({ method, amount }) => `${method} ${amount}`).join(", ")]);
    setSaving(true);
    await new Promise((resolve) => setTimeout(resolve, 300));
    setSaving(false);
    const [first, ...others] = tenders;
    // One tender, or none, counts as fully done: clearing the sample unmounts the dialog.
    if (!first || others.length === 0) {
      setSample(undefined);
      return undefined;
    }
    // The sample may have been cleared during the wait, hence the check on current. A first tender
    // of 2,000 on a balance of 5,000 leaves 3,000 due.
    setSample((current) => current && { ...current, balanceDue: current.balanceDue - first.amount });
    return { saved: [{ ...first, receipt: "T1-0042" }], notSaved: others.map(({ method }) => method) };
  }

  return (
    <section className="col-span-4 flex items-center gap-near">
      {Object.entries(SAMPLES).map(([name, one]) => (
        <Button key={name} variant="outline" onClick={() => setSample(one)}>
          {name}
        </Button>
      ))}
      <output data-testid="sent">{sent.join("; ")}</output>
      {sample && (
        <PaymentDialog
          {...sample}
          open
          refusal={undefined}
          isRevoked={false}
          saving={saving}
          onConfirm={confirm}
          onOpenChange={() => setSample(undefined)}
        />
      )}
    </section>
  );
}
