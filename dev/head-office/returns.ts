import type { Archive, Write } from "#dev/head-office/archive.ts";
import { brandOf, changed, type DeviceRoutes } from "#dev/head-office/devices.ts";
import { returnRefusal, settleVisit } from "#dev/head-office/settlement.ts";
import { personWith } from "#dev/head-office/stock.ts";
import { correctionFiscalRecords, paymentFiscalRecords } from "#shared/business/fiscal/fiscal-records.ts";
import type { TaxedOrder } from "#shared/business/fiscal/order-lines.ts";
import { goodsLineAmount, keptQuantityOf } from "#shared/business/orders/order-figures.ts";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { calculateAmountPaid, paymentContributionOf } from "#shared/business/payments/payment-figures.ts";
import { replacedGarmentOf } from "#shared/business/returns/return-visit.ts";
import { returnWindowFor, returnWindowKindFor } from "#shared/business/returns/return-window.ts";
import { resolveInventorySettings } from "#shared/business/stock/inventory-settings.ts";
import { resolveVariantPrice, variantLabelFor } from "#shared/business/stock/variants.ts";
import { paymentFbrSnapshot, resolveFbrStanding } from "#shared/business/tax/standing.ts";
import type { Device } from "#shared/collections/device/device.schema.ts";
import type { FiscalInvoice } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { StockMovement } from "#shared/collections/stock-movement/stock-movement.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import { createReturnSchema, createUnlinkedRefundSchema } from "#shared/inputs/returns.ts";
import { businessDateInZone } from "#shared/utils/business-date.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import { money } from "#shared/utils/money.ts";
import { storeTradingZone } from "#shared/utils/trading-zone.ts";

/** How many sales of one variant are listed, newest first. */
const LISTED_SALES = 50;

