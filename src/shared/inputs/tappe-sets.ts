/*
 * Parses the requests that create and change a set, in two passes. The object schemas first check
 * each entry and the length of each list; `checkSetArrays` then looks across the entries for
 * repeated keys and for bindings whose ids don't fit their source. Both requests spread the same
 * `setLists`, from which the type of the second pass is derived too. A list added there reaches
 * all three, but its check for repeats has to be written by hand.
 */
import {
  MAX_TAPPE_CODE_ALIASES,
  MAX_TAPPE_GROUP_BINDINGS,
  MAX_TAPPE_KEY_LENGTH,
  MAX_TAPPE_LINK_MAP_ENTRIES,
  MAX_TAPPE_LOCKED_FRAMES,
  MAX_TAPPE_PARAM_BINDINGS,
  MAX_TAPPE_PARAM_VALUE,
  MAX_TAPPE_PARAMS,
  TAPPE_BINDING_SOURCES,
  TAPPE_SET_BUSINESS_LINES,
  TAPPE_UNITS,
} from "#shared/constants/patterns.ts";
import { id, plainObject, positiveCountSchema, versioned } from "#shared/inputs/blocks.ts";
import { duplicates, list } from "#shared/inputs/blocks/lists.ts";
import { nameSchema, tileCodeSchema } from "#shared/inputs/tappe-tiles.ts";
import { z } from "#shared/inputs/zod.ts";

// ── Pieces of a set ──────────────────────────────────────────────────────────

/** A key of the template: a parameter, link group, lane, stamp, fill or frame. */
export const templateKeySchema = z.string().trim().min(1).max(MAX_TAPPE_KEY_LENGTH);

/**
 * The limit is the same on both sides of zero, so negative values are allowed.
 */
export const paramValueSchema = z.number().min(-MAX_TAPPE_PARAM_VALUE).max(MAX_TAPPE_PARAM_VALUE);

export const paramSchema = plainObject({ key: templateKeySchema, value: paramValueSchema });

/**
 * Both ids are optional because `source` decides which one is needed. This schema alone accepts a
 * `field` binding without a field; `checkTappeBindingShape` refuses it afterwards.
 */
export const groupBindingSchema = plainObject({
  groupId: templateKeySchema,
  source: z.enum(TAPPE_BINDING_SOURCES),
  fieldId: id("field").optional(),
  tileId: id("tile").optional(),
});

/**
 * Repeats are checked by `paramKey`, so one field may drive several parameters, but not the
 * reverse.
 */
export const paramBindingSchema = plainObject({ paramKey: templateKeySchema, fieldId: id("field") });

/**
 * Repeats are checked by `itemId`: many items may share a group, but an item has one group.
 */
export const linkEntrySchema = plainObject({ itemId: templateKeySchema, groupId: templateKeySchema });

/** A typed code that is not the tile's own. It is looked up before the tiles' codes. */
export const codeAliasSchema = plainObject({ code: tileCodeSchema, tileId: id("tile") });

/**
 * All three flags are required, so the options are sent as a whole, on an update too.
 */
export const exportOptionsSchema = plainObject({
  infoBlock: z.boolean(),
  cropMarks: z.boolean(),
  workspaceGuides: z.boolean(),
});

/**
 * These lists have a maximum but no minimum, so an empty one is valid. They don't look for repeats
 * themselves.
 */
export const paramsSchema = list(paramSchema).max(MAX_TAPPE_PARAMS);
export const groupBindingsSchema = list(groupBindingSchema).max(MAX_TAPPE_GROUP_BINDINGS);
export const paramBindingsSchema = list(paramBindingSchema).max(MAX_TAPPE_PARAM_BINDINGS);
export const linkMapSchema = list(linkEntrySchema).max(MAX_TAPPE_LINK_MAP_ENTRIES);
export const lockedSchema = list(templateKeySchema).max(MAX_TAPPE_LOCKED_FRAMES);
export const codeAliasesSchema = list(codeAliasSchema).max(MAX_TAPPE_CODE_ALIASES);

/**
 * Left out and empty are different: a missing list stays `undefined`, an empty one arrives as a
 * list.
 */
const setLists = {
  params: paramsSchema.optional(),
  groupBindings: groupBindingsSchema.optional(),
  paramBindings: paramBindingsSchema.optional(),
  linkMap: linkMapSchema.optional(),
  locked: lockedSchema.optional(),
  codeAliases: codeAliasesSchema.optional(),
};

// ── Sets ─────────────────────────────────────────────────────────────────────

