/*
 * Checks the report queries in a single table that mixes accepted and refused input. The last
 * column is the parsed query when the input is valid, and a list of "path: issue" texts when it is
 * not.
 */
import { expect, test } from "vitest";
import {
  deadStockReportSchema,
  periodStockReportSchema,
  sellThroughReportPageSchema,
  stockMovementReportSchema,
} from "#shared/inputs/inventory-reports.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";
import type { z } from "#shared/inputs/zod.ts";

const branch = { storeId: "s1" };
/**
 * Counting both ends, this is 366 days, the longest period allowed. The refused case runs from 1
 * January 2025 to 2 January 2026: 365 days plus 2, so 367.
 */
const leapYear = { ...branch, from: "2028-01-01", to: "2028-12-31" };
const sales = { ...leapYear, groupBy: "product" };

// Numbers arrive as text, as in a URL, and come out as numbers. The date that does not exist also
// lies after its end date, yet only the invalid date is reported.
test.each<[string, z.ZodType, unknown, unknown]>([
  ["leap year by pages", sellThroughReportPageSchema, { ...sales, limit: "50" }, { ...sales, limit: 50 }],
  ["odd page", sellThroughReportPageSchema, { ...sales, limit: "30" }, ["limit: Choose 25, 50, 100 rows per page."]],
  [
    "day too many",
    periodStockReportSchema,
    { ...branch, from: "2025-01-01", to: "2026-01-02" },
    ["to: A report period may cover at most 366 days; this one covers 367. Choose a shorter period."],
  ],
  [
    "period backwards",
    periodStockReportSchema,
    { ...branch, from: "2026-01-02", to: "2025-01-01" },
    ["to: The end of the period must not be before its start."],
  ],
  [
    "day that does not exist",
    periodStockReportSchema,
    { ...branch, from: "2026-02-30", to: "2026-01-01" },
    ["from: Must be a valid date."],
  ],
  ["open period", stockMovementReportSchema, { ...branch, from: "2020-01-01" }, { ...branch, from: "2020-01-01" }],
  ["dead for a year", deadStockReportSchema, { ...branch, days: "365" }, { ...branch, days: 365 }],
  ["dead for no days", deadStockReportSchema, { ...branch, days: "0" }, ["days: too_small"]],
  ["dead since when", deadStockReportSchema, branch, ["days: invalid_type"]],
])("%s", (_, schema, input, outcome) => {
  expect(outcomeOf(schema, input)).toStrictEqual(outcome);
});
