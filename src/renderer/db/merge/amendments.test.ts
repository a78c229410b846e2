import { expect, test } from "vitest";
import { listedCodeOf } from "#shared/collections/sync-state/dead-letters.ts";
import { money } from "#shared/utils/money.ts";
import type { State } from "#ui/db/merge/state.ts";
import { waitingRow } from "#ui/db/outbox/outbox-hook.ts";
import { accepted, type LocalRecord, receive } from "#ui/db/replication/reconcile.ts";

const RULES = { collection: "order_details", validate: () => undefined } as const;

/** A garment with a priced collar and a chest measurement, last written at the given second. */
function garment(second: number, { collar = 100, chest = 100, ...fields }: Record<string, unknown> = {}): State {
  const subtotal = money(Number(collar), "IRT");
  return {
    id: "g",
    updatedAt: `2026-01-01T00:00:0${second}.000Z`,
    version: second === 0 ? 1 : 2,
    status: "pending",
    pricingTier: "normal",
    unitAmount: subtotal,
    appliedAttributes: [
      { groupId: "style", ordinal: 0, fields: [{ fieldId: "collar", ordinal: 0, subtotal }], subtotal },
      { groupId: "sizes", ordinal: 1, fields: [{ fieldId: "chest", ordinal: 0, numberValue: chest }] },
    ],
    ...fields,
  };
}

/** What this till holds once it has merged the other's change and head office has taken the result. */
function afterMerge(here: State, there: State): LocalRecord {
  const local = { document: here, row: waitingRow("order_details", "g"), unsent: { edits: 1, base: garment(0) } };
  const merged = receive(local, there, RULES) ?? local;
  if (merged.row?.status !== "pending" || !merged.unsent) return merged;
  return accepted({ ...merged, unsent: { ...merged.unsent, sentEdit: merged.unsent.edits } });
}

const RUSH = { collar: 150, pricingTier: "rush" };

test.each([
  [
    "different answers both stay, with their price",
    garment(2, { chest: 104 }),
    garment(1, { collar: 300 }),
    { chest: 104, collar: 300 },
    false,
  ],
  [
    "the same change on both tills is no conflict",
    garment(2, { chest: 104 }),
    garment(1, { chest: 104 }),
    { chest: 104 },
    false,
  ],
  ["one answer: the newer, made here", garment(2, { chest: 104 }), garment(1, { chest: 106 }), { chest: 104 }, true],
  ["one answer: the newer, made there", garment(1, { chest: 104 }), garment(2, { chest: 106 }), { chest: 106 }, true],
  ["a tier never keeps another tier's prices", garment(2, { chest: 104 }), garment(1, RUSH), { chest: 104 }, true],
  [
    "cancelled here and handed over there",
    garment(1, { status: "cancelled" }),
    garment(2, { status: "delivered" }),
    { status: "delivered" },
    true,
  ],
  [
    "cancelled here and given to an artisan there",
    garment(1, { status: "cancelled" }),
    garment(2, { status: "with_designer" }),
    { status: "cancelled" },
    true,
  ],
  [
    "measured anew here while the cutter there has the old work ticket",
    garment(1, { chest: 104 }),
    garment(2, { status: "with_designer" }),
    { chest: 104, status: "with_designer" },
    true,
  ],
  [
    "priced anew here, once work has begun there",
    garment(2, { collar: 300, quantity: 2 }),
    garment(1, { status: "with_designer", quantity: 1 }),
    { collar: 100, quantity: 1, status: "with_designer" },
    true,
  ],
  [
    "priced anew here, once it was cut there and taken back",
    garment(2, { collar: 300, quantity: 2 }),
    garment(1, { cutAt: "2026-01-01T00:00:01.000Z", quantity: 1 }),
    { collar: 100, quantity: 1, status: "pending" },
    true,
  ],
  [
    "a trial day moved here does not clash with work there",
    garment(1, { trialDate: "2026-02-01" }),
    garment(2, { status: "with_designer" }),
    { trialDate: "2026-02-01", status: "with_designer" },
    false,
  ],
])("%s", (_case, here, there, expected, isListed) => {
  const { document, row } = afterMerge(here, there);
  const { updatedAt: _at, version: _version, ...content } = garment(0, expected);
  expect(document).toMatchObject(content);
  expect(row && listedCodeOf(row)).toBe(isListed ? "WRITE_CONFLICT" : undefined);
});

test.each([
  ["before", 2],
  ["after", 4],
])(
  "a measurement corrected twice stays corrected: the first time arrived unanswered, and another till changed the collar %s the second",
  (_when, second) => {
    const sent = garment(1, { chest: 104 });
    const document = { ...garment(3, { chest: 106 }), version: 3 };
    const unsent = { edits: 2, base: garment(0), sentEdit: 1, sent };
    const master = { ...garment(second, { chest: 104, collar: 300 }), version: 3 };
    const merged = receive({ document, row: waitingRow("order_details", "g"), unsent }, master, RULES);
    expect(merged?.document).toMatchObject({
      appliedAttributes: garment(0, { chest: 106, collar: 300 })["appliedAttributes"],
    });
    expect([merged?.row?.status, merged?.unsent?.isContested]).toEqual(["pending", undefined]);
  },
);

