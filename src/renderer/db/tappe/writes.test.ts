import { beforeEach, describe, expect, test, vi } from "vitest";
import { asked, aSet, aTile, fixed } from "#pattern/testing/documents.ts";
import { offersSetDefault } from "#shared/business/tappe/sets.ts";
import { type TileImportBatch, importTiles } from "#ui/db/tappe/import-tiles.ts";
import { readTappeSetsOnce, tappeTiles$ } from "#ui/db/tappe/reads.ts";
import { createSet, type NewSet, restoreSet, retireSet, saveSet, setDefault } from "#ui/db/tappe/set-writes.ts";
import { restoreTile, retireTile, updateTile } from "#ui/db/tappe/tile-writes.ts";
import type { TappeWriteResult } from "#ui/db/tappe/write-result.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID, openTestTill } from "#ui/db/testing/till.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { standInForHost } from "#ui/testing/host.ts";

const USER = "maryam";
let database: TillDatabase;
beforeEach(async () => {
  standInForHost({});
  ({ database } = await openTestTill());
  await database.users.insert(documentFor("users", { id: USER, name: "Maryam", brandId: BRAND_ID }));
});

async function valueOf<Value>(writing: Promise<TappeWriteResult<Value>>): Promise<Value> {
  const result = await writing;
  if (!result.ok) throw new Error(JSON.stringify(result));
  return result.value;
}

