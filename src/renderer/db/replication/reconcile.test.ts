import { describe, expect, test } from "vitest";
import { listedCodeOf } from "#shared/collections/sync-state/dead-letters.ts";
import { appError } from "#shared/errors.ts";
import { money } from "#shared/utils/money.ts";
import type { State } from "#ui/db/merge/state.ts";
import { waitingRow } from "#ui/db/outbox/outbox-hook.ts";
import { afterEdit } from "#ui/db/outbox/unsent.ts";
import { type LocalRecord, receive } from "#ui/db/replication/reconcile.ts";
import { documentFor } from "#ui/db/testing/documents.ts";

type Fields = Readonly<Record<string, unknown>>;

const at = (hour: number) => `2026-01-01T${hour}:00:00.000Z`;
const garment = (fields: Fields): State => ({
  ...documentFor("order_details", { id: "1", version: 1, updatedAt: at(10) }),
  ...fields,
});
const edited = (state: State, hour: number, fields: Fields): State => ({
  ...state,
  ...fields,
  updatedAt: at(hour),
  version: Number(state.version) + 1,
});
const heldBy = (designerId: string, hour: number) => ({ status: "with_designer", designerId, assignedAt: at(hour) });
const FINISHED = { status: "returned_from_designer" };
const RULES = { collection: "order_details", validate: () => undefined } as const;

function write({ document, unsent }: LocalRecord, hour: number, fields: Fields): LocalRecord {
  const after = edited(document as State, hour, fields);
  return { document: after, row: waitingRow("order_details", "1"), unsent: afterEdit(unsent, document, after) };
}

/** A write of 11 o'clock that was sent and never answered. */
function unanswered(base: State, fields: Fields): LocalRecord {
  const local = write({ document: base }, 11, fields);
  return { ...local, unsent: { ...local.unsent, edits: 1, sentEdit: 1 } };
}

describe("a write arrived but its answer was lost, and another till went on from it", () => {
  test.each<[string, Fields, Fields, Fields]>([
    ["given out here, finished there", { ...heldBy("cutter", 10), ...FINISHED }, heldBy("tailor", 11), FINISHED],
    ["finished here, given out there", heldBy("tailor", 10), FINISHED, heldBy("embroiderer", 12)],
    ["finished here, shelved there", heldBy("tailor", 10), FINISHED, { status: "ready_for_delivery", shelfId: "A1" }],
  ])("%s: the garment does not go back, whatever else is edited here", (_what, base, here, there) => {
    const local = unanswered(garment(base), here);
    const master = edited(local.document as State, 12, there);
    const settled = receive(local, master, RULES);
    expect([settled?.document, settled?.row]).toEqual([master, undefined]);

    const merged = receive(write(local, 13, { notes: "Later" }), master, RULES);
    expect(merged?.document).toMatchObject({ ...there, notes: "Later" });
    expect(merged?.document?.version).toBeGreaterThan(Number(master.version));
  });
});

test("a city corrected twice stays corrected: the first time arrived unanswered, and another till changed the street", () => {
  const address = (street: string, city: string) => ({ address: { street, city } });
  const local = unanswered(garment(address("Old", "Old")), address("Old", "Herat"));
  const master = edited(local.document as State, 14, address("New", "Herat"));
  const merged = receive(write(local, 13, address("Old", "Kabul")), master, { ...RULES, collection: "customers" });
  expect(merged?.document).toMatchObject(address("New", "Kabul"));
});

