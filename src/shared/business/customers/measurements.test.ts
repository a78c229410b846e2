import { expect, it } from "vitest";
import { formatMeasurement, parseMeasurementEntry } from "#shared/business/customers/measurements.ts";

it.each([
  ["", "empty"],
  ["  ", "empty"],
  [".", "partial"],
  ["12.", 12],
  ["۱۲٫۵", 12.5],
  ["12 ", "partial"],
  ["12 3", "partial"],
  ["3/", "partial"],
  ["3/08", "refused"],
  ["12 9/8", "partial"],
  ["9/8", 1.125],
  ["12 3/8", 12.375],
  ["1/3", 0.3333],
  ["12 ½", 12.5],
  ["¾", 0.75],
  ["-1", "refused"],
  ["1e3", "refused"],
  ["1.2.3", "refused"],
  ["1/2/3", "refused"],
  [" 12", "refused"],
  ["9".repeat(22), "refused"],
  ["9".repeat(400), "refused"],
])("reads %j as %s", (text, expected) => {
  const entry = parseMeasurementEntry(text);
  expect(entry.kind === "value" ? entry.value : entry.kind).toBe(expected);
});

it("formats inches as reduced eighths and other units unchanged, and parses the result back", () => {
  const written = [12.375, 12.5, 0.375, 2, 12.3333, -1.5].map((value) => formatMeasurement(value, "fraction"));
  expect(written).toEqual(["12 3/8", "12 1/2", "3/8", "2", "12.3333", "-1.5"]);
  expect(parseMeasurementEntry("12 3/8")).toEqual({ kind: "value", value: 12.375 });
  expect(formatMeasurement(12.5, "decimal")).toBe("12.5");
});
