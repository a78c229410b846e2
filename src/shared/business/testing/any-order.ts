import * as fc from "fast-check";
import { garment, goodsLine, goodsRow, onTop, rupees, stockCloth } from "#shared/business/testing/documents.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";

/** Tiny amounts expose rounding errors, and large ones expose overflow. */
export const anyAmount = fc.oneof(fc.nat(20), fc.nat(100_000), fc.nat(10_000_000_000));

export const anyRate = fc.constantFrom(0, 5, 8.875, 10.25, 17, 18, 100);

const anyLength = fc.integer({ min: 1, max: 1000 }).map((hundredths) => hundredths / 100);

export const anyCloth = fc.tuple(anyAmount, anyLength, fc.nat(30)).map((figures) => stockCloth(...figures));

const anyTerms = fc.record(
  {
    discount: fc.oneof(fc.nat(10), fc.nat(5000)).map(rupees),
    status: fc.constantFrom("pending", "pending", "cancelled"),
  },
  { requiredKeys: [] },
);

const anyTax = fc.oneof(
  fc.constant({}),
  anyRate.map(onTop),
  anyRate.map((taxRatePercent) => ({ taxRatePercent, taxPricing: "included" }) as const),
);

const anyMade = fc
  .tuple(anyAmount, fc.record({ quantity: fc.integer({ min: 1, max: 4 }), cloth: anyCloth }, { requiredKeys: [] }))
  .map(([amount, fields]) => garment(0, amount, fields));

const anyGoods = fc.tuple(anyAmount, anyLength).map(([price, length]) => goodsRow(0, goodsLine(price, length)));

/** One to five lines of any kind, with any discounts and taxes. */
export const anyGarments: fc.Arbitrary<OrderDetail[]> = fc
  .array(fc.tuple(fc.oneof(anyMade, anyMade, anyGoods), anyTerms, anyTax), { minLength: 1, maxLength: 5 })
  .map((rows) =>
    rows.map(([row, terms, tax], index) => ({
      ...row,
      ...terms,
      ...tax,
      id: `g${index + 1}`,
      detailNumber: index + 1,
    })),
  );

export const anyOrderDiscount = fc.oneof(fc.constant(0), anyAmount);
