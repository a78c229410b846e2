/*
 * Runs the link edits and the link queries on items from a really built pattern, so the ids and
 * template groups are those of the generator. The edits change their state in place, so each test
 * makes its own with `aState` and looks at the raw maps, at the groups or at the tiles that the
 * items resolve to. The tests with fixed ids pin down single rules, such as free numbers, dropped
 * groups and kept tiles. The last one plays random series of edits and checks what must hold after
 * each step.
 */
import * as fc from "fast-check";
import { expect, test } from "vitest";
import {
  type EditableLinks,
  frameFollow,
  frameOwn,
  linkItems,
  migrateOverrides,
  relinkItems,
  resetLinks,
  setLinkMap,
  unlinkItems,
} from "#pattern/design/link-edits.ts";
import {
  cleanLinkMap,
  distinctTiles,
  groupIdOf,
  hasCustomLinks,
  hasOwnLinks,
  linkedIds,
  linkGroups,
  mirrorKey,
  sameLinks,
  sharedOutside,
} from "#pattern/design/link-groups.ts";
import { itemsOf } from "#pattern/design/sheet-items.ts";
import { build } from "#pattern/template/build.ts";
import { newSetParams } from "#pattern/template/params.ts";
import { resolveTileId } from "#pattern/template/tile-resolution.ts";

/**
 * Built once and shared by the tests, which is fine because the edits write to the state and not
 * to the items.
 */
const items = itemsOf(build({ ...newSetParams(), flankMotifs: 1 }));
/**
 * Stands for the content of one frame wherever a test needs ids that belong together.
 */
const pocketIds = items.filter(({ partId }) => partId === "pendul").map(({ id }) => id);
/**
 * Only `ring-1` and `ring-2` have tiles, so a group like `ring-3` covers the case without one. A
 * field in `changes` replaces the default whole: passing `groupAssignments` drops both rings
 * unless they are repeated.
 */
const aState = (changes: Partial<EditableLinks> = {}): EditableLinks => ({
  groupAssignments: { "ring-1": "a", "ring-2": "b" },
  laneOverrides: {},
  ...changes,
});

// The two halves of `jeeg.1` have one mirror key and so count as one atom, and an unknown id
// expands to nothing. The sides of the back have no mirror key in common, so they are two atoms
// and get as far as the check for one group.
test.each([
  [["jeeg.L.1", "jeeg.R.1"], "few"],
  [["flank.L", "flank.R", "unknown"], "few"],
  [["jeeg.L.1", "back.buti"], "mixed"],
  [["back.side.L.1", "back.side.R.1"], "same"],
])("linking %s is refused as %s", (ids, verdict) => {
  const state = aState();
  expect(linkItems(items, state, ids)).toBe(verdict);
  expect(state).toEqual(aState());
});

test("linked items take their twins along, the first free number, and the first tile unless one is named", () => {
  const state = aState({ linkMap: { "daaman.1": "mix-1", "tikon.1": "mix-3" } });
  // With `mix-1` and `mix-3` in the link map, the lowest free number is 2, and the next call gets
  // 4. No tile is given here, so the group takes "a", the first that its items showed.
  linkItems(items, state, ["jeeg.L.1", "pendul.2"]);
  // An explicit null is a choice, unlike a missing argument: `pendul.1` showed "a", yet the group
  // stays empty. Tidying leaves it so because the group already has a key.
  linkItems(items, state, ["pendul.1", "aasteen.2.3"], null);
  expect(linkGroups(items, state)).toEqual(
    expect.arrayContaining([
      { id: "mix-2", ids: ["jeeg.L.1", "jeeg.R.1", "pendul.2"] },
      { id: "mix-4", ids: ["pendul.1", "aasteen.1.3", "aasteen.2.3"] },
    ]),
  );
  expect(state.groupAssignments).toEqual({ "ring-1": "a", "ring-2": "b", "mix-2": "a", "mix-4": null });
});

