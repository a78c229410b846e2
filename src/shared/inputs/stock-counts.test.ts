/*
 * Runs the schemas for stock counts on raw input, from creating a count through counting to the
 * decisions in review. Each row of the table gives a name, a schema, an input and the exact
 * outcome: the parsed value, or the issues in order as path and message. An issue on the object as
 * a whole has an empty path, so its text starts with the colon. Rows build on small valid fixtures
 * and change what they test.
 */
import { expect, test } from "vitest";
import {
  createStockCountSchema,
  decideStockCountSchema,
  enterCountLineSchema,
  recordCountLinesSchema,
  reviewStockCountSchema,
  stockCountScopeSchema,
  updateCountSectionSchema,
} from "#shared/inputs/stock-counts.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";
import type { z } from "#shared/inputs/zod.ts";

const section = { name: "Front", counterId: "u1" };
/**
 * A row adds a blank note to this and expects the count back without any note.
 */
const count = { storeId: "s1", kind: "full", sections: [section] };
/**
 * Spreading count after this replaces the kind with "full" but leaves the scope in place, which
 * gives the full count of a part that must be refused.
 */
const partial = (kind: string, ...ids: string[]) => ({ storeId: "s1", kind: "partial", scope: { kind, ids } });
/**
 * Zero is a valid count: the shelf was checked and found empty.
 */
const line = { variantId: "v1", quantity: 0 };
/**
 * Incomplete on its own: it has neither a quantity nor undo, so rows add one, both or none of
 * them. Revision 0 means that the line has not been counted yet.
 */
const entry = { variantId: "v1", expectedRevision: 0 };
/**
 * A variance can be negative and fractional.
 */
const accepted = { variantId: "v1", expectedVariance: -4.5 };

// In the row with too many sections, 11 numbered ones come first, so the two spellings of "front
// shelf" are at 11 and 12. They differ in case and spacing yet count as duplicates, and the excess
// is reported along with them. The quantity 3.0005 is refused for its fourth decimal.
test.each<[string, z.ZodType, unknown, unknown]>([
  ["full count", createStockCountSchema, { ...count, note: " " }, count],
  [
    "full count of a part",
    createStockCountSchema,
    { ...partial("label", "l1"), ...count },
    ["scope: full_takes_no_scope"],
  ],
  ["part of what", stockCountScopeSchema, { storeId: "s1", kind: "partial" }, ["scope: partial_needs_scope"]],
  ["two categories", stockCountScopeSchema, partial("category", "c1", "c2"), ["scope.ids: one_id_expected"]],
  [
    "one product twice",
    stockCountScopeSchema,
    partial("products", "p1", "p2", "p1"),
    ["scope.ids.0: duplicate", "scope.ids.2: duplicate"],
  ],
  ["part of an unknown kind", stockCountScopeSchema, partial("shelf", "a", "b"), ["scope.kind: invalid_value"]],
  ["no sections", createStockCountSchema, { ...count, sections: [] }, ["sections: too_small"]],
  [
    "too many sections, two of one name",
    createStockCountSchema,
    {
      ...count,
      sections: [
        ...Array.from({ length: 11 }, (_, index) => ({ ...section, name: `${index}` })),
        { ...section, name: "Front  shelf" },
        { ...section, name: "front shelf" },
      ],
    },
    ["sections: too_many_sections", "sections.11.name: duplicate", "sections.12.name: duplicate"],
  ],
  ["section as it was", updateCountSectionSchema, { brandId: "b" }, [": nothing_to_change"]],
  ["section without a name", updateCountSectionSchema, { name: " " }, ["name: too_small"]],

  ["shelf that is empty", recordCountLinesSchema, { lines: [line] }, { lines: [line] }],
  [
    "variant counted twice, too finely",
    recordCountLinesSchema,
    { lines: [line, { ...line, quantity: 3.0005 }] },
    ["lines.1.quantity: too_many_decimals", "lines.0.variantId: duplicate", "lines.1.variantId: duplicate"],
  ],
  ["withdrawal", enterCountLineSchema, { ...entry, undo: true }, { ...entry, undo: true }],
  ["neither quantity nor withdrawal", enterCountLineSchema, entry, ["quantity: quantity_or_undo"]],
  ["both", enterCountLineSchema, { ...entry, quantity: 1, undo: true }, ["undo: quantity_or_undo"]],
  ["no withdrawal", enterCountLineSchema, { ...entry, undo: false }, ["undo: invalid_value"]],

  [
    "variance accepted",
    decideStockCountSchema,
    { action: "accept", rows: [accepted] },
    { action: "accept", rows: [accepted] },
  ],
  [
    "figures of another decision",
    decideStockCountSchema,
    { action: "zero", rows: [accepted] },
    ["rows.0.expectedOnHand: invalid_type", "rows.0: unrecognized_keys"],
  ],
  [
    "variant recounted twice",
    decideStockCountSchema,
    { action: "recount", variantIds: ["v1", "v1"] },
    ["variantIds.0: duplicate", "variantIds.1: duplicate"],
  ],
  [
    "too many undone",
    decideStockCountSchema,
    { action: "undo", rows: Array.from({ length: 301 }, (_, index) => ({ ...entry, variantId: `v${index}` })) },
    ["rows: too_big"],
  ],
  ["unknown decision", decideStockCountSchema, { action: "skip", rows: [accepted] }, ["action: invalid_union"]],
  ["page of variances", reviewStockCountSchema, { view: "missed", limit: "200" }, { view: "missed", limit: 200 }],
])("%s", (_, schema, input, outcome) => {
  // toStrictEqual tells a missing key from one that is undefined, so a blank note must leave no
  // key in the outcome.
  expect(outcomeOf(schema, input)).toStrictEqual(outcome);
});
