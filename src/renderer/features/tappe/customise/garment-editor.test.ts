/*
 * Edits a shared design on a canvas that shows one garment, and checks which part of each edit
 * becomes an answer of the garment, which part goes into the design, and what is refused. `open`
 * wires a real store to the editor: the store settles each edit through the editor's rules and
 * reports its state back, and the editor passes changed answers to a map. `saved` gives the design
 * as it would be stored, and `draw` resolves a design with answers from scratch, as a reference
 * for the canvas. The single cases come first; a property test then runs random sequences of edits
 * through the same session.
 */
import * as fc from "fast-check";
import { expect, test } from "vitest";
import { engineLibrary } from "#pattern/design/engine-tiles.ts";
import { resolveTappeSet } from "#pattern/design/resolve.ts";
import { sheetOverhang } from "#pattern/template/overhang.ts";
import { sizedParams } from "#pattern/template/sizing.ts";
import { resolveTileId } from "#pattern/template/tile-resolution.ts";
import { answering, asked, aSet, aTile, fixed } from "#pattern/testing/documents.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import { withinRanges } from "#ui/builder/store/sizes.ts";
import { Store } from "#ui/builder/store/store.ts";
import { openingState } from "#ui/features/tappe/customise/design-payload.ts";
import { createGarmentEditor } from "#ui/features/tappe/customise/garment-editor.ts";

/** The customer's strips are on the sheet through answers only. */
const tiles = ["7", "12", "40", "mine", "also mine"].map((id) => aTile(id));
/**
 * One question fills both `ring-1` and `band-1`, so a new strip on either changes the two
 * together. `ring-3` and `centre` belong to the design itself.
 */
const design = aSet({
  groupBindings: [
    asked("ring-1", "edge"),
    asked("band-1", "edge"),
    asked("ring-2", "sleeve"),
    fixed("ring-3", "12"),
    fixed("centre", "7"),
  ],
  paramBindings: [
    { paramKey: "wajab", fieldId: "size" },
    { paramKey: "jeegWidth", fieldId: "chest" },
  ],
});
/**
 * The option ids equal their labels, and only two strips are on offer for `sleeve`. Any other
 * strip on `ring-2` cannot be expressed as an answer.
 */
const form = {
  country: "AE" as const,
  fields: [
    { id: "edge", inputType: "TEXT", active: true },
    { id: "sleeve", inputType: "SELECT", active: true },
    { id: "size", inputType: "NUMBER", active: true },
    { id: "chest", inputType: "NUMBER", active: true },
  ] as const,
  options: ["also mine", "40"].map((label) => ({ id: label, fieldId: "sleeve", label, active: true })),
};
/**
 * `chest` has no answer here, so `jeegWidth` starts from the design although a question is bound
 * to it.
 */
const child = { edge: "mine", sleeve: ["also mine"], size: 3 };

/** Opens "Customise" on a garment. The canvas is a real store without a view. */
function open(answers: Parameters<typeof answering>[0] = child, set: TappeSet = design) {
  // Option ids lose their "option " prefix to match the ids in `form`.
  const entries = new Map<string, GarmentEntry>(
    answering(answers).entries.map(({ selectedOptions, ...entry }) => [
      entry.fieldId,
      {
        ...entry,
        ...(selectedOptions && {
          selectedOptions: selectedOptions.map(({ optionId }) => ({
            optionId: optionId.replace("option ", ""),
            quantity: 1,
          })),
        }),
      },
    ]),
  );
  // The default for `given` is read at each call, so it holds the answers as they are by then. An
  // empty list draws the design without any garment.
  const draw = (of: TappeSet, given = [...entries.values()]) => {
    const resolution = resolveTappeSet({ ...form, set: of, tiles, entries: given });
    if (resolution.status !== "ready") throw new Error(resolution.reason);
    return { sheet: resolution.built.sheet, ...openingState(resolution.state) };
  };
  const editor = createGarmentEditor({
    ...form,
    set,
    tiles,
    opened: openingState(draw(set)),
    entries: [...entries.values()],
    nameOf: (id) => id,
    // An answer that is taken away arrives as an entry with nothing but its `fieldId`, and stays
    // in the map like that.
    onEntry: (entry) => void entries.set(entry.fieldId, entry),
  });
  const notices: string[] = [];
  const store = new Store({
    state: editor.current().state,
    garment: editor.rules,
    // `settle` writes into the state it is given, so the editor gets a copy that later edits
    // cannot change.
    onChange: (state) => editor.follow(structuredClone(state)),
  });
  // Only the first three tiles are in the builder's library. The customer's strips, "mine" and
  // "also mine", are left out.
  store.baseTiles = engineLibrary(tiles.slice(0, 3)).tiles;
  store.notify = (notice) => notices.push(notice);
  editor.attach(store);
  const saved = (): TappeSet => ({ ...set, ...editor.payload() });
  // `typed` holds the sizes that the design may contain: those it began with, plus what the random
  // steps add.
  return { store, editor, entries, notices, draw, saved, typed: new Set(set.params.map(({ value }) => value)) };
}

