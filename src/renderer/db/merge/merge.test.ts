import { describe, expect, test } from "vitest";
import type { CollectionName } from "#shared/constants/collections.ts";
import { mergeConflictingDocuments } from "#ui/db/merge/merge.ts";
import type { State } from "#ui/db/merge/state.ts";

const [EARLY, LATE] = ["2026-01-01T09:59:59.000Z", "2026-01-01T10:00:00.000Z"];

type Fields = Readonly<Record<string, unknown>>;

/** Returns the merged fields without id and stamp. Head office is the newer side unless `forkIsNewer`. */
function merge(
  collection: CollectionName,
  master: Fields,
  fork: Fields,
  ancestor?: Fields,
  forkIsNewer = false,
): Fields {
  const state = (fields: Fields, updatedAt: string, version: number) =>
    ({ id: "x", updatedAt, version, ...fields }) as State;
  const {
    id: _id,
    updatedAt: _updatedAt,
    version: _version,
    ...fields
  } = mergeConflictingDocuments(
    collection,
    state(master, forkIsNewer ? EARLY : LATE, 4),
    state(fork, forkIsNewer ? LATE : EARLY, 6),
    ancestor && state(ancestor, EARLY, 3),
  );
  return fields;
}

/** Taken at the given second. */
const measured = (second: number, length: number, shoulder: number) => ({
  id: `${second}`,
  recordedAt: new Date(1000 * second).toISOString(),
  values: Object.entries({ length, shoulder }).map(([fieldId, numberValue]) => ({ fieldId, numberValue })),
});

