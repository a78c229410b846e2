/*
 * Plays the life of an ordered garment: it is drawn once, its drawing is frozen with the order,
 * and later amendments are resolved against that while designs, tiles and questions change around
 * it. `takeOrder` carries the frozen design and the stored answers from one amendment to the next,
 * and `contentOf` reduces a design to what is compared. The tests expect a change only where an
 * answer changed, or where another design, or the same one anew, was named or picked. The last
 * ones cover garments whose drawing is missing or does not fit their answers.
 */
import { expect, test } from "vitest";
import type { Question } from "#pattern/design/answers.ts";
import {
  candidateTileIds,
  type DesignSources,
  isDrawnOtherwiseToday,
  resolveGarment,
  resolveGarmentDesign,
} from "#pattern/design/capture.ts";
import { sizedParams } from "#pattern/template/sizing.ts";
import { answering, asked, aSet, aTile, fixed, ordering } from "#pattern/testing/documents.ts";

/**
 * Lies between the two stamps below, so a set or tile with `since` counts as edited after the
 * order and one with `before` does not.
 */
const ORDERED_AT = "2026-01-10T00:00:00.000Z";
const before = { updatedAt: "2026-01-01T00:00:00.000Z" };
const since = { updatedAt: "2026-01-20T00:00:00.000Z" };

const tiles = ["7", "12", "40"].map((id) => aTile(id));
/**
 * Has one strip for each kind of binding: two asked by different questions and a fixed one.
 * `margin` has a question of its own besides the size of the whole set, which lets the tests tell
 * the two apart.
 */
const rose = aSet({
  ...before,
  id: "rose",
  name: "Rose",
  groupBindings: [asked("ring-1", "edge"), asked("ring-2", "sleeve"), fixed("centre", "12")],
  paramBindings: [
    { paramKey: "wajab", fieldId: "size" },
    { paramKey: "margin", fieldId: "cuff" },
  ],
});
const classic = aSet({
  ...before,
  isDefault: true,
  groupBindings: [asked("@set", "design"), asked("ring-1", "edge")],
});
const taken = { edge: ["7"], sleeve: "12", size: 5, cuff: 20, design: "Rose" };
type Answers = Parameters<typeof answering>[0];
const line = { sets: [classic, rose], tiles };

/** Takes an order, and returns what freezes its next amendment. */
function takeOrder(then: Partial<DesignSources> = {}) {
  // Both variables move on with each amendment, so a second call of `amend` builds on the first
  // one's result and not on the original order.
  let stored = answering(taken);
  let design = resolveGarmentDesign({ ...stored, ...line, ...then })!;
  const ordered = contentOf(design);
  /** `later` is how the sets, the tiles and the order form are by then. */
  const amend = (answers: Answers, later: Partial<DesignSources> = {}) => {
    // The answers are laid over `taken` and not over the previous amendment. `amend({})` therefore
    // goes back to the answers of the order.
    const amended = answering({ ...taken, ...answers });
    // `later` comes last so that it can replace the sets, the tiles and the questions. It holds
    // for this call only: a test that wants an event to last has to pass it again.
    const sources = { ...line, ...amended, ...later, ordered: ordering(design, stored, ORDERED_AT) };
    const ids = candidateTileIds(sources, sources.tiles);
    // Gets only the candidate tiles, while `resolveGarment` below gets them all. If the selection
    // missed a tile that the drawing needs, the strips of the two would differ.
    design = resolveGarmentDesign({ ...sources, tiles: sources.tiles.filter(({ id }) => ids.includes(id)) })!;
    stored = amended;
    expect(resolveGarment(sources)).toMatchObject({ state: { groupAssignments: contentOf(design).strips } });
    return contentOf(design);
  };
  return { ordered, amend };
}

/**
 * Lists become records, so their order does not matter in a comparison, and a strip without a tile
 * reads as null.
 */
