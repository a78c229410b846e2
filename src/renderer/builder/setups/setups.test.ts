import { expect, test, vi } from "vitest";
import type { DocStore, Persistence } from "#ui/builder/env/persistence.ts";
import { fallbackTiles } from "#ui/builder/library/fallback-tiles.ts";
import { hasWork } from "#ui/builder/project/design-file.ts";
import { SetupActions } from "#ui/builder/setups/actions.ts";
import { Setups } from "#ui/builder/setups/setups.ts";
import { anInstance } from "#ui/builder/testing/instance.ts";

function aModel(persistence?: Persistence) {
  const inst = anInstance({ persistence });
  return { store: inst.store, setups: new Setups(inst) };
}

const fileOf = (setups: readonly unknown[]) => JSON.stringify({ format: "tappe-setups", setups });
const named = (name: string, params: object = { jeegLanes: 2 }) => ({ id: name, name, params });

test("distinguishes a change of the whole size from a change of the frames", async () => {
  const { store, setups } = aModel();
  store.setWajab(4);
  expect(setups.unsavedFrames()).toBe(false);
  store.setParam("jeegLanes", 1);
  expect(setups.unsavedFrames()).toBe(true);
  const { rec, ok } = (await setups.saveNew(" "))!;
  expect([rec.name, ok, setups.currentSetup()?.diff]).toEqual(["Setup", false, "none"]);
  store.setWajab(3);
  expect(setups.currentSetup()?.diff).toBe("size");
  setups.applySetup(rec.id, { keep: true });
  expect([store.state.params.wajab, setups.currentSetup()?.diff]).toEqual([3, "none"]);
  store.unlink(store.items[0]!.id);
  expect(setups.currentSetup()?.diff).toBe("frames");
});

test("applying respects locks, and one frame leaves the others and the marker alone", async () => {
  const { store, setups } = aModel();
  await setups.importSetupsJson(fileOf([named("a", { jeegWidth: 400, jeegLanes: 1, pendulLanes: 1 })]));
  const { jeegWidth, pendulLanes } = store.state.params;
  store.setLock("jeeg", true);
  setups.applySetup(setups.all[0]!.id, { only: "jeeg" });
  expect(store.state.params).toMatchObject({ jeegWidth, pendulLanes, jeegLanes: 1 });
  expect([setups.applied, setups.all[0]?.uses]).toEqual([null, 1]);
});

test("applying one frame also links the lanes that it adds", async () => {
  const { store, setups } = aModel();
  store.unlink("jeeg.L.3");
  const { linkMap } = structuredClone(store.state);
  const { rec } = (await setups.saveNew("a"))!;
  store.resetAll();
  store.setParam("jeegLanes", 1);
  setups.applySetup(rec.id, { only: "jeeg" });
  expect(Object.keys(linkMap)).toContain("jeeg.L.3");
  expect(store.state.linkMap).toEqual(linkMap);
});

test("pressing New design twice keeps the old design once, and one Undo brings it back", async () => {
  const put = vi.fn<DocStore["put"]>(async () => true);
  const docs = { put, get: async () => undefined, all: async () => [], delete: async () => {} };
  const inst = anInstance({ persistence: { docs } });
  inst.store.baseTiles = fallbackTiles();
  inst.store.fillEmpty();
  const actions = new SetupActions(inst, new Setups(inst));
  await Promise.all([actions.newDesignKeepFrames(), actions.newDesignKeepFrames()]);
  expect([put.mock.calls.length, hasWork(inst.store.state)]).toEqual([1, false]);
  inst.store.undo();
  expect(hasWork(inst.store.state)).toBe(true);
});

test("an import cleans, skips what is there, and stops at a full list", async () => {
  const { setups } = aModel();
  const file = fileOf([
    { ...named("a", { jeegLanes: 2.6, jeegWidth: 1e9, x: 1 }), unit: "px" },
    named(" "),
    named("b", {}),
  ]);
  expect([await setups.importSetupsJson(file), await setups.importSetupsJson(file)]).toEqual([1, 0]);
  expect(setups.all[0]).toMatchObject({ unit: "mm", params: { jeegLanes: 3 } });
  expect(setups.all[0]?.params.jeegWidth).toBeLessThan(2000);
  expect(await setups.importSetupsJson("[]")).toBe(-1);
  expect(await setups.importSetupsJson(fileOf(Array.from({ length: 300 }, (_, n) => named(`n${n}`))))).toBe(199);
  expect([await setups.saveNew("more"), await setups.duplicateSetup(setups.all[0]!.id, "copy")]).toEqual([null, null]);
});

test("a locked setup cannot be changed; a deleted one comes back to its place, but not as the default", async () => {
  const { setups } = aModel();
  await setups.importSetupsJson(fileOf([{ ...named("a"), locked: true }, named("b"), named("c")]));
  const [a, b] = setups.all.map(({ id }) => id) as [string, string];
  const attempts = [setups.deleteSetup(a), setups.updateSetup(a), setups.patchSetup(a, { name: "z" })];
  expect(await Promise.all(attempts)).toEqual(["locked", null, false]);
  setups.setPrefs({ defaultId: b });
  const [first] = setups.ordered();
  expect(await setups.deleteSetup(b)).toEqual({ rec: first, index: 1 });
  await setups.restoreSetup(first!, 1);
  expect([setups.all.map(({ name }) => name), setups.isDefault(b)]).toEqual([["a", "b", "c"], false]);
});

test("an update that only one of the stores took is there after a restart", async () => {
  const before = { ...named("a"), savedAt: 1 };
  const after = { ...named("a", { jeegLanes: 3 }), savedAt: 2 };
  const load = async (mirror: unknown, stored: unknown) => {
    const docs = { put: async () => false, get: async () => [stored], all: async () => [], delete: async () => {} };
    const local = { get: (key: string) => key.includes("mirror") && [mirror], set: () => true };
    const { setups } = aModel({ local, docs });
    await setups.loadSetups();
    return setups.all.map(({ params }) => params.jeegLanes);
  };
  expect([await load(after, before), await load(before, after)]).toEqual([[3], [3]]);
});

test("loading merges both stores, and never overwrites one that could not be read", async () => {
  const local = { get: (key: string) => key.includes("mirror") && [named("b"), named("c")], set: () => true };
  const put = vi.fn<DocStore["put"]>(async () => true);
  const load = async (get: DocStore["get"]) => {
    const { setups } = aModel({ local, docs: { put, get, all: async () => [], delete: async () => {} } });
    await setups.loadSetups();
    return setups.all.map(({ name }) => name).join("");
  };
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  expect([await load(() => Promise.reject(new Error("busy"))), put.mock.calls.length]).toEqual(["bc", 0]);
  warn.mockRestore();
  expect([await load(async () => [named("a"), named("b"), 4]), put.mock.calls.length]).toEqual(["abc", 1]);
});