describe("sets", () => {
  const create = (name: string, more: Partial<NewSet> = {}) =>
    createSet(database, USER, { name, businessLine: "tappe", templateId: "balochi-set", templateVersion: 1, ...more });
  const lineSets = () => readTappeSetsOnce(database, { brandId: BRAND_ID, businessLine: "tappe" });
  const defaults = async () => (await lineSets()).filter(({ isDefault }) => isDefault).map(({ name }) => name);

  test("a name is taken only by an active set", async () => {
    const rose = await valueOf(create(" Rose "));
    expect(rose).toMatchObject({
      name: "Rose",
      version: 1,
      createdByName: "Maryam",
      unit: "mm",
      isDefault: false,
      active: true,
    });
    const duplicate = { ok: false, code: "DUPLICATE", params: { collection: "tappe_sets", field: "name" } };
    expect(await create("rose ", { templateVersion: 0 })).toEqual(duplicate);
    await valueOf(saveSet(database, USER, rose.id, { name: "ROSE" }));

    await valueOf(retireSet(database, USER, rose.id));
    const successor = await valueOf(create("Rose"));
    expect(await restoreSet(database, USER, rose.id)).toEqual(duplicate);
    await valueOf(saveSet(database, USER, successor.id, { name: "Lotus" }));
    expect(await valueOf(restoreSet(database, USER, rose.id))).toMatchObject({ active: true });
    expect(await saveSet(database, USER, successor.id, { name: "rose" })).toEqual(duplicate);
  });

  test("a line has one default, which a failed write does not take away", async () => {
    const rose = await valueOf(create("Rose", { makeDefault: true }));
    const lotus = await valueOf(create("Lotus", { makeDefault: true }));
    expect(await defaults()).toEqual(["Lotus"]);
    // Only the collection's own schema refuses this, after the other default was released.
    expect(
      await create("Tulip", { makeDefault: true, params: [{ key: "wajab", value: 4, extra: 1 } as never] }),
    ).toMatchObject({ ok: false });
    expect(await valueOf(setDefault(database, USER, lotus.id))).toEqual(lotus);

    await valueOf(setDefault(database, USER, rose.id));
    expect(await defaults()).toEqual(["Rose"]);
    expect(await valueOf(retireSet(database, USER, rose.id))).toMatchObject({
      active: false,
      isDefault: false,
      version: 4,
    });
    expect(await valueOf(retireSet(database, USER, rose.id))).toMatchObject({ version: 4 });
    expect(await setDefault(database, USER, rose.id)).toMatchObject({ code: "INVARIANT_VIOLATED" });
    await valueOf(restoreSet(database, USER, rose.id));
    expect(await defaults()).toEqual([]);
  });

  test("a new default takes over the question that names designs, unless it has one or the line did without", async () => {
    const makeDefault = async (name: string, groupBindings: NewSet["groupBindings"] = []) => {
      const { id } = await valueOf(create(name, { groupBindings }));
      const set = await valueOf(setDefault(database, USER, id));
      return { id, question: set.groupBindings.find(({ groupId }) => groupId === "@set")?.fieldId };
    };
    await valueOf(create("Classic", { makeDefault: true, groupBindings: [asked("@set", "design")] }));
    const rose = await makeDefault("Rose");
    expect(rose.question).toBe("design");
    await valueOf(retireSet(database, USER, rose.id));
    expect(await makeDefault("Lotus")).toMatchObject({ question: "design" });
    expect(await makeDefault("Tulip", [asked("@set", "other")])).toMatchObject({ question: "other" });
    const created = await valueOf(create("Iris", { makeDefault: true }));
    expect(created.groupBindings).toEqual([asked("@set", "other")]);

    await valueOf(saveSet(database, USER, created.id, { groupBindings: [] }));
    expect(await makeDefault("Lily")).toMatchObject({ question: undefined });
  });

  test("when the former default was retired first, its question is taken over, and no other design's", async () => {
    const design = (id: string, fieldId: string, more: object) =>
      database.tappe_sets.insert(aSet({ id, name: id, groupBindings: [asked("@set", fieldId)], ...more }));
    await design("A", "unused", { updatedAt: "2026-03-01T00:00:00.000Z" });
    await design("B", "older", { active: false, updatedAt: "2026-01-01T00:00:00.000Z" });
    await design("C", "former", { active: false, updatedAt: "2026-02-01T00:00:00.000Z" });
    const { groupBindings } = await valueOf(create("Rose", { makeDefault: true }));
    expect(groupBindings).toEqual([asked("@set", "former")]);
  });

  test("when two tills each set a default, either can be made the only one", async () => {
    for (const name of ["A", "B"]) await database.tappe_sets.insert(aSet({ id: name, name, isDefault: true }));
    const offers = async () => (await lineSets()).map((set, _, sets) => offersSetDefault(set, sets));
    expect(await offers()).toEqual([true, true]);
    await valueOf(setDefault(database, USER, "B"));
    expect([await defaults(), await offers()]).toEqual([["B"], [true, false]]);
  });

  test("a save changes the given content only, and drops the bindings of dissolved groups", async () => {
    const exportOptions = { infoBlock: true, cropMarks: true, workspaceGuides: true };
    const groupBindings = [fixed("mix-1", "t"), fixed("ring-1@back", "t"), fixed("flank", "t"), asked("@set", "q")];
    const linkMap = [{ itemId: "tikon.1", groupId: "mix-1" }];
    const { id, ...created } = await valueOf(create("Rose", { exportOptions, groupBindings, linkMap, unit: "cm" }));
    expect(created.groupBindings.map(({ groupId }) => groupId)).toEqual(["mix-1", "flank", "@set"]);

    const saved = await valueOf(
      saveSet(database, USER, id, { linkMap: [], exportOptions: null, unit: undefined, isDefault: true } as never),
    );
    expect(saved).toMatchObject({ version: 2, unit: "cm", isDefault: false, groupBindings: groupBindings.slice(2) });
    expect(saved).not.toHaveProperty("exportOptions");
    expect(await saveSet(database, USER, id, { locked: ["back", "back"] })).toEqual({
      ok: false,
      code: "VALIDATION_FAILED",
      params: { field: "locked", constraint: "The same frame is locked twice." },
    });
  });

  test("an editor's save keeps the strips and aliases that another till changed since it was opened", async () => {
    const alias = (code: string, tileId = "t") => ({ code, tileId });
    const opened = await valueOf(
      create("Rose", { groupBindings: [fixed("ring-1", "t"), fixed("ring-2", "t"), fixed("ring-3", "t")] }),
    );
    const linkMap = [{ itemId: "tikon.1", groupId: "mix-1" }];
    const groupBindings = [fixed("ring-1", "there"), fixed("ring-2", "there"), fixed("mix-1", "there")];
    await valueOf(
      saveSet(database, USER, opened.id, { linkMap, groupBindings, codeAliases: [alias("a"), alias("b")] }),
    );

    const edit = {
      groupBindings: [fixed("ring-1", "t"), fixed("ring-2", "here"), fixed("ring-3", "t")],
      codeAliases: [alias("B", "here")],
    };
    const saved = await valueOf(saveSet(database, USER, opened.id, edit, { seen: opened }));
    expect(saved.groupBindings).toEqual([fixed("ring-1", "there"), fixed("mix-1", "there"), fixed("ring-2", "here")]);
    expect(saved.codeAliases).toEqual([alias("a"), alias("B", "here")]);
  });

  test("an editor's new link group does not get the strip of another till's group of the same id", async () => {
    const opened = await valueOf(create("Rose"));
    const linkMap = (itemId: string) => [{ itemId, groupId: "mix-1" }];
    await valueOf(
      saveSet(database, USER, opened.id, { linkMap: linkMap("tikon.1"), groupBindings: [fixed("mix-1", "there")] }),
    );
    const saved = await valueOf(saveSet(database, USER, opened.id, { linkMap: linkMap("daaman.1") }, { seen: opened }));
    expect(saved.groupBindings).toEqual([]);
  });

  test("every failure is returned as a result, not thrown", async () => {
    await database.tappe_sets.insert(aSet({ id: "foreign", brandId: "other" }));
    expect(await retireSet(database, "nobody", "foreign")).toMatchObject({
      code: "RECORD_NOT_FOUND",
      params: { collection: "users", id: "nobody" },
    });
    await database.tappe_sets.insert(aSet({ id: "deleted", deletedAt: "2026-01-01T00:00:00.000Z" }));
    for (const id of ["foreign", "deleted"]) {
      expect(await saveSet(database, USER, id, { unit: "in" })).toMatchObject({
        code: "RECORD_NOT_FOUND",
        params: { collection: "tappe_sets", id },
      });
    }
    expect(await create(7 as never)).toMatchObject({ code: "FAILED", params: { errorCode: "INTERNAL_ERROR" } });
    database.close();
    expect(await create("Rose")).toEqual({ ok: false, code: "FAILED", params: { errorCode: "DATABASE_NOT_OPEN" } });
  });
});

