import type { PaymentMethod } from "#shared/constants/payments.ts";

export const DEFAULT_PAYMENT_METHOD: PaymentMethod = "card";

/** The method that a payment dialog preselects. */
export const resolveDefaultPaymentMethod = (brand: { readonly defaultPaymentMethod?: PaymentMethod }): PaymentMethod =>
  brand.defaultPaymentMethod ?? DEFAULT_PAYMENT_METHOD;