const cloth = (saleMovementId: string, fields: object = {}) => ({ cloth: { saleMovementId }, ...fields });

test.each([
  ["both chose cloth, and this till's lost", cloth("here"), cloth("there"), ["here"]],
  ["the other till took the cloth off", cloth("here"), {}, ["here"]],
  ["the other till cancelled the garment", cloth("here"), cloth("old", { status: "cancelled" }), ["here"]],
  ["this till cancelled the garment", cloth("old", { status: "cancelled" }), cloth("there"), ["there"]],
  ["this till's is being cut, and stays", cloth("here", { status: "with_designer" }), cloth("there"), ["there"]],
  [
    "the other till's is sewn, and stays, though this till's is newer",
    cloth("here", { updatedAt: "2026-01-01T00:00:03.000Z" }),
    cloth("there", { status: "ready_for_delivery" }),
    ["here"],
  ],
  [
    "both tills went on to work, and the newer stays",
    cloth("here", { status: "with_designer" }),
    cloth("there", { status: "ready_for_delivery" }),
    ["here"],
  ],
  [
    "the other till's was cut before the garment was taken back, and stays, though this till's is newer",
    cloth("here", { updatedAt: "2026-01-01T00:00:03.000Z" }),
    cloth("there", { cutAt: "2026-01-01T00:00:01.000Z" }),
    ["here"],
  ],
  ["only this till chose cloth", cloth("here"), cloth("old", { chest: 104 }), []],
  [
    "the cancelling till decides about the old cloth",
    cloth("old", { chest: 1 }),
    cloth("old", { status: "cancelled" }),
    [],
  ],
])("cloth that goes back after a merge: %s", (_case, here, there, sales) => {
  const unsent = { edits: 1, base: garment(0, cloth("old")) };
  const local = { document: garment(1, here), row: waitingRow("order_details", "g"), unsent };
  const merged = receive(local, garment(2, there), RULES);
  expect(merged?.cloth?.putBack.map((side) => side.cloth?.saleMovementId)).toEqual(sales);
});

test.each([
  ["there", cloth("here"), cloth("old", { status: "with_designer" })],
  ["here", cloth("old", { status: "with_designer" }), cloth("there")],
])(
  "the old cloth of a garment that is being made %s is sold anew: the other till put it back",
  (_place, here, there) => {
    const unsent = { edits: 1, base: garment(0, cloth("old")) };
    const local = { document: garment(1, here), row: waitingRow("order_details", "g"), unsent };
    const merged = receive(local, garment(2, there), RULES);
    expect(merged?.cloth?.soldAnew).toBe(merged?.document);
    expect(["old", "here", "there"]).not.toContain(merged?.cloth?.soldAnew?.cloth?.saleMovementId);
    expect(merged?.cloth?.putBack).toHaveLength(1);
  },
);

test.each([
  ["cancelled here, handed over there", "cancelled", "delivered"],
  ["handed over here, and cancelled there later", "delivered", "cancelled"],
  ["cancelled here while it was sewn there", "cancelled", "returned_from_designer"],
])(
  "the cloth of a garment that was %s is used: its sale is made anew, in case the cancelling till put it back",
  (_case, here, there) => {
    const unsent = { edits: 1, base: garment(0, cloth("old")) };
    const document = garment(1, cloth("old", { status: here }));
    const local = { document, row: waitingRow("order_details", "g"), unsent };
    const merged = receive(local, garment(2, cloth("old", { status: there })), RULES);
    expect(merged?.cloth?.putBack).toMatchObject([cloth("old")]);
    expect(merged?.cloth?.soldAnew).toBe(merged?.document);
    expect(merged?.document).not.toMatchObject(cloth("old"));
  },
);

test("a third till that had the cancelled garment too does not take its cloth from stock a second time", () => {
  const unsent = { edits: 1, base: garment(0, cloth("old")) };
  const document = garment(1, cloth("old", { cutAt: "2026-01-01T00:00:01.000Z" }));
  const local = { document, row: waitingRow("order_details", "g"), unsent };
  const merged = receive(local, garment(2, cloth("sold anew", { status: "cancelled" })), RULES);
  expect(merged?.cloth?.soldAnew).toBe(merged?.document);
  expect(merged?.cloth?.putBack.map((state) => state.cloth?.saleMovementId)).toEqual(["old", "sold anew"]);
});

test("the other till's cloth goes back also after a restore, when this till cannot know what both began from", () => {
  const unsent = { edits: 1, base: garment(0, cloth("old")), isGuess: true };
  const local = { document: garment(1, cloth("here")), row: waitingRow("order_details", "g"), unsent };
  const merged = receive(local, garment(2, cloth("there")), RULES);
  expect(merged?.document).toMatchObject(cloth("here"));
  expect(merged?.cloth?.putBack).toMatchObject([cloth("there")]);
});
