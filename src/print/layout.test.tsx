import { renderToStaticMarkup } from "react-dom/server";
import { describe, expect, test } from "vitest";
import type { PrintDocument, PrintDocumentOf } from "#bridge/print-job.ts";
import { samplePapers } from "#bridge/testing/sample-papers.ts";
import { jobDocksItsFooter } from "#print/footer-dock.ts";
import { layoutOne } from "#print/layout.tsx";
import { printsTaxInvoiceTitle } from "#print/layouts/receipt-rules.ts";
import { tagTypeFor } from "#print/layouts/tag-type.ts";
import { printDirectionOf, resolvePrintLanguage } from "#shared/printing/print-strings.ts";

type Receipt = PrintDocumentOf<"customer_receipt">;
const { job, receipt, line, workTicket, slip, design, productTag, fiscal } = samplePapers("en");

function laidOut(paper: PrintDocument, uiLanguage: "fa" | "ur" = "ur"): HTMLElement {
  const language = resolvePrintLanguage(uiLanguage);
  const root = document.createElement("div");
  root.innerHTML = renderToStaticMarkup(layoutOne(paper, language, printDirectionOf(language)));
  return root;
}
/** Returns the text of each match, with its children separated by a bar. */
const textsOf = (paper: PrintDocument, selector: string) =>
  [...laidOut(paper).querySelectorAll(selector)].map((row) =>
    row.matches("tr, .total-line") ? [...row.children].map((cell) => cell.textContent).join("|") : row.textContent,
  );

const totals = { grossTotal: "100", payable: "118", amountPaid: "18", balanceDue: "82" };
const invoice = {
  buyerName: "Noor",
  rate: "18%",
  lines: [{ excl: "40", tax: "7", total: "47" }],
  excl: "100",
  tax: "18",
  total: "118",
};
const taxSummary = { rate: "18%", tax: "18" };
const provisional = { ...receipt.heading, identity: { registered: false, notice: "Soon" } } as const;

describe("the totals", () => {
  const ROWS = ".totals tr, .total-line, .roll-totals > .total-note, .letter-totals > .total-note";
  const byRate = [taxSummary, { rate: "5%", tax: "2" }];
  const afterDiscount = { excl: "90", tax: "16" };
  const [GROSS, TAX, EXCL] = ["Subtotal|100", "Sales tax 18%|18", "Value excl. tax|100"];
  const DECLARED = ["Value excl. tax|90", "Sales tax 18%|16"];

  test.each<[string, Partial<Receipt>, Record<"a5" | "roll80" | "letter", string[]>]>([
    ["tax on top", { taxSummary }, { a5: [GROSS, TAX], roll80: [EXCL, TAX], letter: [GROSS, TAX] }],
    [
      "two rates after a discount",
      { taxSummary: { rate: "", tax: "20", excl: "90", byRate }, totals: { ...totals, discount: "10" } },
      {
        a5: [GROSS, "Discount|10", "Value excl. tax|90", TAX, "Sales tax 5%|2"],
        roll80: [GROSS, "Discount|10", "Value excl. tax|90", TAX, "Sales tax 5%|2"],
        letter: [GROSS, "Discount|10", TAX, "Sales tax 5%|2"],
      },
    ],
    ["an invoice", { salesTaxInvoice: invoice }, { a5: [], roll80: [EXCL, TAX], letter: [GROSS] }],
    [
      "an invoice of prices with tax and without",
      {
        lines: [
          { ...line(1), lineTotal: "47" },
          { ...line(2), lineTotal: "53" },
        ],
        taxSummary,
        salesTaxInvoice: { ...invoice, lines: [...invoice.lines, { excl: "53", tax: "18", total: "71" }] },
      },
      { a5: [GROSS, TAX], roll80: [GROSS, TAX], letter: [GROSS, TAX] },
    ],
    [
      "a discounted invoice",
      { salesTaxInvoice: { ...invoice, afterDiscount } },
      { a5: DECLARED, roll80: DECLARED, letter: [GROSS] },
    ],
  ])("list the rows before the total on every paper, with %s", (_, tax, expected) => {
    for (const paper of ["a5", "roll80", "letter"] as const) {
      const rows = textsOf({ ...receipt, totals, ...tax, paper }, ROWS);
      expect(rows).toEqual([...expected[paper], "Total|118", "Paid|18", "Balance due|82"]);
    }
  });

  test.each([
    ["a5", ["Paid|18"]],
    ["roll80", ["Paid|18", "Card"]],
    ["letter", ["Paid · Card|18"]],
  ] as const)("on %s are followed by included tax, cash rounding and the payment method", (paper, paid) => {
    const taxed = {
      ...receipt,
      paper,
      taxIncluded: [taxSummary],
      totals: { ...totals, cashRounding: "2", paidVia: "Card" },
    };
    expect(textsOf(taxed, ROWS).slice(2, -1)).toEqual(["Includes sales tax 18%: 18", "Cash rounding|2", ...paid]);
  });
});

