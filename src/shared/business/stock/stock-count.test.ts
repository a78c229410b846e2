import { expect, test } from "vitest";
import { countSectionNameKey } from "#shared/business/stock/stock-count.ts";

test("count sections that read alike are one", () => {
  expect(countSectionNameKey("  Back \t Room ")).toBe(countSectionNameKey("back room"));
});
