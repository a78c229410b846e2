/*
 * Checks the builder's `Store` through its public methods: how it opens a design, records undo
 * steps, holds locked sizes, moves the selection and gives tiles to linked lanes. `open` makes a
 * store whose notices and change reports can be read back, and `memory` can serve as its storage.
 * The cases edit such a store and compare its state, its answers and, through `undoAll`, the
 * number of recorded steps. `undoAll` also rewinds the design, so whatever stands after it in a
 * compared array is read from the rewound store.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import type { EngineTile } from "#pattern/render/tile.ts";
import { setLang } from "#pattern/strings/lookup.ts";
import { build } from "#pattern/template/build.ts";
import { lockOwner } from "#pattern/template/locks.ts";
import { sizedParams } from "#pattern/template/sizing.ts";
import type { LocalStore } from "#ui/builder/env/persistence.ts";
import { fallbackTiles } from "#ui/builder/library/fallback-tiles.ts";
import { type StoreOptions, UPLOADS_KEY } from "#ui/builder/store/design.ts";
import { freshState, STATE_KEY } from "#ui/builder/store/state.ts";
import { Store } from "#ui/builder/store/store.ts";

// Notices and piece names are matched against English text below, such as "Chest yoke (jeeg)".
beforeEach(() => setLang("en"));

/**
 * `options` is spread last, so a case may override `onChange`. `notify` is replaced after
 * construction, so a notice given by the constructor itself would not be collected. `notices` is
 * the live array, which a case may empty midway.
 */
function open(options?: StoreOptions) {
  const onChange = vi.fn<() => void>();
  const store = new Store({ onChange, ...options });
  const notices: string[] = [];
  store.notify = (message) => notices.push(message);
  return { store, notices, onChange };
}

/**
 * `set` stores a clone, so later changes to the store's own objects cannot reach what was saved.
 * The clone of an object or array is truthy, which makes `set` report success.
 */
function memory(entries: Record<string, unknown> = {}): LocalStore {
  return { get: (key) => entries[key], set: (key, value) => Boolean((entries[key] = structuredClone(value))) };
}

/**
 * A copy of the first fallback tile under another id, so tiles made here differ in nothing but
 * `id` and `kind`.
 */
const tile = (id: string, kind: EngineTile["kind"] = "strip"): EngineTile => ({ ...fallbackTiles()[0]!, id, kind });
/**
 * The index must exist: past the end this yields undefined in spite of the `!`, and reading its
 * `id` then throws.
 */
const laneOf = (store: Store, frameId: string, index = 0) => store.frameItems(frameId)[index]!;

/**
 * Counts the steps by taking them back. Afterwards the design is at its oldest kept state and the
 * steps can be redone.
 */
function undoAll(store: Store): number {
  let steps = 0;
  for (; store.canUndo; steps++) store.undo();
  return steps;
}

