/*
 * Checks small helpers of the builder that share no state: ruler steps, strip detection, name and
 * path cleaning, and the counted installation of stylesheets.
 */
import { expect, it } from "vitest";
import { rulerStep } from "#ui/builder/canvas/constants.ts";
import { safe } from "#ui/builder/export/file-names.ts";
import { isImageFile, leaf, PATH_OK, stem } from "#ui/builder/library/constants.ts";
import { fallbackTiles } from "#ui/builder/library/fallback-tiles.ts";
import { installStyles } from "#ui/builder/stylesheet.ts";
import { isStripRepeat } from "#ui/builder/tile-kind.ts";

// Each row holds the scale, the unit, and the expected major and minor values.
it.each([
  [1, "mm", 100, 5],
  [80, "mm", 1, 1],
  [0.05, "mm", 2000, 2],
  [0.01, "cm", 200, 2],
  [3, "in", 1, 8],
] as const)("marks a ruler at %d px per mm in %s", (scale, unit, major, minor) => {
  expect(rulerStep(scale, unit)).toEqual({ major, minor });
});

// `cut` keeps the metadata of the whole tile but not its width, so it is no strip. Without
// metadata it counts as one, and a declared kind overrides the measurement either way.
it("recognises a strip by its declared kind, or else by its being one whole repeat", () => {
  const whole = fallbackTiles()[0]!;
  const cut = { ...whole, widthUnits: 39 };
  const tiles = [
    whole,
    cut,
    { ...cut, meta: undefined },
    { ...cut, kind: "strip" },
    { ...whole, kind: "motif" },
  ] as const;
  expect(tiles.map(isStripRepeat)).toEqual([true, false, true, true, false]);
});

it("cleans and validates untrusted names and paths", () => {
  // Persian digits are outside `\w`, so they turn into a hyphen, which is then trimmed away.
  // "../x" becomes "-x" and then "x".
  expect([" AB-12 / 7 ", "///", "۱۲۳", "../x"].map(safe)).toEqual(["AB-12-7", "", "", "x"]);
  expect([leaf("a\\b/c/"), leaf(""), stem("d/a.b.png"), stem("a.")]).toEqual(["c", "", "a.b", "a."]);
  expect(["A.JPG", "a.tif", "a.gif"].map((name) => isImageFile({ name }))).toEqual([true, true, false]);
  expect(["M0 0L1e-3,2.5Z", "m0 0", "M0 0Q1 1", '"/>', ""].filter((path) => PATH_OK.test(path))).toHaveLength(1);
});

it("keeps a root's stylesheet until its last builder has gone", () => {
  const root = document.createElement("div").attachShadow({ mode: "open" });
  const [first, second] = [installStyles(root), installStyles(root)];
  first();
  // Releasing twice must count once, or the sheet would vanish while the second builder still uses
  // it.
  first();
  expect(root.adoptedStyleSheets).toHaveLength(1);
  second();
  expect(root.adoptedStyleSheets).toHaveLength(0);
  // A root that has lost its sheet must be able to get it again.
  installStyles(root);
  expect(root.adoptedStyleSheets).toHaveLength(1);
});
