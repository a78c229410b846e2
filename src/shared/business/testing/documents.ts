import { goodsLineAmount } from "#shared/business/orders/order-figures.ts";
import type { GoodsLine, OrderCloth, ReturnEntry } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { ALL_SCHEMAS, type AnyCollectionName, type Documents } from "#shared/registry/schemas.ts";
import { sampleDocument } from "#shared/registry/testing/sample-document.ts";
import { type Money, money } from "#shared/utils/money.ts";

export const rupees = (amount: number): Money => money(amount, "PKR");

/** Returns a valid live document with its required fields and the given ones. */
export function sample<C extends AnyCollectionName>(collection: C, fields: Partial<Documents[C]> = {}): Documents[C] {
  const required = sampleDocument(ALL_SCHEMAS[collection], "required");
  return { ...required, ...("deletedAt" in required && { deletedAt: "" }), ...fields } as unknown as Documents[C];
}

/** Garment number 2 has the id `g2`. */
export const garment = (detailNumber: number, amount: number, fields: Partial<OrderDetail> = {}): OrderDetail =>
  sample("order_details", {
    id: `g${detailNumber}`,
    detailNumber,
    unitAmount: rupees(amount),
    appliedAttributes: [],
    ...fields,
  });

export const goodsLine = (unitPrice: number, quantity: number, fields: Partial<GoodsLine> = {}): GoodsLine => ({
  variantId: "variant",
  productId: "product",
  title: "Lawn",
  sku: "LAWN",
  unit: "m",
  quantityPrecision: 2,
  quantity,
  unitPrice: rupees(unitPrice),
  tracked: false,
  ...fields,
});

export const goodsRow = (detailNumber: number, line: GoodsLine, fields: Partial<OrderDetail> = {}): OrderDetail =>
  garment(detailNumber, goodsLineAmount(line.unitPrice, line.quantity).amount, {
    status: "delivered",
    goodsLine: line,
    ...fields,
  });

export const returnEntry = (quantity: number): ReturnEntry => ({
  id: "earlier",
  returnedAt: minute(0),
  storeId: "store",
  quantity,
  reason: "other",
  disposition: "restock",
  recordedById: "asif",
  recordedByName: "Asif",
});

export const stockCloth = (unitPrice: number, quantity: number, discount = 0): OrderCloth => ({
  kind: "stock",
  ...goodsLine(unitPrice, quantity),
  ...(discount > 0 && { discount: rupees(discount) }),
});

export const receipt = (id: string, amount: number, fields: Partial<Payment> = {}): Payment =>
  sample("payments", { id, orderId: "order", deviceCode: "T1", type: "payment", amount: rupees(amount), ...fields });

export const refund = (id: string, amount: number, refundsPaymentId: string, fields: Partial<Payment> = {}): Payment =>
  receipt(id, amount, { type: "refund", refundsPaymentId, ...fields });

export const onTop = (taxRatePercent: number) => ({ taxRatePercent, taxPricing: "on_top" }) as const;

/** Returns an instant `count` minutes into a fixed morning. */
export const minute = (count: number): string => new Date(Date.UTC(2026, 4, 4, 8, count)).toISOString();
