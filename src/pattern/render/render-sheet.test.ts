/*
 * Checks whole sheets: which layers they get, what the caches may and may not reuse, and
 * properties that must hold for generated parameters. Most cases draw a set with drawSet and then
 * look at layer names, item identity, inked points or the exported SVG. The memos live as long as
 * the module, so drawings made by one test are still there for the next, and a new tile object is
 * what gives a test fresh entries for its lanes, stamps and fills.
 */
import * as fc from "fast-check";
import { describe, expect, test } from "vitest";
import { exportSvg } from "#pattern/export/svg.ts";
import { layoutLane } from "#pattern/render/lanes/layout.ts";
import { Memo2 } from "#pattern/render/memo.ts";
import { renderSheet } from "#pattern/render/render-sheet.ts";
import { cornerFitCap } from "#pattern/render/rules.ts";
import { PathItem, type RenderedSheet } from "#pattern/render/sheet.ts";
import type { EngineTile } from "#pattern/render/tile.ts";
import { build } from "#pattern/template/build.ts";
import type { ParamMap } from "#pattern/template/params.ts";
import { anyParams } from "#pattern/testing/any-params.ts";
import { drawSet, inkOf, points, ringTile, sawTile, solidTile, tileOf } from "#pattern/testing/sheets.ts";

const itemsOf = ({ layers }: RenderedSheet, name: string) => layers.find((layer) => layer.name === name)?.items ?? [];
const namesOf = ({ layers }: RenderedSheet) => layers.map(({ name }) => name);
const allOf = (tile: EngineTile, changes: ParamMap = {}) => drawSet(changes, [tile], () => tile.id).sheet;

describe("layers", () => {
  test("only parts with ink get one, in the order of the parts, and the outlines come last", () => {
    // Each way to have no ink occurs here: "gone" is not in the library, "flat" has no width, and
    // other groups get no tile id. With the null override on aasteen.2.3, no aasteen-2 layer is
    // expected either.
    const tileIds: Record<string, string> = {
      "band-3": "ring",
      centre: "ring",
      "ring-1": "gone",
      "pocket-fill": "flat",
    };
    const tiles = [ringTile(), { ...ringTile(), id: "flat", widthUnits: 0 }];
    const rest = { includeOutlines: true, laneOverrides: { "aasteen.2.3": null } };
    const { sheet, built } = drawSet({ shalwarPeaks: 1 }, tiles, (group) => tileIds[group], rest);
    expect(namesOf(sheet)).toEqual(["jeeg-centre", "aasteen-1", "shalwar-1", "shalwar-2", "outlines"]);
    expect(sheet.layers.map(({ stroke }) => stroke)).toEqual([undefined, undefined, undefined, undefined, true]);
    expect(itemsOf(sheet, "outlines")).toHaveLength(built.parts.length + 2 * built.lanes.length);
  });

  test("of two tiles with one id the later is drawn", () => {
    const { sheet } = drawSet({}, [ringTile(), tileOf("ring", 100)], () => "ring");
    expect(sheet.layers).toEqual([]);
  });

  test("the pocket's cap is cut out of the yoke's strips", () => {
    const sheet = allOf(solidTile());
    // The probes come in pairs on either side of the cap's edge, 2 units from the apex and 3 from
    // the side.
    const yoke = inkOf(["jeeg-left", "jeeg-centre"].flatMap((name) => itemsOf(sheet, name)));
    // The cap's apex is at (292, 392), and its side passes through (175, 470).
    expect(points(292, 390, 292, 394, 172, 470, 178, 470).map(yoke)).toEqual([true, false, true, false]);
  });
});

describe("caches", () => {
  test("a draft has no corner patches, and takes none from the sheet that follows it", () => {
    const { built, state } = drawSet({}, [], () => "ring");
    const library = { tiles: [ringTile()] };
    const patchesIn = (draft: boolean) =>
      itemsOf(renderSheet(built, state, library, { draft }), "jeeg-left").filter(
        (item) => item instanceof PathItem && item.rings,
      );
    // The draft must be drawn first. Both calls share the geometry, state and tile, so the draft
    // flag is all that separates their lane keys, and without it the second call would return the
    // draft's strips.
    expect(patchesIn(true)).toEqual([]);
    expect(patchesIn(false)).not.toEqual([]);
  });

  test("a change draws again only what it moved", () => {
    // Both drawings need the same tile object, because a second one would get its own uid and miss
    // the cache everywhere. Items are then compared by identity, not by content.
    const tile = ringTile();
    const [before, after] = [allOf(tile), allOf(tile, { daamanLaneWidth: 20 })];
    const isKept = (name: string) => itemsOf(after, name).every((item, i) => item === itemsOf(before, name)[i]);
    expect(["jeeg-left", "pendul", "aasteen-1", "daaman"].map(isKept)).toEqual([true, true, true, false]);
  });

  test("a redrawn tile does not inherit the corners of its old drawing", () => {
    const inMiddle = "M100 0 L200 0 L200 100 L100 100 Z";
    const atEnds = "M0 0 L50 0 L50 100 L0 100 Z M250 0 L300 0 L300 100 L250 100 Z";
    // This drawing only fills the caches. Keys that held the tile's id would hand its strips to
    // the next tile called "12", whose ink lies at the ends instead of the middle.
    allOf(tileOf("12", 300, inMiddle));
    expect(exportSvg(allOf(tileOf("12", 300, atEnds)))).toBe(exportSvg(allOf(tileOf("never drawn", 300, atEnds))));
  });

  test("a memo keeps what is asked for, and forgets the rest by count or by weight", () => {
    const computed = (memo: Memo2<undefined>, keys: string) => {
      const misses: string[] = [];
      // The computed value is undefined, so a hit has to be recognised by its key. With room for
      // 2, c starts a new generation and a is carried over from the old one. By the time b
      // returns, two generations have ended without it, and it is computed again.
      for (const key of keys) memo.get(key, () => void misses.push(key));
      return misses.join("");
    };
    expect(computed(new Memo2(2), "abcadeab")).toBe("abcdeb");
    expect(computed(new Memo2(100, () => 0.5), "abcadeab")).toBe("abcdeb");
  });
});

