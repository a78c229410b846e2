/*
 * Checks which copy supplies each field when head office's document is frozen, and that the merged
 * document is returned untouched when it is not.
 */
import { expect, test } from "vitest";
import { frozenMasterWins } from "#shared/rules/frozen-merge.ts";

const voided: Record<string, unknown> = {
  id: "p1",
  amount: 500,
  notes: "from head office",
  cancelledAt: "2025-03-01T10:00:00.000Z",
  version: 4,
};

test("a payment that head office has voided keeps its figures and takes the terminal's notes and stamp", () => {
  const merged = { ...voided, amount: 900, notes: "from the counter", reference: "typed here", version: 5 };

  // `amount` returns to 500 and `reference`, which only the merge has, is dropped, because neither
  // field is open.
  expect(frozenMasterWins("payments", voided, merged)).toEqual({ ...voided, notes: "from the counter", version: 5 });
});

test("an editable field that the merge removed is removed from the frozen document too", () => {
  const { notes: _removed, ...merged } = voided;

  expect(frozenMasterWins("payments", voided, merged)).toEqual(merged);
});

test.each([
  ["head office has not frozen the document", "payments"],
  ["the collection never freezes", "orders"],
] as const)("the merged document stands when %s", (_when, collection) => {
  // The payment's master lacks `cancelledAt` although the merged copy has it: only the master's
  // copy decides.
  const master: typeof voided = collection === "orders" ? voided : { id: "p1", amount: 500 };
  const merged = { ...voided, amount: 900 };

  expect(frozenMasterWins(collection, master, merged)).toBe(merged);
});