describe("starting", () => {
  // Leaves `includeBack` out altogether, which is not the same as setting it to 0.
  const { includeBack: _, ...withoutBack } = freshState().params;
  const old = { ...freshState(), params: withoutBack };

  it("gives a back piece to a stored or loaded design that does not mention it, but not to a host's", () => {
    // A design passed as `state` counts as the host's, so the missing back stays missing.
    const { store } = open({ state: old });
    expect(store.frame("back")).toBeNull();
    // The same object now goes through `completeState`, and the back appears.
    store.loadDesign(old);
    expect(store.frame("back")).not.toBeNull();
    expect(open({ local: memory({ [STATE_KEY]: old }) }).store.frame("back")).not.toBeNull();
  });

  it("draws an old back without a row spacing as the order's sheet does, also once its columns are respaced", () => {
    const params = { includeBack: 1, backButiSpacing: 200 };
    const { store } = open({ state: { params } });
    // Compared with a direct build of the same sparse params: a row spacing filled in by the store
    // that altered the drawing would show up here.
    expect(store.builtEn).toEqual(build(params));
    store.setParam("backButiSpacing", 150);
    expect(store.builtEn).toEqual(build({ ...params, backButiSpacing: 150 }));
  });

  it("turns old overrides into groups and cleans the locks, without touching the host's object", () => {
    // Lane ids come from the build, so a throwaway store with the default design supplies one that
    // also exists in the store under test.
    const { id } = laneOf(open().store, "pendul");
    const state = { ...freshState(), laneOverrides: { [id]: "a" }, locked: ["nonsense"] };
    const { store } = open({ state });
    // The override becomes a group of the lane's own, `solo:` plus its id, which holds tile "a".
    // `laneOverrides` is empty again and the unknown lock is dropped.
    expect(store.state).toEqual({
      ...freshState(),
      linkMap: { [id]: `solo:${id}` },
      groupAssignments: { [`solo:${id}`]: "a" },
    });
    // Had the store worked on the passed object, the `solo:` entry would now be in it.
    expect(state.groupAssignments).toEqual({});
  });

  // Each row pairs damage to the design with damage to the uploads. The first list has one usable
  // tile among three entries; the second is no array at all, so nothing of it is kept.
  it.each([
    [
      { groupAssignments: null, exportOptions: { orderNo: 7 }, unit: "px" },
      [null, { id: "upload-1" }, { ...tile("upload-2"), name: 7, hash: "a1" }],
    ],
    [
      { params: { ...freshState().params, jeegWidth: "wide" }, linkMap: { ring: 4 }, laneOverrides: "none" },
      { 0: null },
    ],
  ])("opens with what is usable of a damaged design and of damaged uploads", (damage, uploads) => {
    const { store } = open({
      local: memory({ [STATE_KEY]: { ...freshState(), ...damage }, [UPLOADS_KEY]: uploads }),
    });
    expect(store.state).toEqual(freshState());
    expect(store.emptyItems).toHaveLength(store.items.length);
    // The numeric name is replaced by the tile's id, while the valid hash stays.
    const usable = { ...tile("upload-2"), name: "upload-2", hash: "a1" };
    expect(store.uploads).toEqual(Array.isArray(uploads) ? [usable] : []);
  });

  it("ignores a design of another template, and storage that throws", () => {
    const fail = () => {
      throw new Error("blocked");
    };
    expect(open({ local: memory({ [STATE_KEY]: { ...old, templateId: "x" } }) }).store.state).toEqual(freshState());
    const { store } = open({ local: { get: fail, set: fail } });
    store.setParam("margin", 20);
    expect(store.state.params.margin).toBe(20);
  });

  it("keeps an edit although the host's callback throws", () => {
    vi.spyOn(console, "warn").mockImplementationOnce(() => {});
    const { store, onChange } = open();
    // Made to throw after the store is open, so that the edit below is what meets the error.
    onChange.mockImplementation(() => {
      throw new Error("host");
    });
    store.setParam("margin", 20);
    expect([store.state.params.margin, store.canUndo]).toEqual([20, true]);
  });
});

