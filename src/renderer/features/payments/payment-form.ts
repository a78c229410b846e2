import { posFeeFor } from "#shared/business/fiscal/fiscal-records.ts";
import { cashRoundingFor } from "#shared/business/payments/cash-rounding.ts";
import type { CashRoundingMode } from "#shared/constants/countries.ts";
import type { PaymentMethod } from "#shared/constants/payments.ts";
import { exceedsMoneyLimit } from "#shared/utils/money.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import type { PartialSave, TenderRow } from "#ui/db/payments/outcome.ts";
import { METHOD_ORDER, newRow, type TenderDraft } from "#ui/features/payments/tender-rows.ts";

/* The payment form without React: its state, every change of it, and its figures. Amounts are in minor units. */

export interface PaymentTerms {
  /** "checkout" is the payment step of a new order, "collect" a payment on an order that exists. */
  readonly mode: "checkout" | "collect";
  readonly balanceDue: number;
  readonly canTakePayment: boolean;
  readonly defaultMethod: PaymentMethod;
  /** Whether the payment is declared to the FBR. */
  readonly fbrTier3?: boolean | undefined;
  /** False once the order has its final fiscal record: money that is declared after that costs no further fee. */
  readonly hasFbrFee?: boolean | undefined;
  readonly cashRounding?: CashRoundingMode | undefined;
}

export interface PaymentFormState {
  readonly payNow: boolean;
  /** At most one for each method. */
  readonly rows: readonly TenderDraft[];
  /** Until somebody types an amount, the till's own follows the balance. */
  readonly isTyped?: true;
  readonly cashReceived?: number | undefined;
  readonly partial?: PartialSave | undefined;
}

export const openForm = (terms: PaymentTerms): PaymentFormState => ({
  // When nothing is owed, the form would refuse every amount.
  payNow: terms.canTakePayment && terms.balanceDue > 0,
  rows: [newRow(terms.defaultMethod, settlingAmount(terms.defaultMethod, terms.balanceDue, terms))],
});

/** Returns the state itself when nothing changes. */
export function followBalance(state: PaymentFormState, terms: PaymentTerms): PaymentFormState {
  const [first] = state.rows;
  if (state.isTyped || !first) return state;
  const amount = settlingAmount(first.method, terms.balanceDue, terms);
  return first.amount === amount ? state : changeRow(state, first.clientPaymentId, (row) => ({ ...row, amount }));
}

export type PaymentFigures = ReturnType<typeof paymentFigures>;

export function paymentFigures({ payNow, rows, cashReceived }: PaymentFormState, terms: PaymentTerms) {
  const taking = payNow ? rows : [];
  const totalTaken = totalOf(taking);
  const hasFee = terms.fbrTier3 === true && terms.hasFbrFee !== false;
  const feeRow = hasFee ? taking.find(hasAmount) : undefined;
  const feesTaken = feeRow ? posFeeFor().charged.amount : 0;

  const cashRow = taking.find(isCash);
  const owedForCash = owedFor(cashRow, taking, terms);
  const offeredRounding = cashRow ? cashRoundingFor(owedForCash, terms) : 0;
  const roundedCash = owedForCash - offeredRounding;
  const roundingTaken = cashRow?.amount === roundedCash ? offeredRounding : 0;
  const cashToTake = (cashRow?.amount ?? 0) + (cashRow === feeRow ? feesTaken : 0);
  const cashOver = cashRow && cashReceived !== undefined ? cashReceived - cashToTake : undefined;

  const isAmountMissing = !taking.every(hasAmount);
  const isOverBalance = totalTaken > terms.balanceDue;
  const isTooLarge = !isOverBalance && exceedsMoneyLimit(totalTaken + feesTaken);
  const isCashShort = cashOver !== undefined && cashOver < 0;
  const hasNothingToRecord = terms.mode === "collect" && taking.length === 0;
  // The right can be withdrawn while the dialog is open.
  const isForbidden = payNow && !terms.canTakePayment;
  return {
    taking,
    totalTaken,
    hasFee,
    feesTaken,
    cashRow,
    owedForCash,
    offeredRounding,
    roundedCash,
    roundingTaken,
    remaining: terms.balanceDue - totalTaken - roundingTaken,
    changeDue: isCashShort ? undefined : cashOver,
    isAmountMissing,
    isOverBalance,
    isTooLarge,
    isCashShort,
    isBlocked: isAmountMissing || isOverBalance || isTooLarge || isCashShort || hasNothingToRecord || isForbidden,
  };
}