test.each<[string, CollectionName, Fields, Fields, Fields | undefined, Fields]>([
  ["a change on one side wins, even if the other side is newer", "customers", { a: 1 }, { a: 2 }, { a: 1 }, { a: 2 }],
  ["where both changed, the newer side wins", "customers", { a: 3 }, { a: 2 }, { a: 1 }, { a: 3 }],
  ["a removal is a change", "customers", {}, { a: 2 }, { a: 1 }, {}],
  ["a removed value stays removed", "customers", {}, { a: 1, b: 2 }, { a: 1 }, { b: 2 }],
  ["without an ancestor no field is lost", "customers", { a: 1 }, { a: 2, b: 2 }, undefined, { a: 1, b: 2 }],
  [
    "the parts of an address are merged separately",
    "stores",
    { address: { street: "New", city: "Old" } },
    { address: { street: "Old", city: "New" } },
    { address: { street: "Old", city: "Old" } },
    { address: { street: "New", city: "New" } },
  ],
  [
    "an address that is no longer an object is merged as one value",
    "stores",
    { address: "gone" },
    { address: { street: "New" } },
    { address: { street: "Old" } },
    { address: "gone" },
  ],
  [
    "a phone's search key stays with it, though only the losing side changed the key",
    "customers",
    { phone: "0912 348", phoneNormalized: "0912348" },
    { phone: "0935", phoneNormalized: "0935" },
    { phone: "0912348", phoneNormalized: "0912348" },
    { phone: "0912 348", phoneNormalized: "0912348" },
  ],
  [
    "a strip that both redrew keeps the size of the drawing that won",
    "tappe_tiles",
    { paths: ["M0 0 L20 9 Z"], widthUnits: 20, heightUnits: 9 },
    { paths: ["M0 0 L10 5 Z"], widthUnits: 10, heightUnits: 5, meta: { periodPx: 10 } },
    { paths: ["M0 0 L20 5 Z"], widthUnits: 20, heightUnits: 5 },
    { paths: ["M0 0 L20 9 Z"], widthUnits: 20, heightUnits: 9 },
  ],
  [
    "the time of the last amendment keeps the person who made it, though they had also made the one before",
    "orders",
    { amendedAt: LATE, amendedById: "ali" },
    { amendedAt: EARLY, amendedById: "bita" },
    { amendedById: "ali" },
    { amendedAt: LATE, amendedById: "ali" },
  ],
  [
    "histories are joined, head office's entries first",
    "order_details",
    { trials: [{ id: 1 }, { id: 3 }] },
    { trials: [{ id: 1, note: "edited" }, { id: 2 }] },
    { trials: [{ id: 1 }] },
    { trials: [{ id: 1 }, { id: 3 }, { id: 2 }] },
  ],
  [
    "a withdrawn measurement stays withdrawn",
    "customer_profiles",
    { measurements: [{ id: 1 }, { id: 2, voidedAt: EARLY }] },
    { measurements: [{ id: 1, voidedAt: EARLY }, { id: 2 }] },
    { measurements: [{ id: 1 }, { id: 2 }] },
    {
      measurements: [
        { id: 1, voidedAt: EARLY },
        { id: 2, voidedAt: EARLY },
      ],
    },
  ],
  [
    "a length corrected there and a shoulder here are both in the last measurement",
    "customer_profiles",
    { measurements: [measured(1, 100, 45), measured(3, 105, 45)] },
    { measurements: [measured(1, 100, 45), measured(2, 100, 46)] },
    { measurements: [measured(1, 100, 45)] },
    { measurements: [measured(1, 100, 45), measured(3, 105, 45), { ...measured(3.001, 105, 46), id: "2" }] },
  ],
  [
    "a length corrected there stays while the shoulder is corrected here twice",
    "customer_profiles",
    { measurements: [measured(1, 100, 45), measured(2, 105, 45)] },
    { measurements: [measured(1, 100, 45), measured(3, 100, 46), measured(4, 100, 47)] },
    { measurements: [measured(1, 100, 45)] },
    { measurements: [measured(1, 100, 45), measured(2, 105, 45), measured(3, 105, 46), measured(4, 105, 47)] },
  ],
  [
    "a measurement stays whole when the one that it corrected was withdrawn there",
    "customer_profiles",
    { measurements: [measured(1, 90, 40), { ...measured(2, 100, 45), voidedAt: EARLY }] },
    { measurements: [measured(1, 90, 40), measured(2, 100, 45), measured(3, 100, 46)] },
    { measurements: [measured(1, 90, 40), measured(2, 100, 45)] },
    { measurements: [measured(1, 90, 40), { ...measured(2, 100, 45), voidedAt: EARLY }, measured(3, 100, 46)] },
  ],
  [
    "a counter never goes down",
    "devices",
    { lastIssuedOrderNumber: 85 },
    { lastIssuedOrderNumber: 75 },
    undefined,
    { lastIssuedOrderNumber: 85 },
  ],
  [
    "a payment that head office cancelled is frozen except for its notes",
    "payments",
    { cancelledAt: LATE, amount: 1 },
    { amount: 2, notes: "Mine" },
    { amount: 1 },
    { cancelledAt: LATE, amount: 1, notes: "Mine" },
  ],
])("%s", (_rule, collection, master, fork, ancestor, expected) => {
  expect(merge(collection, master, fork, ancestor)).toEqual(expected);
});

test("of a record that two tills wrote, what can never change is as head office received it first", () => {
  const [first, second] = [{ deviceId: "T1" }, { deviceId: "T2", buyer: { name: "Asif" } }];
  expect(merge("fiscal_invoices", first, second, undefined, true)).toEqual(first);
});

describe("a finished garment", () => {
  const delivered = { status: "delivered", deliveredAt: LATE };
  test.each<[string, Fields, Fields, Fields | undefined, Fields]>([
    [
      "stays finished when the other side edits it",
      { status: "ready_for_delivery", shelfId: "b" },
      delivered,
      { status: "pending" },
      delivered,
    ],
    ["stays finished without an ancestor", { status: "pending", shelfId: "b" }, delivered, undefined, delivered],
    [
      "can be reopened by a side that knew it was finished",
      { status: "pending" },
      { ...delivered, notes: "Mine" },
      delivered,
      { status: "pending", notes: "Mine" },
    ],
    [
      "stays with the customer, though another till cancelled it later",
      { status: "cancelled", cancelledAt: LATE },
      delivered,
      { status: "pending" },
      delivered,
    ],
  ])("%s", (_rule, master, fork, ancestor, expected) => {
    expect(merge("order_details", master, fork, ancestor)).toEqual(expected);
  });
});

test("a garment that one side took off its shelf stays off, though the other moved it to another bin", () => {
  const shelved = { status: "ready_for_delivery", shelfId: "a" };
  const takenOff = { status: "returned_from_designer" };
  expect(merge("order_details", takenOff, { ...shelved, shelfId: "b" }, shelved)).toEqual(takenOff);
  expect(merge("order_details", { ...shelved, shelfId: "b" }, takenOff, shelved)).toEqual(takenOff);
});

