/*
 * Checks the inputs of a stock transfer through its life: creating, editing, shipping, receiving
 * and listing. The rows of one table pass an input to a schema and state the full outcome, either
 * the parsed value or the ordered issues. They spread small valid fixtures, so what a row
 * overrides is what it tests.
 */
import { expect, test } from "vitest";
import {
  createStockTransferSchema,
  listStockTransfersSchema,
  receiveStockTransferSchema,
  shipStockTransferSchema,
  updateStockTransferSchema,
} from "#shared/inputs/stock-transfers.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";
import type { z } from "#shared/inputs/zod.ts";

/**
 * Quantities may be fractional, but 0.0001 is too fine, as the receiving row shows.
 */
const line = { variantId: "v1", quantity: 0.5 };
const transfer = { kind: "send", fromStoreId: "s1", toStoreId: "s2", lines: [line] };
const revision = { expectedRevision: 1 };
/**
 * Shipping zero of a line is valid.
 */
const shipped = { lineId: "l1", shippedQuantity: 0 };

// On an edit, a blank note counts as absent, which leaves nothing to change, while null is kept
// and removes the note. Statuses are split at commas, trimmed and reduced to one of each; an empty
// text gives an empty list, which is too small.
test.each<[string, z.ZodType, unknown, unknown]>([
  ["transfer", createStockTransferSchema, { ...transfer, note: " " }, transfer],
  [
    "transfer to the same branch, of one variant twice",
    createStockTransferSchema,
    { ...transfer, toStoreId: "s1", lines: [line, line] },
    ["lines.0.variantId: duplicate", "lines.1.variantId: duplicate", "toStoreId: same_as_from"],
  ],
  [
    "transfer from nowhere",
    createStockTransferSchema,
    { ...transfer, fromStoreId: "" },
    ["fromStoreId: A valid sending branch is required."],
  ],
  ["edit of nothing", updateStockTransferSchema, { ...revision, note: " " }, [": nothing_to_change"]],
  ["edit that removes the note", updateStockTransferSchema, { ...revision, note: null }, { ...revision, note: null }],
  ["nothing shipped", shipStockTransferSchema, { ...revision, lines: [shipped] }, { ...revision, lines: [shipped] }],
  [
    "line shipped twice",
    shipStockTransferSchema,
    { ...revision, lines: [shipped, shipped] },
    ["lines.0.lineId: duplicate", "lines.1.lineId: duplicate"],
  ],
  [
    "line received too finely",
    receiveStockTransferSchema,
    { ...revision, lines: [{ lineId: "l1", good: 1, damaged: 0.0001 }] },
    ["lines.0.damaged: too_many_decimals"],
  ],
  [
    "statuses between commas",
    listStockTransfersSchema,
    { status: "draft, received,draft", q: " " },
    { status: ["draft", "received"] },
  ],
  ["no status", listStockTransfersSchema, { status: "" }, ["status: too_small"]],
  ["unknown status", listStockTransfersSchema, { status: "draft,lost" }, ["status.1: invalid_value"]],
])("%s", (_, schema, input, outcome) => {
  expect(outcomeOf(schema, input)).toStrictEqual(outcome);
});