describe("history", () => {
  it("records a drag as one step and reports every step of it", () => {
    const { store, onChange } = open();
    // `false` marks a step of a drag that is still going on. The second 580 changes nothing and is
    // not reported, and 5000 is limited to 900, so four calls give three reports and no undo step.
    for (const width of [570, 580, 580, 5000]) store.setParam("jeegWidth", width, false);
    expect([store.canUndo, onChange.mock.calls.length]).toEqual([false, 3]);
    // The value is already 900, yet ending the drag must still record a step, measured from the
    // 560 where the drag began and not from the last value.
    store.setParam("jeegWidth", 5000, true);
    expect(store.state.params.jeegWidth).toBe(900);
    expect([undoAll(store), store.state.params.jeegWidth]).toEqual([1, 560]);
    store.redo();
    expect(store.state.params.jeegWidth).toBe(900);
  });

  it("records nothing for a drag that ends where it began, or a value that means nothing", () => {
    const { store } = open();
    store.setParam("jeegWidth", 600, false);
    // 560 is the default width, so the drag ends where it started. The next two calls pass a value
    // that is not a number and a key that no parameter has.
    store.setParam("jeegWidth", 560, true);
    store.setParam("jeegWidth", Number.NaN);
    store.setParams({ unknown: 1 });
    expect([store.canUndo, store.state]).toEqual([false, freshState()]);
  });

  it("keeps 200 steps, and forgets what could be redone after a new one", () => {
    const { store } = open();
    // Writes 601 to 801, all below the limit of 900, so no two edits coincide. The 201st step
    // pushes out the oldest, the one leading back to 560, and undoing therefore stops at 601.
    for (let step = 1; step <= 201; step++) store.setParam("jeegWidth", 600 + step);
    expect([undoAll(store), store.state.params.jeegWidth]).toEqual([200, 601]);
    // `undoAll` has left 200 steps to redo, and a single new edit must drop them.
    store.setParam("margin", 1);
    expect(store.canRedo).toBe(false);
  });

  it("keeps the unit that was chosen after the step it takes back", () => {
    const { store } = open();
    store.setParam("margin", 30);
    store.setUnit("in");
    // One undo reaches the margin, so choosing the unit has added no step of its own, and
    // restoring the older design must not bring the older unit back.
    store.undo();
    expect([store.state.params.margin, store.state.unit]).toEqual([12, "in"]);
  });

  it("keeps the unit and the export options through a reset, and empties the history on a load that cannot be undone", () => {
    const { store } = open();
    store.setUnit("cm");
    store.setOptions({ orderNo: "7" });
    store.setParam("margin", 30);
    store.resetAll();
    expect(store.state).toMatchObject({ unit: "cm", exportOptions: { orderNo: "7" }, params: { margin: 12 } });
    store.loadDesign(freshState(), false);
    expect(store.canUndo).toBe(false);
  });

  it("lets a viewer look, but change and report nothing", () => {
    const { store, onChange } = open({ readOnly: true });
    // Gives `fillEmpty` a tile to work with, so that its answer of 0 comes from the store being
    // read-only.
    store.baseTiles = [tile("a")];
    const { id } = laneOf(store, "jeeg");
    store.setWajab(3);
    store.applyStyle({ hemStyle: 0 });
    store.toggleLock("sheet");
    store.assign(id, "a");
    store.loadDesign({ unit: "in" });
    const answers = [store.fillEmpty(), store.assignOnly(id, "a"), store.toggleMulti(id), store.addUpload(tile("u"))];
    expect([answers, store.state]).toEqual([[0, false, false, false], freshState()]);
    // `force` gets past the read-only check, which stopped the same load above. Even then nothing
    // is reported to the host.
    store.loadDesign({ unit: "in" }, false, true);
    expect([store.state.unit, onChange.mock.calls.length]).toEqual(["in", 0]);
  });
});

