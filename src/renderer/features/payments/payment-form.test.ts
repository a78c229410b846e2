import { expect, test } from "vitest";
import {
  addRow,
  afterPartialSave,
  followBalance,
  openForm,
  paymentFigures,
  type PaymentFormState,
  type PaymentTerms,
  setAmount,
  setMethod,
  tendersOf,
} from "#ui/features/payments/payment-form.ts";

const PLAIN: PaymentTerms = { mode: "collect", balanceDue: 5000, canTakePayment: true, defaultMethod: "card" };
const ROUNDING: PaymentTerms = { ...PLAIN, balanceDue: 1998, defaultMethod: "cash", cashRounding: "down_to_5" };

const idOf = (state: PaymentFormState, index: number) => state.rows[index]?.clientPaymentId ?? "";
const typed = (state: PaymentFormState, index: number, amount: number) => setAmount(state, idOf(state, index), amount);
const sent = (state: PaymentFormState, terms: PaymentTerms) =>
  tendersOf(paymentFigures(state, terms)).map(({ method, amount, cashRounding = 0 }) => [method, amount, cashRounding]);

test("cash starts with the rounded amount, a card with the exact one, and cash is sent last", () => {
  const first = openForm(ROUNDING);
  expect(sent(first, ROUNDING)).toEqual([["cash", 1995, 3]]);
  expect(sent(typed(first, 0, 1998), ROUNDING)).toEqual([["cash", 1998, 0]]);
  const asCard = setMethod(first, idOf(first, 0), "card", ROUNDING);
  expect(sent(asCard, ROUNDING)).toEqual([["card", 1998, 0]]);
  expect(sent(setMethod(asCard, idOf(first, 0), "cash", ROUNDING), ROUNDING)).toEqual([["cash", 1995, 3]]);

  const split = typed(addRow(first, ROUNDING), 1, 1000);
  expect(paymentFigures(split, ROUNDING)).toMatchObject({ owedForCash: 998, roundedCash: 995, isBlocked: true });
  expect(sent(typed(split, 0, 995), ROUNDING)).toEqual([
    ["card", 1000, 0],
    ["cash", 995, 3],
  ]);
});

test("a new row takes what remains, and is empty when nothing does", () => {
  expect(paymentFigures(addRow(openForm(PLAIN), PLAIN), PLAIN)).toMatchObject({
    isAmountMissing: true,
    isBlocked: true,
  });
  expect(addRow(typed(openForm(PLAIN), 0, 2000), PLAIN).rows[1]).toMatchObject({ method: "cash", amount: 3000 });
});

test("the FBR fee is part of the cash only when cash is the first tender", () => {
  const terms = { ...PLAIN, fbrTier3: true };
  const cashOnly = { ...openForm({ ...terms, defaultMethod: "cash" }), cashReceived: 5000 };
  expect(paymentFigures(cashOnly, terms)).toMatchObject({ feesTaken: 1, isCashShort: true, changeDue: undefined });
  const cashSecond = { ...addRow(typed(openForm(terms), 0, 2000), terms), cashReceived: 3000 };
  expect(paymentFigures(cashSecond, terms)).toMatchObject({ feesTaken: 1, isBlocked: false, changeDue: 0 });
});

test("without the capability a new order is taken unpaid, and nothing can be collected", () => {
  const terms = { ...PLAIN, canTakePayment: false };
  expect(paymentFigures(openForm(terms), terms).isBlocked).toBe(true);
  expect(paymentFigures(openForm(terms), { ...terms, mode: "checkout" })).toMatchObject({
    isBlocked: false,
    taking: [],
  });
});

test("an amount follows the balance until somebody types, and is not taken once the right is withdrawn", () => {
  const dearer = { ...ROUNDING, balanceDue: 2498 };
  const first = openForm(ROUNDING);
  expect(sent(followBalance(first, dearer), dearer)).toEqual([["cash", 2495, 3]]);
  const typedOver = typed(first, 0, 1000);
  expect(followBalance(typedOver, dearer)).toBe(typedOver);
  expect(paymentFigures(first, { ...ROUNDING, mode: "checkout", canTakePayment: false }).isBlocked).toBe(true);
});

test("a new order that costs nothing can be confirmed at once", () => {
  const terms: PaymentTerms = { ...PLAIN, mode: "checkout", balanceDue: 0 };
  expect(paymentFigures(openForm(terms), terms)).toMatchObject({ isBlocked: false, taking: [] });
});

test("a partial save leaves the unsaved row with its key", () => {
  const state = { ...addRow(typed(openForm(PLAIN), 0, 2000), PLAIN), cashReceived: 3000 };
  const saved = [{ clientPaymentId: idOf(state, 1), method: "cash", amount: 3000, receipt: "T1-0001" }] as const;
  expect(afterPartialSave(state, { saved, notSaved: ["card"] })).toMatchObject({
    rows: [state.rows[0]],
    cashReceived: undefined,
  });
});

test("a balance that no receipt can hold is taken in parts", () => {
  const terms = { ...PLAIN, balanceDue: 1e12 + 1 };
  expect(paymentFigures(openForm(terms), terms)).toMatchObject({ isTooLarge: true, isBlocked: true });
  expect(paymentFigures(typed(openForm(terms), 0, 1e12), terms).isBlocked).toBe(false);
});
