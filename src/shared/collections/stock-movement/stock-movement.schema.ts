/*
 * Defines one row of the stock ledger and derives the `StockMovement` type from it. Stock on hand
 * is not a field here; it follows from reading a variant's rows at one store in order, which is
 * what the index serves.
 */
import { stockQuantityProperty } from "#shared/collections/stock-movement/stock-movement.blocks.ts";
import { MAX_STOCK_NOTE_LENGTH, STOCK_REASONS, STOCK_SOURCE_KINDS } from "#shared/constants/stock.ts";
import { defineSchema, type DocumentOf, frozen } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  enumProperty,
  finalIdProperty,
  idProperty,
  registryEnumProperty,
  shortTextProperty,
  storeScopedProperties,
  timestampProperty,
} from "#shared/schema/properties.ts";

/**
 * Quantities carry no sign: 3 sold and 3 received are both stored as 3, and `reason` gives the
 * direction. A count states what was found instead, so a `countedQuantity` of 0 is a real result
 * and must not be taken for a missing one. Neither quantity is required here, since which one
 * belongs depends on the reason. The two times can lie far apart: a row that occurred at 10:00 and
 * arrived at 18:00 still comes before a count made at 12:00.
 */
export const stockMovementSchema = defineSchema({
  title: "stock_movements",
  description:
    "One change in a branch's stock of a variant: a row of the ledger from which the stock on hand is derived.",
  version: 0,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...brandScopedProperties(),
    ...storeScopedProperties(),
    ...auditableProperties(),
    productId: finalIdProperty("[SNAPSHOT] The variant's product."),
    variantId: finalIdProperty("The variant that moved."),
    reason: frozen(registryEnumProperty(STOCK_REASONS, "Why stock changed, and so in which direction.")),
    quantity: stockQuantityProperty("How much moved. On every reason but a count."),
    countedQuantity: stockQuantityProperty("What a count found, zero included. On a count only."),
    occurredAt: frozen(
      timestampProperty("When stock changed, by the writer's clock. The ledger is read in this order."),
    ),
    receivedAt: timestampProperty("When head office first stored the row. Set by the server."),
    sourceKind: frozen(enumProperty(STOCK_SOURCE_KINDS, "What kind of document caused the row.")),
    sourceId: idProperty("The document that caused the row: for a sale, the garment or goods line."),
    referenceNumber: shortTextProperty("[SNAPSHOT] The printed number of that document."),
    referenceCounterparty: shortTextProperty("[SNAPSHOT] The other party's name, a supplier's for instance."),
    cancelsMovementId: idProperty("The sale that a cancelled sale undoes."),
    note: { type: "string", maxLength: MAX_STOCK_NOTE_LENGTH, description: "Why stock was adjusted." },
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    "brandId",
    "storeId",
    "productId",
    "variantId",
    "reason",
    "occurredAt",
    "sourceKind",
  ],
  indexes: [["brandId", "storeId", "variantId", "occurredAt"]],
});

export type StockMovement = DocumentOf<typeof stockMovementSchema>;