export const createTappeSetSchema = plainObject({
  brandId: id("brand").optional(),
  name: nameSchema,
  businessLine: z.enum(TAPPE_SET_BUSINESS_LINES),
  templateId: templateKeySchema,
  /** The revision of the template that the keys below belong to. */
  templateVersion: positiveCountSchema,
  ...setLists,
  unit: z.enum(TAPPE_UNITS).optional(),
  includeOutlines: z.boolean().optional(),
  exportOptions: exportOptionsSchema.optional(),
  isDefault: z.boolean().optional(),
}).superRefine(checkSetArrays);

/** A set's business line never changes. */
export const updateTappeSetSchema = plainObject({
  ...versioned("set"),
  name: nameSchema.optional(),
  templateId: templateKeySchema.optional(),
  templateVersion: positiveCountSchema.optional(),
  ...setLists,
  unit: z.enum(TAPPE_UNITS).optional(),
  includeOutlines: z.boolean().optional(),
  isDefault: z.boolean().optional(),
  active: z.boolean().optional(),
  exportOptions: exportOptionsSchema.nullish(),
}).superRefine(checkSetArrays);

/**
 * Every list is optional here, so the parsed output of both requests fits.
 */
type SetLists = { readonly [List in keyof typeof setLists]?: z.output<(typeof setLists)[List]> };

/**
 * No check stops the others, so a request with faults in several lists hears of them all at once.
 */
function checkSetArrays(set: SetLists, context: z.core.$RefinementCtx): void {
  const refuseRepeats = (field: keyof SetLists, keys: readonly string[] | undefined, message: string) => {
    // A list left out gives no keys and is skipped. The error goes on the list as a whole, once,
    // however many entries repeat.
    if (keys && duplicates(keys)) context.addIssue({ code: "custom", path: [field], message, input: set[field] });
  };
  refuseRepeats(
    "params",
    set.params?.map(({ key }) => key),
    "The same size or style appears twice.",
  );
  refuseRepeats(
    "groupBindings",
    set.groupBindings?.map(({ groupId }) => groupId),
    "The same link group is bound twice.",
  );
  // Runs for repeated bindings as well; the index leads the error to the entry at fault.
  for (const [index, binding] of (set.groupBindings ?? []).entries()) checkTappeBindingShape(binding, index, context);
  refuseRepeats(
    "paramBindings",
    set.paramBindings?.map(({ paramKey }) => paramKey),
    "The same size is driven by two inputs.",
  );
  refuseRepeats(
    "linkMap",
    set.linkMap?.map(({ itemId }) => itemId),
    "The same lane appears twice in the link map.",
  );
  // These entries are the keys themselves, so nothing has to be picked out of them.
  refuseRepeats("locked", set.locked, "The same frame is locked twice.");
  // Compared in lower case, so `ab1` and `AB1` count as one code. The aliases themselves are not
  // changed by this.
  refuseRepeats(
    "codeAliases",
    set.codeAliases?.map(({ code }) => code.toLowerCase()),
    "The same code is aliased twice.",
  );
}

/** Checks that a binding has the id that its source needs: a field's or a tile's. */
function checkTappeBindingShape(
  binding: z.output<typeof groupBindingSchema>,
  index: number,
  context: z.core.$RefinementCtx,
): void {
  // The path leads to a single field, such as `groupBindings.2.tileId` for the third binding.
  const refuse = (field: keyof typeof binding, message: string) =>
    context.addIssue({ code: "custom", path: ["groupBindings", index, field], message, input: binding[field] });
  const { source, fieldId, tileId } = binding;
  switch (source) {
    case "field":
      // The two checks are independent: a `field` binding that has just a tile gets both errors,
      // one for the missing input and one for the tile.
      if (fieldId === undefined) refuse("fieldId", "A group filled from the order form has to name the input.");
      if (tileId !== undefined) {
        refuse("tileId", "A group filled from an input names no fixed tile. Remove it, or make the group fixed.");
      }
      break;
    case "fixed":
      if (tileId === undefined) refuse("tileId", "A fixed group has to name its tile.");
      if (fieldId !== undefined) {
        refuse("fieldId", "A fixed group names no input. Remove it, or fill the group from an input.");
      }
      break;
    case "none":
      // Either id may be the one too many, so the error goes on `source`, and once even if both
      // are there.
      if (fieldId !== undefined || tileId !== undefined) {
        refuse("source", "An empty group names neither an input nor a tile.");
      }
  }
}
