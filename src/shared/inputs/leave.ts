import { LEAVE_PORTIONS, LEAVE_TYPE_PAY } from "#shared/constants/attendance.ts";
import {
  businessDateSchema,
  clientIdSchema,
  expectedVersionSchema,
  id,
  optionalLongTextSchema,
  plainObject,
  reasonSchema,
  shortTextSchema,
  versioned,
} from "#shared/inputs/blocks.ts";
import { z } from "#shared/inputs/zod.ts";

// ── Types ────────────────────────────────────────────────────────────────────

export const createLeaveTypeSchema = plainObject({
  brandId: id("brand").optional(),
  name: shortTextSchema,
  pay: z.enum(LEAVE_TYPE_PAY),
});

/** The type's id is in the URL. */
export const updateLeaveTypeSchema = plainObject({
  name: shortTextSchema.optional(),
  pay: z.enum(LEAVE_TYPE_PAY).optional(),
  active: z.boolean().optional(),
  expectedVersion: expectedVersionSchema,
});

// ── Marks ────────────────────────────────────────────────────────────────────

/** The writer compares the days, the portion and the pay with the leave type and with the person's other marks. */
export const createLeaveMarkSchema = plainObject({
  clientLeaveMarkId: clientIdSchema,
  storeId: id("branch"),
  userId: id("person"),
  from: businessDateSchema,
  /** The last day; absent, the mark covers one day. */
  to: businessDateSchema.optional(),
  portion: z.enum(LEAVE_PORTIONS),
  leaveTypeId: id("leave type"),
  paid: z.boolean().optional(),
  note: optionalLongTextSchema,
});

export const cancelLeaveMarkSchema = plainObject({ ...versioned("leave mark"), reason: reasonSchema });
