import { describe, expect, test } from "vitest";
import { lineTaxRule } from "#shared/business/tax/line-rule.ts";
import { receiptTaxFigures, taxPaperKind, taxWordingSet } from "#shared/business/tax/receipt-tax.ts";
import { paymentFbrSnapshot, resolveFbrStanding, ticketTaxSnapshot } from "#shared/business/tax/standing.ts";
import { splitLineTax, type TaxSplit } from "#shared/business/tax/tax-arithmetic.ts";
import { rupees } from "#shared/business/testing/documents.ts";
import type { TaxPricing } from "#shared/constants/tax.ts";
import type { TaxSettings } from "#shared/schema/tax-blocks.ts";
import { money } from "#shared/utils/money.ts";

const partsOf = ({ excl, tax, total }: TaxSplit) => [excl.amount, tax.amount, total.amount];

describe("a store's standing", () => {
  const registered = { fbrTier: 3, taxRegistration: { strn: " 17-00 ", ntn: "  ", taxOffice: "Lahore" } } as const;

  test("the store overrides the brand, key by key", () => {
    const brand = { ...registered, countryCode: "PK" } as const;
    const standing = resolveFbrStanding(brand, { fbrTier: 1, taxRegistration: { strn: " ", taxOffice: "Multan" } });
    expect([standing.tier, standing.registration]).toEqual([1, { strn: "17-00", taxOffice: "Multan" }]);
    expect(resolveFbrStanding(brand, {}).tier).toBe(3);
  });

  test.each([
    ["IR", 1, {}, 18],
    ["US", 1, {}, 18],
    ["AE", 3, { strn: "17-00" }, 5],
  ] as const)(
    "in %s the tier, registration and rate follow the country's rules",
    (countryCode, tier, registration, ratePercent) => {
      const standing = resolveFbrStanding({ ...registered, countryCode });
      expect([standing.tier, standing.registration, standing.tax.ratePercent]).toEqual([
        tier,
        registration,
        ratePercent,
      ]);
    },
  );

  test("a payment stores it from tier 2 on, and stores the buyer only when there is a name", () => {
    const at = (fbrTier: 1 | 2) => resolveFbrStanding({ countryCode: "PK", fbrTier });
    expect(paymentFbrSnapshot(at(1), { name: "Acme" })).toBeUndefined();
    expect(paymentFbrSnapshot(at(2), { name: "  " })).toEqual({ tier: 2, registration: {} });
    expect(paymentFbrSnapshot(at(2), { name: " Acme ", ntn: " 7 ", strn: " " })?.buyer).toEqual({
      name: "Acme",
      ntn: "7",
    });
  });

  test.each([
    ["PK", 2, "mens", 0, { taxRatePercent: 18, taxPricing: "included" }],
    ["PK", 1, "retail", 8, undefined],
    ["US", 2, "retail", 8.875, { taxRatePercent: 8.875, taxPricing: "on_top" }],
    ["US", 1, "mens", 8.875, undefined],
    ["US", 1, "retail", 0, undefined],
  ] as const)(
    "a garment's tax snapshot in %s at tier %i, on the %s line, with a store rate of %d",
    (countryCode, fbrTier, businessLine, salesTaxRatePercent, snapshot) => {
      const brand = { countryCode, fbrTier, salesTaxableLines: ["retail"] } as const;
      const standing = resolveFbrStanding(brand);
      expect(ticketTaxSnapshot({ standing, brand, store: { salesTaxRatePercent }, businessLine })).toEqual(snapshot);
    },
  );
});

