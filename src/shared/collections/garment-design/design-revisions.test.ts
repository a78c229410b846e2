import { expect, test } from "vitest";

import {
  garmentDesignChanged,
  type GarmentDesignContent,
  isGarmentDesignWithinSize,
  latestGarmentDesign,
  nextGarmentDesignRevision,
} from "#shared/collections/garment-design/design-revisions.ts";

test("revisions count up from the highest, and the first design of a garment is the first revision", () => {
  expect(nextGarmentDesignRevision([])).toBe(1);
  expect(nextGarmentDesignRevision([2, 5, 1])).toBe(6);
  expect(latestGarmentDesign([{ designRevision: 2 }, { designRevision: 5 }])).toEqual({ designRevision: 5 });
  expect(garmentDesignChanged(latestGarmentDesign([]), "key")).toBe(true);
  expect(garmentDesignChanged({ drawingKey: "key" }, "key")).toBe(false);
});

test("a design that fits when it is captured fits as a document", () => {
  const design = (pathLength: number): GarmentDesignContent => ({
    setId: "set",
    setName: "Set",
    templateId: "kurta",
    templateVersion: 1,
    state: {
      params: [],
      groupAssignments: [],
      linkMap: [],
      includeOutlines: false,
      unit: "mm",
      exportOptions: { infoBlock: false, cropMarks: false, workspaceGuides: false },
      locked: [],
    },
    tiles: [{ id: "t", code: "1", kind: "strip", widthUnits: 1, heightUnits: 1, paths: ["M".repeat(pathLength)] }],
    codes: [],
    drawingKey: "0".repeat(14),
  });
  const largest = 1_200_000 - JSON.stringify(design(0)).length;
  expect(isGarmentDesignWithinSize(design(largest))).toBe(true);
  expect(isGarmentDesignWithinSize(design(largest + 1))).toBe(false);
  const document = { ...design(largest), id: "design", orderId: "order", createdByName: "Sara" };
  expect(isGarmentDesignWithinSize(document)).toBe(true);
});
