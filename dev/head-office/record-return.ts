import type { z } from "zod";
import type { Archive, Write } from "#dev/head-office/archive.ts";
import { brandOf, changed } from "#dev/head-office/devices.ts";
import { returnRefusal, settleVisit } from "#dev/head-office/settlement.ts";
import { personWith } from "#dev/head-office/stock.ts";
import { correctionFiscalRecords, paymentFiscalRecords } from "#shared/business/fiscal/fiscal-records.ts";
import type { TaxedOrder } from "#shared/business/fiscal/order-lines.ts";
import { goodsLineAmount } from "#shared/business/orders/order-figures.ts";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { calculateAmountPaid, paymentContributionOf } from "#shared/business/payments/payment-figures.ts";
import { replacedGarmentOf } from "#shared/business/returns/return-visit.ts";
import { returnWindowFor, returnWindowKindFor } from "#shared/business/returns/return-window.ts";
import { resolveInventorySettings } from "#shared/business/stock/inventory-settings.ts";
import { paymentFbrSnapshot, resolveFbrStanding } from "#shared/business/tax/standing.ts";
import type { Device } from "#shared/collections/device/device.schema.ts";
import type { FiscalInvoice } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { StockMovement } from "#shared/collections/stock-movement/stock-movement.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { createReturnSchema } from "#shared/inputs/returns.ts";
import { money } from "#shared/utils/money.ts";
import { storeTradingZone } from "#shared/utils/trading-zone.ts";

type Visit = z.output<typeof createReturnSchema>;

/** What the steps of recording one visit share. */
interface Recording {
  readonly archive: Archive;
  readonly newId: () => string;
  readonly device: Device;
  readonly person: User;
  readonly visit: Visit;
  readonly order: Order;
  /** As they were before the visit. */
  readonly garments: readonly OrderDetail[];
  readonly earlierPayments: readonly Payment[];
  readonly occurredAt: string;
  /** The fields that every new document begins with. */
  readonly stamps: ReturnType<typeof stampsOf>;
}

