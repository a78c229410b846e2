import { firstValueFrom } from "rxjs";
import { expect, test, vi } from "vitest";
import { answering, asked, aSet, aTile, fixed, ordering } from "#pattern/testing/documents.ts";
import { asUserId, nowAsDateString } from "#ui/db/ids.ts";
import { tillDesignCapturer } from "#ui/db/tappe/design-capture.ts";
import { appendGarmentDesign, captureNewDesign, designOfCopy, garmentDesigns$ } from "#ui/db/tappe/garment-designs.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID, openTestTill } from "#ui/db/testing/till.ts";
import { standInForHost } from "#ui/testing/host.ts";

const taken = answering({ edge: "7", sleeve: 50 });
const garmentWith = (answers: typeof taken) => ordering(null as never, answers, nowAsDateString()).garment;

/** An order taken with the set Rose, which is not the default. */
async function orderWithRose(designRevision = 1) {
  const { logged } = standInForHost({});
  const { database } = await openTestTill();
  await database.tappe_sets.insert(aSet({ isDefault: true, groupBindings: [asked("ring-1", "edge")] }));
  await database.tappe_sets.insert(
    aSet({ id: "rose", name: "Rose", groupBindings: [asked("ring-1", "edge"), fixed("ring-2", "12")] }),
  );
  for (const id of ["7", "12", "40"]) await database.tappe_tiles.insert(aTile(id));
  const capture = tillDesignCapturer(database, BRAND_ID, taken);
  const content = await capture({ businessLine: "tappe", entries: taken.entries, pickedSetId: "rose" });
  const ids = { brandId: BRAND_ID, storeId: "store", orderId: "order", orderDetailId: "garment" };
  await database.garment_designs.insert(
    documentFor("garment_designs", { id: "first", ...ids, ...content, designRevision }),
  );
  const amendment = (answers: Parameters<typeof answering>[0]) => ({
    ...ids,
    businessLine: "tappe" as const,
    entries: answering(answers).entries,
    garment: garmentWith(taken),
    actor: { userId: asUserId("user"), name: "Sara" },
    captureDesign: capture,
  });
  /** Returns the revision that was captured, if any. */
  async function amend(garment: Parameters<typeof captureNewDesign>[1] & Parameters<typeof captureNewDesign>[2]) {
    const design = await captureNewDesign(database, garment, garment);
    await database.write(["garment_designs"], (books) => appendGarmentDesign(books.garment_designs, design));
    return design?.designRevision;
  }
  const versions = () => firstValueFrom(garmentDesigns$(database, ids));
  return { database, logged, amendment, amend, versions };
}

test.each([
  ["retired", { active: false }],
  ["edited", { groupBindings: [asked("ring-1", "edge"), fixed("ring-2", "40")] }],
])("recording a measurement leaves the design alone although its set was %s since", async (_, change) => {
  const { database, amendment, amend, versions } = await orderWithRose();
  await database.tappe_sets.modify("rose", (set) => ({ ...set, ...change }));
  expect(await amend(amendment({ edge: "7", sleeve: 52 }))).toBeUndefined();
  expect((await versions()).get("garment")).toHaveLength(1);
});

test("a new strip is the next revision, from the garment's own retired set and tiles", async () => {
  const { database, amendment, amend, versions } = await orderWithRose(3);
  await database.tappe_sets.modify("rose", (set) => ({ ...set, active: false }));
  await database.tappe_tiles.modify("12", (tile) => ({ ...tile, active: false }));
  expect(await amend(amendment({ edge: "40", sleeve: 50 }))).toBe(4);

  const [newest, first] = (await versions()).get("garment") ?? [];
  expect(newest).toMatchObject({ designRevision: 4, cause: "amend", setId: "rose", createdByName: "Sara" });
  expect(newest?.tiles.map(({ id }) => id).sort()).toEqual(["12", "40"]);
  expect(first?.id).toBe("first");
});

