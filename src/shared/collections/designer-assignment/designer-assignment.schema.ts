/*
 * Describes the stored form of a work spell and of the rate lines that explain its piece rate. The
 * terms of pay are copied into the spell when it opens, so later changes to a person, a role or a
 * rate card do not alter what it pays. A spell starts as `in_progress` without an end time, and
 * closing it adds the outcome, the end and, where it is paid per garment, the amount earned. The
 * TypeScript types are derived from the schema, which makes the schema the one place to change a
 * field.
 */
import { DESIGNER_ASSIGNMENT_OUTCOMES, REDO_REASONS } from "#shared/constants/catalogue.ts";
import { MAX_PIECE_RATE_LINES } from "#shared/constants/field-limits.ts";
import { COMPENSATION_MODELS, DESIGNER_ROLES } from "#shared/constants/roles.ts";
import { defineSchema, type DocumentOf, fragment, frozen, type ValueOf } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  commissionRateProperty,
  enumProperty,
  finalIdProperty,
  idProperty,
  longTextProperty,
  moneyProperty,
  positiveQuantityProperty,
  shortTextProperty,
  storeScopedProperties,
  timestampProperty,
} from "#shared/schema/properties.ts";

/**
 * What the hand rate card pays for one option of the garment. Rate and amount are absent if the card has no figure for
 * it.
 */
export type PieceRateLine = ValueOf<ReturnType<typeof pieceRateLineProperty>>;

/**
 * `unitRate`, `amount` and `source` are optional: a line without a figure still names the option
 * and its quantity, and is not the same as a line that pays zero. With a quantity of 1.5 and a
 * unit rate of 200, the amount is 300. It is a function because the type above is taken from its
 * return value and the spell's schema calls it for the items of its array.
 */
export const pieceRateLineProperty = () =>
  fragment({
    type: "object",
    properties: {
      optionId: idProperty("Traceability only."),
      label: shortTextProperty("[SNAPSHOT] The option's label on the garment."),
      quantity: positiveQuantityProperty("How many units of it the garment has, possibly a fraction."),
      source: enumProperty(
        ["artisan", "branch", "brand"],
        "Where the figure stood: the artisan's exceptions, the branch's card or the brand's.",
      ),
      unitRate: moneyProperty(),
      amount: moneyProperty("Unit rate times quantity."),
    },
    required: ["optionId", "label", "quantity"],
  });

/**
 * None of the pay fields is required, because which of them applies depends on how the artisan is
 * paid: a share in `commissionRate`, a sum for each piece in `pieceRate` or one for the whole
 * garment in `agreedAmount`. A reader that finds no `compensationModel` has to fall back on
 * `designerRole`, which is required for every spell. With a `pieceRate` of 300 and a one-off rate,
 * the breakdown still shows the card's figures, so its amounts need not add up to 300. `endedAt`
 * is left out of the required list since an open spell has none.
 */
export const designerAssignmentSchema = defineSchema({
  title: "designer_assignments",
  description:
    "One work spell: an artisan holding a garment, on which terms and how it ended. What artisans earn is summed from these.",
  version: 9,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...brandScopedProperties(),
    ...storeScopedProperties(),
    ...auditableProperties(),
    clientDesignerAssignmentId: finalIdProperty("Minted by whoever opens the spell: one sent twice is one spell."),
    orderDetailId: finalIdProperty("The garment."),
    orderId: finalIdProperty("[SNAPSHOT] The garment's order."),
    designerId: finalIdProperty("The artisan."),
    designerName: frozen(shortTextProperty("[SNAPSHOT] The artisan's name when the spell opened.")),
    designerRole: frozen(enumProperty(DESIGNER_ROLES, "[SNAPSHOT] The artisan's role when the spell opened.")),
    assignedAt: frozen(timestampProperty("When the artisan took the garment.")),
    endedAt: timestampProperty("When the spell was closed. From then on it never changes."),
    outcome: enumProperty(DESIGNER_ASSIGNMENT_OUTCOMES, "Only a completed spell earns.", "in_progress"),
    compensationModel: enumProperty(
      COMPENSATION_MODELS,
      "[SNAPSHOT] How the artisan was paid when the spell opened. Absent: as the role implies.",
    ),
    commissionRate: commissionRateProperty("[SNAPSHOT] On commission: the share of the garment's line total."),
    pieceRate: moneyProperty("[SNAPSHOT] On a fixed rate: what each piece earns."),
    agreedAmount: moneyProperty("[SNAPSHOT] On an agreed amount: what the whole garment earns."),
    rateIsOneOff: {
      type: "boolean",
      description: "[SNAPSHOT] The counter chose these terms for this garment alone. True or absent.",
    },
    rateNote: longTextProperty("[SNAPSHOT] Why, as typed at the hand-over."),
    faultFix: { type: "boolean", description: "[SNAPSHOT] The artisan mends a fault of their own, unpaid." },
    trialChange: {
      type: "boolean",
      description: "[SNAPSHOT] Changes asked for at a fitting trial: unpaid, and nobody's fault.",
    },
    redoOfAssignmentId: idProperty("[SNAPSHOT] The finished spell of somebody else whose fault this one mends."),
    redoReason: enumProperty(REDO_REASONS, "[SNAPSHOT] Why its own artisan does not mend it."),
    redoNote: longTextProperty("[SNAPSHOT] The circumstances."),
    pieceRateBreakdown: {
      type: "array",
      items: pieceRateLineProperty(),
      maxItems: MAX_PIECE_RATE_LINES,
      description: "[SNAPSHOT] How the hand rate card makes up the piece rate, kept beside a one-off rate too.",
    },
    commissionAmount: moneyProperty(
      "What the spell earned. Only on a completed spell that is paid per garment; stays when the garment is cancelled later.",
    ),
    notes: longTextProperty("How it came to end."),
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    "brandId",
    "storeId",
    "clientDesignerAssignmentId",
    "orderDetailId",
    "orderId",
    "designerId",
    "designerName",
    "designerRole",
    "assignedAt",
    "outcome",
  ],
  // Open spells are missing from the index that holds `endedAt`: it finds finished work only.
  indexes: [
    ["orderDetailId", "outcome"],
    ["brandId", "designerId", "outcome"],
    ["brandId", "endedAt"],
    ["clientDesignerAssignmentId"],
  ],
});

/**
 * An open spell is a valid value of this type, so code that needs `endedAt` or `commissionAmount`
 * has to deal with their absence.
 */
export type DesignerAssignment = DocumentOf<typeof designerAssignmentSchema>;
