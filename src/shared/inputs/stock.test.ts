/*
 * Runs a table of requests through the stock and import schemas and compares what `outcomeOf`
 * returns for each. An accepted request gives its parsed value; a refused one gives a list of
 * `path: message` strings in the order in which the issues were raised. The message is a code, a
 * sentence or one of zod's own issue codes, such as `invalid_type`. The constants hold the parts
 * that requests share, and the rows spread them and add the fields under test.
 */
import { expect, test } from "vitest";
import { importInventorySchema } from "#shared/inputs/stock-imports.ts";
import {
  bulkAdjustStockSchema,
  createStockAdjustmentSchema,
  listStockMovementsSchema,
  listStockSchema,
  setReorderPointSchema,
  setStockTotalSchema,
} from "#shared/inputs/stock.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";
import type { z } from "#shared/inputs/zod.ts";

const branch = { storeId: "s1" };
const goods = { ...branch, variantId: "v1" };
/**
 * Holds no figure yet, since the reason decides which one is right: `countedQuantity` for a count,
 * `quantity` for damage.
 */
const count = { ...goods, reason: "count" };
const damage = { ...goods, reason: "damaged" };
/**
 * Refused as it stands, because a total that nobody counted needs `expectedOnHand`. A case that
 * should pass has to add it.
 */
const total = { ...goods, newTotal: 0, counted: false };
/**
 * Gives each row the same variant unless the row names another. No outcome below complains of
 * that, so a bulk request may repeat a variant.
 */
const bulk = (fields: object, ...rows: object[]) => ({
  ...branch,
  ...fields,
  rows: rows.map((row) => ({ variantId: "v1", ...row })),
});
/**
 * Two characters repeated 32 times make a checksum of 64.
 */
const upload = { checksum: "ab".repeat(32) };
/**
 * What `upload` alone parses to: an import that doesn't mention `dryRun` is a dry run.
 */
const imported = { ...upload, dryRun: true };

// The order within an expected list matters. In a bulk request the errors of the request come
// before those of its rows, and the rows follow by index. Quantities may have three decimals:
// 0.001 passes, 1.0005 does not. Location names are compared without case or outer spaces, each
// repeat against the spelling before it, so `Main`, `main ` and `MAIN` give two errors; an
// accepted name keeps its spaces, as `Main ` shows.
test.each<[string, z.ZodType, unknown, unknown]>([
  // One variant
  [
    "count",
    createStockAdjustmentSchema,
    { ...count, countedQuantity: 12.5, note: " " },
    { ...count, countedQuantity: 12.5 },
  ],
  [
    "count with a quantity",
    createStockAdjustmentSchema,
    { ...count, quantity: 1, countedQuantity: 1 },
    ["quantity: count_takes_no_quantity"],
  ],
  [
    "count that is too fine",
    createStockAdjustmentSchema,
    { ...count, countedQuantity: 1.2345 },
    ["countedQuantity: too_many_decimals"],
  ],
  ["smallest damage", createStockAdjustmentSchema, { ...damage, quantity: 0.001 }, { ...damage, quantity: 0.001 }],
  ["damage of what", createStockAdjustmentSchema, damage, ["quantity: needs_quantity"]],
  [
    "damage that is too fine",
    createStockAdjustmentSchema,
    { ...damage, quantity: 1.0005 },
    ["quantity: too_many_decimals"],
  ],
  ["total against the books", setStockTotalSchema, { ...total, expectedOnHand: -3 }, { ...total, expectedOnHand: -3 }],
  ["total out of the blue", setStockTotalSchema, total, ["expectedOnHand: required_when_not_counted"]],
  ["reorder point to clear", setReorderPointSchema, { ...goods, reorderPoint: null }, { ...goods, reorderPoint: null }],
  ["reorder point left out", setReorderPointSchema, goods, ["reorderPoint: invalid_type"]],

  // Queries
  [
    "filtered stock",
    listStockSchema,
    { ...branch, hideUntracked: "true", limit: "100" },
    { ...branch, hideUntracked: true, limit: 100 },
  ],
  [
    "view with filters",
    listStockSchema,
    { ...branch, view: "oversold", hideUntracked: "false", q: "silk" },
    ["view: A view lists the branch's stock by itself; it takes no product filter (q, hideUntracked)."],
  ],
  [
    "movements backwards",
    listStockMovementsSchema,
    { ...branch, from: "2026-03-05", to: "2026-03-04" },
    ["to: The end of the range must not be before its start."],
  ],

  // Many variants
  [
    "bulk adjustment that sets totals",
    bulkAdjustStockSchema,
    bulk({ mode: "adjust", counted: true }, { quantity: 1, newTotal: 1 }, { expectedOnHand: 1 }, { quantity: 0 }),
    [
      "reason: required_for_adjust",
      "counted: only_for_set_total",
      "rows.0.newTotal: only_for_set_total",
      "rows.1.quantity: required_for_adjust",
      "rows.1.expectedOnHand: only_for_set_total",
      "rows.2.quantity: quantity_out_of_range",
    ],
  ],
  [
    "bulk totals that adjust",
    bulkAdjustStockSchema,
    bulk({ mode: "set_total", reason: "damaged" }, { quantity: 1 }, { newTotal: -1, expectedOnHand: -1_000_001 }),
    [
      "counted: required_for_set_total",
      "reason: only_for_adjust",
      "rows.0.quantity: only_for_adjust",
      "rows.0.newTotal: required_for_set_total",
      "rows.1.newTotal: new_total_out_of_range",
      "rows.1.expectedOnHand: expected_on_hand_out_of_range",
    ],
  ],
  [
    "bulk totals out of the blue",
    bulkAdjustStockSchema,
    bulk({ mode: "set_total", counted: false }, { newTotal: 1 }, { newTotal: 2 }),
    ["rows.0.expectedOnHand: required_when_not_counted", "rows.1.expectedOnHand: required_when_not_counted"],
  ],
  [
    "bulk row with a stray key",
    bulkAdjustStockSchema,
    bulk({ mode: "adjust" }, { quantity: 1, note: "" }),
    ["rows.0: unrecognized_keys"],
  ],

  // Imports
  [
    "locations",
    importInventorySchema,
    { ...upload, dryRun: "false", locations: '{"Main ":"s1","Depot":"skip"}' },
    { ...upload, dryRun: false, locations: { "Main ": "s1", Depot: "skip" } },
  ],
  ["no locations", importInventorySchema, upload, imported],
  [
    "locations that are no JSON",
    importInventorySchema,
    { ...upload, locations: "Main=s1" },
    ['locations: locations must be a JSON object of location name to branch id or "skip".'],
  ],
  [
    "unsound locations",
    importInventorySchema,
    { ...upload, locations: '{"Main":"s1"," ":"s2","main ":"s3","MAIN":""}' },
    [
      "locations: A valid store is required.",
      "locations: A location name cannot be blank.",
      'locations: "Main" and "main " are the same location. Map it once.',
      'locations: "main " and "MAIN" are the same location. Map it once.',
    ],
  ],
])("%s", (_, schema, input, outcome) => {
  // Strict equality tells a missing key from one that is `undefined`, so a blank note has to be
  // gone from the result altogether.
  expect(outcomeOf(schema, input)).toStrictEqual(outcome);
});