describe("locks", () => {
  // Touches sizes of the sheet and of the pieces at once, so one set of values can test any of the
  // locks.
  const everySize = { ...sizedParams(3), sheetMode: 0, sheetWidth: 700, sheetHeight: 800 };
  const eachKey = (store: Store, commit: boolean) =>
    Object.entries(everySize).forEach(([key, value]) => store.setParam(key, value, commit));
  const WAYS: Record<string, (store: Store) => unknown> = {
    "single values": (store) => eachKey(store, true),
    "steps of a drag": (store) => eachKey(store, false),
    "several values": (store) => store.setParams(everySize),
    "the size of the set and the sheet": (store) => [store.setWajab(3), store.setSheetSize(700, 800)],
    "dragging those": (store) => [store.setWajab(3, false), store.setSheetSize(700, 800, false)],
    "a preset": (store) => store.applyParams(everySize),
    "a style": (store) => store.applyStyle(everySize),
  };

  it.each(Object.entries(WAYS))("hold against %s, and leave the other sizes free", (_, write) => {
    for (const lock of ["sheet", "jeeg", "pendul", "daaman", "aasteen", "shalwar", "back"]) {
      const { store } = open();
      store.setLock(lock, true);
      // Copied after locking, because locking the sheet may itself fix the sheet's size, and that
      // change is not what is tested.
      const before = { ...store.state.params };
      write(store);
      const changed = Object.keys(before).filter((key) => before[key] !== store.state.params[key]);
      expect(changed.map(lockOwner)).not.toContain(lock);
      // Without this, a way of writing that changed nothing would pass. The yoke's width proves
      // it, or the pocket's when the yoke is the locked piece.
      expect(changed).toContain(lock === "jeeg" ? "pendulWidth" : "jeegWidth");
    }
  });

  it("say what they held back: at once for one value, after the caller's own notice for several", async () => {
    const { store, notices } = open();
    // This id has no lock of its own: toggling it locks "pendul".
    store.toggleLock("tikon");
    expect(store.lockedIds).toEqual(["pendul"]);
    // Drops anything said while locking.
    notices.length = 0;
    // The drag step and the final value together may give one notice, and so may the two changes
    // of the whole set.
    store.setParam("pendulWidth", 300, false);
    store.setWajab(5);
    store.setParam("pendulWidth", 300);
    store.setWajab(4);
    store.notify("mine");
    // The notice for several values waits in a microtask, which is why "mine" comes before it.
    // Awaiting lets it arrive before the comparison.
    await Promise.resolve();
    expect(notices).toEqual([
      expect.stringMatching(/size of .* is locked/),
      "mine",
      expect.stringMatching(/kept its size/),
    ]);
  });

  it("fix a sheet that follows its pieces, in the same step", () => {
    const { store, notices } = open();
    // Locking fixes the size in whole millimetres, so the built size is rounded before it is
    // compared.
    const [width, height] = [store.built.sheet.width, store.built.sheet.height].map(Math.round);
    store.setLock("sheet", true);
    // Locking again must add neither a notice nor a step.
    store.setLock("sheet", true);
    store.setWajab(7);
    expect(store.built.sheet).toEqual({ width, height });
    expect(notices).toEqual([`The sheet is now fixed at ${width} × ${height} mm, and locked.`]);
    // Two steps: the lock together with the fixed size, and the change of the set. If the size
    // were a step of its own, there would be three.
    expect([undoAll(store), store.state]).toEqual([2, freshState()]);
  });
});

