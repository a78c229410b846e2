/*
 * Defines the stored shape of a pattern set and of the small entries that its arrays hold. The
 * entries tie three sorts of identifier together: keys that belong to the sheet template, ids of
 * the order form's inputs and ids of tiles. The template's keys mean something only for the
 * revision named by `templateId` and `templateVersion`. Moving a set to another revision therefore
 * means checking its bindings, link map and locked frames against the new one.
 */
import {
  codeProperty,
  exportOptionsProperty,
  keyProperty,
  linkEntryProperty,
  paramProperty,
} from "#shared/collections/garment-design/garment-design.blocks.ts";
import { BUSINESS_LINES } from "#shared/constants/business-lines.ts";
import {
  MAX_TAPPE_CODE_ALIASES,
  MAX_TAPPE_GROUP_BINDINGS,
  MAX_TAPPE_LINK_MAP_ENTRIES,
  MAX_TAPPE_LOCKED_FRAMES,
  MAX_TAPPE_NAME_LENGTH,
  MAX_TAPPE_PARAM_BINDINGS,
  MAX_TAPPE_PARAMS,
  TAPPE_BINDING_SOURCES,
  TAPPE_UNITS,
} from "#shared/constants/patterns.ts";
import { defineSchema, type DocumentOf, fragment, frozen } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_INDEXES,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  enumProperty,
  idProperty,
  liveIndex,
  positiveCountProperty,
  registryEnumProperty,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
} from "#shared/schema/properties.ts";

/**
 * `source` says which of the two ids counts, and the shape itself requires only `groupId` and
 * `source`. Code that writes an entry has to pair them: `field` goes with a `fieldId`, `fixed`
 * with a `tileId`. An unlisted key is rejected.
 */
const groupBindingProperty = () =>
  fragment({
    type: "object",
    properties: {
      groupId: keyProperty("A link group of the template, or the one reserved for the choice of the set."),
      source: enumProperty(TAPPE_BINDING_SOURCES, "Where the group's tile comes from."),
      fieldId: idProperty("With `field`: the input whose code fills the group."),
      tileId: idProperty("With `fixed`: the tile that the group always draws."),
    },
    required: ["groupId", "source"],
    additionalProperties: false,
  });

/**
 * A parameter without an entry here keeps the value from the set's `params`. An entry with only
 * one half would say nothing, so both fields are required.
 */
const paramBindingProperty = () =>
  fragment({
    type: "object",
    properties: {
      paramKey: keyProperty("The template parameter that is set."),
      fieldId: idProperty("The input whose value takes the place of the set's default."),
    },
    required: ["paramKey", "fieldId"],
    additionalProperties: false,
  });

/**
 * An alias wins over a tile's own code. If `12` is an alias for one tile and also another tile's
 * own code, typing `12` gives the aliased tile.
 */
const codeAliasProperty = () =>
  fragment({
    type: "object",
    properties: {
      code: codeProperty("A typed code that differs from the tile's own."),
      tileId: idProperty("The tile that it names."),
    },
    required: ["code", "tileId"],
    additionalProperties: false,
  });

/**
 * The arrays named in `required` have an upper limit but no lower one, so a set with nothing to
 * bind stores an empty array rather than leaving the field out. `codeAliases` and `exportOptions`
 * are not required, and readers must cope without them. Changing `unit` affects display only: a
 * size stored as 25 is still 25 millimetres, so nothing is to be converted when the unit changes.
 */
export const tappeSetSchema = defineSchema({
  title: "tappe_sets",
  description: "One configured embroidery pattern sheet, and how the order form fills it.",
  version: 0,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...brandScopedProperties(),
    ...auditableProperties(),
    name: {
      type: "string",
      minLength: 1,
      maxLength: MAX_TAPPE_NAME_LENGTH,
      description: "An order may choose the set by it.",
    },
    businessLine: frozen(registryEnumProperty(BUSINESS_LINES)),
    templateId: keyProperty("The sheet template of the pattern engine."),
    templateVersion: positiveCountProperty("The template's revision whose ids this document uses."),
    params: {
      type: "array",
      items: paramProperty(),
      maxItems: MAX_TAPPE_PARAMS,
      description: "The set's default sizes and styles.",
    },
    groupBindings: {
      type: "array",
      items: groupBindingProperty(),
      maxItems: MAX_TAPPE_GROUP_BINDINGS,
      description: "What fills each link group.",
    },
    paramBindings: {
      type: "array",
      items: paramBindingProperty(),
      maxItems: MAX_TAPPE_PARAM_BINDINGS,
      description: "Which input drives which size.",
    },
    linkMap: {
      type: "array",
      items: linkEntryProperty(),
      maxItems: MAX_TAPPE_LINK_MAP_ENTRIES,
      description: "The shop's own link structure, in place of the template's.",
    },
    locked: {
      type: "array",
      items: keyProperty("A frame."),
      maxItems: MAX_TAPPE_LOCKED_FRAMES,
      description: "The frames whose size cannot change.",
    },
    codeAliases: {
      type: "array",
      items: codeAliasProperty(),
      maxItems: MAX_TAPPE_CODE_ALIASES,
      description: "Looked up before the tiles' own codes.",
    },
    unit: enumProperty(TAPPE_UNITS, "What sizes are shown in; they are stored in millimetres.", "mm"),
    includeOutlines: { type: "boolean", default: false, description: "Whether an export draws the parts' outlines." },
    exportOptions: exportOptionsProperty(),
    isDefault: { type: "boolean", default: false, description: "Whether the line uses this set where none is chosen." },
    active: { type: "boolean", default: true },
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    ...SOFT_DELETE_REQUIRED,
    "brandId",
    "name",
    "businessLine",
    "templateId",
    "templateVersion",
    "params",
    "groupBindings",
    "paramBindings",
    "linkMap",
    "locked",
    "unit",
    "includeOutlines",
    "isDefault",
    "active",
  ],
  indexes: [...BASE_ENTITY_INDEXES, liveIndex("brandId"), liveIndex("brandId", "businessLine")],
});

/**
 * Computed from the schema, so a property is changed there and not here.
 */
export type TappeSet = DocumentOf<typeof tappeSetSchema>;
