/*
 * Checks how a queue's options and driver text become a paper size in micrometres, and how a size
 * becomes a media name again.
 */
import { expect, test } from "vitest";
import { defaultPaper, mediaOf } from "#main/shell/chromium/paper.ts";

/**
 * RP80 is 227 by 850 points; 227 × 25,400 / 72 rounds to 80,081 micrometres, so that row expects
 * no even 80,000.
 */
const ROLL_DRIVER = '*DefaultPageSize: RP80\n*PaperDimension A4/A4: "595 842"\n*PaperDimension RP80/Roll: "227 850"';

test.each([
  ["", "*DefaultPageSize: A5", [148_000, 210_000]],
  ["media=unknown", "*DefaultPageSize: Custom.80x297mm", [80_000, 297_000]],
  ["copies=1", ROLL_DRIVER, [80_081, 299_861]],
  ["copies=1 media=om_receipt_80x200mm", ROLL_DRIVER, [80_000, 200_000]],
  ["PageSize=w144h72", "", [50_800, 25_400]],
  ["", "", [210_000, 297_000]],
])("the default paper size is read from the queue's options %j and driver %j", (options, driver, [width, height]) => {
  expect(defaultPaper({ options, driver })).toEqual({ width, height });
});

test("only the usual sizes have names", () => {
  expect(mediaOf({ width: 210_000, height: 297_000 })).toBe("A4");
  expect(mediaOf({ width: 50_000, height: 48_000 })).toBe("Custom.50x48mm");
});
