import {
  codeEntryProperty,
  keyProperty,
  stateProperty,
  tileProperty,
} from "#shared/collections/garment-design/garment-design.blocks.ts";
import {
  GARMENT_DESIGN_CAUSES,
  MAX_GARMENT_DESIGN_CODES,
  MAX_GARMENT_DESIGN_KEY_LENGTH,
  MAX_GARMENT_DESIGN_REVISION,
  MAX_GARMENT_DESIGN_TILES,
  MAX_TAPPE_NAME_LENGTH,
  MIN_GARMENT_DESIGN_KEY_LENGTH,
} from "#shared/constants/patterns.ts";
import { defineSchema, type DocumentOf } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  enumProperty,
  finalIdProperty,
  idProperty,
  positiveCountProperty,
  storeScopedProperties,
} from "#shared/schema/properties.ts";

export const garmentDesignSchema = defineSchema({
  title: "garment_designs",
  description:
    "One revision of the design drawn for a garment, with all that is needed to draw it again. Never changed: a new drawing is the next revision.",
  version: 0,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...brandScopedProperties(),
    ...storeScopedProperties(),
    ...auditableProperties(),
    orderId: finalIdProperty(),
    orderDetailId: finalIdProperty("The garment."),
    designRevision: {
      type: "integer",
      minimum: 1,
      maximum: MAX_GARMENT_DESIGN_REVISION,
      multipleOf: 1,
      description: "Counts the garment's designs. The highest is the one that holds.",
    },
    cause: enumProperty(GARMENT_DESIGN_CAUSES, "Drawn when the order was taken, or after it."),
    setId: idProperty("The pattern set that it was drawn from."),
    setName: {
      type: "string",
      minLength: 1,
      maxLength: MAX_TAPPE_NAME_LENGTH,
      description: "[SNAPSHOT] The set's name.",
    },
    templateId: keyProperty("The sheet template."),
    templateVersion: positiveCountProperty("The template's revision. Under any other the design cannot be drawn."),
    state: stateProperty(),
    tiles: {
      type: "array",
      items: tileProperty(),
      maxItems: MAX_GARMENT_DESIGN_TILES,
      description: "[SNAPSHOT] The tiles that the sheet draws, and no others.",
    },
    codes: { type: "array", items: codeEntryProperty(), maxItems: MAX_GARMENT_DESIGN_CODES },
    drawingKey: {
      type: "string",
      minLength: MIN_GARMENT_DESIGN_KEY_LENGTH,
      maxLength: MAX_GARMENT_DESIGN_KEY_LENGTH,
      description: "Two designs with the same key draw the same sheet.",
    },
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    "brandId",
    "storeId",
    "createdById",
    "createdByName",
    "orderId",
    "orderDetailId",
    "designRevision",
    "cause",
    "setId",
    "setName",
    "templateId",
    "templateVersion",
    "state",
    "tiles",
    "codes",
    "drawingKey",
  ],
  indexes: [
    ["brandId", "storeId", "createdAt"],
    ["brandId", "orderDetailId", "designRevision"],
    ["brandId", "orderId"],
  ],
});

export type GarmentDesign = DocumentOf<typeof garmentDesignSchema>;

/** The design itself, without the garment and the revision that it belongs to. */
export type GarmentDesignFields = Pick<
  GarmentDesign,
  "setId" | "setName" | "templateId" | "templateVersion" | "state" | "tiles" | "codes" | "drawingKey"
>;
