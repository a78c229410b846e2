import { expect, it } from "vitest";
import { formatMeasurement, parseMeasurementEntry } from "#shared/business/customers/measurements.ts";

it("formats inches as reduced eighths and other units unchanged, and parses the result back", () => {
  const written = [12.375, 12.5, 0.375, 2, 12.3333, -1.5].map((value) => formatMeasurement(value, "fraction"));
  expect(written).toEqual(["12\u00A03/8", "12\u00A01/2", "3/8", "2", "12.3333", "-1.5"]);
  expect(parseMeasurementEntry("12\u00A03/8", "US")).toEqual({ kind: "value", value: 12.375 });
  expect(formatMeasurement(12.5, "decimal")).toBe("12.5");
});
