import {
  MAX_GARMENT_DESIGN_ASSIGNMENTS,
  MAX_TAPPE_KEY_LENGTH,
  MAX_TAPPE_LINK_MAP_ENTRIES,
  MAX_TAPPE_LOCKED_FRAMES,
  MAX_TAPPE_PARAM_VALUE,
  MAX_TAPPE_PARAMS,
  MAX_TAPPE_PATH_LENGTH,
  MAX_TAPPE_PATHS_PER_TILE,
  MAX_TAPPE_SOURCE_PX,
  MAX_TAPPE_THRESHOLD,
  MAX_TAPPE_TILE_UNITS,
  MIN_TAPPE_TILE_UNITS,
  TAPPE_PATH_ALPHABET_PATTERN,
  TAPPE_TILE_KINDS,
  TAPPE_UNITS,
} from "#shared/constants/patterns.ts";
import { fragment, type ValueOf } from "#shared/schema/fragment.ts";
import { imageCodeProperty, imageLibraryProperty } from "#shared/schema/image-library.ts";
import { enumProperty } from "#shared/schema/properties.ts";

/*
 * What a design needs to be drawn again without the pattern library. Pattern sets and tiles are stored in the same
 * shapes. Lengths are in millimetres, whatever unit they are shown in.
 */

/** An id that the pattern engine defines: of a template, a parameter, a link group, an item or a frame. */
export const keyProperty = (description: string) =>
  fragment({ type: "string", minLength: 1, maxLength: MAX_TAPPE_KEY_LENGTH, description });

/** The code that the cashier types to choose a tile. */
export const codeProperty = imageCodeProperty;

export const paramProperty = () =>
  fragment({
    type: "object",
    properties: {
      key: keyProperty("A parameter of the template."),
      value: { type: "number", minimum: -MAX_TAPPE_PARAM_VALUE, maximum: MAX_TAPPE_PARAM_VALUE },
    },
    required: ["key", "value"],
    additionalProperties: false,
  });

const assignmentProperty = () =>
  fragment({
    type: "object",
    properties: {
      groupId: keyProperty("A link group of the template."),
      tileId: keyProperty("One of the tiles kept with the design. Absent: the group is left empty."),
    },
    required: ["groupId"],
    additionalProperties: false,
  });

export const linkEntryProperty = () =>
  fragment({
    type: "object",
    properties: {
      itemId: keyProperty("A lane, stamp or fill of the template."),
      groupId: keyProperty("The link group that it belongs to."),
    },
    required: ["itemId", "groupId"],
    additionalProperties: false,
  });

export const exportOptionsProperty = () =>
  fragment({
    type: "object",
    properties: {
      infoBlock: { type: "boolean" },
      cropMarks: { type: "boolean" },
      workspaceGuides: { type: "boolean" },
    },
    required: ["infoBlock", "cropMarks", "workspaceGuides"],
    additionalProperties: false,
  });

export const stateProperty = () =>
  fragment({
    type: "object",
    properties: {
      params: { type: "array", items: paramProperty(), maxItems: MAX_TAPPE_PARAMS },
      groupAssignments: { type: "array", items: assignmentProperty(), maxItems: MAX_GARMENT_DESIGN_ASSIGNMENTS },
      linkMap: {
        type: "array",
        items: linkEntryProperty(),
        maxItems: MAX_TAPPE_LINK_MAP_ENTRIES,
        description: "Empty: as the template groups its items itself.",
      },
      includeOutlines: { type: "boolean", description: "Whether the outlines of the template's parts are drawn too." },
      unit: enumProperty(TAPPE_UNITS, "In which sizes were shown."),
      exportOptions: exportOptionsProperty(),
      locked: {
        type: "array",
        items: keyProperty("A frame whose size cannot change."),
        maxItems: MAX_TAPPE_LOCKED_FRAMES,
      },
    },
    required: ["params", "groupAssignments", "linkMap", "includeOutlines", "unit", "exportOptions", "locked"],
    additionalProperties: false,
  });

/** A tile of the library as it was when the design was drawn. */
export type FrozenTile = ValueOf<ReturnType<typeof tileProperty>>;

export const tileProperty = () =>
  fragment({
    type: "object",
    properties: {
      id: keyProperty("The library's id of the tile."),
      code: codeProperty("The tile's code."),
      library: imageLibraryProperty("A logical name, never a path. Absent: the library without a name."),
      kind: enumProperty(TAPPE_TILE_KINDS),
      widthUnits: tileUnitsProperty("One repeat period."),
      heightUnits: tileUnitsProperty("The full height."),
      paths: {
        type: "array",
        items: {
          type: "string",
          minLength: 1,
          maxLength: MAX_TAPPE_PATH_LENGTH,
          pattern: TAPPE_PATH_ALPHABET_PATTERN,
        },
        maxItems: MAX_TAPPE_PATHS_PER_TILE,
      },
      meta: tileMetaProperty(),
    },
    required: ["id", "code", "kind", "widthUnits", "heightUnits", "paths"],
    additionalProperties: false,
  });

const tileUnitsProperty = (description: string) =>
  fragment({ type: "number", minimum: MIN_TAPPE_TILE_UNITS, maximum: MAX_TAPPE_TILE_UNITS, description });

const tileMetaProperty = () =>
  fragment({
    type: "object",
    properties: {
      sourceWidthPx: pixelsProperty(),
      sourceHeightPx: pixelsProperty(),
      periodPx: pixelsProperty(),
      threshold: {
        type: "number",
        minimum: 0,
        maximum: MAX_TAPPE_THRESHOLD,
        description: "The grey level that told ink from background.",
      },
      watermarkMasked: { type: "boolean" },
    },
    additionalProperties: false,
    description: "About the image that the tile was traced from. For information only.",
  });

const pixelsProperty = () => fragment({ type: "number", minimum: 0, maximum: MAX_TAPPE_SOURCE_PX });

export const codeEntryProperty = () =>
  fragment({
    type: "object",
    properties: {
      groupId: keyProperty("The link group that the code was to fill."),
      code: codeProperty("What was typed for it."),
      found: { type: "boolean", description: "Whether there was a tile of that code." },
    },
    required: ["groupId", "code", "found"],
    additionalProperties: false,
  });