test("what an edit changes of the garment is its answer, and what the answer cannot say is refused", async () => {
  const { store, entries, notices, saved } = open();
  const itemOf = (group: string) => store.items.find(({ linkGroup }) => linkGroup === group)!.id;

  store.assign(itemOf("ring-1"), "40");
  expect(entries.get("edge")?.textValue).toBe("40");
  expect(store.state.groupAssignments).toMatchObject({ "ring-1": "40", "band-1": "40" });
  // The editor finds the earlier step in its history and hands back the answers recorded there, so
  // the undo reaches the map too.
  store.undo();
  expect(entries.get("edge")?.textValue).toBe("mine");
  store.assign(itemOf("ring-2"), "40");
  expect(entries.get("sleeve")?.selectedOptions).toEqual([{ optionId: "40", quantity: 1 }]);
  // The first refusal: "12" is no option of `sleeve`, so the canvas is drawn with "40" again.
  store.assign(itemOf("ring-2"), "12");
  expect(store.state.groupAssignments["ring-2"]).toBe("40");

  store.setParam("jeegWidth", 500);
  expect([entries.get("chest")?.numberValue, store.state.params.jeegWidth]).toEqual([500, 500]);
  // The second refusal: the answered size 3 decides this length.
  store.setParam("pendulLength", 170);
  expect(store.state.params.pendulLength).toBe(sizedParams(3).pendulLength);
  store.setWajab(4);
  expect([entries.get("size")?.numberValue, store.state.params]).toMatchObject([
    4,
    { ...sizedParams(4), jeegWidth: 500 },
  ]);
  // `settle` queues its notice as a microtask, so it is counted only after this wait.
  await Promise.resolve();
  expect(notices.length).toBe(2);
  expect(saved()).toEqual(open().saved());
});

test.each([
  ["an answer sizes the locked pocket too, and nobody says that it stayed", child, sizedParams(4).pendulLength, 0],
  [
    "without an answer the lock holds, and says so",
    {},
    design.params.find(({ key }) => key === "pendulLength")?.value,
    1,
  ],
])("%s", async (_, answers, length, notice) => {
  const { store, notices } = open(answers);
  store.setLock("pendul", true);
  // Drops what the lock itself may have reported, so that the count belongs to the change of size
  // alone.
  notices.length = 0;
  store.setWajab(4);
  await Promise.resolve();
  expect([store.state.params.pendulLength, notices.length]).toEqual([length, notice]);
});

test("at the design's own size its other sizes can be changed and locked, and another size comes and goes", async () => {
  // The answer equals the design's own size, so the other sizes are still the design's to change.
  // The lock then makes 300 bounce off, and 400 is what gets stored.
  const { store, notices, saved } = open({ size: 5 });
  store.setParam("pendulLength", 400);
  store.setLock("pendul", true);
  store.setParam("pendulLength", 300);
  const made = saved();
  expect(made.params).toContainEqual({ key: "pendulLength", value: 400 });
  await Promise.resolve();
  notices.length = 0;
  // An unfinished drag over 4.5 that ends at 4. The lock does not hold the length there, since the
  // answer sets it, and going back to 5 must bring the 400 back.
  store.setWajab(4.5, false);
  store.setWajab(4);
  expect(store.state.params.pendulLength).toBe(sizedParams(4).pendulLength);
  await Promise.resolve();
  expect(notices).toEqual([]);
  store.setWajab(5);
  expect([store.state.params.pendulLength, saved()]).toEqual([400, made]);
});

test("some of the lanes that an answer fills cannot get a strip of their own", () => {
  const { store, entries, notices, saved } = open();
  const lane = store.items.find(({ linkGroup }) => linkGroup === "ring-1")!;
  expect([store.assignOnly(lane.id, "40"), store.unlinkFrame("jeeg")]).toEqual([false, 0]);
  store.unlink(lane.id);
  // Three refusals, one for each call, and counted without waiting: they are reported before the
  // calls return.
  expect([entries.get("edge")?.textValue, notices.length]).toEqual(["mine", 3]);
  expect(saved()).toEqual(open().saved());
});

