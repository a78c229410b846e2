import { expect, test } from "vitest";
import { tappePathProblem } from "#shared/business/tappe/path-data.ts";

test.each(["M0 0", "M 0,0 L10 10 20,20 Z", "M-1-2L.5.5C1e1 2E+1 3e-1 4 5 6\r\n\tZ M1. 2", "M10000000 -10000000"])(
  "%j is a path",
  (path) => {
    expect(tappePathProblem(path)).toBeUndefined();
  },
);

const UNEXPECTED = (character: string) =>
  `Unexpected character "${character}" — only absolute M, L, C, Z and numbers are allowed.`;

test.each<[unknown, string, number]>([
  [undefined, "Path data must be text.", 0],
  ["", "Path data is empty.", 0],
  [" ,\n", "Path data has no commands.", 0],
  ["M".padEnd(200_001), "A path may be at most 200000 characters.", 200_000],
  [" L1 2", "A path must start with M.", 1],
  ["1 2", "A path must start with M.", 0],
  ["M1 2l3 4", UNEXPECTED("l"), 4],
  ["M1 2 -L3 4", UNEXPECTED("-"), 5],
  ["M1 .", UNEXPECTED("."), 3],
  ["M1 2🧵", UNEXPECTED("🧵"), 4],
  ["M1 2e+", "A number’s exponent has no digits.", 3],
  ["M1 10000000.5", "A coordinate is out of range.", 3],
  ["M1 1e999", "A coordinate is out of range.", 3],
  ["M1 2Z3", "Z takes no numbers.", 5],
  ["M1 2 3", "M needs 2 numbers per point.", 6],
  ["M1 2C1 2 3 4 5Z", "C needs 6 numbers per point.", 14],
  ["M1 2LZ", "L needs 2 numbers per point.", 5],
])("%j is refused: %s", (path, reason, at) => {
  expect(tappePathProblem(path)).toEqual({ reason, at });
});

// An expression that backtracks would need longer than a test may take.
test("a path of 200,000 characters is validated in one pass", () => {
  expect(tappePathProblem(`M0 0${"L-123.45,678.9".repeat(14_000)}`)).toBeUndefined();
});
