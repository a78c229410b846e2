import { expect, test } from "vitest";
import { validateShelfLayout } from "#shared/business/workshop/shelf-layout.ts";

test("a shelf layout is validated, and each problem has its message", () => {
  const alpha = (count: number) => ({ kind: "alpha", count }) as const;
  const numeric = (count: number) => ({ kind: "numeric", count }) as const;
  expect(validateShelfLayout({ rows: alpha(26), columns: numeric(26) })).toEqual([]);
  expect(validateShelfLayout({ rows: alpha(26), columns: alpha(26), separator: "-" })).toEqual([]);
  expect(validateShelfLayout({ rows: alpha(0), columns: alpha(27), separator: "" })).toEqual([
    "Row count must be at least 1.",
    "A lettered axis cannot exceed 26 positions (A–Z). Use numbers for the columns instead.",
    'Both axes are alpha, so a separator is required to keep labels unambiguous (e.g. "A-B" rather than "AB").',
  ]);
  expect(validateShelfLayout({ rows: numeric(27), columns: numeric(26), separator: "/" })).toEqual([
    "Separator should be a hyphen — other punctuation is discouraged in bin codes.",
    "A grid cannot exceed 676 bins, and this one describes 702. Use fewer rows or columns.",
  ]);
});