test("a customer's strip does not change places with one of the design, and the refusal is no success", () => {
  const { store, notices, saved } = open();
  store.startSwap();
  // The first pick of a pair gives `false` in either case, as the pair "7" and "12" below shows;
  // the second result and the notice tell the refusal.
  expect([store.pickSwap("mine"), store.pickSwap("12"), notices.length]).toEqual([false, false, 1]);
  expect(saved()).toEqual(open().saved());
  store.startSwap();
  expect([store.pickSwap("7"), store.pickSwap("12"), notices.length]).toEqual([false, true, 1]);
});

test("a size set on the canvas replaces what could not be read in its question", () => {
  const { store, entries } = open({ ...child, chest: "5oo" });
  store.setParam("jeegWidth", 500);
  // The whole entry is compared, so a remnant of the unreadable text would fail the test.
  expect(entries.get("chest")).toEqual({ fieldId: "chest", numberValue: 500, unit: "" });
});

test("undo keeps the unit that was chosen since", () => {
  const { store, saved } = open();
  store.setUnit("cm");
  // This step is recorded while the unit is centimetres. Undoing it must take back the margin
  // without bringing that unit along.
  store.setParam("margin", 30);
  store.setUnit("in");
  store.undo();
  expect([store.state.unit, saved().unit]).toEqual(["in", "in"]);
});

test("fixing the sheet never gives the design this garment's size, unless it is enlarged for a garment that it is too small for", () => {
  const adult = open({}).store.built.sheet;
  const { store, saved, draw } = open();
  store.setLock("sheet", true);
  // Drawn without answers, the design must show the sheet of its own size, not the one that the
  // child's size 3 gives.
  const { params } = openingState(draw(saved(), []));
  expect(params).toMatchObject({
    sheetMode: 1,
    sheetWidth: Math.round(adult.width),
    sheetHeight: Math.round(adult.height),
  });

  const small = aSet({
    ...design,
    params: [...design.params, { key: "sheetMode", value: 1 }, { key: "sheetWidth", value: 900 }],
  });
  const large = open({ ...child, size: 7 }, small);
  expect(sheetOverhang(large.store)).not.toBeNull();
  // Both widths are read before the loop changes the sheet: first the present one, which alters
  // only the height, then the content's width rounded up, which makes everything fit.
  for (const sheetWidth of [large.store.built.sheet.width, Math.ceil(large.store.built.content.width)]) {
    large.store.setSheetSize(sheetWidth, 5000);
    expect(openingState(large.draw(large.saved(), []))).toMatchObject({ params: { sheetWidth, sheetHeight: 5000 } });
  }
  expect(sheetOverhang(large.store)).toBeNull();
});

type Session = ReturnType<typeof open>;
/**
 * A step is a function of the session, so it can be generated before any session exists and picks
 * its lanes when it runs.
 */
type Step = (session: Session) => void;

const anyTile = fc.constantFrom("7", "12", "40");
const anyStrip = fc.constantFrom("7", "12", "40", "mine", "also mine");
const anyGroup = fc.constantFrom("ring-1", "ring-2", "ring-3", "band-1", "centre");
const anySize = fc.tuple(
  fc.constantFrom("jeegWidth", "pendulLength", "margin", "jeegLaneWidth"),
  fc.integer({ min: 20, max: 600 }),
);
/**
 * The remainder turns any number into a valid index: with 10 lanes, 99 picks the one at 9. Without
 * lanes the id is empty.
 */
const itemAt = ({ store }: Session, at: number) => store.items[at % store.items.length]?.id ?? "";

