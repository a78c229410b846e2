/*
 * Declares which documents a work spell refers to, what must stay unique and what may change after
 * it is opened. The terms and the copied name and role are immutable from the start, so closing a
 * spell writes `outcome`, `endedAt`, `commissionAmount` and `notes` alone of the fields described
 * as its ending. Once `endedAt` is set, nothing stays editable, and the way back is the revert to
 * `in_progress`.
 */
import { defineRules, restrict } from "#shared/rules/model.ts";

/**
 * The first unique rule counts open spells only, so a garment may have many ended spells but one
 * in progress. A hand-over therefore has to close the old spell before it opens the next, and a
 * reverted spell falls under the same rule again. The revert clears `endedAt`, which is what froze
 * the document, and `commissionAmount`, since an open spell has earned nothing.
 */
export const DESIGNER_ASSIGNMENT_RULES = defineRules("designer_assignments", {
  references: {
    storeId: { target: "stores", required: true, invariants: ["SAME_BRAND"] },
    orderDetailId: { target: "order_details", required: true, invariants: ["SAME_BRAND", "SAME_ORDER"] },
    orderId: { target: "orders", required: true, invariants: ["SAME_BRAND"] },
    redoOfAssignmentId: {
      target: "designer_assignments",
      required: false,
      invariants: ["SAME_BRAND", "SAME_ORDER"],
    },
    designerId: {
      target: "users",
      required: true,
      invariants: ["SAME_BRAND"],
      denormalize: [
        { field: "designerName", fromField: "name" },
        { field: "designerRole", fromField: "role" },
      ],
    },
  },
  unique: [
    {
      fields: ["orderDetailId"],
      scope: "brand",
      where: { outcome: "in_progress" },
      message:
        "This garment is already with a designer. Close that assignment as reassigned before giving the work to someone else.",
    },
    {
      fields: ["clientDesignerAssignmentId"],
      scope: "global",
      message: "This assignment has already been recorded.",
    },
  ],
  // Each can be checked from the spell alone, because head office sees spells only as they are pushed.
  invariants: [
    "CURRENCY_MATCHES_BRAND",
    "COMMISSION_ONLY_ON_COMPLETION",
    "SPELL_PAY_TERMS_MATCH_MODEL",
    "SPELL_REDO_IS_EXPLAINED",
    "TRIAL_CHANGE_NOT_FAULT",
  ],
  cascades: [
    restrict(
      "designer_pay_corrections",
      "designerAssignmentId",
      "Each correction changes the pay of one named spell, so the spell must outlive its corrections.",
    ),
  ],
  immutable: {
    fields: [
      "clientDesignerAssignmentId",
      "orderId",
      "orderDetailId",
      "designerId",
      "storeId",
      "assignedAt",
      "commissionRate",
      "pieceRate",
      "pieceRateBreakdown",
      "faultFix",
      "trialChange",
      "redoOfAssignmentId",
      "redoReason",
      "redoNote",
      "agreedAmount",
      "rateIsOneOff",
      "rateNote",
      "compensationModel",
      "designerName",
      "designerRole",
    ],
    frozenOnceSet: "endedAt",
    editableWhenFrozen: [],
    // Allows undoing a hand-over or a completion that failed half-way.
    revertible: {
      field: "outcome",
      from: ["completed", "reassigned", "cancelled"],
      to: "in_progress",
      clears: ["endedAt", "commissionAmount"],
      mayClear: ["notes"],
    },
  },
});
