/*
 * Reads what an order's fiscal records are built from: the records it already has, the tax facts
 * of its garments and the issuer. One query definition serves the one-off read, the live read and
 * callers inside a transaction, so they all select the same records.
 */
import type { Observable } from "rxjs";
import type { TaxedOrder } from "#shared/business/fiscal/order-lines.ts";
import type { ProductTaxOverride } from "#shared/business/tax/line-rule.ts";
import type { TaxStanding } from "#shared/business/tax/standing.ts";
import type { FiscalInvoice } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { Actor } from "#ui/db/audit.ts";
import type { Tier3Counter } from "#ui/db/fiscal/counter.ts";
import type { Query } from "#ui/db/store/query.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/**
 * A plain query rather than a result, so that a transaction can run it against its own tables.
 */
export const orderRecordsQuery = (brandId: string, orderId: string): Query<"fiscal_invoices"> => ({
  selector: { brandId, orderId },
  index: ["brandId", "orderId"],
});

export const findOrderRecords = (
  database: TillDatabase,
  brandId: string,
  orderId: string,
): Promise<readonly FiscalInvoice[]> => database.fiscal_invoices.find(orderRecordsQuery(brandId, orderId)).exec();

export const orderRecords$ = (
  database: TillDatabase,
  { id, brandId }: Pick<Order, "id" | "brandId">,
): Observable<readonly FiscalInvoice[]> => database.fiscal_invoices.find(orderRecordsQuery(brandId, id)).$;

/** Everything needed to compute the order's fiscal lines. */
export async function readTaxedOrder(
  database: TillDatabase,
  { order, garments }: { readonly order: Order; readonly garments: readonly OrderDetail[] },
  { tax }: TaxStanding,
): Promise<TaxedOrder> {
  // The order's discount is renamed to `orderDiscount` on the way into the result.
  const { businessLine, discount: orderDiscount } = order;
  return { businessLine, tax, garments, orderDiscount, productOverrides: await productOverrides(database, garments) };
}

/**
 * Spreads the counter's fields and adds the actor, whose `userId` becomes `id`.
 */
export const issuerOf = (counter: Tier3Counter, { userId, name }: Actor) => ({
  ...counter,
  actor: { id: userId, name },
});

async function productOverrides(
  database: TillDatabase,
  garments: readonly OrderDetail[],
): Promise<Map<string, ProductTaxOverride>> {
  // A garment can give two ids, one or none: its goods line's product and its cloth's, the latter
  // only for stock cloth.
  const ids = garments
    .flatMap(({ goodsLine, cloth }) => [goodsLine?.productId, cloth?.kind === "stock" ? cloth.productId : undefined])
    .filter((id) => id !== undefined);
  // Garments may share a product, so each id is asked for once; without ids the read is skipped.
  const products = ids.length > 0 ? await database.products.getMany([...new Set(ids)]) : [];
  // Products without an override get no entry, so a lookup for them yields `undefined`.
  return new Map(products.flatMap(({ id, taxOverride }) => (taxOverride ? [[id, taxOverride]] : [])));
}
