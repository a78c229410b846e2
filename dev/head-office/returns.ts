/*
 * Serves the requests with which a terminal records returns and unlinked refunds and looks them
 * up. Both POST routes first look for the id that the client chose and hand back the stored record
 * if there is one, so a repeated request records nothing twice. A new return is left to
 * `recordReturn`, while an unlinked refund is checked, built and committed here. The GET routes
 * only read the archive.
 */
import type { Archive } from "#dev/head-office/archive.ts";
import { brandOf, type DeviceRoutes } from "#dev/head-office/devices.ts";
import { recordReturn, referenceNumber, stampsOf } from "#dev/head-office/record-return.ts";
import { returnRefusal } from "#dev/head-office/settlement.ts";
import { personWith } from "#dev/head-office/stock.ts";
import { goodsLineAmount, keptQuantityOf } from "#shared/business/orders/order-figures.ts";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { resolveVariantPrice, variantLabelFor } from "#shared/business/stock/variants.ts";
import type { StockMovement } from "#shared/collections/stock-movement/stock-movement.schema.ts";
import { createReturnSchema, createUnlinkedRefundSchema } from "#shared/inputs/returns.ts";
import { businessDateInZone } from "#shared/utils/business-date.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import { storeTradingZone } from "#shared/utils/trading-zone.ts";

/** How many sales of one variant are listed, newest first. */
const LISTED_SALES = 50;

/** Returns are recorded here and reach the terminals by replication. */
export function returnRoutes(archive: Archive, newId: () => string): DeviceRoutes {
  return {
    "POST /v1/sync/returns": ({ device, body }) => {
      const visit = createReturnSchema.parse(body);
      const known = archive.get("returns", visit.clientReturnId);
      if (known) return { return: known.record, replayed: true };
      return { return: recordReturn(archive, newId, device, visit), replayed: false };
    },

    "GET /v1/sync/returns": ({ query }) => ({
      items: archive
        .all("returns")
        .map(({ record }) => record)
        .filter(({ orderId }) => orderId === query.get("orderId")),
    }),

    "GET /v1/sync/goods-sales": ({ device, query }) => ({
      items: archive
        .all("order_details")
        .flatMap(({ id, orderId, storeId, createdAt, goodsLine, returns, status }) => {
          const order = archive.get("orders", orderId);
          const isListed = storeId === device.storeId && status !== "cancelled" && !order?.cancelledAt;
          // A line without goods has an undefined variant and a missing query parameter is null,
          // so the strict comparison leaves both out instead of matching them with each other.
          if (!order || !isListed || goodsLine?.variantId !== query.get("variantId")) return [];
          return [
            {
              orderId,
              orderDetailId: id,
              ticket: formatOrderNumber(order),
              customerName: order.customerName,
              soldAt: createdAt,
              quantity: goodsLine.quantity,
              keptQuantity: keptQuantityOf(goodsLine, returns),
              unitPrice: goodsLine.unitPrice,
            },
          ];
        })
        .sort((a, b) => compareInstants(b.soldAt, a.soldAt))
        .slice(0, LISTED_SALES),
    }),

    "POST /v1/sync/unlinked-refunds"({ device, body }) {
      const refund = createUnlinkedRefundSchema.parse(body);
      const known = archive.get("unlinked_refunds", refund.clientRefundId);
      // The replay is answered before the checks below, so a repeated request still gets its
      // record if the price or the product has changed since.
      if (known) return { refund: known.record, replayed: true };
      const approver = personWith(archive, "inventory.unlinked_refund", device, refund.approverId);
      // An unknown `recordedById` does not stop the refund: the approver then stands as the person
      // who recorded it.
      const person = archive.get("users", refund.recordedById) ?? approver;
      const variant = archive.get("product_variants", refund.variantId);
      const product = variant && archive.get("products", variant.productId);
      if (!variant?.active || product?.status !== "active") throw returnRefusal("not_on_sale");
      const branchPrice = archive
        .all("product_variant_store_prices")
        .find(
          ({ variantId, storeId, deletedAt }) => variantId === variant.id && storeId === device.storeId && !deletedAt,
        );
      // The current price is the ceiling, including the branch's own price if it has one that is
      // not deleted. At a price of 1000, a refund of 1000 per unit passes and 1001 is refused.
      if (refund.unitPrice.amount > resolveVariantPrice(variant, branchPrice).price.amount) {
        throw returnRefusal("price_above_current");
      }

      const occurredAt = new Date().toISOString();
      const { quantity, unitPrice, method, reason, note, disposition } = refund;
      const variantLabel = variantLabelFor(product, variant);
      const goods = { title: product.title, ...(variantLabel !== undefined && { variantLabel }), unit: product.unit };
      const record = {
        id: newId(),
        referenceNumber: referenceNumber("U", archive.all("unlinked_refunds").length),
        occurredAt,
        recordedByName: person.name,
        approverName: approver.name,
        goods: { ...goods, quantity, unitPrice },
        reason,
        ...(note !== undefined && { note }),
        disposition,
        amount: goodsLineAmount(unitPrice, quantity),
        method,
      };
      // The movement is built in any case, but the commit below includes it only for a tracked
      // variant that goes back into stock. It shares the reference number with the refund's
      // record.
      const movement: StockMovement = {
        ...stampsOf(newId, device, person, occurredAt)(),
        storeId: device.storeId,
        productId: product.id,
        variantId: variant.id,
        reason: "return_restock",
        quantity,
        occurredAt,
        receivedAt: occurredAt,
        sourceKind: "return",
        referenceNumber: record.referenceNumber,
      };
      const { storeId } = device;
      // The day is reckoned in the store's trading zone, not in UTC, and stored beside the record,
      // because the list of unlinked refunds is filtered by exactly this value.
      const zone = storeTradingZone(brandOf(archive, device), archive.get("stores", storeId) ?? {});
      const businessDate = businessDateInZone(occurredAt, zone);
      // The refund is stored under `clientRefundId`, not under the `id` inside its record. The
      // replay check above looks it up by that key, so the two must stay the same.
      archive.commit([
        ...(variant.tracked && disposition === "restock" ? [["stock_movements", movement] as const] : []),
        ["unlinked_refunds", { id: refund.clientRefundId, storeId, businessDate, record }],
      ]);
      return { refund: record, replayed: false };
    },

    "GET /v1/sync/unlinked-refunds": ({ device, query }) => ({
      items: archive
        .all("unlinked_refunds")
        .filter(({ storeId, businessDate }) => storeId === device.storeId && businessDate === query.get("businessDate"))
        .map(({ record }) => record),
    }),
  };
}
