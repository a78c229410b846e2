import { expect, onTestFinished, test, vi } from "vitest";
import type { DocStore } from "#ui/builder/env/persistence.ts";
import { fallbackTiles } from "#ui/builder/library/fallback-tiles.ts";
import { restoreLast, startAutosave } from "#ui/builder/project/autosave.ts";
import { anInstance } from "#ui/builder/testing/instance.ts";

function autosaving(put: DocStore["put"], record?: unknown) {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const onNotify = vi.fn<(message: string) => void>();
  const docs = { put, get: async () => record, all: async () => [], delete: async () => {} };
  const inst = anInstance({ persistence: { docs }, onNotify });
  startAutosave(inst);
  return { inst, store: inst.store, onNotify };
}

test("changes are written together, and come back with their tiles in a builder that lacks them", async () => {
  const put = vi.fn<DocStore["put"]>(async () => true);
  const { store } = autosaving(put);
  store.baseTiles = fallbackTiles();
  store.selectFrame("jeeg");
  await vi.advanceTimersByTimeAsync(700);
  store.fillEmpty();
  store.setParam("jeegWidth", 400);
  // Leaving the page writes the pending change at once and clears its timer, so the next 700 ms
  // bring no second write.
  window.dispatchEvent(new Event("pagehide"));
  await vi.advanceTimersByTimeAsync(700);
  expect(put).toHaveBeenCalledOnce();

  // The second argument of put is the record, which the new instance now finds in its storage.
  const next = autosaving(put, put.mock.calls[0]?.[1]);
  await restoreLast(next.inst, () => {});
  expect([next.store.state.params.jeegWidth, next.store.uploads.length, next.store.canUndo]).toEqual([400, 2, false]);
});

test("storage that refuses is reported once", async () => {
  const { store, onNotify } = autosaving(async () => false);
  store.baseTiles = fallbackTiles();
  store.fillEmpty();
  for (const width of [400, 410]) {
    store.setParam("jeegWidth", width);
    await vi.advanceTimersByTimeAsync(700);
  }
  // Both widths lead to a refused write, but only the first one is reported.
  expect(onNotify.mock.calls).toEqual([[expect.stringMatching(/^Autosave is off/), { ms: 9000 }]]);
});