/** Everything that can be done on the canvas and on the links panel. */
const anyStep: fc.Arbitrary<Step> = fc.oneof(
  fc.tuple(fc.nat(99), fc.option(anyTile)).map(
    ([at, tile]): Step =>
      (s) =>
        s.store.assign(itemAt(s, at), tile),
  ),
  fc.tuple(fc.nat(99), anyTile).map(
    ([at, tile]): Step =>
      (s) =>
        void s.store.assignOnly(itemAt(s, at), tile),
  ),
  fc.nat(99).map(
    (at): Step =>
      (s) =>
        s.store.unlink(itemAt(s, at)),
  ),
  fc.nat(99).map(
    (at): Step =>
      (s) =>
        s.store.relink(itemAt(s, at)),
  ),
  fc.tuple(fc.nat(99), fc.nat(99)).map(([a, b]): Step => (s) => {
    s.store.selectLane(itemAt(s, a));
    s.store.toggleMulti(itemAt(s, b));
    s.store.linkPicked();
  }),
  fc.tuple(anyStrip, anyStrip).map(
    ([a, b]): Step =>
      (s) =>
        s.store.swap(a, b),
  ),
  anySize.map(([key, value]): Step => (s) => {
    // Only the final value, brought within its range, counts as typed. The drag passes through a
    // value 30 higher, which would be caught if it ended up in the design.
    s.typed.add(withinRanges({ [key]: value })[key]!);
    s.store.setParam(key, value + 30, false);
    s.store.setParam(key, value, true);
  }),
  fc.integer({ min: 5, max: 14 }).map((half): Step => (s) => {
    // Halves from 5 to 14 give sizes 2.5 to 7. Where no answer takes the size, it goes into the
    // design with the measures that follow from it, so all of them are allowed.
    for (const size of Object.values(sizedParams(half / 2))) s.typed.add(size);
    s.store.setWajab(half / 2);
  }),
  fc.constantFrom<Step>(
    (s) => s.store.undo(),
    (s) => s.store.redo(),
    (s) => s.store.clearAll(),
    (s) => void s.store.fillEmpty(),
    (s) => s.store.resetLinks(),
    (s) => s.store.toggleLock("sheet"),
    (s) => s.store.toggleLock("jeeg"),
    (s) => s.store.setUnit("cm"),
    (s) => void s.store.unlinkFrame("jeeg"),
  ),
  fc
    .tuple(anyGroup, fc.constantFrom("edge", "sleeve"), anyTile)
    .chain(([groupId, fieldId, tileId]) => fc.constantFrom(asked(groupId, fieldId), fixed(groupId, tileId)))
    .map(
      (binding): Step =>
        (s) =>
          s.editor.bindGroup(binding.groupId, binding),
    ),
  fc.subarray([...(design.paramBindings ?? [])]).map(
    (paramBindings): Step =>
      (s) =>
        s.editor.bindSizesAndCodes({ paramBindings }),
  ),
);
/**
 * Any of the answers may be missing. "nothing" is an answer that names no tile.
 */
const anyGarment = fc.record(
  {
    edge: fc.constantFrom("mine", "7", "nothing"),
    sleeve: fc.constantFrom("also mine", "40").map((label) => [label]),
    size: fc.constantFrom(3, 5, 7),
    chest: fc.constantFrom(300, 800),
  },
  { requiredKeys: [] },
);

const byQuestion = (a: GarmentEntry, b: GarmentEntry) => (a.fieldId < b.fieldId ? -1 : 1);

test("whatever is done, the garment is frozen as the canvas stands, and its strips and sizes stay out of the design", () => {
  fc.assert(
    fc.property(anyGarment, fc.array(anyStep, { maxLength: 12 }), (answers, steps) => {
      const session = open(answers);
      const { store, entries, draw, saved, typed } = session;
      // All that outlasts the editor: the design and the answers. An entry with only its `fieldId`
      // counts as no answer, as an undo may leave one where there was none before.
      const kept = () => [
        saved(),
        [...entries.values()].filter((entry) => Object.keys(entry).length > 1).sort(byQuestion),
      ];
      for (const step of steps) {
        const [before, stepBefore] = [kept(), store.step];
        step(session);
        // An edit that records no step, such as a change of unit, has nothing to undo, and the
        // comparison below then holds by itself. Otherwise undo must restore everything, and redo
        // returns to the edited state for the checks that follow.
        const isUndoable = store.step > stepBefore;
        if (isUndoable) store.undo();
        const undone = isUndoable ? kept() : before;
        if (isUndoable) store.redo();
        expect(undone).toEqual(before);
        const frozen = draw(saved(), [...entries.values()]);
        expect([store.state.params, store.state.unit]).toEqual([frozen.params, saved().unit]);
        // Compares the strip that each lane ends up with, not the assignments, which may differ
        // and still give the same picture.
        const stripsOf = (state: typeof frozen | typeof store.state) =>
          store.items.map((item) => resolveTileId(state, item));
        expect(stripsOf(store.state)).toEqual(stripsOf(frozen));
        // `sizedParams(3)` serves only for its keys here. A value under one of them that nobody
        // typed must have come from the garment's answers.
        const sizes = saved().params.filter(({ key }) => key in sizedParams(3));
        expect(sizes.filter(({ value }) => !typed.has(value))).toEqual([]);
        // The ids of both customer strips contain "mine", and no library tile's does.
        expect(saved().groupBindings.filter(({ tileId }) => tileId?.includes("mine"))).toEqual([]);
      }
    }),
    { numRuns: 60 },
  );
});