/** Writes a return or exchange with its goods, money, stock and declarations, and returns head office's record of it. */
export function recordReturn(archive: Archive, newId: () => string, device: Device, visit: Visit) {
  const person = personWith(archive, "inventory.return", device, visit.recordedById);
  const order = archive.get("orders", visit.orderId);
  if (!order) throw returnRefusal("unknown_line");
  if (order.storeId !== device.storeId) throw returnRefusal("other_branch");
  const garments = archive.all("order_details").filter(({ orderId }) => orderId === order.id);
  const earlierPayments = archive.all("payments").filter(({ orderId }) => orderId === order.id);
  const { currencyCode } = brandOf(archive, device);
  const { figures, orderAfter } = settleVisit(order, garments, earlierPayments, visit, currencyCode);
  const occurredAt = new Date().toISOString();
  const stamps = stampsOf(newId, device, person, occurredAt);
  const recording = { archive, newId, device, person, visit, order, garments, earlierPayments, occurredAt, stamps };

  const back = takeBack(recording);
  const out = giveOut(recording);
  const payments = paymentsOf(recording);
  const garmentsAfter = [...garments.map((garment) => back.garments.get(garment.id) ?? garment), ...out.garments];
  const approver = archive.get("users", visit.windowOverrideApproverId ?? "");
  const record = {
    id: newId(),
    orderId: order.id,
    referenceNumber: referenceNumber("R", archive.all("returns").length),
    occurredAt,
    recordedByName: person.name,
    entries: back.entries,
    exchangeLines: visit.exchangeLines.map(({ returnEntryIds }, index) => ({
      returnEntryIds,
      goodsLine: out.garments[index]?.goodsLine,
      unitAmount: out.garments[index]?.unitAmount,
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
  archive.commit([
    ...[...back.movements, ...out.movements].map((movement): Write => ["stock_movements", movement]),
    ...[...back.garments.values(), ...out.garments].map((garment): Write => ["order_details", garment]),
    ...payments.map((payment): Write => ["payments", payment]),
    ...declarationsOf(recording, payments, orderAfter, garmentsAfter).map((declaration): Write => [
      "fiscal_invoices",
      declaration,
    ]),
    ...(orderAfter === order ? [] : [["orders", changed(orderAfter, {})] as const]),
    ["returns", { id: visit.clientReturnId, record }],
  ]);
  return record;
}

/** The goods that come back, each late one only with the approval of somebody who may give it. */
function takeBack(recording: Recording) {
  const { archive, device, person, visit, occurredAt } = recording;
  const brand = brandOf(archive, device);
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
  const garments = new Map<string, OrderDetail>();
  const entries = visit.lines.map(({ orderDetailId, entryId, quantity, reason, note, disposition }) => {
    const garment = garments.get(orderDetailId) ?? recording.garments.find(({ id }) => id === orderDetailId);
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
    garments.set(orderDetailId, changed(garment, { returns: [...returns, entry] }));
    if (goodsLine.tracked && disposition === "restock") {
      const why = exchangeFor === undefined ? "return_restock" : "exchange_in";
      movements.push(movementOf(recording, goodsLine, quantity, why));
    }
    const { title, variantLabel } = goodsLine;
    return { orderDetailId, title, ...(variantLabel !== undefined && { variantLabel }), entry };
  });
  return { garments, entries, movements };
}

/** The pieces that the customer gets in exchange, as new lines of the same order. */
function giveOut(recording: Recording) {
  const { device, visit, order, garments: before, occurredAt, stamps } = recording;
  const movements: StockMovement[] = [];
  const garments = visit.exchangeLines.map((line, index): OrderDetail => {
    const { clientOrderDetailId, goodsLine } = line;
    const { taxRatePercent, taxPricing } = replacedGarmentOf(line, visit.lines, before) ?? {};
    const sale = goodsLine.tracked && movementOf(recording, goodsLine, goodsLine.quantity, "exchange_out");
    if (sale) movements.push(sale);
    return {
      ...stamps(),
      id: clientOrderDetailId,
      storeId: device.storeId,
      clientOrderDetailId,
      orderId: order.id,
      detailNumber: Math.max(...before.map(({ detailNumber }) => detailNumber)) + index + 1,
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
  return { garments, movements };
}

function movementOf(
  { device, order, occurredAt, stamps }: Recording,
  { productId, variantId }: Pick<StockMovement, "productId" | "variantId">,
  quantity: number,
  reason: StockMovement["reason"],
): StockMovement {
  const source = { sourceKind: "return", referenceNumber: formatOrderNumber(order) } as const;
  const at = { occurredAt, receivedAt: occurredAt };
  return { ...stamps(), ...at, ...source, storeId: device.storeId, productId, variantId, reason, quantity };
}

function paymentsOf({ archive, device, person, visit, order, occurredAt, stamps }: Recording): Payment[] {
  const standing = resolveFbrStanding(brandOf(archive, device), archive.get("stores", device.storeId));
  const fbrStanding = paymentFbrSnapshot(standing, archive.get("customers", order.customerId)?.businessBuyer);
  return visit.payments.map(({ clientPaymentId, paymentNumber, type, method, amount, refundsPaymentId }) => ({
    ...stamps(),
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
  }));
}

/**
 * What the visit paid or gave back is declared like money at the counter. The records name the till that took the
 * return, which posts them. The order is worth what the return left of it.
 */
function declarationsOf(
  { archive, newId, device, person: actor, earlierPayments }: Recording,
  visitPayments: readonly Payment[],
  { businessLine, discount: orderDiscount }: Order,
  garments: readonly OrderDetail[],
): FiscalInvoice[] {
  const standing = resolveFbrStanding(brandOf(archive, device), archive.get("stores", device.storeId));
  const posId = device.fbrPosId;
  const [first] = visitPayments;
  if (standing.tier !== 3 || !posId || !first) return [];
  const productOverrides = new Map(
    archive.all("products").flatMap(({ id, taxOverride }) => (taxOverride ? [[id, taxOverride]] : [])),
  );
  const order: TaxedOrder = { businessLine, tax: standing.tax, garments, orderDiscount, productOverrides };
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

export const referenceNumber = (letter: string, count: number): string =>
  `${letter}-${String(count + 1).padStart(4, "0")}`;

/** Returns a function that gives each new document its id and audit fields. */
export function stampsOf(newId: () => string, { brandId }: Device, { id, name }: User, instant: string) {
  const audit = { createdById: id, createdByName: name, lastModifiedById: id, lastModifiedByName: name };
  return () => ({ id: newId(), createdAt: instant, updatedAt: instant, version: 1, brandId, ...audit });
}