describe("a garment's holder comes from one side", () => {
  const holder = (name: string, designerRole: string, assignedAt: string) => ({
    designerId: name,
    designerName: name,
    designerRole,
    assignedAt,
  });
  const first = holder("A", "hand_designer", "1");
  const [sameRole, otherRole] = [holder("B", "hand_designer", "2"), holder("C", "master", "3")];
  test.each<[string, Fields, Fields, Fields | undefined, Fields]>([
    ["the newer one, if both changed it", sameRole, otherRole, first, sameRole],
    ["the older one, if only that changed it", first, otherRole, first, otherRole],
    ["also when that took it away", {}, sameRole, first, {}],
    ["the one that has any, without an ancestor", {}, otherRole, undefined, otherRole],
  ])("%s", (_rule, master, fork, ancestor, expected) => {
    expect(merge("order_details", master, fork, ancestor)).toEqual(expected);
  });
});

describe("a password", () => {
  const password = (passwordHash: string, passwordUpdatedAt: string, deletedAt = "") => ({
    passwordHash,
    passwordUpdatedAt,
    deletedAt,
    algorithm: "argon2id",
  });
  const [before, earlier, later] = [password("before", EARLY), password("a", EARLY), password("b", LATE)];

  test.each<[string, Fields, Fields, Fields]>([
    ["set later on this till wins", earlier, later, later],
    ["reset later by head office wins", later, earlier, later],
    ["from head office wins a tie", later, password("c", LATE), later],
    ["that was revoked stays so", password("", EARLY, EARLY), later, password("", EARLY, EARLY)],
  ])("%s, with all its fields", (_rule, master, fork, expected) => {
    // The fork is the newer document: only the password's own date counts.
    expect(merge("user_credentials", master, { ...fork, lastModifiedById: "u" }, before, true)).toEqual({
      ...expected,
      lastModifiedById: "u",
    });
  });
});

describe("a pattern set", () => {
  const strips = (byGroup: Fields) =>
    Object.entries(byGroup).map(([groupId, tileId]) => ({ groupId, source: "fixed", tileId }));
  const links = (...groupIds: string[]) => groupIds.map((groupId, i) => ({ itemId: `lane.${i}`, groupId }));
  const ancestor = { groupBindings: strips({ a: "rose", b: "rose", c: "rose" }), linkMap: [] };

  test.each<[string, Fields, Fields, Fields]>([
    [
      "keeps the strip that each till changed, and a new link group with its strip",
      { groupBindings: strips({ a: "lily", b: "lily", c: "rose" }) },
      { groupBindings: strips({ a: "rose", b: "iris", "mix-1": "iris" }), linkMap: links("mix-1") },
      { groupBindings: strips({ "mix-1": "iris", a: "lily", b: "lily" }), linkMap: links("mix-1") },
    ],
    [
      "takes links and strips from one till if both linked lanes",
      { groupBindings: strips({ a: "rose", b: "rose", c: "rose" }), linkMap: links("mix-1", "mix-1") },
      { groupBindings: strips({ a: "rose", b: "iris", c: "rose", "mix-1": "iris" }), linkMap: links("mix-1") },
      { groupBindings: strips({ a: "rose", b: "rose", c: "rose" }), linkMap: links("mix-1", "mix-1") },
    ],
  ])("%s", (_rule, master, fork, expected) => {
    expect(merge("tappe_sets", { ...ancestor, ...master }, { ...ancestor, ...fork }, ancestor)).toEqual(expected);
  });
});

test("a merge equal to head office's state keeps its stamp; any other gets a stamp later than both", () => {
  const master = { id: "x", updatedAt: LATE, version: 4, a: 1 } as State;
  const fork = { id: "x", updatedAt: EARLY, version: 6 } as State;
  expect(mergeConflictingDocuments("customers", master, fork, fork)).toEqual(master);
  expect(mergeConflictingDocuments("customers", master, { ...fork, b: 1 }, fork)).toMatchObject({
    updatedAt: "2026-01-01T10:00:00.001Z",
    version: 7,
  });
});