describe("selection", () => {
  it("goes down to a piece's first lane and up again, without rendering the sheet anew", () => {
    const { store } = open();
    // Kept for the identity check at the end, since selecting must not produce another rendered
    // sheet.
    const { sheet } = store;
    expect(store.selectDown()).toBe(false);
    store.selectFrame("pendul");
    expect([store.selectDown(), store.selectedLaneId, store.activeLockId]).toEqual([
      true,
      laneOf(store, "pendul").id,
      "pendul",
    ]);
    store.selectUp();
    expect([store.selectedLaneId, store.selectedFrameId]).toEqual([null, "pendul"]);
    // With no lane selected there is no piece to go up to, so the selection is cleared and the
    // lock in focus is the sheet's.
    store.selectUp();
    expect(store.activeLockId).toBe("sheet");
    expect(store.sheet).toBe(sheet);
  });

  it("loses the items of a piece that is switched off", () => {
    const { store } = open();
    store.startPick(laneOf(store, "jeeg").id);
    store.toggleMulti(laneOf(store, "pendul").id);
    store.setParam("includePendul", 0);
    // The pocket's lane was picked last and so was the selected one. It goes with its piece, while
    // the yoke's lane stays picked.
    expect([store.selectedLaneId, store.multi]).toEqual([null, [laneOf(store, "jeeg").id]]);
    // Removes the last picked item, and the rebuild then ends pick mode too.
    store.setParam("includeJeeg", 0);
    expect(store.picking).toBe(false);
  });

  it("stays at a piece when a lane that has gone is chosen, and at a lane when a piece is", () => {
    const { store } = open();
    // Both ids are read before the yoke is cut down to one lane, after which the third lane no
    // longer exists.
    const [gone, first] = [laneOf(store, "jeeg", 2).id, laneOf(store, "jeeg").id];
    store.selectFrame("jeeg");
    store.setParams({ jeegLanes: 1, includePendul: 0 });
    store.selectLane(gone);
    expect([store.selectedFrameId, store.selectedLaneId]).toEqual(["jeeg", null]);
    store.selectLane(first);
    // The pocket is switched off, so this finds no piece and must leave the selected lane alone.
    store.selectFrame("pendul");
    expect([store.selectedFrameId, store.selectedLaneId]).toEqual([null, first]);
  });

  it("hides the pocket with the strips beside it, from the canvas only", () => {
    const { store } = open({ state: { params: { flankMotifs: 1 } } });
    store.baseTiles = [tile("a"), tile("m", "motif")];
    store.fillEmpty();
    store.selectLane(laneOf(store, "pendul").id);
    // Counts layers by the start of their name, which takes in the pocket and the strips beside
    // it.
    const drawn = ({ layers }: Store["sheet"]) => layers.filter(({ name }) => /^(pendul|flank)/.test(name)).length;
    expect(drawn(store.sheet)).toBe(3);
    store.toggleHidden("pendul");
    expect([drawn(store.sheet), drawn(store.exportSheet()), store.selectedLaneId]).toEqual([0, 3, null]);
    // Hiding filters the parts but keeps the sheet's size, so the remaining pieces do not move.
    expect(store.viewBuilt.sheet).toEqual(store.built.sheet);
    store.toggleHidden("pendul");
    // No frame owns this strip, so it is looked up by part. Hiding the pocket must still drop it
    // from the selection.
    store.selectLane(store.items.find(({ partId }) => partId === "flank-L")!.id);
    store.toggleHidden("pendul");
    expect(store.selectedLaneId).toBeNull();
  });
});