const contentOf = ({ setName, state, tiles, codes }: NonNullable<ReturnType<typeof resolveGarmentDesign>>) => ({
  setName,
  strips: Object.fromEntries(state.groupAssignments.map(({ groupId, tileId = null }) => [groupId, tileId])),
  params: Object.fromEntries(state.params.map(({ key, value }) => [key, value])),
  linkMap: state.linkMap,
  locked: state.locked,
  tiles: Object.fromEntries(tiles.map(({ id, paths }) => [id, paths])),
  codes: Object.fromEntries(codes.map(({ groupId, code }) => [groupId, code])),
});

/**
 * Equal to `rose` but for the stamp, so an event states only what it changes besides.
 */
const edited = { ...rose, ...since };
/**
 * The keys serve as test titles and are also looked up by name further down, so a renamed key has
 * to be changed there too. The order matters as well: one test takes the first three, which are
 * the changes to the design itself.
 */
const SINCE_THE_ORDER: Record<string, Partial<DesignSources>> = {
  "its design got another motif and other sizes": {
    sets: [
      classic,
      { ...edited, params: [], groupBindings: [...rose.groupBindings.slice(0, 2), fixed("centre", "40")] },
    ],
  },
  "its design was linked in another way, renamed and retired": {
    sets: [
      classic,
      { ...edited, name: "Old", active: false, locked: ["jeeg"], linkMap: [{ itemId: "jeeg-1", groupId: "mix-1" }] },
    ],
  },
  "its questions changed places in the design": {
    sets: [
      classic,
      { ...edited, groupBindings: [asked("ring-1", "sleeve"), asked("ring-2", "edge"), asked("centre", "edge")] },
    ],
  },
  "its design was deleted, and this till never had it": { sets: [classic] },
  "its tiles were drawn anew": { tiles: tiles.map((tile) => ({ ...tile, ...since, paths: ["M0 0 L1 1"] })) },
  "its tiles were retired, and others have their codes": {
    tiles: [
      ...tiles.map((tile) => ({ ...tile, active: false })),
      ...["7", "12"].map((code) => aTile(`new ${code}`, { code })),
    ],
  },
  "another design has its name": {
    sets: [
      { ...classic, ...since, name: "Rose" },
      { ...edited, name: "Old" },
    ],
  },
  "its option got another label": { options: [{ id: "option 7", label: "40" }] },
  "its questions were deleted": { options: [], fields: [] },
  "its questions became ones of another kind": {
    fields: answering(taken).fields.map((field): Question => ({
      ...field,
      inputType: field.inputType === "TEXT" ? "SELECT" : "TEXT",
    })),
  },
};

// `chest` is bound to nothing in either design, so that amendment changes the answers but must not
// change the drawing. It also shows that the first amendment froze the same content again.
test.each(Object.entries(SINCE_THE_ORDER))("an ordered garment draws the same although %s", (_, later) => {
  const { ordered, amend } = takeOrder();
  expect(amend({}, later)).toEqual(ordered);
  expect(amend({ chest: 104 }, later)).toEqual(ordered);
});

type Content = ReturnType<ReturnType<typeof takeOrder>["amend"]>;
/**
 * One string serves as both tile id and code, because the test tiles are made with a code equal to
 * their id.
 */
const withStrip = (groupId: string, code: string) => (content: Content) => ({
  ...content,
  strips: { ...content.strips, [groupId]: code },
  codes: { ...content.codes, [groupId]: code },
});
const withSizes = (sizes: object) => (content: Content) => ({ ...content, params: { ...content.params, ...sizes } });
/**
 * Each function turns the ordered content into the expected one. In the last row, sizes that
 * `sizedParams` does not give stay as they were ordered.
 */
const CHANGES: [string, Answers, (content: Content) => object][] = [
  ["a strip", { edge: ["40"] }, withStrip("ring-1", "40")],
  ["another question's strip", { sleeve: "40" }, withStrip("ring-2", "40")],
  ["one size", { cuff: 30 }, withSizes({ margin: 30 })],
  ["the size of the whole set, but not the one that has a question of its own", { size: 3 }, withSizes(sizedParams(3))],
];
test.each(CHANGES)("an amendment of %s changes nothing else, whatever happened to the design", (_, answers, change) => {
  for (const event of Object.values(SINCE_THE_ORDER).slice(0, 3)) {
    const { ordered, amend } = takeOrder();
    // Another strip brings other paths into `tiles`, so these are left out. Strips, codes, sizes,
    // links and locks are still compared.
    const { tiles: _tiles, ...expected } = change(ordered) as Content;
    expect(amend(answers, event)).toMatchObject(expected);
    expect(amend({ ...answers, chest: 104 }, event)).toMatchObject(expected);
  }
});