describe("a write never arrived, and another till made several of its own", () => {
  const twice = (base: State, fields: Fields) => edited(edited(base, 12, {}), 12, fields);

  test("the lost write is kept, together with the other till's writes and a later local one", () => {
    const base = garment({ status: "pending" });
    const local = write(unanswered(base, heldBy("tailor", 11)), 13, { notes: "Later" });
    expect(receive(local, twice(base, { trialDate: "2026-01-05" }), RULES)?.document).toMatchObject({
      ...heldBy("tailor", 11),
      trialDate: "2026-01-05",
      notes: "Later",
    });
  });

  test.each([
    ["is right", at(10)],
    ["is ahead", at(15)],
  ])(
    "the lost write is kept although both tills gave a repair back to its maker, whose till's clock %s",
    (_clock, assignedAt) => {
      const base = garment({ ...heldBy("fixer", 11), updatedAt: at(11) });
      const takenBack = { designerId: "maker", assignedAt, ...FINISHED };
      const local = unanswered(base, { ...takenBack, trialDate: "2026-01-05" });
      expect(receive(local, twice(base, takenBack), RULES)?.document).toMatchObject({ trialDate: "2026-01-05" });
    },
  );

  test("a finish is kept although the garment was given out at a till whose clock is ahead", () => {
    const base = garment({ ...heldBy("tailor", 15), updatedAt: at(15) });
    const master = edited(edited(base, 16, {}), 16, { trialDate: "2026-01-05" });
    expect(receive(unanswered(base, FINISHED), master, RULES)?.document).toMatchObject(FINISHED);
  });

  test("a garment that was made here while the other till amended it and gave it out is listed", () => {
    const base = garment({ status: "pending" });
    const local = unanswered(base, { ...heldBy("tailor", 11), ...FINISHED });
    const master = twice(base, { notes: "Shorter", ...heldBy("other", 12) });
    expect(receive(local, master, RULES)?.unsent?.isContested).toBe(true);
  });

  test("the other till's amendment is listed when a later write replaces it", () => {
    const base = garment({ notes: "As ordered" });
    const local = write(unanswered(base, { notes: "Mine" }), 13, { notes: "As ordered" });
    const { document, unsent } = receive(local, twice(base, { notes: "Theirs" }), RULES) ?? {};
    expect([document?.["notes"], unsent?.isContested]).toEqual(["As ordered", true]);
  });
});

test("work that another till closed unpaid is listed, also when head office's earlier state is not known here", () => {
  const spell = (fields: Fields) =>
    documentFor("designer_assignments", { id: "1", version: 2, outcome: "completed", ...fields });
  const unsent = { edits: 1, isGuess: true, base: spell({ version: 1, outcome: "in_progress" }) };
  const document = spell({ updatedAt: at(11), endedAt: at(11), commissionAmount: money(500, "IRT") });
  const master = spell({ updatedAt: at(12), endedAt: at(12), outcome: "reassigned" });
  const row = waitingRow("designer_assignments", "1");
  const settled = receive({ document, row, unsent }, master, { ...RULES, collection: "designer_assignments" });
  expect(settled?.document).toEqual(master);
  expect(settled?.row && listedCodeOf(settled.row)).toBe("WRITE_CONFLICT");
});

test("a new document's edit is kept when head office shows its first state, which it had refused before", () => {
  const created = garment({});
  const { document, row } = write({ document: created }, 11, { notes: "Edited" });
  const local = { document, row, unsent: { edits: 2, sentEdit: 2 } };
  expect(receive(local, created, RULES)).toMatchObject({ document: { notes: "Edited" }, row: { status: "pending" } });
});

test("after a merge that does not fit the schema, the next write does not overwrite the other till's", () => {
  const base = garment({});
  const master = edited(base, 12, { trialDate: "2026-01-05" });
  const tooMany = () => appError("VALIDATION_FAILED", "Too many trials.");
  const refused = receive(write({ document: base }, 11, { notes: "Mine" }), master, { ...RULES, validate: tooMany });
  expect(refused?.row).toMatchObject({ failureCode: "VALIDATION_FAILED" });

  const again = write(refused ?? {}, 13, { notes: "Again" });
  expect((receive(again, master, RULES) ?? again).document).toMatchObject({ trialDate: "2026-01-05", notes: "Again" });
});
