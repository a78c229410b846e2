/*
 * Checks one revision of a garment's drawing before it is accepted. The field schemas test each
 * part alone; a final check then compares parts with each other: the cause with the revision
 * number, the assignments with the tiles, and the whole with the size limit.
 */
import { isGarmentDesignWithinSize } from "#shared/collections/garment-design/design-revisions.ts";
import {
  GARMENT_DESIGN_CAUSES,
  MAX_GARMENT_DESIGN_ASSIGNMENTS,
  MAX_GARMENT_DESIGN_CODES,
  MAX_GARMENT_DESIGN_KEY_LENGTH,
  MAX_GARMENT_DESIGN_REVISION,
  MAX_GARMENT_DESIGN_TILES,
  MIN_GARMENT_DESIGN_KEY_LENGTH,
  TAPPE_TILE_KINDS,
  TAPPE_UNITS,
} from "#shared/constants/patterns.ts";
import { id, plainObject, positiveCountSchema } from "#shared/inputs/blocks.ts";
import { duplicates, list } from "#shared/inputs/blocks/lists.ts";
import { imageLibrary } from "#shared/inputs/image-libraries.ts";
import {
  exportOptionsSchema,
  linkMapSchema,
  lockedSchema,
  paramsSchema,
  templateKeySchema,
} from "#shared/inputs/tappe-sets.ts";
import {
  metaSchema,
  nameSchema,
  tappePathsSchema,
  tileCodeSchema,
  tileUnitsSchema,
} from "#shared/inputs/tappe-tiles.ts";
import { z } from "#shared/inputs/zod.ts";

/** A copy: the library's tile may change later. */
const designTileSchema = plainObject({
  id: templateKeySchema,
  code: tileCodeSchema,
  library: imageLibrary("A library is a name, not a path.").optional(),
  kind: z.enum(TAPPE_TILE_KINDS),
  widthUnits: tileUnitsSchema,
  heightUnits: tileUnitsSchema,
  paths: tappePathsSchema,
  meta: metaSchema.optional(),
});

/**
 * A link group may come without a tile, so code that reads the assignments must handle a missing
 * tile id.
 */
const designStateSchema = plainObject({
  params: paramsSchema,
  groupAssignments: list(plainObject({ groupId: templateKeySchema, tileId: templateKeySchema.optional() })).max(
    MAX_GARMENT_DESIGN_ASSIGNMENTS,
  ),
  linkMap: linkMapSchema,
  includeOutlines: z.boolean(),
  unit: z.enum(TAPPE_UNITS),
  exportOptions: exportOptionsSchema,
  locked: lockedSchema,
});

/**
 * Kept apart from the schema so that the final check can derive the type of its argument from
 * these fields.
 */
const designFields = {
  id: id("design"),
  orderId: id("order"),
  orderDetailId: id("garment"),
  storeId: id("store"),
  designRevision: positiveCountSchema.max(MAX_GARMENT_DESIGN_REVISION),
  cause: z.enum(GARMENT_DESIGN_CAUSES),
  setId: id("set"),
  setName: nameSchema,
  templateId: templateKeySchema,
  templateVersion: positiveCountSchema,
  state: designStateSchema,
  /** Those that the sheet draws, and no others. */
  tiles: list(designTileSchema).max(MAX_GARMENT_DESIGN_TILES),
  /** What was typed for each link group. */
  codes: list(plainObject({ groupId: templateKeySchema, code: tileCodeSchema, found: z.boolean() })).max(
    MAX_GARMENT_DESIGN_CODES,
  ),
  drawingKey: z.string().min(MIN_GARMENT_DESIGN_KEY_LENGTH).max(MAX_GARMENT_DESIGN_KEY_LENGTH),
};

/** One revision of what is drawn for a garment. */
export const createGarmentDesignSchema = plainObject(designFields).superRefine(checkDesign);

/**
 * Works on parsed values, so names are already trimmed. No test ends the function early: a design
 * with several faults gets an issue for each, in the order written here.
 */
function checkDesign(design: z.output<z.ZodObject<typeof designFields>>, context: z.core.$RefinementCtx): void {
  const refuse = (field: keyof typeof design, message: string) =>
    context.addIssue({ code: "custom", path: [field], message });
  const { cause, designRevision, tiles, codes } = design;
  const { groupAssignments } = design.state;
  const tileIds = tiles.map((tile) => tile.id);
  // With only "t1" carried, a group on "t1" or on no tile passes, and one on "t9" is refused.
  const carried = new Set(tileIds);

  // Together with the next test, this keeps revision 1 for the order: an "order" at 2 fails, and
  // so does an "amend" at 1.
  if (cause === "order" && designRevision !== 1) {
    refuse("designRevision", "The design written with the order is version 1.");
  }
  if (cause === "amend" && designRevision < 2) refuse("designRevision", "An amend writes version 2 or later.");
  if (duplicates(tileIds)) refuse("tiles", "The same tile is copied twice.");
  if (duplicates(groupAssignments.map(({ groupId }) => groupId))) {
    refuse("state", "The same link group is assigned twice.");
  }
  // Raises a single issue however many groups name a missing tile.
  if (groupAssignments.some(({ tileId }) => tileId !== undefined && !carried.has(tileId))) {
    refuse("state", "A link group names a tile this design does not carry.");
  }
  if (duplicates(codes.map(({ groupId }) => groupId))) refuse("codes", "The same link group has two codes.");
  // Measures the whole design, although the issue is shown on the tiles. Tiles that each pass
  // their own limits can still be too large together.
  if (!isGarmentDesignWithinSize(design)) refuse("tiles", "This design is too large to save.");
}
