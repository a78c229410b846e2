import { tappePathProblem } from "#shared/business/tappe/path-data.ts";
import {
  MAX_TAPPE_NAME_LENGTH,
  MAX_TAPPE_PATHS_PER_TILE,
  MAX_TAPPE_SOURCE_PX,
  MAX_TAPPE_THRESHOLD,
  MAX_TAPPE_TILE_TOTAL_PATH_CHARS,
  MAX_TAPPE_TILE_UNITS,
  MIN_TAPPE_TILE_UNITS,
  TAPPE_TILE_KINDS,
} from "#shared/constants/patterns.ts";
import { id, plainObject, versioned } from "#shared/inputs/blocks.ts";
import { list } from "#shared/inputs/blocks/lists.ts";
import { imageCodeSchema, imageLibrarySchema } from "#shared/inputs/image-libraries.ts";
import { z } from "#shared/inputs/zod.ts";

/** The name of a tile or a set. */
export const nameSchema = z.string().trim().min(1).max(MAX_TAPPE_NAME_LENGTH);

/** Tiles use the same codes as the images in the libraries. */
export const tileCodeSchema = imageCodeSchema;

export const tileUnitsSchema = z.number().min(MIN_TAPPE_TILE_UNITS).max(MAX_TAPPE_TILE_UNITS);

export const tappePathSchema = z.string().superRefine((path, context) => {
  const problem = tappePathProblem(path);
  if (!problem) return;
  context.addIssue({ code: "custom", message: `${problem.reason} (at character ${problem.at}).`, input: path });
});

export const tappePathsSchema = list(tappePathSchema)
  .min(1, "A tile needs at least one path.")
  .max(MAX_TAPPE_PATHS_PER_TILE, "Too many paths in one tile.")
  .refine(
    (paths) => paths.reduce((total, path) => total + path.length, 0) <= MAX_TAPPE_TILE_TOTAL_PATH_CHARS,
    `A tile’s paths may total at most ${MAX_TAPPE_TILE_TOTAL_PATH_CHARS} characters.`,
  );

const sourcePixelsSchema = z.number().min(0).max(MAX_TAPPE_SOURCE_PX);

/** Describes the image that the tile was traced from. */
export const metaSchema = plainObject({
  sourceWidthPx: sourcePixelsSchema.optional(),
  sourceHeightPx: sourcePixelsSchema.optional(),
  periodPx: sourcePixelsSchema.optional(),
  threshold: z.number().min(0).max(MAX_TAPPE_THRESHOLD).optional(),
  watermarkMasked: z.boolean().optional(),
});

export const createTappeTileSchema = plainObject({
  brandId: id("brand").optional(),
  name: nameSchema,
  kind: z.enum(TAPPE_TILE_KINDS),
  code: tileCodeSchema,
  /** Absent: the unnamed library. */
  library: imageLibrarySchema.optional(),
  widthUnits: tileUnitsSchema,
  heightUnits: tileUnitsSchema,
  paths: tappePathsSchema,
  meta: metaSchema.optional(),
});

/** A tile's kind never changes. */
export const updateTappeTileSchema = plainObject({
  ...versioned("tile"),
  name: nameSchema.optional(),
  code: tileCodeSchema.optional(),
  widthUnits: tileUnitsSchema.optional(),
  heightUnits: tileUnitsSchema.optional(),
  paths: tappePathsSchema.optional(),
  active: z.boolean().optional(),
  library: imageLibrarySchema.nullish(),
  meta: metaSchema.nullish(),
});