describe("tiles and links", () => {
  it("gives a tile to all linked lanes, or to one pair alone", () => {
    const { store } = open();
    const [yoke, pocket] = [laneOf(store, "jeeg"), laneOf(store, "pendul")];
    store.assign(yoke.id, "a");
    // The second call finds "b" already there and answers false without recording a step, which
    // leaves three in all: assign, assign alone, relink.
    expect([store.assignOnly(yoke.id, "b"), store.assignOnly(yoke.id, "b")]).toEqual([true, false]);
    expect([store.effective(pocket), store.usage("b"), store.isUnlinked(yoke.id)]).toEqual(["a", 2, true]);
    store.relink(yoke.id);
    expect([store.effective(yoke), undoAll(store)]).toEqual(["a", 3]);
  });

  it("links picked lanes, but not with a motif area or with their own group", () => {
    const { store, notices } = open();
    const first = laneOf(store, "pendul").id;
    store.selectLane(first);
    // The pick would start from the selected lane, and a fill is of another class, so it is
    // refused with a notice.
    expect([store.toggleMulti(store.built.fills[0]!.id), notices.length]).toEqual([false, 1]);
    store.toggleMulti(laneOf(store, "jeeg").id);
    // These two lanes share a group by default. The refusal leaves them picked, so the next lane
    // joins them as a third.
    expect(store.linkPicked()).toBe("same");
    store.toggleMulti(laneOf(store, "pendul", 1).id);
    expect(store.linkPicked("a")).toBe("ok");
    expect([store.selectedLaneId, store.picking, store.inCustomGroup(first), store.usage("a")]).toEqual([
      first,
      false,
      true,
      4,
    ]);
  });

  it("gives a piece its own groups, and takes them back", () => {
    const { store } = open();
    // By default the pocket shares its tiles with the yoke, which is what unlinking has to end.
    expect(store.frameSharedWith("pendul")).toContain("Chest yoke (jeeg)");
    expect([store.unlinkFrame("pendul"), store.frameSharesWithOthers("pendul")]).toEqual([3, false]);
    store.relinkFrame("pendul");
    expect(store.hasCustomLinks).toBe(false);
  });

  // Columns: title, the host's tiles, the user's uploads, the tiles expected in the second to
  // fifth lane groups, and the tile expected in the first motif area. In the first row "used"
  // already has a place, so "a" and "b" go before it, and then the turn starts over.
  it.each([
    ["least used first, in turn", [tile("used"), tile("a"), tile("b")], [], ["a", "b", "used", "a"], null],
    ["motifs where there are no strips", [tile("m", "motif")], [], ["m", "m", "m", "m"], "m"],
    ["the user's own before the host's", [tile("a")], [tile("upload-1")], Array(4).fill("upload-1"), null],
  ])("fills empty groups: %s", (_, baseTiles, uploads, lanes, area) => {
    const { store } = open();
    store.baseTiles = baseTiles;
    store.addUploads(uploads);
    // Several lanes share a group, and the set keeps the groups in order of first appearance.
    const groups = [...new Set(store.built.lanes.map(({ linkGroup }) => linkGroup))];
    store.assign(store.items[0]!.id, "used");
    // The first group is already taken. The count may be higher than the remaining lane groups
    // because motif areas can be filled as well.
    expect(store.fillEmpty()).toBeGreaterThanOrEqual(groups.length - 1);
    expect(groups.slice(1, 5).map((id) => store.state.groupAssignments[id])).toEqual(lanes);
    // A strip does not go into a motif area, hence null in the first row. The second fill finds
    // nothing to do, and the first one is a single step however many groups it filled.
    expect([store.effective(store.built.fills[0]!), store.fillEmpty(), undoAll(store)]).toEqual([area, 0, 2]);
  });

  it("swaps two tiles; picking the first again takes it back", () => {
    const { store } = open({ state: { groupAssignments: { x: "a", y: "a", z: "b" } } });
    store.startSwap();
    // "c" is picked and taken back, "a" is then the first tile, and "b" completes the swap. Both
    // directions are exchanged at once; replacing "a" by "b" and then "b" by "a" would leave a
    // single tile everywhere.
    expect(["c", "c", "a", "b"].map((id) => store.pickSwap(id))).toEqual([false, false, false, true]);
    expect([store.state.groupAssignments, store.swapMode]).toEqual([{ x: "b", y: "b", z: "a" }, null]);
  });

  it("takes a removed upload off the design, brings both back, and never repeats an id", () => {
    const { store } = open({ state: { groupAssignments: { x: "upload-3" } } });
    store.addUploads([tile("upload-3"), tile("upload-x")]);
    // "upload-x" has no number and is passed over, so counting goes on from 3. No tile is added
    // between the calls, so the 5 comes from the number the store remembers.
    expect([store.nextUploadId(), store.nextUploadId()]).toEqual(["upload-4", "upload-5"]);
    const removed = store.removeUploads(["upload-3"]);
    expect([store.state.groupAssignments.x, store.tile("upload-3")]).toEqual([null, null]);
    // Puts back the tile and also the entry `x` that removal had set to null.
    store.restoreUploads(removed!);
    expect(store.assignedSig).toBe("upload-3");
  });

  it("stores uploads without their pictures when storage is short of room", () => {
    const kept = memory();
    // Refuses any value that contains "big", as full storage would. The first write of the list
    // fails, and the second, without `sourcePreview`, goes through.
    const set: LocalStore["set"] = (key, value) => !JSON.stringify(value).includes("big") && kept.set(key, value);
    const traced = { ...tile("upload-1"), sourcePreview: "big" };
    expect(open({ local: { ...kept, set } }).store.addUpload(traced)).toBe(true);
    expect(kept.get(UPLOADS_KEY)).toEqual([tile("upload-1")]);
  });
});
