/*
 * Plays edits, pauses and answers against the saver, with fake timers driving its 400 ms debounce.
 * `start` hands the saver a save function whose promises stay pending until a test answers them,
 * so a test decides what happens while a save is running. The changes sent and the statuses
 * reported pile up in arrays for comparison. The last test needs no saver: it checks which edits
 * count as changes at all.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { emptyStateOf } from "#pattern/design/stored-state.ts";
import { aSet } from "#pattern/testing/documents.ts";
import type { SetChanges } from "#ui/db/tappe/set-writes.ts";
import type { TappeWriteResult } from "#ui/db/tappe/write-result.ts";
import { changesBetween, payloadOfEdit, payloadOfSet } from "#ui/features/tappe/customise/design-payload.ts";
import { createDesignSaver } from "#ui/features/tappe/customise/design-saver.ts";

const set = aSet({ params: [{ key: "wajab", value: 5 }] });
const stored = payloadOfSet(set);

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function start() {
  const saves: { changes: SetChanges; answer: (result: TappeWriteResult<null>) => void }[] = [];
  const statuses: string[] = [];
  const saver = createDesignSaver(
    stored,
    (changes) => new Promise((answer) => saves.push({ changes, answer })),
    ({ kind }) => statuses.push(kind),
  );
  return { saver, saves, statuses, sent: () => saves.map(({ changes }) => changes) };
}

test("a burst is one save, and a change back during that save is saved after it", async () => {
  const { saver, saves, sent, statuses } = start();
  saver.change({ ...stored, unit: "in" });
  // The second change restarts the timer at 300 ms, so the save is due at 700, and at 300 + 399 =
  // 699 nothing has been sent.
  await vi.advanceTimersByTimeAsync(300);
  saver.change({ ...stored, unit: "cm" });
  await vi.advanceTimersByTimeAsync(399);
  expect(sent()).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  // Back to the stored millimetres while centimetres are being written. The flush queues behind
  // that save and compares with what it stored, so `mm` is a change again.
  saver.change(stored);
  await vi.advanceTimersByTimeAsync(1000);
  expect(sent()).toEqual([{ unit: "cm" }]);
  expect(statuses.at(-1)).toBe("saving");

  saves[0]?.answer({ ok: true, value: null });
  await vi.advanceTimersByTimeAsync(0);
  expect(sent()).toEqual([{ unit: "cm" }, { unit: "mm" }]);
});

test("a drag that starts during a save is saved when it rests, not step by step", async () => {
  const { saver, saves, sent, statuses } = start();
  saver.change({ ...stored, unit: "in" });
  await vi.advanceTimersByTimeAsync(400);
  // The first answer ends the save of the unit; the later ones hit the same settled promise and do
  // nothing. The last change falls at 40 ms, so its save is due at 440, which 60 + 400 reaches.
  for (const value of [4, 6, 7]) {
    saver.change({ ...stored, unit: "in", params: [{ key: "wajab", value }] });
    saves.at(-1)?.answer({ ok: true, value: null });
    await vi.advanceTimersByTimeAsync(20);
  }
  expect(statuses.at(-1)).toBe("dirty");
  await vi.advanceTimersByTimeAsync(400);
  expect(sent()).toEqual([{ unit: "in" }, { params: [{ key: "wajab", value: 7 }] }]);
});

test("a refused save is reported, and sent again only when asked", async () => {
  const { saver, saves, sent, statuses } = start();
  saver.change({ ...stored, unit: "in" });
  const last = saver.flush();
  await vi.advanceTimersByTimeAsync(0);
  saves[0]?.answer({ ok: false, code: "VALIDATION_FAILED", params: {} });
  expect(await last).toBe("VALIDATION_FAILED");
  await vi.advanceTimersByTimeAsync(5000);
  // The wanted unit still differs from the saved one, so news of the stored design leaves the
  // error status in place.
  saver.see({ ...stored, includeOutlines: true });
  expect([sent().length, statuses.at(-1)]).toEqual([1, "error"]);
  void saver.flush();
  await vi.advanceTimersByTimeAsync(0);
  expect(sent()).toEqual([{ unit: "in" }, { unit: "in" }]);
});

test("a duplicate name blocks every save except the one on closing, which stores the rest without the name", async () => {
  const { saver, saves, sent } = start();
  // The wait lets the debounced or queued save begin, so that the last entry of `saves` is the one
  // to answer.
  const answerWith = async (result: TappeWriteResult<null>) => {
    await vi.advanceTimersByTimeAsync(400);
    saves.at(-1)?.answer(result);
  };
  const taken = { ok: false, code: "DUPLICATE", params: {} } as const;
  saver.rename(" Rose ");
  saver.change({ ...stored, unit: "in" });
  await answerWith(taken);
  const last = saver.saveLast();
  await answerWith(taken);
  await answerWith({ ok: true, value: null });
  expect(await last).toEqual({ takenName: "Rose", refusal: undefined });
  expect(sent()).toEqual([{ name: "Rose", unit: "in" }, { name: "Rose", unit: "in" }, { unit: "in" }]);
});

test("a name that is cleared keeps the one saved last, also while that save runs", async () => {
  const { saver, saves, sent, statuses } = start();
  saver.rename("Rose");
  await vi.advanceTimersByTimeAsync(400);
  // With no typed name, the flush takes the name from the saved design when its turn comes. By
  // then that is Rose, so nothing differs.
  saver.rename("  ");
  saves[0]?.answer({ ok: true, value: null });
  await vi.advanceTimersByTimeAsync(1000);
  expect([sent(), statuses.at(-1)]).toEqual([[{ name: "Rose" }], "saved"]);
});

test("only what was edited is saved: not the garment's size, the builder's defaults or a question not yet chosen", () => {
  const exportOptions = { infoBlock: true, cropMarks: true, workspaceGuides: true };
  // Size 6 stands in both states, so it is no edit and the design keeps its 5. Only `includeBack`
  // differs between them.
  const opened = { ...emptyStateOf(set), params: { wajab: 6, includeBack: 0, cornerFit: 1 }, exportOptions };
  const edited = { ...opened, params: { ...opened.params, includeBack: 1 } };
  const links = {
    groupBindings: [{ groupId: "ring-1", source: "field" as const }],
    paramBindings: [],
    codeAliases: [],
  };
  expect(changesBetween(stored, payloadOfEdit(set, opened, { state: edited, links }))).toEqual({
    params: [
      { key: "includeBack", value: 1 },
      { key: "wajab", value: 5 },
    ],
  });
});