test("an invoice's columns replace quantity and price, and a line that it lacks keeps its own total", () => {
  const description = [{ values: ["Suit", "Suit"] }];
  const lines = [
    { ...line(1), description, quantity: "2" },
    { ...line(2), description, cancelled: true },
  ];
  expect(textsOf({ ...receipt, lines, salesTaxInvoice: invoice }, ".lines tr").slice(1, 5)).toEqual([
    "SALES TAX INVOICEBuyer: Noor",
    "#|Description|Excl. tax|Tax 18%|Amount",
    "1|Suit + Suit× 2 @ 4,750|40|7|47",
    "2|Suit + Suit — Cancelled|||4,750",
  ]);
});

test.each<[Partial<Receipt>, boolean]>([
  [{}, false],
  [{ taxSummary }, false],
  [{ salesTaxInvoice: invoice }, true],
  [{ taxWording: "vat" }, false],
  [{ taxWording: "vat", taxSummary }, true],
  [{ taxWording: "vat", taxIncluded: [taxSummary] }, true],
  [{ salesTaxInvoice: invoice, notTaxInvoice: true }, false],
  [{ salesTaxInvoice: invoice, heading: provisional }, false],
])("a receipt is titled a tax invoice only when it is one (%#)", (change, isTitled) => {
  expect(printsTaxInvoiceTitle({ ...receipt, ...change })).toBe(isTitled);
});

test.each<[string, Partial<Receipt>, string[]]>([
  ["the Emirates", { taxWording: "vat", taxIncluded: [taxSummary] }, ["TAX INVOICE", "فاتورة", "TRN", "Includes VAT"]],
  ["Pakistan", { salesTaxInvoice: invoice }, ["SALES TAX INVOICE", "STRN", "Excl. tax"]],
  ["Pakistan's FBR block", { fiscal: { ...fiscal, methods: ["cash"] } }, ["Payment Cash", "FBR invoice no."]],
])("in %s the words of tax law do not follow the language of whoever prints", (_country, change, words) => {
  for (const paper of ["a5", "roll80"] as const) {
    const text = laidOut({ ...receipt, ...change, taxRegistration: { strn: "100" }, paper }, "fa").textContent;
    for (const word of words) expect(text).toContain(word);
    expect(text).toContain("مشتری");
  }
});

test("the fiscal block names its kind, and an offline one has the USIN and no code", () => {
  const final = { ...fiscal, kind: "final", methods: [], refs: ["A-1", "A-2"] } satisfies typeof fiscal;
  expect(textsOf({ ...receipt, fiscal: final }, ".fiscal")[0]).toMatch(
    /Payment Mixed.*Advance invoices: A-1 A-2.*FBR final invoice no/,
  );
  const offline = {
    ...slip,
    fiscal: { ...fiscal, kind: "credit", refs: ["A-1"], standing: { state: "offline" } },
  } satisfies PrintDocument;
  expect(textsOf(offline, ".fiscal")[0]).toMatch(
    new RegExp(`Card \\+ Cash.*Against invoices: A-1.*USIN: ${fiscal.usin} · `),
  );
  expect(textsOf(offline, ".qr-fbr")).toEqual([]);
});

