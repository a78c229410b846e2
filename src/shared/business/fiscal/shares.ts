import type { FiscalItem } from "#shared/business/fiscal/order-lines.ts";
import { onFbrInvoice } from "#shared/business/tax/line-rule.ts";
import { splitLineTax, taxSplitOf } from "#shared/business/tax/tax-arithmetic.ts";
import type { FiscalLine } from "#shared/collections/fiscal-invoice/fiscal-invoice.blocks.ts";
import { appError } from "#shared/errors.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { multiplyDivide, splitByWeight, sumOf } from "#shared/utils/whole-numbers.ts";

/** What one record declares of a line. */
export interface FiscalShareLine extends FiscalItem {
  readonly share: Money;
  /** For a line whose tax was added on top. In minor units. */
  readonly onTop?: {
    readonly lineValue: number;
    readonly lineTax: number;
    /** How much of the line comes before this share. */
    readonly before: number;
    /**
     * Tax that earlier shares declared beyond their proportion, which credits can cause. This share compensates for it.
     */
    readonly taxAhead?: number;
  };
}

/** Splits each payment in turn over the lines, in proportion to what is still unpaid of each. */
export function allocatePayments(payments: readonly Money[], lines: readonly { readonly value: Money }[]): Money[][] {
  const currencyCode = lines[0]?.value.currencyCode;
  if (currencyCode === undefined) return payments.map(() => []);
  if (lines.some(({ value }) => value.currencyCode !== currencyCode || value.amount < 0)) {
    throw appError("VALIDATION_FAILED", "Every line must be a positive amount in the brand currency.", {
      field: "lines",
      constraint: "positive_same_currency",
    });
  }

  let unpaid = lines.map(({ value }) => Math.round(value.amount));
  return payments.map((payment) => {
    const amount = Math.round(payment.amount);
    if (payment.currencyCode !== currencyCode || amount < 0 || amount > sumOf(unpaid)) {
      throw appError("VALIDATION_FAILED", "A payment must be positive and no more than what is still owed.", {
        field: "payments",
        constraint: "within_balance",
      });
    }
    const shares = splitByWeight(amount, unpaid);
    unpaid = unpaid.map((owed, index) => owed - (shares[index] ?? 0));
    return shares.map((share) => money(share, currencyCode));
  });
}

/** The tax up to the share's end minus the tax up to its start, so that a line's shares add up to exactly its tax. */
export function onTopShareTax(share: number, before: number, lineValue: number, lineTax: number): number {
  const upTo = (amount: number) =>
    lineValue <= 0 || amount <= 0 ? 0 : multiplyDivide(Math.min(amount, lineValue), lineTax, lineValue);
  return upTo(before + share) - upTo(before);
}

/** The lines that a record stores: only those owed to the FBR, and only with a share above 0. */
export const fiscalLines = (shares: readonly FiscalShareLine[]): FiscalLine[] =>
  shares
    .filter(({ authority, share }) => onFbrInvoice(authority) && share.amount > 0)
    .map((line) => {
      const { key, name, pctCode, quantity, ratePercent, authority } = line;
      return {
        key,
        name,
        ...(pctCode !== undefined && { pctCode }),
        quantity,
        ratePercent,
        authority,
        ...splitOf(line),
      };
    });

function splitOf({ share, ratePercent, onTop }: FiscalShareLine) {
  if (!onTop) return splitLineTax(share, ratePercent, "included");
  const { before, lineValue, lineTax, taxAhead = 0 } = onTop;
  const due = onTopShareTax(share.amount, before, lineValue, lineTax) - taxAhead;
  const tax = Math.min(Math.max(0, due), share.amount);
  return taxSplitOf(share.amount - tax, tax, share.currencyCode);
}
