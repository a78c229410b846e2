/*
 * Validates the requests that create, edit and cancel an order. A new order brings its own
 * `clientOrderId`, while editing and cancelling name an existing order and the version they expect
 * through `versioned("order")`.
 */
import {
  businessDateSchema,
  clientIdSchema,
  id,
  lineSchema,
  optionalLongTextSchema,
  plainObject,
  reasonSchema,
  versioned,
} from "#shared/inputs/blocks.ts";
import { nonNegativeMoneySchema } from "#shared/inputs/blocks/money.ts";
import type { z } from "#shared/inputs/zod.ts";

export const createOrderSchema = plainObject({
  clientOrderId: clientIdSchema,
  brandId: id("brand"),
  storeId: id("store"),
  deviceId: id("terminal"),
  customerId: id("customer"),
  businessLine: lineSchema,
  discount: nonNegativeMoneySchema.optional(),
  promisedDeliveryDate: businessDateSchema.optional(),
  notes: optionalLongTextSchema,
});

export type CreateOrderDto = z.output<typeof createOrderSchema>;

/**
 * Here `null` is accepted for the discount, the ready date and the notes, and it reaches the
 * parsed value as `null`.
 */
export const updateOrderSchema = plainObject({
  ...versioned("order"),
  discount: nonNegativeMoneySchema.nullish(),
  promisedDeliveryDate: businessDateSchema.nullish(),
  notes: optionalLongTextSchema.nullish(),
});

export const cancelOrderSchema = plainObject({ ...versioned("order"), reason: reasonSchema });
