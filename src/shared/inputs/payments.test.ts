/*
 * Runs payments through the schemas for creating and editing them, and pins what is accepted as
 * well as the full list of issues for what is refused. The creation cases lay a few fields over
 * one shared cash payment. outcomeOf turns the parse into plain data, so path, wording and order
 * of the issues are all under test. Most of the refusals concern cash rounding, where one input
 * can break several rules at once.
 */
import { expect, test } from "vitest";
import { createPaymentSchema, updatePaymentSchema } from "#shared/inputs/payments.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";

/**
 * Amounts are in minor units: `money(1875)` is 18.75 dollars.
 */
const money = (amount: number, currencyCode = "USD") => ({ amount, currencyCode });
/**
 * Passes as it stands. 1875 is a multiple of 5, so a case that adds only `cashRounding` gets no
 * second issue about the amount.
 */
const payment = {
  clientPaymentId: "p1",
  brandId: "b1",
  storeId: "s1",
  deviceId: "d1",
  orderId: "o1",
  customerId: "c1",
  type: "payment",
  method: "cash",
  amount: money(1875),
};
const MIXED = "cashRounding: Cash rounding is in the same currency as the payment.";
/**
 * The step follows the currency of the amount, so it stays 5 for a payment in dollars even when
 * the rounding is in dirhams.
 */
const OVER_A_STEP = "cashRounding: Cash rounding is under one step of 5 minor units.";

// 24 fils is the most that can be waived where the step is 25, and 1250 is exactly 50 steps. The
// refund passes without `refundsPaymentId`, because this schema leaves that field optional.
test.each([
  ["rounded dollars", { cashRounding: money(3) }],
  ["rounded dirhams", { amount: money(1250, "AED"), cashRounding: money(24, "AED") }],
  ["a refund that names no receipt", { type: "refund", method: "card" }],
  ["the standing of a receipt", { fbrStanding: { tier: 2, registration: {} } }],
])("%s pass", (_, fields) => {
  expect(outcomeOf(createPaymentSchema, { ...payment, ...fields })).toStrictEqual({ ...payment, ...fields });
});

// A wrong type or an unknown enum value keeps the rounding check from running, so "cheque" hides
// the rounding of 9. A custom issue, such as a short STRN, does not stop it, and both faults are
// listed. The card payment gets one issue although 1877 is no multiple of 5, since that check ends
// at the first refusal of method or type.
test.each([
  ["no terminal", { deviceId: "" }, ["deviceId: A valid terminal is required."]],
  ["nothing paid", { amount: money(0) }, ["amount: Amount must be more than zero."]],
  ["no method of ours, rounded wrongly", { method: "cheque", cashRounding: money(9) }, ["method: invalid_value"]],
  [
    "a rounded card payment",
    { method: "card", amount: money(1877), cashRounding: money(2) },
    ["cashRounding: Only a cash payment can be rounded; a card, a transfer and a refund are never rounded."],
  ],
  [
    "an amount between steps",
    { amount: money(1877), cashRounding: money(3) },
    ["amount: A rounded cash payment takes a whole multiple of 5 cents."],
  ],
  [
    "dirhams between steps",
    { amount: money(1260, "AED"), cashRounding: money(3, "AED") },
    ["amount: A rounded cash payment takes a whole multiple of 25 minor units."],
  ],
  ["a whole step rounded off", { cashRounding: money(5) }, [OVER_A_STEP]],
  [
    "every fault of rounding",
    { amount: money(1), cashRounding: money(25, "AED") },
    [
      "cashRounding: Cash rounding is 1 to 24 minor units.",
      MIXED,
      OVER_A_STEP,
      "amount: A rounded cash payment takes a whole multiple of 5 cents.",
    ],
  ],
  [
    "tax numbers with a digit missing, rounded wrongly",
    {
      fbrStanding: { tier: 2, registration: { strn: "327787612035" }, buyer: { name: "Mill", strn: "327787612035" } },
      cashRounding: money(5),
    },
    [
      "fbrStanding.registration.strn: An STRN has 13 digits.",
      "fbrStanding.buyer.strn: An STRN has 13 digits.",
      OVER_A_STEP,
    ],
  ],
  [
    "a buyer without a tax number",
    { fbrStanding: { tier: 2, registration: {}, buyer: { name: "Mill", strn: " " } } },
    ["fbrStanding.buyer.ntn: A business customer needs an NTN or an STRN."],
  ],
  [
    "an undeclared key in the standing",
    { fbrStanding: { tier: 2, registration: { vat: "1" } } },
    ["fbrStanding.registration: unrecognized_keys"],
  ],
])("%s is refused", (_, fields, issues) => {
  expect(outcomeOf(createPaymentSchema, { ...payment, ...fields })).toEqual(issues);
});

test("an edit cannot remove the reference", () => {
  // Leaving `reference` out is allowed, but `null` is not.
  expect(outcomeOf(updatePaymentSchema, { id: "p1", expectedVersion: 1, reference: null })).toEqual([
    "reference: invalid_type",
  ]);
});

test("a receipt in the Emirates carries the TRNs of the shop and of the buyer", () => {
  // Fifteen digits pass in the field named `strn`, where twelve are refused. The payment is in
  // dollars, so the form of the number does not depend on the currency.
  const strn = "100384756200003";
  const fbrStanding = { tier: 2, registration: { strn }, buyer: { name: "Gulf Trading", strn } };
  expect(outcomeOf(createPaymentSchema, { ...payment, fbrStanding })).toMatchObject({ fbrStanding });
});