test("a line's tax rule comes from the product, else from its business line, else from the brand", () => {
  const tax: TaxSettings = {
    pricing: "included",
    tagTaxNote: false,
    rateMode: "per_line",
    ratePercent: 17,
    lineRates: { mens: 16, retail: 18 },
    linePctCodes: { retail: "6203" },
    lineAuthorities: { mens: "pra", retail: "srb" },
  };
  const onShopCloth = { onShopCloth: true };
  expect(lineTaxRule(tax, "womens")).toEqual({ ratePercent: 17, authority: "fbr" });
  expect(lineTaxRule({ ...tax, rateMode: "single" }, "mens")).toEqual({ ratePercent: 17, authority: "fbr" });
  expect(lineTaxRule(tax, "retail", { pctCode: "5208" })).toEqual({
    ratePercent: 18,
    pctCode: "5208",
    authority: "srb",
  });
  expect(lineTaxRule(tax, "retail", { ratePercent: 0 }).ratePercent).toBe(0);
  expect(lineTaxRule(tax, "mens", undefined, onShopCloth)).toEqual({
    ratePercent: 18,
    pctCode: "6203",
    authority: "fbr",
  });
  expect(lineTaxRule({ ...tax, shopCloth: "split" }, "mens", undefined, onShopCloth)).toEqual({
    ratePercent: 16,
    authority: "pra",
  });
});

test.each([
  [1180, 18, "included", [1000, 180, 1180]],
  [1000, 18, "included", [847, 153, 1000]],
  [1000, 10.25, "on_top", [1000, 103, 1103]],
  [1e12, 8.875, "on_top", [1e12, 88_750_000_000, 1_088_750_000_000]],
] as const)("%i at %d %% (%s) is split into net, tax and total", (amount, rate, pricing, parts) => {
  expect(partsOf(splitLineTax(rupees(amount), rate, pricing))).toEqual(parts);
});

describe("a receipt's tax", () => {
  const sold = (...pricings: [TaxPricing, TaxPricing, TaxPricing]) => [
    { gross: 2360, net: 2000, ratePercent: 18, pricing: pricings[0] },
    { gross: 1000, net: 1000, ratePercent: 5, pricing: pricings[1] },
    { gross: 1000, net: 1000, ratePercent: 0, pricing: pricings[2] },
  ];
  const included = sold("included", "included", "included");
  const onTop = sold("on_top", "on_top", "on_top");

  test("included tax is taken out of the list prices and of the discounted prices", () => {
    // 400 off leaves 1800, 900 and 900, which hold 274.6 and 42.9.
    const figures = receiptTaxFigures(included, "PKR", rupees(400));
    expect([partsOf(figures.list), partsOf(figures.discounted)]).toEqual([
      [3952, 408, 4360],
      [3282, 318, 3600],
    ]);
    expect(figures).toMatchObject({ onTop: rupees(0), discountMoved: true });
    // A garment's own discount moves the value as well as the order's.
    const moved = [included, included.slice(1)].map((lines) => receiptTaxFigures(lines, "PKR").discountMoved);
    expect(moved).toEqual([true, false]);
  });

  test("tax on top is added after the discount, and is listed by rate only in the United States", () => {
    const figures = receiptTaxFigures(onTop, "USD", money(400, "USD"));
    expect(partsOf(figures.discounted)).toEqual([3600, 369, 3969]);
    expect(figures.byRate?.map(({ ratePercent, base, tax }) => [ratePercent, base.amount, tax.amount])).toEqual([
      [5, 900, 45],
      [18, 1800, 324],
    ]);
    const plain = receiptTaxFigures(onTop, "AED");
    expect([plain.onTop.amount, plain.discountMoved, plain.byRate]).toEqual([410, true, undefined]);
  });

  test("each line is taxed as it was sold, and the lines add up to the total", () => {
    // 1800 + 324 on top, 900 with 43 included, and 900 without tax.
    const { onTop: tax, discounted } = receiptTaxFigures(sold("on_top", "included", "included"), "PKR", rupees(400));
    expect([tax.amount, ...partsOf(discounted)]).toEqual([324, 3557, 367, 3924]);
  });

  test("its wording follows the currency", () => {
    expect(["IRT", "USD", "AED"].map((currency) => taxWordingSet(taxPaperKind(currency)))).toEqual([
      "sales_tax",
      "sales_tax",
      "vat",
    ]);
    expect(() => taxPaperKind("EUR")).toThrow("No supported country trades in EUR.");
  });
});
