/** The images that make up a garment's preview. A layer's business line and kind never change. */
import { DESIGN_LAYER_KINDS, type DesignLayerKind } from "#shared/constants/catalogue.ts";
import { countSchema, id, lineSchema, plainObject, versioned } from "#shared/inputs/blocks.ts";
import { distinctIds } from "#shared/inputs/id-lists.ts";
import { imageCodeSchema, imageLibrarySchema } from "#shared/inputs/image-libraries.ts";
import { z } from "#shared/inputs/zod.ts";

/** The field whose answer names the image, or the image itself. */
const source = {
  fieldId: id("field").optional(),
  imageLibrary: imageLibrarySchema.optional(),
  imageCode: imageCodeSchema.optional(),
};

/**
 * The check is a function declaration, so it can be used here above its definition.
 */
export const createDesignLayerSchema = plainObject({
  brandId: id("brand").optional(),
  businessLine: lineSchema,
  kind: z.enum(DESIGN_LAYER_KINDS),
  /** From the top of the stack. */
  layerOrder: countSchema,
  ...source,
}).superRefine(checkLayerSource);

/**
 * The kind is not part of an edit, so the rules that depend on it cannot run here. What remains is
 * the one conflict that is wrong for both kinds: a field together with an image. A code sent
 * without its library passes, though creating a layer that way fails.
 */
export const updateDesignLayerSchema = plainObject({
  ...versioned("design layer"),
  layerOrder: countSchema.optional(),
  ...source,
  active: z.boolean().optional(),
}).refine((layer) => layer.fieldId === undefined || !namesImage(layer), {
  error: "A layer takes its image from an input or from a fixed code, never both. Send one of them.",
  path: ["fieldId"],
});

export const reorderDesignLayersSchema = plainObject({
  brandId: id("brand").optional(),
  businessLine: lineSchema,
  ids: distinctIds("design layer", {
    none: "A reorder needs at least one layer.",
    tooMany: "Too many layers to reorder in one request.",
    repeated: "The same layer appears twice in this order.",
  }),
});

/**
 * Takes its keys from the shared source fields, so a field added there becomes one that an issue
 * can point at.
 */
type LayerSource = { readonly [Field in keyof typeof source]?: string };

/**
 * Half an image counts: a library without a code is enough to clash with a field.
 */
const namesImage = ({ imageLibrary, imageCode }: LayerSource): boolean =>
  imageLibrary !== undefined || imageCode !== undefined;

/**
 * A dynamic layer passes with a field and no image, a static one with a library, a code and no
 * field. The tests are independent, so one mistake can raise several issues: a static layer with
 * only a library gets two on its code, one for the incomplete pair and one for the unnamed image.
 */
function checkLayerSource(
  layer: LayerSource & { readonly kind: DesignLayerKind },
  context: z.core.$RefinementCtx,
): void {
  const { kind, fieldId, imageLibrary, imageCode } = layer;
  // Attaches the refused value to the issue; for a missing field that value is undefined.
  const refuse = (field: keyof LayerSource, message: string) =>
    context.addIssue({ code: "custom", path: [field], message, input: layer[field] });

  if (kind === "dynamic" && namesImage(layer)) {
    refuse(
      "imageLibrary",
      "A layer fed by the order form takes its image from the input’s own library. Remove the fixed image, or make this a static layer.",
    );
  }
  if (kind === "static" && fieldId !== undefined) {
    refuse(
      "fieldId",
      "A fixed layer is the same on every garment, so it names no input. Remove the field, or make this a dynamic layer.",
    );
  }
  if (imageLibrary !== undefined && imageCode === undefined) refuse("imageCode", "A library needs a code to point at.");
  if (imageCode !== undefined && imageLibrary === undefined) {
    refuse("imageLibrary", "A code needs a library to look in.");
  }
  if (kind === "dynamic" && fieldId === undefined) {
    refuse("fieldId", "A layer fed by the order form has to say which input feeds it.");
  }
  if (kind === "static" && (imageLibrary === undefined || imageCode === undefined)) {
    refuse("imageCode", "A fixed layer has to name the image it always shows.");
  }
}