test("an amendment back to the design's own size gives back the sizes that the shop made", () => {
  // A width that the shop set by hand, so that it can be told from the one that the size alone
  // would give.
  const params = rose.params.map((param) => (param.key === "jeegWidth" ? { ...param, value: 400 } : param));
  // A set from before a size existed has none stored.
  const made = { ...rose, params: params.filter(({ key }) => key !== "butiSize") };
  const { ordered, amend } = takeOrder({ sets: [classic, made] });
  expect(ordered.params.jeegWidth).toBe(400);
  // `amend` starts from the plain `rose` in `line`, so the adapted set has to be passed again.
  const later = { sets: [classic, made] };
  expect(amend({ size: 3 }, later).params).toMatchObject(sizedParams(3));
  // Back at size 5 the stored 400 returns instead of a calculated width. The set stores no
  // `butiSize`, so that one comes from the size.
  expect(amend({}, later).params).toEqual({ ...ordered.params, butiSize: sizedParams(5).butiSize });
});

test("an answer that names another design draws that as it is today; naming the first one again does too", () => {
  const { amend } = takeOrder();
  expect(amend({ design: "Classic" })).toMatchObject({ setName: "Classic", strips: { "ring-1": "7" } });
  const sets = [classic, { ...edited, groupBindings: [fixed("centre", "40")] }];
  // The frozen drawing is by now that of Classic, so nothing of Rose is held on to: its centre is
  // 40 as edited, not the 12 of the order.
  expect(amend({}, { sets })).toMatchObject({ setName: "Rose", strips: { centre: "40" } });
});

// In the third row the ordered design still exists and differs only in name and stamp, which is
// not worth an offer. In the fourth its links did change, but it is no longer active.
test.each([
  ["its design got another motif and other sizes", true],
  ["its tiles were drawn anew", true],
  ["another design has its name", false],
  ["its design was linked in another way, renamed and retired", false],
])("whether an ordered garment can take over its own design as it is now: %s (%j)", (event, isOffered) => {
  const answers = answering(taken);
  const design = resolveGarmentDesign({ ...answers, ...line })!;
  const { garment } = ordering(design, answers, ORDERED_AT);
  // The event is found by its title. A title that matches no key would spread nothing, and the
  // case would run without its event.
  const later = { ...answers, ...line, ...SINCE_THE_ORDER[event] };
  expect(isDrawnOtherwiseToday(later, { design, garment })).toBe(isOffered);
});

test.each([taken.design, ""])(
  "an ordered garment takes its own design as it is now once that is picked again (%j)",
  (name) => {
    const { ordered, amend } = takeOrder();
    const later = SINCE_THE_ORDER["its design got another motif and other sizes"]!;
    // Naming the same design, or clearing the answer, is not a pick: the centre stays 12 although
    // the design now has 40.
    expect(amend({ design: name }, later)).toEqual(ordered);
    const renewed = amend({ design: name }, { ...later, pickedSetId: "rose" });
    expect(renewed.strips).toEqual({ ...ordered.strips, centre: "40" });
    // The pick is not repeated, yet its result stays, because the amendment before froze it.
    expect(amend({ design: name }, later)).toEqual(renewed);
  },
);

test("an ordered garment can be switched to a design that no answer names, and back", () => {
  const { amend } = takeOrder();
  const sets = [
    { ...classic, ...since },
    { ...edited, groupBindings: [fixed("centre", "40")] },
  ];
  const unnamed = { design: "" };
  // "set" is the id that `classic` has from `aSet`, as it states none itself.
  expect(amend(unnamed, { sets, pickedSetId: "set" })).toMatchObject({ setName: "Classic" });
  // With no answer and no pick, the design of the last amendment stays.
  expect(amend(unnamed, { sets })).toMatchObject({ setName: "Classic" });
  expect(amend(unnamed, { sets, pickedSetId: "rose" })).toMatchObject({ setName: "Rose" });
  // The default design can be named too.
  expect(amend({ design: "Classic" }, { sets })).toMatchObject({ setName: "Classic" });
});

