import { defineRules, restrict } from "#shared/rules/model.ts";

/** Every target may be retired: a declaration outlives a closed branch, and a credit cites the voided receipt. */
export const FISCAL_INVOICE_RULES = defineRules("fiscal_invoices", {
  references: {
    storeId: { target: "stores", required: true, allowInactiveTarget: true, invariants: ["SAME_BRAND"] },
    deviceId: { target: "devices", required: true, allowInactiveTarget: true, invariants: ["SAME_BRAND"] },
    paymentId: { target: "payments", required: false, allowInactiveTarget: true, invariants: ["SAME_BRAND"] },
    orderId: { target: "orders", required: false, allowInactiveTarget: true, invariants: ["SAME_BRAND"] },
    refUsin: { target: "fiscal_invoices", required: false, allowInactiveTarget: true, invariants: ["SAME_BRAND"] },
  },
  cascades: [restrict("fiscal_invoices", "refUsin", "A declared record explains the credit that corrects it.")],
  immutable: {
    fields: [
      "storeId",
      "deviceId",
      "posId",
      "kind",
      "invoiceNumber",
      "paymentId",
      "paymentIds",
      "orderId",
      "refUsin",
      "advanceUsins",
      "issuedAt",
      "lines",
      "posFeeDeclared",
      "posFeeCharged",
      "paymentMode",
      "buyer",
    ],
  },
});
