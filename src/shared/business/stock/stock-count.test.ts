/*
 * Checks that outer spaces, a tab between words and capitals leave the key unchanged.
 */
import { expect, test } from "vitest";
import { countSectionNameKey } from "#shared/business/stock/stock-count.ts";

test("count section names that differ only in spacing or case are the same", () => {
  expect(countSectionNameKey("  Back \t Room ")).toBe(countSectionNameKey("back room"));
});
