/*
 * Declares how a pay correction is tied to its spell, garment, artisan and terminal, and that what
 * it says is never edited. A wrong correction is cancelled instead: setting `cancelledAt` freezes
 * the document except for its notes.
 */
import { CANCELLED_BY, defineRules, person } from "#shared/rules/model.ts";

/**
 * Two references lead to `designer_assignments`: the spell whose pay changes, which is required,
 * and the optional spell that mended its fault. Uniqueness rests on the client's id alone, so one
 * spell can carry several corrections.
 */
export const DESIGNER_PAY_CORRECTION_RULES = defineRules("designer_pay_corrections", {
  references: {
    storeId: { target: "stores", required: true, invariants: ["SAME_BRAND"] },
    deviceId: { target: "devices", required: true, invariants: ["SAME_STORE"] },
    designerAssignmentId: { target: "designer_assignments", required: true, invariants: ["SAME_BRAND"] },
    orderId: { target: "orders", required: true, invariants: ["SAME_BRAND"] },
    orderDetailId: { target: "order_details", required: true, invariants: ["SAME_BRAND", "SAME_ORDER"] },
    designerId: person("designerName", { required: true, invariants: ["SAME_BRAND"] }),
    redoAssignmentId: {
      target: "designer_assignments",
      required: false,
      invariants: ["SAME_BRAND", "SAME_ORDER"],
    },
    cancelledById: CANCELLED_BY,
  },
  unique: [
    {
      fields: ["clientDesignerPayCorrectionId"],
      scope: "global",
      message: "This correction has already been recorded.",
    },
  ],
  invariants: ["CURRENCY_MATCHES_BRAND", "PAY_CORRECTION_AMOUNT_MATCHES_TYPE"],
  immutable: {
    fields: [
      "clientDesignerPayCorrectionId",
      "deviceId",
      "designerAssignmentId",
      "orderId",
      "orderDetailId",
      "designerId",
      "designerName",
      "storeId",
      "type",
      "amount",
      "reason",
      "redoAssignmentId",
    ],
    frozenOnceSet: "cancelledAt",
    editableWhenFrozen: ["notes"],
  },
});
