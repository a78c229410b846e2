/*
 * Declares, as data, the rules for payments: the records that each one refers to, the numbers that
 * may not repeat, the named checks on its amounts, and what can still be edited afterwards.
 * Payments also refer to one another, since a refund can cite the receipt that it pays back.
 */
import { CANCELLED_BY, defineRules, person, restrict } from "#shared/rules/model.ts";

/**
 * The order and the customer may be inactive, but the cited receipt has no such allowance. It must
 * also belong to the same order, so money taken for one order is not paid back against another.
 * Once `cancelledAt` is set the whole record freezes except for `notes`; before that, only the
 * listed fields are fixed.
 */
export const PAYMENT_RULES = defineRules("payments", {
  references: {
    storeId: { target: "stores", required: true, invariants: ["SAME_BRAND"] },
    // A cancelled order still allows refunds. `NO_RECEIPT_AGAINST_CANCELLED_ORDER` refuses receipts.
    orderId: { target: "orders", required: true, allowInactiveTarget: true, invariants: ["SAME_BRAND"] },
    // The orders of an archived customer are still paid and refunded.
    customerId: {
      target: "customers",
      required: true,
      allowInactiveTarget: true,
      invariants: ["SAME_BRAND"],
      denormalize: [{ field: "customerName", fromField: "name" }],
    },
    deviceId: { target: "devices", required: true, invariants: ["SAME_STORE"] },
    receivedById: person("receivedByName", { invariants: ["SAME_BRAND"] }),
    cancelledById: CANCELLED_BY,
    // A voided receipt cannot be refunded.
    refundsPaymentId: { target: "payments", required: false, invariants: ["SAME_BRAND", "SAME_ORDER"] },
  },
  unique: [
    { fields: ["clientPaymentId"], scope: "global", message: "This payment has already been recorded." },
    {
      fields: ["brandId", "deviceCode", "paymentNumber"],
      scope: "brand",
      message: "This receipt number has already been issued.",
    },
  ],
  invariants: [
    "CURRENCY_MATCHES_BRAND",
    "REFUND_WITHIN_RECEIPTS",
    "RECEIPT_WITHIN_BALANCE_DUE",
    "NO_RECEIPT_AGAINST_CANCELLED_ORDER",
    "CASH_ROUNDING_WELL_FORMED",
    "CASH_ROUNDING_SETTLES_BALANCE",
  ],
  cascades: [
    restrict(
      "payments",
      "refundsPaymentId",
      "A receipt that a refund cites must stay, or the refund would record money going back that was never recorded coming in.",
    ),
  ],
  immutable: {
    fields: [
      "clientPaymentId",
      "paymentNumber",
      "deviceCode",
      "orderId",
      "customerId",
      "deviceId",
      "storeId",
      "type",
      "method",
      "amount",
      "paidAt",
      "receivedById",
      "refundsPaymentId",
      "customerName",
      "receivedByName",
      "fbrStanding",
      "posFee",
    ],
    frozenOnceSet: "cancelledAt",
    editableWhenFrozen: ["notes"],
  },
});
