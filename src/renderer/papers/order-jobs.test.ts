import * as fc from "fast-check";
import { expect, test } from "vitest";
import { fitPrintJob } from "#bridge/fit-print-job.ts";
import { type PrintJob, printJobSchema } from "#bridge/print-job.ts";
import { resolveFbrStanding, ticketTaxSnapshot } from "#shared/business/tax/standing.ts";
import { garment, sample, stockCloth } from "#shared/business/testing/documents.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { DEFAULT_TAX_SETTINGS } from "#shared/schema/tax-blocks.ts";
import { money } from "#shared/utils/money.ts";
import { composeDraftBundle, composeGarmentTicket, composeOrderBundle } from "#ui/papers/order-jobs.ts";
import { composePieceTags } from "#ui/papers/piece-tags.ts";
import { AE, contextOf, plain, US } from "#ui/papers/testing/contexts.ts";

const garments = [
  garment(1, 500, { quantity: 2, pricingTier: "rush" }),
  garment(2, 9, { status: "cancelled", cancelledAt: "2026" }),
  garment(3, 300, { pricingTier: "normal" }),
];

test("a bundle has a ticket for each piece of each live garment, and a reprint gives the same stack", () => {
  const context = contextOf({ garments });
  const [, ...tickets] = composeOrderBundle(context).documents;
  const heading = (printedNumber: string, rush?: string) => ({ heading: { identity: { printedNumber }, rush } });
  expect(tickets).toMatchObject([heading("T1-0007-1", "RUSH"), heading("T1-0007-1", "RUSH"), heading("T1-0007-3")]);
  expect(composeGarmentTicket(context, "g1")?.documents).toEqual(tickets.slice(0, 2));
});

test("a work ticket says which design and strips to make, and names the design once", () => {
  const embroidery = new Map([["g1", { design: "Diamonds", codes: ["103", "204"] }]]);
  const rowsFor = (textValue: string) => {
    const fields = [{ fieldId: "f", inputType: "TEXT" as const, ordinal: 0, textValue }];
    const appliedAttributes = [{ groupId: "g", groupLabel: "G", ordinal: 0, showOnCustomerReceipt: false, fields }];
    const context = contextOf({ garments: [garment(1, 500, { appliedAttributes })], embroidery });
    const [ticket] = composeGarmentTicket(context, "g1")?.documents ?? [];
    return ticket && "rows" in ticket && ticket.rows.map(({ values }) => values);
  };
  expect(rowsFor("Silk")).toEqual([["Diamonds"], ["103", "204"], ["Silk"]]);
  expect(rowsFor("diamonds")).toEqual([["103", "204"], ["diamonds"]]);
});

test("a work ticket says what to put right since the trial, with its day", () => {
  const at = "2026-12-27T10:00:00.000Z";
  const workNotes = new Map([["g1", [{ kind: "trial_changes" as const, at, text: "Shorter\nWider" }]]]);
  const [first, , other] = composeOrderBundle(contextOf({ garments, workNotes })).documents.slice(1);
  expect(plain(first)).toMatchObject({
    corrections: [{ heading: "Changes after the trial on 2026/12/27", text: "Shorter\nWider" }],
  });
  expect(other).toMatchObject({ corrections: undefined });
});

test("papers name the trial that is to come, and none that has been", () => {
  const trialed = (nextTrialDate?: string) => {
    const trial = { id: "t", at: "2026-12-27T10:00:00.000Z", byId: "u", byName: "Mina", note: "Shorter" } as const;
    const trials = [{ ...trial, outcome: "changes" as const, ...(nextTrialDate && { nextTrialDate }) }];
    return plain(composeOrderBundle(contextOf({ garments: [garment(1, 500, { trialDate: "2026-12-30", trials })] })));
  };
  const day = "2026/12/30";
  expect(trialed("2026-12-30").documents).toMatchObject([{ trialDate: day }, { heading: { trialDate: day } }]);
  expect(JSON.stringify(trialed().documents)).not.toContain(day);
});

test("the tickets of several pieces say that the cloth is for all of them", () => {
  const clothOf = (quantity: number) =>
    plain(
      composeGarmentTicket(contextOf({ garments: [garment(1, 500, { quantity, cloth: stockCloth(200, 3.5) })] }), "g1"),
    )?.documents.map((ticket) => "rows" in ticket && ticket.rows[0]?.values.at(-2));
  expect(clothOf(1)).toEqual(["3.5 m"]);
  expect(clothOf(2)).toEqual(Array(2).fill("3.5 m for all 2 pieces"));
});

test("a barcode that was scanned into a quantity is refused before a million papers are made", () => {
  const order = (businessLine: "mens" | "cleaning") =>
    contextOf({ garments: garments.map((one) => ({ ...one, quantity: 1_000_000 })), order: { businessLine } });
  expect(() => composeOrderBundle(order("mens"))).toThrow("too many for one job");
  expect(() => composePieceTags(order("cleaning"))).toThrow("too many for one job");
  const school = contextOf({ garments: [garment(1, 9, { quantity: 300 }), garment(2, 9, { quantity: 300 })] });
  expect(() => composeOrderBundle(school)).toThrow("601 papers are too many for one job.");
});

