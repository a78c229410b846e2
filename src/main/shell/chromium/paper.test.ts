import { expect, test } from "vitest";
import { defaultPaper, mediaOf } from "#main/shell/chromium/paper.ts";

test.each([
  ["PageSize/Media Size: *A5 A4", { width: 148_000, height: 210_000 }],
  [
    "Duplex/2-Sided: *None\nmedia/Media Size: iso_a4_210x297mm *om_receipt_80x297mm",
    { width: 80_000, height: 297_000 },
  ],
  ["PageSize/Media Size: w72h72 *w144h72", { width: 50_800, height: 25_400 }],
  ["PageSize/Media Size: *Custom.WIDTHxHEIGHT", { width: 210_000, height: 297_000 }],
  ["", { width: 210_000, height: 297_000 }],
])("a printer that says %j starts from its own paper", (options, size) => {
  expect(defaultPaper(options)).toEqual(size);
});

test("only the usual sizes have names", () => {
  expect(mediaOf({ width: 210_000, height: 297_000 })).toBe("A4");
  expect(mediaOf({ width: 50_000, height: 48_000 })).toBe("Custom.50x48mm");
});
