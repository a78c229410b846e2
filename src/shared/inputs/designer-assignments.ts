import { CLOSING_ASSIGNMENT_OUTCOMES } from "#shared/constants/catalogue.ts";
import { COMPENSATION_MODELS } from "#shared/constants/roles.ts";
import {
  clientIdSchema,
  commissionRateSchema,
  id,
  optionalLongTextSchema,
  plainObject,
  versioned,
} from "#shared/inputs/blocks.ts";
import { nonNegativeMoneySchema } from "#shared/inputs/blocks/money.ts";
import { z } from "#shared/inputs/zod.ts";

/** The rules of the stored spells, not this schema, check the pay terms against the model and the outcome. */
export const createDesignerAssignmentSchema = plainObject({
  clientDesignerAssignmentId: clientIdSchema,
  brandId: id("brand"),
  storeId: id("store"),
  orderDetailId: id("garment"),
  orderId: id("order"),
  designerId: id("designer"),
  /** Absent: the model of the artisan's role. */
  compensationModel: z.enum(COMPENSATION_MODELS).optional(),
  commissionRate: commissionRateSchema.optional(),
  pieceRate: nonNegativeMoneySchema.optional(),
  agreedAmount: nonNegativeMoneySchema.optional(),
  rateIsOneOff: z.literal(true).optional(),
  rateNote: optionalLongTextSchema,
});

export const closeDesignerAssignmentSchema = plainObject({
  ...versioned("assignment"),
  outcome: z.enum(CLOSING_ASSIGNMENT_OUTCOMES),
  commissionAmount: nonNegativeMoneySchema.optional(),
  notes: optionalLongTextSchema,
});
