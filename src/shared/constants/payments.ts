/**
 * Holds the ways to pay and the kinds of payment, each entry with an English and a native name;
 * the union types come from the keys, so a new entry widens its type.
 */
export const PAYMENT_METHODS = {
  cash: { code: "cash", name: "Cash", nativeName: "صندوق" },
  card: { code: "card", name: "Card", nativeName: "کارت" },
  bank_transfer: { code: "bank_transfer", name: "Bank Transfer", nativeName: "واریز بانکی" },
} as const;
export type PaymentMethod = keyof typeof PAYMENT_METHODS;

/** Amounts are stored without a sign; `direction` gives it. */
export const PAYMENT_TYPES = {
  payment: { code: "payment", name: "Payment", nativeName: "پرداخت", direction: "in" },
  refund: { code: "refund", name: "Refund", nativeName: "بازپرداخت", direction: "out" },
} as const;
export type PaymentType = keyof typeof PAYMENT_TYPES;