test("a group with more measurements than a row holds continues in the next row", () => {
  const fields = Array.from({ length: 35 }, (_, ordinal) => ({
    fieldId: `f${ordinal}`,
    fieldLabel: `Size ${ordinal}`,
    inputType: "NUMBER" as const,
    ordinal,
    numberValue: ordinal,
  }));
  const group = { groupId: "sizes", groupLabel: "Sizes", ordinal: 0, showOnCustomerReceipt: true, fields };
  const gridGroups = new Map([["sizes", { businessLine: "mens" as const, label: "Sizes", ordinal: 0, fields: [] }]]);
  const measured = [garment(1, 9, { appliedAttributes: [group] })];
  const [paper, ticket] = fitPrintJob(composeOrderBundle(contextOf({ garments: measured, gridGroups }))).documents;
  const all = fields.map(({ numberValue }) => String(numberValue));
  expect(ticket).toMatchObject({ rows: [{ label: "Sizes" }, { label: undefined }] });
  expect("rows" in ticket! && ticket.rows.flatMap(({ grid = [] }) => grid.map(({ value }) => value))).toEqual(all);
  const lines = "lines" in paper! && "totals" in paper ? paper.lines : [];
  expect(lines[0]?.description.flatMap(({ values }) => values)).toEqual(all.map((size) => `Size ${size} ${size}`));
});

test.each([
  ["mens", { orderTotals: { payable: "13.00", balanceDue: "$13.00" }, garmentPrice: undefined }],
  ["sareeg", { orderTotals: { payable: "13.00", balanceDue: "13.00" }, garmentPrice: "10.00" }],
  ["cleaning", undefined],
] as const)("a %s ticket shows only the amounts that belong on it", (businessLine, expected) => {
  const ticket = composeGarmentTicket(contextOf({ brand: US, garments, order: { businessLine } }), "g1")?.documents[0];
  expect({ ticket }).toMatchObject({ ticket: expected });
});

test.each([
  ["  mary  jane Watson ", "m. Watson"],
  ["Cher", "Cher"],
  ["مریم   احمدی", "مریم احمدی"],
  [" ", undefined],
])("each live piece gets a tag, with the customer name %j shortened", (customerName, short) => {
  const piece = (index: number, value: string) => ({ index, code: { value } });
  expect(
    composePieceTags(contextOf({ garments, order: { businessLine: "cleaning", customerName } }))?.documents,
  ).toMatchObject([
    { total: 3, customerName: short, pieces: [piece(1, "T1-0007-1"), piece(2, "T1-0007-1"), piece(3, "T1-0007-3")] },
  ]);
});

const BRANDS: readonly Partial<Brand>[] = [
  { countryCode: "IR", currencyCode: "IRT" },
  { fbrTier: 2 },
  { fbrTier: 3, taxSettings: { ...DEFAULT_TAX_SETTINGS, pricing: "on_top", ratePercent: 17.5 } },
  { ...US, salesTaxableLines: ["tappe"] },
  { ...AE, fbrTier: 2 },
];

const anyLine = fc.record({
  unitAmount: fc.integer({ min: 0, max: 99_999 }),
  quantity: fc.integer({ min: 1, max: 3 }),
  cloth: fc.constantFrom(undefined, { kind: "own", note: "Blue" } as const, stockCloth(333, 2.75, 7)),
});

const figuresOf = (job: PrintJob | undefined) =>
  plain(job)?.documents.map((paper) => {
    if (paper.kind === "designer_ticket") return [paper.rows, paper.garmentPrice, paper.orderTotals];
    if (paper.kind !== "customer_receipt") return paper;
    return [paper.lines.map((line) => ({ ...line, detailNumber: "" })), paper.totals, paper.taxSummary];
  });

test("a pre-bill and its tickets equal the later papers, figure for figure", () => {
  const store = sample("stores", { salesTaxRatePercent: 8.875 });
  const businessLine = "tappe";
  const lines = fc.array(anyLine, { minLength: 1, maxLength: 4 });
  fc.assert(
    fc.property(fc.constantFrom(...BRANDS), lines, fc.nat(5000), (fields, drafted, orderDiscount) => {
      const { brand } = contextOf({ brand: fields, garments: [] });
      const tax = ticketTaxSnapshot({ standing: resolveFbrStanding(brand, store), brand, store, businessLine });
      const taken = drafted.map(({ unitAmount, ...line }, index) =>
        garment(index + 1, unitAmount, { ...line, ...tax }),
      );
      const order = { businessLine, discount: money(orderDiscount, brand.currencyCode) } as const;
      const { totals } = contextOf({ brand, order, garments: taken }).view;
      const preBill = composeDraftBundle({ brand, store, language: "en", view: { order, garments: taken, totals } });
      expect(figuresOf(preBill)).toEqual(
        figuresOf(composeOrderBundle(contextOf({ brand, store, order, garments: taken }))),
      );
      expect(printJobSchema.parse(preBill).documents[0]).toMatchObject({ notTaxInvoice: brand.fbrTier && true });
    }),
  );
});