test("a garment can be switched to the design that its answer named before there was one of that name", () => {
  const { ordered, amend } = takeOrder({ sets: [classic] });
  expect(ordered.setName).toBe("Classic");
  // Rose exists from here on, since `amend` uses both sets of `line`, and the answer has named it
  // all along. That alone must not switch a garment that was drawn as Classic.
  expect(amend({})).toEqual(ordered);
  expect(amend({}, { pickedSetId: "rose" })).toMatchObject({ setName: "Rose" });
  expect(amend({})).toMatchObject({ setName: "Rose" });
});

test("a garment left without any strip keeps its drawing, because nothing would be frozen", () => {
  const sets = [{ ...classic, groupBindings: [asked("ring-1", "edge")] }];
  const answers = answering({ edge: "7" });
  const ordered = ordering(resolveGarmentDesign({ ...answers, sets, tiles })!, answers, ORDERED_AT);
  // `ring-1` is the only strip, so the empty answer would leave none, and the garment goes on
  // showing tile 7.
  const shown = resolveGarment({ ...answering({ edge: "" }), sets, tiles, ordered });
  expect(shown).toMatchObject({ state: { groupAssignments: { "ring-1": "7" } } });
});

test.each<[Answers, object]>([
  [{ edge: ["40"] }, { strips: { "ring-1": "40" } }],
  [{ sleeve: "no such strip" }, { strips: { "ring-2": null } }],
  [{ cuff: 30 }, { params: { margin: 30 } }],
])("%o is drawn by the next amendment if its own drawing was lost", (lost, expected) => {
  const design = resolveGarmentDesign({ ...answering(taken), ...line })!;
  const stored = answering({ ...taken, ...lost });
  // Pairs the drawing made from `taken` with other stored answers, which is the state of a garment
  // whose later drawing was not kept.
  const ordered = ordering(design, stored, ORDERED_AT);
  const amend = (sets = line.sets) =>
    contentOf(resolveGarmentDesign({ ...answering({ ...taken, ...lost, chest: 104 }), sets, tiles, ordered })!);
  expect(amend()).toMatchObject(expected);
  // With the design edited after the order, the answers are not drawn anew and the frozen drawing
  // stays, even though it does not fit them.
  expect(amend([classic, edited])).toEqual(contentOf(design));
});

// An undefined name means that no design may be assumed. With two designs to choose from, a
// changed strip leaves it open which one was ordered. With only an edited Classic, a changed
// `chest` gives no design, but a changed `edge` does, because the strips are then answered anew.
test.each<[string, Answers, Partial<DesignSources>, string | undefined]>([
  ["its line has no other design", {}, { sets: [classic] }, "Classic"],
  ["its answer names the design", { design: "Rose" }, {}, "Rose"],
  ["it may have been ordered in another design", { edge: ["12"] }, {}, undefined],
  ["a design is picked", {}, { pickedSetId: "rose" }, "Rose"],
  ["its design was edited since", { chest: 104 }, { sets: [{ ...classic, ...since }] }, undefined],
  [
    "its strips are answered since its design was edited",
    { edge: ["12"] },
    { sets: [{ ...classic, ...since }] },
    "Classic",
  ],
])("a garment that was ordered without a drawing, where %s", (_, answers, later, expected) => {
  const stored = { chest: 100, edge: ["7"] };
  // The design answer is stored with the order too, so a row that names one does not count as
  // changing it.
  const { garment } = ordering(
    undefined as never,
    answering({ ...stored, design: answers["design"] ?? "" }),
    ORDERED_AT,
  );
  const amended = answering({ ...stored, ...answers });
  const design = resolveGarmentDesign({ ...amended, ...line, ...later, ordered: { garment } });
  expect(design?.setName).toBe(expected);
});
