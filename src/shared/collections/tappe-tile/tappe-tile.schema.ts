/*
 * Defines the stored shape of a library tile. The fields of the drawing are taken out of the
 * garment design's tile fragment instead of being written again, so an edit to that fragment
 * alters this collection too.
 */
import { tileProperty } from "#shared/collections/garment-design/garment-design.blocks.ts";
import { MAX_TAPPE_NAME_LENGTH } from "#shared/constants/patterns.ts";
import { defineSchema, type DocumentOf, frozen } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_INDEXES,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  liveIndex,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
} from "#shared/schema/properties.ts";

/** A garment's design keeps a copy of each tile that it draws, so both hold the drawing in one shape. */
const { kind, code, library, widthUnits, heightUnits, paths, meta } = tileProperty().properties;

/**
 * `library` and `meta` are not required, so a tile may come without either. `kind` is frozen
 * because sets refer to a tile by its id alone and would otherwise find a different kind of tile
 * under it. Setting `active` to false retires a tile and keeps its row.
 */
export const tappeTileSchema = defineSchema({
  title: "tappe_tiles",
  description: "One strip or motif of a brand's embroidery pattern library.",
  version: 0,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...brandScopedProperties(),
    ...auditableProperties(),
    name: { type: "string", minLength: 1, maxLength: MAX_TAPPE_NAME_LENGTH },
    kind: frozen(kind),
    code,
    library,
    widthUnits,
    heightUnits,
    paths,
    meta,
    active: { type: "boolean", default: true, description: "Whether sets may draw the tile." },
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    ...SOFT_DELETE_REQUIRED,
    "brandId",
    "name",
    "kind",
    "code",
    "widthUnits",
    "heightUnits",
    "paths",
    "active",
  ],
  indexes: [...BASE_ENTITY_INDEXES, liveIndex("brandId"), liveIndex("brandId", "code")],
});

export type TappeTile = DocumentOf<typeof tappeTileSchema>;