/** Rounded cash goes last, because it must settle exactly what the other tenders leave. */
export function tendersOf({ taking, roundingTaken }: PaymentFigures): TenderRow[] {
  const tenders = taking.map((row) => ({ ...row, amount: row.amount ?? 0 }));
  if (roundingTaken === 0) return tenders;
  const roundedCash = tenders.filter(isCash).map((tender) => ({ ...tender, cashRounding: roundingTaken }));
  return [...tenders.filter((tender) => !isCash(tender)), ...roundedCash];
}

/** The methods that a row may take: its own, and those that no row has. Without `row`, those of a new row. */
export const methodChoices = (rows: readonly TenderDraft[], row?: TenderDraft): PaymentMethod[] =>
  METHOD_ORDER.filter((method) => rows.every((other) => other === row || other.method !== method));

export function addRow(state: PaymentFormState, terms: PaymentTerms): PaymentFormState {
  const [method] = methodChoices(state.rows);
  if (!method) return state;
  const { remaining } = paymentFigures(state, terms);
  const amount = remaining > 0 ? settlingAmount(method, remaining, terms) : undefined;
  return withRows(state, [...state.rows, newRow(method, amount)]);
}

export const removeRow = (state: PaymentFormState, rowId: string): PaymentFormState =>
  withRows(
    state,
    state.rows.filter(({ clientPaymentId }) => clientPaymentId !== rowId),
  );

export const setAmount = (state: PaymentFormState, rowId: string, amount: number | undefined): PaymentFormState => ({
  ...changeRow(state, rowId, (row) => ({ ...row, amount })),
  isTyped: true,
});

/** A row that settled the order keeps doing so: its amount is rounded for cash, and exact otherwise. */
export const setMethod = (state: PaymentFormState, rowId: string, method: PaymentMethod, terms: PaymentTerms) =>
  changeRow(state, rowId, (row) => {
    if (method === row.method) return row;
    const owed = owedFor(row, state.rows, terms);
    const settles = row.amount === settlingAmount(row.method, owed, terms);
    return { ...row, method, amount: settles ? settlingAmount(method, owed, terms) : row.amount };
  });

/** The rows that were not saved keep their keys, for the next try. */
export const afterPartialSave = (state: PaymentFormState, partial: PartialSave): PaymentFormState => ({
  ...partial.saved.reduce((rest, { clientPaymentId }) => removeRow(rest, clientPaymentId), state),
  partial,
});

export const hasAmount = ({ amount }: TenderDraft): boolean => amount !== undefined && amount > 0;

const isCash = ({ method }: TenderDraft) => method === "cash";

const totalOf = (rows: readonly TenderDraft[]) => sumOf(rows.map(({ amount }) => amount ?? 0));

const owedFor = (row: TenderDraft | undefined, rows: readonly TenderDraft[], { balanceDue }: PaymentTerms) =>
  balanceDue - totalOf(rows.filter((other) => other !== row));

const settlingAmount = (method: PaymentMethod, owed: number, terms: PaymentTerms) =>
  method === "cash" ? owed - cashRoundingFor(owed, terms) : owed;

const changeRow = (state: PaymentFormState, rowId: string, change: (row: TenderDraft) => TenderDraft) =>
  withRows(
    state,
    state.rows.map((row) => (row.clientPaymentId === rowId ? change(row) : row)),
  );

/** The cash received is cleared when the cash row is removed. */
const withRows = (state: PaymentFormState, rows: readonly TenderDraft[]): PaymentFormState => ({
  ...state,
  rows,
  cashReceived: rows.some(isCash) ? state.cashReceived : undefined,
});