test("an unlinked pair keeps its tile, and brings it back to a group that never had one", () => {
  const state = aState();
  // Only the first id counts. It moves both halves to `solo:jeeg.*.3`, so the second id finds its
  // atom alone, `jeeg.centre` had no mates to begin with, and the unknown id has an empty atom.
  expect(unlinkItems(items, state, ["jeeg.R.3", "jeeg.L.3", "jeeg.centre", "unknown"])).toBe(1);
  expect(unlinkItems(items, state, ["jeeg.L.3"])).toBe(0);
  expect(linkedIds(items, state, "jeeg.L.3")).toEqual(new Set(["jeeg.R.3"]));
  state.groupAssignments["solo:jeeg.*.3"] = "c";
  // The solo group showed "c" and `ring-3` has no key of its own, so tidying hands "c" to `ring-3`
  // and then drops the unused solo group. The emptied link map stays as an object.
  relinkItems(items, state, ["jeeg.L.3"]);
  expect(state).toEqual(aState({ linkMap: {}, groupAssignments: { "ring-1": "a", "ring-2": "b", "ring-3": "c" } }));
});

test("a frame gets its own copies of shared groups, and follows again", () => {
  const state = aState();
  expect(frameOwn(items, state, "pendul", pocketIds)).toBe(3);
  expect(state.groupAssignments).toMatchObject({ "ring-1@pendul": "a", "ring-3@pendul": null });
  // On the second run the copies lie wholly inside the frame, so nothing is left to split.
  expect([
    sharedOutside(items, state, pocketIds),
    frameOwn(items, state, "pendul", pocketIds),
    hasOwnLinks(state, pocketIds),
  ]).toEqual([[], 0, true]);
  frameFollow(items, state, pocketIds);
  expect(state).toEqual(aState({ linkMap: {} }));
  expect(sharedOutside(items, state, ["pendul.1"]).map(({ id }) => id)).toEqual([
    "jeeg.L.1",
    "jeeg.R.1",
    "back.neck.1",
  ]);
});

test("a frame that is split off again leaves the tile on what it kept from the first time", () => {
  const state = aState({ groupAssignments: { "band-1": "a" } });
  const backIds = items.filter(({ partId }) => partId.startsWith("back")).map(({ id }) => id);
  frameOwn(items, state, "back", backIds);
  state.groupAssignments["band-1@back"] = "b";
  // The hem returns to `band-1` with "a", while the rest of the back stays in `band-1@back` with
  // "b".
  relinkItems(items, state, ["back.hem.1"]);
  // The copy's plain name is taken by a group with another tile, so the hem gets
  // `band-1@back@back`. Joining the earlier copy would have changed the tile of the hem or of the
  // sides.
  frameOwn(items, state, "back", backIds);
  const shown = ["back.side.L.1", "back.hem.1", "daaman.1"].map((id) => distinctTiles(items, state, [id]));
  expect(shown).toEqual([["b"], ["a"], ["a"]]);
});

test("the own group of a piece that is switched off keeps its tile through other edits", () => {
  const state = aState({
    linkMap: { "tikon.1": "solo:tikon.1" },
    groupAssignments: { "solo:tikon.1": "t", "mix-1": "gone" },
  });
  // `solo:tikon.1` survives because the link map still names it. Neither an item nor the map names
  // `mix-1`, so any edit drops it.
  unlinkItems(items, state, ["pendul.1"]);
  expect(state.groupAssignments).toEqual({ "solo:tikon.1": "t", "solo:pendul.1": null });
});

