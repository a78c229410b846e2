import { orderTotals } from "#shared/business/orders/order-totals.ts";
import { sample } from "#shared/business/testing/documents.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { ReceiptContext } from "#ui/papers/context.ts";

export interface Sale extends Partial<Omit<ReceiptContext, "brand" | "view">> {
  readonly brand?: Partial<Brand>;
  readonly order?: Partial<Order>;
  readonly garments: readonly OrderDetail[];
  readonly payments?: readonly Payment[];
}

export const US = { countryCode: "US", currencyCode: "USD" } as const;
export const AE = { countryCode: "AE", currencyCode: "AED" } as const;

/** Order T1-0007 of a men's tailor in Pakistan, in English. */
export function contextOf({
  brand: brandFields,
  order: orderFields,
  garments,
  payments = [],
  ...rest
}: Sale): ReceiptContext {
  const brand = sample("brands", {
    countryCode: "PK",
    currencyCode: "PKR",
    calendarSystem: "gregorian",
    ...brandFields,
  });
  const order = sample("orders", { deviceCode: "T1", orderNumber: 7, businessLine: "mens", ...orderFields });
  const totals = orderTotals(order, garments, payments, brand.currencyCode);
  return { brand, language: "en", fiscalRecords: [], view: { order, garments, payments, totals }, ...rest };
}

/** Normalises for comparison: removes absent fields, direction marks and the rupee sign. */
export const plain = <T>(value: T): T =>
  JSON.parse(
    JSON.stringify(value ?? null)
      .replace(/\p{Cf}|\sRs/gu, "")
      .replace(/\u00A0/g, " "),
  ) as T;