test("a ticket shows the order's money in a line, or with the garment's price in a grid", () => {
  const orderTotals = { ...totals, amountPaidIncludingRounding: "20" };
  expect(textsOf({ ...workTicket, orderTotals }, ".money-flow .money-value")).toEqual(["100", "118", "20", "82"]);
  expect(textsOf({ ...workTicket, orderTotals, garmentPrice: "59" }, ".money-grid .money-value")).toEqual([
    "118",
    "59",
    "20",
    "82",
  ]);
});

test("on a Persian paper a value without letters reads right to left, but a phone never does", () => {
  const heading = { ...receipt.heading, takenAt: "1 - 2", takenBy: "K-104" };
  const isolates = [...laidOut({ ...receipt, heading }, "fa").querySelectorAll("bdi")];
  const directionOf = (text: string) => isolates.find((one) => one.textContent === text)?.getAttribute("dir");
  expect(["1 - 2", "K-104", "0912 345 6789"].map(directionOf)).toEqual(["rtl", "auto", null]);
});

test("a note keeps its typed lines, each in its own direction", () => {
  const notes = "آستین راست کوتاه\r\ncollar like the sample\n2 - 3";
  const note = laidOut({ ...workTicket, notes }, "fa").querySelector(".notes")!;
  for (const lineBreak of note.querySelectorAll("br")) lineBreak.replaceWith("|");
  expect(note.textContent).toBe("یادداشت: آستین راست کوتاه|collar like the sample|2 - 3");
  expect([...note.querySelectorAll("bdi")].map((line) => line.getAttribute("dir"))).toEqual(["auto", "auto", "rtl"]);
});

test("a buyer's tax number is isolated from its Persian label", () => {
  const paper = laidOut({ ...receipt, salesTaxInvoice: { ...invoice, buyerNtn: "1234567-8" } }, "fa");
  expect(paper.querySelector(".buyer")?.textContent).toMatch(/ \u20681234567-\u20608\u2069$/);
});

test("a barcode that would scan as another text is refused", () => {
  expect(() => laidOut({ ...slip, code: { value: "T3-۰۰۴۶" } })).toThrow("A Code 128 barcode cannot hold");
});

test.each<[PrintDocument[], boolean]>([
  [[receipt, workTicket, slip], true],
  [[receipt, { ...workTicket, businessLine: "sareeg" }], false],
  [[{ ...receipt, paper: "roll80" }], false],
  [[{ ...receipt, paper: "letter" }], false],
  [[receipt, design], false],
])("a job docks its foot only when every document does (%#)", (documents, docks) => {
  expect(jobDocksItsFooter(job(...documents))).toBe(docks);
});

test.each([
  [{}, 4.4, false],
  [{ productName: "n".repeat(19) }, 4.4, false],
  [{ productName: "n".repeat(20) }, 4.292, true],
  [{ productName: "n".repeat(25), price: { now: "1" } }, 3.366, false],
  [{ productName: "n".repeat(26), price: { now: "1" }, label: "" }, 2.418, true],
  [{ ...productTag, productName: "n".repeat(99) }, 1.973, false],
  [{ ...productTag, brandName: "b", label: "l", taxNote: "t" }, 1.281, false],
])("a tag's type is as large as its lines allow (%#)", (lines, baseMm, twoLineName) => {
  const { kind, paper, count, barcode } = productTag;
  expect(tagTypeFor({ kind, paper, count, barcode, ...lines })).toEqual({ baseMm, twoLineName });
});