describe("tiles", () => {
  const drawing = { widthUnits: 10, heightUnits: 10, paths: ["M0 0 L5 5 L0 5 Z"] };
  const importing = (tiles: unknown[], more: Partial<TileImportBatch> = {}) =>
    valueOf(importTiles(database, USER, { tiles, ...more }));

  test("a code is taken only by an active tile of the same library", async () => {
    for (const tile of [aTile("a"), aTile("b"), aTile("c", { code: "a", library: "ab", meta: {} })])
      await database.tappe_tiles.insert(tile);
    // As the library screen does: the checks then read the shared live list.
    const screen = tappeTiles$(database, BRAND_ID).subscribe();
    const duplicate = { ok: false, code: "DUPLICATE", params: { collection: "tappe_tiles", field: "code" } };
    expect(await valueOf(updateTile(database, USER, "a", { code: " A " }))).toMatchObject({ code: "A" });
    expect(await updateTile(database, USER, "b", { code: "a" })).toEqual(duplicate);
    expect(await updateTile(database, USER, "c", { library: null })).toEqual(duplicate);
    expect(await updateTile(database, USER, "b", { code: "a", paths: ["M0 0 L1 1", "Q"] })).toMatchObject({
      params: { field: "paths.1" },
    });

    await valueOf(retireTile(database, USER, "c"));
    expect(Object.keys(await valueOf(updateTile(database, USER, "c", { library: null, meta: null })))).toEqual(
      expect.not.arrayContaining(["library"]),
    );
    expect(await restoreTile(database, USER, "c")).toEqual(duplicate);
    await valueOf(retireTile(database, USER, "a"));
    expect(await valueOf(restoreTile(database, USER, "c"))).toMatchObject({ active: true });
    screen.unsubscribe();
  });

  test("active sets that name a tile keep it from being retired", async () => {
    await database.tappe_tiles.insert(aTile("t"));
    const groupBindings = [fixed("ring-1", "t"), fixed("ring-2", "t")];
    const sets = [
      aSet({ id: "1", groupBindings }),
      aSet({ id: "2", codeAliases: [{ code: "x", tileId: "t" }] }),
      aSet({ id: "3", groupBindings, active: false }),
    ];
    for (const set of sets) await database.tappe_sets.insert(set);
    expect(await retireTile(database, USER, "t")).toMatchObject({
      code: "BLOCKED_BY_CHILDREN",
      params: { blockingCount: 2 },
    });
  });

  test("an import validates each item separately", async () => {
    const existing = [
      aTile("motif", { kind: "motif" }),
      aTile("old", { active: false }),
      aTile("traced", { ...drawing, meta: { periodPx: 3 } }),
    ];
    for (const tile of existing) await database.tappe_tiles.insert(tile);
    const file = [
      { code: 12 },
      { id: " 12 " },
      { code: "12", library: "ab" },
      { code: "MOTIF" },
      { code: "old" },
      { code: "a.b" },
      { name: "traced" },
    ].map((item) => ({ name: "Tile", ...drawing, ...item }));

    expect(await importing([...file, null])).toMatchObject({
      created: 3,
      updated: 1,
      failed: 4,
      items: [
        { index: 0, status: "created", code: "12", library: null },
        { status: "failed", reason: "The same code appears twice in this file." },
        { status: "created", library: "ab" },
        {
          status: "failed",
          id: "motif",
          reason: "A motif with this code already exists; a tile's kind cannot change. Use another code.",
        },
        { status: "created" },
        { status: "failed", reason: "code: A code cannot contain a slash, a backslash or a dot." },
        { status: "updated", id: "traced" },
        { status: "failed", code: null },
      ],
    });
    expect(await database.tappe_tiles.get("traced")).toMatchObject({ meta: { periodPx: 3 } });
    expect(await importing(file)).toMatchObject({ created: 0, skipped: 3, updated: 1 });
    expect(await importing(file.slice(0, 1), { library: "cd", kind: "motif" })).toMatchObject({ created: 1 });
  });

  test("a tile may be 900,000 characters long, and a disk error fails only one item", async () => {
    const ofLength = (code: string, length: number) => {
      const tile = {
        name: "Tile",
        kind: "strip",
        code,
        ...drawing,
        paths: Array.from({ length: 5 }, () => "M0 0 L1 1".padEnd(179_000)),
      };
      return { ...tile, paths: tile.paths.with(0, "M0 0 L1 1".padEnd(179_000 + length - JSON.stringify(tile).length)) };
    };
    vi.spyOn(database.tappe_tiles, "insert").mockRejectedValueOnce(new Error("disk"));
    const { items } = await importing([{ name: "1", ...drawing }, ofLength("2", 900_001), ofLength("3", 900_000)]);
    expect(items.map(({ status, reason }) => reason ?? status)).toEqual([
      "The tile could not be saved.",
      "paths: This drawing is too large to send (over 900 KB).",
      "created",
    ]);
  });
});