test("a saved map is put on whole or for some items, and its new groups show what their items showed", () => {
  const saved = { "pendul.1": "mix-1", "daaman.1": "mix-1", "pendul.2": "ring-2" };
  const state = aState({ linkMap: { "pendul.3": "mix-9", "jeeg.centre": "mix-9" } });
  // Only the listed ids are touched: `pendul.3` loses its entry because the saved map has none,
  // `daaman.1` is passed over, and `jeeg.centre` keeps `mix-9`. The entry of `pendul.2` goes too,
  // since it names that item's template group.
  setLinkMap(items, state, saved, pocketIds);
  expect(state.linkMap).toEqual({ "pendul.1": "mix-1", "jeeg.centre": "mix-9" });
  setLinkMap(items, state, saved);
  expect(sameLinks(state.linkMap, { "daaman.1": "mix-1", "pendul.1": "mix-1" })).toBe(true);
  expect(sameLinks(state.linkMap, undefined)).toBe(false);
  // `mix-1` got "a" from `pendul.1` in the first call, and `daaman.1` takes it over on joining.
  // `pendul.3` shows no tile and adds nothing to the list.
  expect(distinctTiles(items, state, ["daaman.1", "pendul.2", "pendul.3"])).toEqual(["a", "b"]);
});

test("tiles of single items become groups", () => {
  const state = aState({ laneOverrides: { "pendul.1": null } });
  // The first call empties the overrides and leaves a link map, which is why the second has
  // nothing to change. The null is carried over as a chosen empty tile.
  expect([migrateOverrides(state), migrateOverrides(state)]).toEqual([true, false]);
  expect(state).toMatchObject({
    linkMap: { "pendul.1": "solo:pendul.1" },
    groupAssignments: { "solo:pendul.1": null },
  });
});

test("a foreign link map is cut down to what is usable", () => {
  const longest = { ["k".repeat(80)]: "g".repeat(120) };
  // Both lengths are inclusive, 80 and 120. Each of the other entries breaks just one rule.
  expect(cleanLinkMap({ ...longest, ["k".repeat(81)]: "g", a: "g".repeat(121), b: "", c: 1 })).toEqual(longest);
  expect([null, "text", ["g"]].map(cleanLinkMap)).toEqual([{}, {}, {}]);
  expect(
    Object.keys(cleanLinkMap(Object.fromEntries(Array.from({ length: 700 }, (_, n) => [`item${n}`, "g"])))),
  ).toHaveLength(600);
});

test("after any edits twins share a group, splitting has changed no tile, and a reset leaves nothing behind", () => {
  const someIds = fc.shuffledSubarray(
    items.map(({ id }) => id),
    { maxLength: 3 },
  );
  const edits = fc.array(fc.tuple(fc.constantFrom("link", "unlink", "relink", "own"), someIds), { maxLength: 12 });
  fc.assert(
    fc.property(edits, (steps) => {
      // Each template group gets a tile named after itself, so an item that lands in another group
      // without its tile is noticed.
      const state = aState({
        groupAssignments: Object.fromEntries(items.map(({ linkGroup }) => [linkGroup, `tile of ${linkGroup}`])),
      });
      const initial = { ...state.groupAssignments };
      const shown = () => items.map((item) => resolveTileId(state, item));
      for (const [kind, ids] of steps) {
        const before = shown();
        if (kind === "link") linkItems(items, state, ids);
        if (kind === "relink") relinkItems(items, state, ids);
        if (kind === "unlink") unlinkItems(items, state, ids);
        if (kind === "own") frameOwn(items, state, "pendul", pocketIds);
        // Only unlinking and splitting have to keep the tiles. Linking and relinking may change
        // them, so nothing is asked of those here.
        expect(shown()).toEqual(kind === "unlink" || kind === "own" ? before : shown());
        // The map holds the group of the last item of each atom, so a twin in any other group
        // turns up in the list below.
        const groupOfAtom = new Map(items.map((item) => [mirrorKey(item.id), groupIdOf(state, item)]));
        expect(items.filter((item) => groupOfAtom.get(mirrorKey(item.id)) !== groupIdOf(state, item))).toEqual([]);
      }
      // The template groups kept their keys throughout, so the reset must give back the first
      // assignments and drop the custom groups.
      resetLinks(items, state);
      expect([hasCustomLinks(state), state.groupAssignments]).toEqual([false, initial]);
    }),
    { numRuns: 300 },
  );
});