test("a strip whose question was deleted since the order stays when another answer changes the drawing", async () => {
  const { database, amendment, amend, versions } = await orderWithRose();
  const paramBindings = [{ paramKey: "margin", fieldId: "sleeve" }];
  await database.tappe_sets.modify("rose", (set) => ({ ...set, paramBindings, updatedAt: nowAsDateString() }));
  const fields = taken.fields.filter(({ id }) => id !== "edge");
  const captureDesign = tillDesignCapturer(database, BRAND_ID, { ...taken, fields });
  await amend({ ...amendment({ edge: "7", sleeve: 40 }), captureDesign });
  const { state } = (await versions()).get("garment")![0]!;
  expect(state.params).toContainEqual({ key: "margin", value: 40 });
  expect(state.groupAssignments).toContainEqual({ groupId: "ring-1", tileId: "7" });
});

test("a strip whose drawing was lost is drawn with the next amendment, whatever that changes", async () => {
  const { amendment, amend, versions } = await orderWithRose();
  const garment = garmentWith(answering({ edge: "40", sleeve: 50 }));
  expect(await amend({ ...amendment({ edge: "40", sleeve: 52 }), garment })).toBe(2);
  expect((await versions()).get("garment")?.[0]?.codes).toEqual([{ groupId: "ring-1", code: "40", found: true }]);
});

test("a garment added later starts at revision 1; without a name or a pattern line nothing is written", async () => {
  const { amendment, amend, versions } = await orderWithRose();
  const added = { ...amendment({ edge: "7" }), orderDetailId: "added", garment: undefined };
  expect(await amend({ ...added, actor: { ...added.actor, name: "" } })).toBeUndefined();
  expect(await amend({ ...added, businessLine: "mens" })).toBeUndefined();
  expect(await amend(added)).toBe(1);
  expect((await versions()).get("added")).toMatchObject([{ designRevision: 1, cause: "amend" }]);
});

test("a garment that was ordered without a drawing gets none by itself where another design may have been picked for it", async () => {
  const { amendment, amend } = await orderWithRose();
  const undrawn = { ...amendment({ edge: "40" }), orderDetailId: "undrawn" };
  expect(await amend(undrawn)).toBeUndefined();
  expect(await amend({ ...undrawn, pickedSetId: "rose" })).toBe(1);
});

test("a version that cannot be stored is logged, and does not fail the amendment", async () => {
  const { logged, amendment, amend } = await orderWithRose(1000);
  await amend(amendment({ edge: "40" }));
  expect(logged.map(({ message }) => message)).toContain("garment design version not saved after an amend");
});

test.each([
  ["is renamed", { name: "Lotus" }, false],
  ["gets another strip", { groupBindings: [asked("ring-1", "edge"), fixed("ring-2", "40")] }, true],
  ["is retired", { active: false }, true],
])(
  "a copy whose design %s is drawn as the design is now, and says whether that differs",
  async (_, change, isRedrawn) => {
    const { database } = await orderWithRose();
    await database.tappe_sets.modify("rose", (set) => ({ ...set, ...change }));
    const garment = { brandId: BRAND_ID, id: "garment", appliedAttributes: garmentWith(taken).appliedAttributes };
    const copy = await designOfCopy(database, garment, { businessLine: "tappe", chain: taken });
    expect(copy).toEqual({ designSetId: "rose", isRedrawn });
  },
);

test("a copy whose design cannot be drawn does not claim that the design has changed", async () => {
  const { database } = await orderWithRose();
  vi.spyOn(database.tappe_tiles, "getMany").mockRejectedValue(new Error("unreadable"));
  const garment = { brandId: BRAND_ID, id: "garment", appliedAttributes: garmentWith(taken).appliedAttributes };
  const copy = await designOfCopy(database, garment, { businessLine: "tappe", chain: taken });
  expect(copy).toEqual({ designSetId: "rose", isRedrawn: false, isNotCompared: true });
});