/** Returns are recorded here and reach the terminals by replication. */
export function returnRoutes(archive: Archive, newId: () => string): DeviceRoutes {
  const referenceNumber = (letter: string, count: number) => `${letter}-${String(count + 1).padStart(4, "0")}`;

  return {
    "POST /v1/sync/returns": ({ device, body }) => {
      const visit = createReturnSchema.parse(body);
      const known = archive.get("returns", visit.clientReturnId);
      if (known) return { return: known.record, replayed: true };
      const person = personWith(archive, "inventory.return", device, visit.recordedById);

      const order = archive.get("orders", visit.orderId);
      if (!order) throw returnRefusal("unknown_line");
      if (order.storeId !== device.storeId) throw returnRefusal("other_branch");
      const garments = archive.all("order_details").filter(({ orderId }) => orderId === order.id);
      const occurredAt = new Date().toISOString();
      const base = stampOf(device, person, occurredAt);
      const brand = brandOf(archive, device);
      const earlierPayments = archive.all("payments").filter(({ orderId }) => orderId === order.id);
      const { figures, orderAfter } = settleVisit(order, garments, earlierPayments, visit, brand.currencyCode);
      const calendar = {
        settings: resolveInventorySettings(brand),
        now: occurredAt,
        zone: storeTradingZone(brand, archive.get("stores", device.storeId) ?? {}),
      };

      const exchangedEntries = new Map(
        visit.exchangeLines.flatMap(({ returnEntryIds, clientOrderDetailId }) =>
          returnEntryIds.map((entryId) => [entryId, clientOrderDetailId] as const),
        ),
      );
      const movements: StockMovement[] = [];
      const returned = new Map<string, OrderDetail>();
      const entries = visit.lines.map(({ orderDetailId, entryId, quantity, reason, note, disposition }) => {
        const garment = returned.get(orderDetailId) ?? garments.find(({ id }) => id === orderDetailId);
        if (!garment?.goodsLine) throw returnRefusal("unknown_line");
        const { goodsLine, returns = [] } = garment;
        const exchangeFor = exchangedEntries.get(entryId);
        const kind = returnWindowKindFor(entryId, visit.exchangeLines);
        const isLate = !returnWindowFor({ ...calendar, kind, line: garment }).within;
        if (isLate) {
          if (visit.windowOverrideApproverId === undefined) throw returnRefusal("outside_window");
          personWith(archive, "inventory.return_late", device, visit.windowOverrideApproverId);
        }

        const entry = {
          id: entryId,
          returnedAt: occurredAt,
          storeId: device.storeId,
          quantity,
          reason,
          ...(note !== undefined && { note }),
          disposition,
          recordedById: person.id,
          recordedByName: person.name,
          ...(isLate && { windowOverrideReason: visit.windowOverrideReason }),
          ...(exchangeFor !== undefined && { exchangeForOrderDetailId: exchangeFor }),
        };
        returned.set(orderDetailId, changed(garment, { returns: [...returns, entry] }));
        if (goodsLine.tracked && disposition === "restock") {
          movements.push(move(goodsLine, quantity, exchangeFor === undefined ? "return_restock" : "exchange_in"));
        }
        const { title, variantLabel } = goodsLine;
        return { orderDetailId, title, ...(variantLabel !== undefined && { variantLabel }), entry };
      });

      const exchanges = visit.exchangeLines.map((line, index): OrderDetail => {
        const { clientOrderDetailId, goodsLine } = line;
        const { taxRatePercent, taxPricing } = replacedGarmentOf(line, visit.lines, garments) ?? {};
        const sale = goodsLine.tracked ? move(goodsLine, goodsLine.quantity, "exchange_out") : undefined;
        if (sale) movements.push(sale);
        return {
          ...base(),
          id: clientOrderDetailId,
          storeId: device.storeId,
          clientOrderDetailId,
          orderId: order.id,
          detailNumber: Math.max(...garments.map(({ detailNumber }) => detailNumber)) + index + 1,
          quantity: 1,
          pricingTier: "normal",
          status: "delivered",
          deliveredAt: occurredAt,
          appliedAttributes: [],
          unitAmount: goodsLineAmount(goodsLine.unitPrice, goodsLine.quantity),
          goodsLine: { ...goodsLine, ...(sale && { saleMovementId: sale.id }) },
          ...(taxRatePercent !== undefined && taxPricing && { taxRatePercent, taxPricing }),
        };
      });

      const standing = resolveFbrStanding(brand, archive.get("stores", device.storeId));
      const fbrStanding = paymentFbrSnapshot(standing, archive.get("customers", order.customerId)?.businessBuyer);
      const payments = visit.payments.map(
        ({ clientPaymentId, paymentNumber, type, method, amount, refundsPaymentId }): Payment => ({
          ...base(),
          storeId: device.storeId,
          clientPaymentId,
          paymentNumber,
          deviceCode: device.deviceCode,
          deviceId: device.id,
          orderId: order.id,
          customerId: order.customerId,
          customerName: order.customerName,
          type,
          method,
          amount,
          paidAt: occurredAt,
          receivedById: person.id,
          receivedByName: person.name,
          ...(refundsPaymentId !== undefined && { refundsPaymentId }),
          ...(fbrStanding && { fbrStanding }),
        }),
      );
      const approver = archive.get("users", visit.windowOverrideApproverId ?? "");
      const record = {
        id: newId(),
        orderId: order.id,
        referenceNumber: referenceNumber("R", archive.all("returns").length),
        occurredAt,
        recordedByName: person.name,
        entries,
        exchangeLines: visit.exchangeLines.map(({ returnEntryIds }, index) => ({
          returnEntryIds,
          goodsLine: exchanges[index]?.goodsLine,
          unitAmount: exchanges[index]?.unitAmount,
        })),
        payments: payments.map(({ id, type, method, amount, deviceCode, paymentNumber }) => ({
          id,
          type,
          method,
          amount,
          deviceCode,
          paymentNumber,
        })),
        ...figures,
        ...(visit.windowOverrideReason !== undefined && {
          windowOverride: {
            reason: visit.windowOverrideReason,
            ...(approver && approver.id !== person.id && { approvedByName: approver.name }),
          },
        }),
      };
      const { businessLine, discount: orderDiscount } = orderAfter;
      const garmentsAfter = [...garments.map((garment) => returned.get(garment.id) ?? garment), ...exchanges];
      const productOverrides = new Map(
        archive.all("products").flatMap(({ id, taxOverride }) => (taxOverride ? [[id, taxOverride]] : [])),
      );
      const declarations =
        standing.tier === 3
          ? declarationsOf(
              payments,
              { businessLine, tax: standing.tax, garments: garmentsAfter, orderDiscount, productOverrides },
              earlierPayments,
              device,
              person,
            )
          : [];
      archive.commit([
        ...movements.map((movement): Write => ["stock_movements", movement]),
        ...[...returned.values(), ...exchanges].map((garment): Write => ["order_details", garment]),
        ...payments.map((payment): Write => ["payments", payment]),
        ...declarations.map((record): Write => ["fiscal_invoices", record]),
        ...(orderAfter === order ? [] : [["orders", changed(orderAfter, {})] as const]),
        ["returns", { id: visit.clientReturnId, record }],
      ]);
      return { return: record, replayed: false };

      function move(
        { productId, variantId }: Pick<StockMovement, "productId" | "variantId">,
        quantity: number,
        reason: StockMovement["reason"],
      ): StockMovement {
        const source = { sourceKind: "return", referenceNumber: order ? formatOrderNumber(order) : "" } as const;
        const at = { occurredAt, receivedAt: occurredAt };
        return { ...base(), ...at, ...source, storeId: device.storeId, productId, variantId, reason, quantity };
      }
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
      if (known) return { refund: known.record, replayed: true };
      const approver = personWith(archive, "inventory.unlinked_refund", device, refund.approverId);
      const person = archive.get("users", refund.recordedById) ?? approver;
      const variant = archive.get("product_variants", refund.variantId);
      const product = variant && archive.get("products", variant.productId);
      if (!variant?.active || product?.status !== "active") throw returnRefusal("not_on_sale");
      const branchPrice = archive
        .all("product_variant_store_prices")
        .find(
          ({ variantId, storeId, deletedAt }) => variantId === variant.id && storeId === device.storeId && !deletedAt,
        );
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
      const movement: StockMovement = {
        ...stampOf(device, person, occurredAt)(),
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
      const zone = storeTradingZone(brandOf(archive, device), archive.get("stores", storeId) ?? {});
      const businessDate = businessDateInZone(occurredAt, zone);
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

  /**
   * What the visit paid or gave back is declared like money at the counter. The records name the till that took the
   * return, which posts them. The order is worth what the return left of it.
   */
  function declarationsOf(
    visitPayments: readonly Payment[],
    order: TaxedOrder,
    earlierPayments: readonly Payment[],
    device: Device,
    actor: User,
  ): FiscalInvoice[] {
    const posId = device.fbrPosId;
    const [first] = visitPayments;
    if (!posId || !first) return [];
    const records = archive.all("fiscal_invoices").filter(({ orderId }) => orderId === first.orderId);
    const payments = [...earlierPayments];
    const issuer = { posId, actor };
    const received = visitPayments.filter(({ type }) => type === "payment");
    const paid = calculateAmountPaid(earlierPayments.map(paymentContributionOf));
    const paidBefore = money(paid, first.amount.currencyCode);
    const declared = paymentFiscalRecords({ ...order, ...issuer, newId, paidBefore, payments: received, records });
    for (const refund of visitPayments.filter(({ type }) => type === "refund")) {
      payments.push(refund);
      const issue = { newId, now: refund.paidAt, deviceId: device.id, ...issuer };
      const entries = { paymentId: refund.id, order, payments, records: [...records, ...declared] };
      declared.push(...correctionFiscalRecords({ ...issue, ...entries }));
    }
    return declared;
  }

  function stampOf({ brandId }: Device, { id, name }: User, instant: string) {
    const audit = { createdById: id, createdByName: name, lastModifiedById: id, lastModifiedByName: name };
    return () => ({ id: newId(), createdAt: instant, updatedAt: instant, version: 1, brandId, ...audit });
  }
}