test("an item's path data lists raw data, copies and rings, and is shared by its clipped forms", () => {
  const pp = [{ ops: ["M", "L", "Z"], nums: [0, 0, 1, 1] }] as const;
  const aff = [{ pp, ms: [1, 0, 0, 1, 0, 0, 2, 0, 0, 2, 5, 0] }];
  const item = new PathItem(undefined, { raw: "M9 9 Z", aff, rings: [[0, 0, 1.005, 0, 1 / 3, 1]] });
  const clipped = item.withClip(points(0, 0)).withClip(points(1, 1));
  // The second matrix doubles the path and moves it by 5, which turns L1 1 into L7 2. Ring numbers
  // are rounded to two decimals.
  expect(clipped.d).toBe("M9 9 Z M0 0 L1 1 Z M5 0 L7 2 Z M0 0 L1 0 L0.33 1 Z");
  expect(clipped.base).toBe(item);
});

test("the choice of corners gives the cap on stretching", () => {
  // Choices are rounded and then clamped to the list: 1.5 becomes 2, 7 is held at 2 and -1 at 0.
  // Undefined and NaN fall back to choice 1, which is 0.15.
  expect([0.4, 1.5, 7, -1, undefined, NaN].map((choice) => cornerFitCap(choice))).toEqual([
    0.08, 0.5, 0.5, 0.08, 0.15, 0.15,
  ]);
});

describe("over generated parameters", () => {
  const makeTiles = () => [ringTile(), sawTile(), tileOf("long", 900, "M225 0 L450 100 L0 100 Z"), solidTile()];
  const known = makeTiles();
  const draw = (params: ParamMap, tiles: EngineTile[], seed: number) =>
    drawSet(params, tiles, (group) => tiles[(seed + group.charCodeAt(group.length - 1)) % 4]!.id, {
      includeOutlines: true,
    });

  test("every number of the drawing is finite", { timeout: 120_000 }, () => {
    fc.assert(
      fc.property(anyParams, fc.nat(3), (params, seed) => {
        const svg = exportSvg(draw(params, known, seed).sheet);
        // The last alternative finds exponents such as 1e-7. A failure shows the text that
        // matched.
        expect(svg.match(/NaN|Infinity|undefined|\de/)?.[0]).toBeUndefined();
      }),
      { numRuns: 200 },
    );
  });

  test("the right half of the yoke is laid out like the left", { timeout: 120_000 }, () => {
    fc.assert(
      fc.property(anyParams, fc.constantFrom(...known), (params, tile) => {
        const { lanes } = build(params);
        const phasesOf = (side: string) =>
          lanes
            .filter(({ id }) => id.startsWith(`jeeg.${side}`))
            .flatMap((lane) => layoutLane(lane, tile, 1, cornerFitCap(params.cornerFit))?.segs ?? [])
            .map(({ knots }) => Math.cos(2 * Math.PI * knots[0]!.psi));
        // The cosine is the same for a phase, its negative and whole turns away from it, so 0.2,
        // 0.8 and 1.2 count as equal. A mirrored lane may run through its repeat backwards.
        expect(phasesOf("R")).toEqual(phasesOf("L").map((phase) => expect.closeTo(phase)));
      }),
      { numRuns: 200 },
    );
  });

  test("what was drawn before makes no difference", { timeout: 120_000 }, () => {
    fc.assert(
      fc.property(anyParams, anyParams, fc.nat(3), fc.nat(7), (params, other, seed, offset) => {
        // A set that shares most of its values leaves entries whose keys are nearly the same.
        const similar = Object.entries(params).map(([key, value], i) => [key, i % 8 === offset ? other[key] : value]);
        draw(Object.fromEntries(similar), known, seed);
        // The known tiles can reuse what earlier runs left behind, while newly made ones have new
        // uids and so draw their lanes, stamps and fills afresh.
        const [warm, cold] = [known, makeTiles()].map((tiles) => exportSvg(draw(params, tiles, seed).sheet));
        expect(warm === cold).toBe(true);
      }),
      { numRuns: 50 },
    );
  });
});
