/*
 * Checks how design revisions are numbered, when a capture counts as changed and the exact size
 * limit of a design.
 */
import { expect, test } from "vitest";
import {
  garmentDesignChanged,
  isGarmentDesignWithinSize,
  nextGarmentDesignRevision,
} from "#shared/collections/garment-design/design-revisions.ts";

test("revisions count up from the highest, and the first design of a garment is the first revision", () => {
  expect(nextGarmentDesignRevision([])).toBe(1);
  // The highest number decides, not the last or the count: 5 gives 6.
  expect(nextGarmentDesignRevision([2, 5, 1])).toBe(6);
  expect(garmentDesignChanged(undefined, "key")).toBe(true);
  expect(garmentDesignChanged({ drawingKey: "key" }, "key")).toBe(false);
});

test("a design has to fit into one push", () => {
  // The JSON around the key takes 17 characters, so a length of 1,200,000 needs 1,199,983 zeros,
  // none of which is escaped.
  const ofLength = (length: number) => ({ drawingKey: "0".repeat(length - '{"drawingKey":""}'.length) });
  expect(isGarmentDesignWithinSize(ofLength(1_200_000))).toBe(true);
  // One character over the limit is refused, which shows that the limit itself is still allowed.
  expect(isGarmentDesignWithinSize(ofLength(1_200_001))).toBe(false);
});
