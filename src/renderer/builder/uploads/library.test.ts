/*
 * Runs the library in a real environment and store, with a made-up tracer and backend, through
 * adding, cancelling, removing, undoing, saving and reading a file back. `aLibrary` sets up a
 * case, and file names steer it: the first letter is the content and so decides what is a
 * duplicate, while the whole name decides whether tracing fails or waits.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { tileOf } from "#pattern/testing/sheets.ts";
import { anInstance } from "#ui/builder/testing/instance.ts";
import { libraryFile, parseUploadsFile } from "#ui/builder/uploads/library-file.ts";
import { Library } from "#ui/builder/uploads/library.ts";
import { fromInput } from "#ui/builder/uploads/pictures.ts";
import type { LibraryBackend, TracerPool } from "#ui/builder/uploads/user-tile.ts";

const PATH = "M0 0 L9 0 L9 9 Z";

const trace: TracerPool["run"] = async (_file, id, name, kind = "border") => {
  if (name === "bad") throw new Error("no ink");
  return { tile: { ...tileOf(id, 9, PATH), name }, kind, inverted: false };
};

async function aLibrary(run = trace, backend?: LibraryBackend) {
  // An intake starts one worker more than the pool's size, so two pictures are under way at a time
  // here.
  const tracer = { createPool: () => ({ size: 1, run, cancel() {} }) };
  const inst = anInstance({ tracer, persistence: { library: backend } });
  const library = new Library(inst);
  await library.init();
  /** A picture's content is its first letter. */
  const add = (...names: string[]) => library.add(fromInput(names.map((name) => new File([name[0]!], name))));
  return { store: inst.store, library, add, notices: () => library.notices.map(({ text }) => text) };
}

// Several cases fail on purpose, so warnings are silenced. Vitest runs the returned function after
// each test.
beforeEach(() => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  return () => warn.mockRestore();
});

test("intakes that overlap give one report", async () => {
  const { store, add, notices } = await aLibrary();
  // The second call joins the intake that the first has started. "a.PNG" and "a2.png" have the
  // same content, so one is added and the other is a duplicate. ".c.png" and "d.gif" are skipped.
  await Promise.all([add("a.PNG", "a2.png", ".c.png"), add("bad.png", "d.gif")]);
  expect(store.uploads).toHaveLength(1);
  expect(notices()).toEqual(["1 added · 2 skipped · 1 already there · 1 failed (bad.png)"]);
});

test("a picture that was being traced at a cancel is dropped, and can be added again", async () => {
  let cancelsNext = true;
  const { store, library, add, notices } = await aLibrary((...job) => {
    // Cancelling from within the trace makes sure that the picture is under way. Its result then
    // arrives after the run has ended. Only the first trace does this, so the second `add` can
    // succeed.
    if (cancelsNext) library.cancel();
    cancelsNext = false;
    return trace(...job);
  });
  await add("a.png");
  expect([store.uploads, notices()]).toEqual([[], ["Stopped, with 0 added."]]);
  await add("a.png");
  expect(store.uploads).toHaveLength(1);
});

test("a removed picture can be added again while others are still being traced", async () => {
  let finish = () => {};
  const slow = new Promise<void>((resolve) => (finish = resolve));
  const { store, library, add } = await aLibrary(async (...job) => {
    // The third argument is the name without its extension. Holding this one picture back keeps
    // the intake running while the other worker finishes "a.png".
    if (job[2] === "slow") await slow;
    return trace(...job);
  });
  const intake = add("slow.png", "a.png");
  // Finished tiles reach the store in batches, so this waits for the first batch. "slow.png" took
  // the first id, which leaves `upload-2` for "a.png".
  await vi.waitUntil(() => store.uploads.length > 0);
  await library.askRemove(["upload-2"]);
  await add("a.png");
  finish();
  await intake;
  expect(store.uploads).toHaveLength(2);
});

test("undoing a removal brings back the tile, its places and its picture", async () => {
  const { store, library, add } = await aLibrary();
  await add("a.png");
  const lane = store.items[0]!;
  store.assign(lane.id, "upload-1");
  // Runs the undo at once, in place of a bar with a button.
  library.undoToast = (_text, undo) => undo();
  await library.askRemove(["upload-1"]);
  expect(store.effective(lane)).toBe("upload-1");
  await library.flip("upload-1");
  expect([store.uploads[0]?.kind, store.effective(lane)]).toEqual(["motif", null]);
});

test("tiles are saved without their pictures when there is no room, and a failed save is reported once", async () => {
  const putMany = vi.fn<LibraryBackend["putMany"]>().mockRejectedValue(new Error("full"));
  // The first call fails and the second, the attempt without pictures, succeeds. Every later call
  // fails, for two more files, yet only one further notice may appear.
  putMany.mockRejectedValueOnce(new Error("full")).mockResolvedValueOnce();
  const backend = { loadAll: async () => [], putMany, removeMany: async () => {}, getSource: async () => undefined };
  const { add, notices } = await aLibrary(trace, backend);
  for (const name of ["a.png", "c.png", "d.png"]) await add(name);
  expect(notices()).toEqual([expect.stringMatching(/were saved/), expect.stringMatching(/could not be saved/)]);
});

test("a library file is read back, without what is known already or unsafe", () => {
  const meta = { sourceWidthPx: 9, sourceHeightPx: 9, periodPx: 9, threshold: 0, watermarkMasked: false };
  const own = { ...tileOf("upload-1", 9, PATH), kind: "strip", meta } as const;
  const file = JSON.parse(libraryFile([own]).text) as { tiles: object[] };
  const [written] = file.tiles;
  expect(written).toMatchObject({ kind: "border" });
  // The file now holds three tiles: the known one, a new one whose group is not text, and one with
  // a path that is refused. Hence one tile, one duplicate and one failure.
  file.tiles.push({ ...written, name: "new", group: { not: "text" } }, { ...written, paths: ["m0 0"] });
  const tiles = [{ name: "new", kind: "strip", group: undefined }];
  expect(parseUploadsFile(JSON.stringify(file), [own])).toMatchObject({ tiles, dups: 1, failed: 1 });
  expect(parseUploadsFile("{", [])).toBeUndefined();
});
