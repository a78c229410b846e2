import { expect, test } from "vitest";
import { fitPrintJob } from "#bridge/fit-print-job.ts";
import { LOGO_DATA_URL_LIMIT, printJobSchema } from "#bridge/print-job.ts";
import { samplePapers } from "#bridge/testing/sample-papers.ts";

const { job, receipt, line, workTicket, productTag, pieceTag, slip, fiscal } = samplePapers("en");
const times = <T>(length: number, value: T) => Array.from({ length }, () => value);
const refusedAt = (...documents: unknown[]) =>
  printJobSchema.safeParse({ ...job(), documents }).error?.issues.map(({ path }) => path.slice(2).join(".")) ?? [];

test.each([
  [{ ...receipt, notes: "x".repeat(2000) }, []],
  [{ ...receipt, notes: `${"😀".repeat(1000)}x` }, ["notes"]],
  [{ ...receipt, notTaxInvoice: false }, ["notTaxInvoice"]],
  [{ ...receipt, paper: "tag50x25" }, ["paper"]],
  [{ ...productTag, paper: "a4" }, ["paper"]],
  [{ ...pieceTag, pieces: [], total: 1000 }, ["total", "pieces"]],
  [{ ...slip, comingBack: [], goingOut: [] }, ["comingBack"]],
  [
    { ...workTicket, heading: { ...workTicket.heading, identity: { registered: true, printedNumber: "1" } } },
    ["heading.identity.barcode"],
  ],
])("a job is fitted to the format's limits (%#)", (document, fields) => {
  expect(refusedAt(document)).toEqual(fields);
});

test("overlong texts, lists and logos are cut, and the input is not mutated", () => {
  const row = { values: times(31, "y".repeat(2001)) };
  const heading = { ...workTicket.heading, logoDataUrl: "x".repeat(LOGO_DATA_URL_LIMIT + 1) };
  const overlong = job({ ...workTicket, heading, rows: times(61, row), notes: "😀".repeat(1500) }, receipt);

  const [fitted, untouched] = fitPrintJob(overlong).documents;
  expect(refusedAt(fitted)).toEqual([]);
  expect(fitted).toMatchObject({
    rows: times(60, { values: times(30, `${"y".repeat(1999)}…`) }),
    notes: `${"😀".repeat(999)}…`,
  });
  expect(fitted).not.toHaveProperty("heading.logoDataUrl");
  expect(untouched).toEqual(receipt);
  expect(row.values).toHaveLength(31);
});

test("lines, documents, codes and fiscal numbers are never cut", () => {
  const heading = { ...receipt.heading, trackingCode: { value: "t".repeat(257) } };
  const wrong = { ...receipt, heading, lines: times(501, line(1)), fiscal: { ...fiscal, usin: "u".repeat(65) } };
  expect(fitPrintJob(job(wrong))).toEqual(job(wrong));
  expect(fitPrintJob(job(...times(502, productTag))).documents).toHaveLength(502);
});
