/** The rows of a business line's order form. A row never moves to another line. */
import { ATTRIBUTE_GROUP_TICKET_LAYOUTS } from "#shared/constants/catalogue.ts";
import { countSchema, id, lineSchema, plainObject, shortTextSchema, versioned } from "#shared/inputs/blocks.ts";
import { distinctIds, orderedIds } from "#shared/inputs/id-lists.ts";
import { z } from "#shared/inputs/zod.ts";

const displayFields = {
  showOnCustomerReceipt: z.boolean().optional(),
  showInOrdersListSummary: z.boolean().optional(),
  ticketLayout: z.enum(ATTRIBUTE_GROUP_TICKET_LAYOUTS).optional(),
};

export const createAttributeGroupSchema = plainObject({
  brandId: id("brand").optional(),
  businessLine: lineSchema,
  label: shortTextSchema,
  ordinal: countSchema,
  ...displayFields,
});

export const updateAttributeGroupSchema = plainObject({
  ...versioned("group"),
  label: shortTextSchema.optional(),
  ordinal: countSchema.optional(),
  ...displayFields,
  /** A retired row still shows on orders already taken. */
  active: z.boolean().optional(),
});

export const reorderAttributeGroupsSchema = plainObject({
  brandId: id("brand").optional(),
  businessLine: lineSchema,
  ids: orderedIds("group"),
});

/** Copies rows with their fields and options from another brand. */
export const copyAttributeGroupsSchema = plainObject({
  sourceBrandId: id("brand"),
  /** The brand that receives them. */
  brandId: id("brand").optional(),
  /** Absent: every line. */
  businessLine: lineSchema.optional(),
  /** Absent: every row. */
  groupIds: distinctIds("group", {
    none: "Tick at least one row to copy.",
    tooMany: "Too many rows to copy in one request.",
    repeated: "The same row appears twice in this selection.",
  }).optional(),
}).refine(({ sourceBrandId, brandId }) => sourceBrandId !== brandId, {
  error: "Pick a different brand to copy from — a brand already has its own rows.",
  path: ["sourceBrandId"],
});
