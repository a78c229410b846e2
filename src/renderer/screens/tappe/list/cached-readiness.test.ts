import { expect, test } from "vitest";
import { aSet, aTile, fixed } from "#pattern/testing/documents.ts";
import { cachedReadiness } from "#ui/screens/tappe/list/cached-readiness.ts";

test("a verdict is kept for equal lists, and made again when the set or a tile changes", () => {
  const tile = aTile("rose");
  const set = aSet({ groupBindings: [fixed("ring-1", "rose")] });
  const verdict = cachedReadiness(set, [tile], []);
  expect(cachedReadiness(set, [tile], [])).toBe(verdict);
  expect(cachedReadiness(aSet(), [tile], []).unboundGroups).toBe(verdict.unboundGroups + 1);
  expect(cachedReadiness(set, [aTile("rose", { active: false })], []).codesWithoutTile).toBe(1);
});
