import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { Product } from "#shared/collections/product/product.schema.ts";
import { ean13CheckDigit } from "#shared/utils/codes.ts";
import { money } from "#shared/utils/money.ts";
import { newId } from "#ui/db/ids.ts";
import { openTestCounter } from "#ui/db/testing/counter.ts";
import { documentFor } from "#ui/db/testing/documents.ts";

export const toman = (amount: number) => money(amount, "IRT");

const GOODS = ["shirt", "lace", "coat", "retired"];

export function barcodeOf(variantId: string): string {
  const digits = String(200_000_000_001 + GOODS.indexOf(variantId));
  return `${digits}${ean13CheckDigit(digits)}`;
}

const BY_PIECE: Partial<Product> = { unit: "pcs", quantityPrecision: 0 };

/**
 * Sale T1-0007 of today: two shirts at 200 and 0.8 m of lace at 200, paid 160 by card and then 400 in cash. Also on
 * sale: a coat at 500, of which one is in stock. A variant has the id of its product, and an SKU like "SKUCOAT1".
 */
export async function openSale() {
  const counter = await openTestCounter();
  const { database } = counter;
  const { brandId, storeId } = counter.context;
  const place = { brandId, storeId };
  const stock = (id: string, onHand: number, product: Partial<Product>, price = 200) =>
    counter.stock(id, onHand, product, {
      sku: `SKU${id.toUpperCase()}1`,
      barcodes: [{ kind: "internal", value: barcodeOf(id) }],
      price: toman(price),
    });
  await stock("shirt", 5, BY_PIECE);
  await stock("lace", 5, {});
  await stock("coat", 1, BY_PIECE, 500);
  await stock("retired", 1, { ...BY_PIECE, status: "archived" });
  await database.stores.insert(documentFor("stores", { id: storeId, brandId }));
  await database.brands.modify(brandId, (brand) => ({ ...brand, currencyCode: "IRT", defaultPaymentMethod: "card" }));

  const createdAt = new Date().toISOString();
  const order = documentFor("orders", {
    ...place,
    id: newId(),
    createdAt,
    deviceCode: "T1",
    orderNumber: 7,
    businessLine: "retail",
  });
  const line = (detailNumber: number, id: string, unit: "pcs" | "m", quantity: number): OrderDetail =>
    documentFor("order_details", {
      ...place,
      id,
      createdAt,
      orderId: order.id,
      detailNumber,
      status: "delivered",
      quantity: 1,
      unitAmount: toman(200 * quantity),
      goodsLine: {
        variantId: id,
        productId: id,
        title: id,
        sku: id,
        unit,
        quantityPrecision: 2,
        quantity,
        unitPrice: toman(200),
        tracked: false,
      },
    });
  const receipt = (paymentNumber: number, method: Payment["method"], amount: number): Payment =>
    documentFor("payments", {
      ...place,
      id: method,
      orderId: order.id,
      deviceCode: "T1",
      paymentNumber,
      type: "payment",
      method,
      amount: toman(amount),
    });
  await database.orders.insert(order);
  for (const one of [line(1, "shirt", "pcs", 2), line(2, "lace", "m", 0.8)]) await database.order_details.insert(one);
  for (const one of [receipt(1, "card", 160), receipt(2, "cash", 400)]) await database.payments.insert(one);

  /** As when head office has confirmed every write. */
  async function emptyOutbox() {
    for (const { id } of await database.sync_state.find({}).exec()) await database.sync_state.remove(id);
  }
  await emptyOutbox();

  /** As when a return arrives from head office. */
  async function bringBack(lineId: string, quantity: number, id = newId()) {
    const by = { recordedById: "u", recordedByName: "Ali" };
    const entry = {
      ...by,
      id,
      quantity,
      storeId,
      returnedAt: createdAt,
      reason: "other",
      disposition: "restock",
    } as const;
    await database.order_details.modify(lineId, (one) => ({ ...one, returns: [...(one.returns ?? []), entry] }));
    await emptyOutbox();
  }

  return { database, context: counter.context, branch: place, order, emptyOutbox, bringBack };
}
