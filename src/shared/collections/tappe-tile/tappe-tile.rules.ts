/*
 * Keeps tile codes distinct within a library and stops the deletion of a tile that a set still
 * names.
 */
import { defineRules, restrict } from "#shared/rules/model.ts";

/**
 * The two restrictions answer the two fields in which a set holds a tile's id.
 */
export const TAPPE_TILE_RULES = defineRules("tappe_tiles", {
  unique: [
    {
      fields: ["brandId", "library", "code"],
      scope: "brand",
      caseInsensitive: true,
      where: { active: true },
      message:
        "There is already a tile with that code in this library. Use the existing tile, or give this one another code.",
    },
  ],
  cascades: [
    restrict(
      "tappe_sets",
      "groupBindings.tileId",
      "A set with a fixed tile draws that tile on every garment; lanes would go blank.",
    ),
    restrict("tappe_sets", "codeAliases.tileId", "A typed alias code would lead nowhere."),
  ],
  immutable: { fields: ["kind"] },
});
