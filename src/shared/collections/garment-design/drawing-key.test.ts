import { expect, test } from "vitest";
import { cyrb53, drawingKeyOf } from "#shared/collections/garment-design/drawing-key.ts";

// Values published with the hash.
test.each([
  ["a", "1c2ba782c97901"],
  ["b", "1eda5bc254d2bf"],
  ["revenge", "0e64cc3b748385"],
])("%s has its known hash", (text, hash) => {
  expect(cyrb53(text)).toBe(hash);
});

test("the key follows what is drawn, not the order in which it is listed", () => {
  const state = {
    templateId: "kurta",
    params: { length: 1000, chest: 500 },
    groupAssignments: { hem: "tile-1", collar: null },
  };
  const tiles = [
    { id: "tile-2", widthUnits: 2, heightUnits: 1, paths: ["M0 0L1 1"] },
    { id: "tile-1", widthUnits: 1, heightUnits: 1, paths: ["M0 0L2 2"] },
  ];
  const key = drawingKeyOf("set", state, 3, tiles);

  const reordered = {
    ...state,
    params: { chest: 500, length: 1000 },
    groupAssignments: { collar: null, hem: "tile-1" },
    linkMap: {},
  };
  expect(drawingKeyOf("set", reordered, 3, tiles.toReversed())).toBe(key);

  expect(drawingKeyOf("set", { ...state, groupAssignments: { hem: "tile-1" } }, 3, tiles)).not.toBe(key);
  expect(drawingKeyOf("set", { ...state, includeOutlines: false }, 3, tiles)).not.toBe(key);
  expect(drawingKeyOf("set", state, 4, tiles)).not.toBe(key);
});
