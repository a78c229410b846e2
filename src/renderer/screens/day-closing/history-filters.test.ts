import { expect, test } from "vitest";
import type { DayClosing } from "#shared/collections/day-closing/day-closing.schema.ts";
import { money } from "#shared/utils/money.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { filterHistory, type HistoryFilters, NO_FILTERS } from "#ui/screens/day-closing/history-filters.ts";

const close = (id: string, closedById: string, more: Partial<DayClosing> = {}) =>
  documentFor("day_closings", { id, closedById, lines: [], openingFloat: money(100, "USD"), ...more });

const correction = { amendedAt: "2026-03-01T10:00:00.000Z", amendedById: "ali", amendedByName: "Ali", reason: "Late" };
const CLOSES = [
  close("short", "ali", { countedCash: money(90, "USD") }),
  close("uncounted", "sara"),
  close("corrected", "ali", { amendments: [{ ...correction, countedCash: money(100, "USD") }] }),
];
const ALI = { id: "ali", name: "Ali" };

test.each<[Partial<HistoryFilters>, string[], number]>([
  [{ outcomes: ["not_counted"] }, ["uncounted"], 1],
  [{ outcomes: ["short", "exact"] }, ["short", "corrected"], 1],
  [{ correctedOnly: true, closedBy: ALI }, ["corrected"], 2],
  [{ closedBy: { id: "left", name: "Left" } }, [], 1],
])("the filters %j keep the closes %j", (filters, ids, applied) => {
  const { rows, appliedCount } = filterHistory(CLOSES, { ...NO_FILTERS, ...filters }, "USD");
  expect([rows.map(({ id }) => id), appliedCount]).toEqual([ids, applied]);
});

test("with only one person who closed, the filter by person is neither offered nor applied", () => {
  const history = filterHistory(CLOSES.slice(0, 1), { ...NO_FILTERS, closedBy: ALI }, "USD");
  expect(history).toMatchObject({ closers: [], appliedCount: 0 });
});
