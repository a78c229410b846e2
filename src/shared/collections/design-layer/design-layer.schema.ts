/*
 * Describes one layer of the garment preview for a business line. A layer takes its image either
 * from the answer to an input on the order or from a fixed library code, and `kind` says which.
 */
import { BUSINESS_LINES } from "#shared/constants/business-lines.ts";
import { DESIGN_LAYER_KINDS } from "#shared/constants/catalogue.ts";
import { defineSchema, type DocumentOf, frozen } from "#shared/schema/fragment.ts";
import { imageCodeProperty, imageLibraryProperty } from "#shared/schema/image-library.ts";
import {
  auditableProperties,
  BASE_ENTITY_INDEXES,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  countProperty,
  enumProperty,
  idProperty,
  liveIndex,
  registryEnumProperty,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
} from "#shared/schema/properties.ts";

/**
 * The input and the two image fields are left optional because each kind uses a different set;
 * requiring them all would refuse both kinds. Layers sort by `layerOrder` and then `id`: of two
 * layers at position 1, the one whose id sorts first comes first.
 */
export const designLayerSchema = defineSchema({
  title: "design_layers",
  description: "One image in the stack that makes up the garment preview of a business line.",
  version: 3,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...brandScopedProperties(),
    ...auditableProperties(),
    businessLine: frozen(registryEnumProperty(BUSINESS_LINES)),
    kind: frozen(
      enumProperty(DESIGN_LAYER_KINDS, "Whether the image is chosen on the order or the same on every garment."),
    ),
    fieldId: idProperty("Dynamic layers: the input whose answer names the image."),
    imageLibrary: imageLibraryProperty("Static layers: the library of the image."),
    imageCode: imageCodeProperty("Static layers: the image's code in its library."),
    layerOrder: countProperty("Position from the top of the stack; ties break on `id`."),
    active: { type: "boolean", default: true },
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    ...SOFT_DELETE_REQUIRED,
    "brandId",
    "businessLine",
    "kind",
    "layerOrder",
    "active",
  ],
  indexes: [
    ...BASE_ENTITY_INDEXES,
    liveIndex("brandId"),
    liveIndex("brandId", "businessLine", "layerOrder"),
    liveIndex("fieldId"),
  ],
});

/**
 * A single type for both kinds, so code must look at `kind` before it relies on the input or the
 * image fields.
 */
export type DesignLayer = DocumentOf<typeof designLayerSchema>;
