/** How a brand sorts its customers: by standing, by saved groups and by tags. */
import {
  AT_RISK_AFTER_MONTHS_MAX,
  AT_RISK_AFTER_MONTHS_MIN,
  MAX_BULK_TAG_CUSTOMERS,
  MAX_GROUP_FILTER_VALUES,
  MAX_TAGS_PER_CUSTOMER,
  UNCOLLECTED_AFTER_DAYS_MAX,
  UNCOLLECTED_AFTER_DAYS_MIN,
} from "#shared/constants/messaging.ts";
import {
  countSchema,
  expectedVersionSchema,
  id,
  lineSchema,
  positiveCountSchema,
  shortTextSchema,
  strictObject,
} from "#shared/inputs/blocks.ts";
import { eachOnce, list } from "#shared/inputs/blocks/lists.ts";
import { typedTagSchema } from "#shared/inputs/customers.ts";
import { z } from "#shared/inputs/zod.ts";

// ── Standing ─────────────────────────────────────────────────────────────────

export const updateCrmThresholdsSchema = strictObject({
  uncollectedAfterDays: z.int().min(UNCOLLECTED_AFTER_DAYS_MIN).max(UNCOLLECTED_AFTER_DAYS_MAX).optional(),
  atRiskAfterMonths: z.int().min(AT_RISK_AFTER_MONTHS_MIN).max(AT_RISK_AFTER_MONTHS_MAX).optional(),
  /** Unlike a record's version, it may be 0. */
  expectedVersion: countSchema,
});

// ── Saved groups ─────────────────────────────────────────────────────────────

const MAX_DAYS = 3650;
const MAX_ORDERS = 1000;

/**
 * The shared tag schema lets an empty string through, so the minimum is added here. Nothing trims
 * the text, so a tag of one space still passes.
 */
const looseTag = typedTagSchema.min(1);

/**
 * Each condition is optional, so an empty filter is accepted. The object is strict: without the
 * single-value keys at the end, a filter that still carries them would be refused. Only the list
 * of stores is checked for repeats. The flag for money still to pay is either true or absent;
 * false is refused.
 */
export const groupFilterSchema = strictObject({
  lastOrderMoreThanDays: z.int().min(1).max(MAX_DAYS).optional(),
  lastOrderWithinDays: z.int().min(1).max(MAX_DAYS).optional(),
  minOrders12m: z.int().min(1).max(MAX_ORDERS).optional(),
  minNetCollected12m: positiveCountSchema.optional(),
  /** Any one value of a list matches. */
  lines: list(lineSchema).max(MAX_GROUP_FILTER_VALUES).optional(),
  storeIds: list(id("store")).max(MAX_GROUP_FILTER_VALUES).superRefine(eachOnce).optional(),
  tags: list(looseTag).max(MAX_GROUP_FILTER_VALUES).optional(),
  /** Older groups were saved with one value of each. */
  line: lineSchema.optional(),
  storeId: id("store").optional(),
  tag: looseTag.optional(),
  hasStillToPay: z.literal(true).optional(),
  consent: z.enum(["granted", "not_granted"]).optional(),
});

/**
 * The filter itself is required even though its conditions are not: a name with {} passes, a name
 * alone does not.
 */
export const createCustomerGroupSchema = strictObject({ name: shortTextSchema, filter: groupFilterSchema });

/** The group's id is in the URL. */
export const updateCustomerGroupSchema = strictObject({
  name: shortTextSchema.optional(),
  filter: groupFilterSchema.optional(),
  expectedVersion: expectedVersionSchema,
});

// ── Tags ─────────────────────────────────────────────────────────────────────

const tagList = list(typedTagSchema).min(1).max(MAX_TAGS_PER_CUSTOMER);

/**
 * One of the two lists is enough: customer "c1" with only a tag to remove passes. An empty list
 * cannot stand in for a missing one, because a list that is sent needs at least one tag. When both
 * are absent, the issue is placed on the list to add. A customer may appear only once in a
 * request.
 */
export const tagCustomersSchema = strictObject({
  customerIds: list(id("customer")).min(1).max(MAX_BULK_TAG_CUSTOMERS).superRefine(eachOnce),
  add: tagList.optional(),
  remove: tagList.optional(),
}).refine(({ add, remove }) => add !== undefined || remove !== undefined, {
  error: "Send tags to add, to remove, or both.",
  path: ["add"],
});
