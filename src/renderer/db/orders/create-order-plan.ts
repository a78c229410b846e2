import { type GarmentProvenance, garmentProvenanceOf } from "#shared/business/customers/provenance.ts";
import { goodsLineAmount } from "#shared/business/orders/order-figures.ts";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { hasArtisanStep, isProductionLine } from "#shared/business/workshop/business-line-workflow.ts";
import {
  FIRST_GARMENT_DESIGN_REVISION,
  isGarmentDesignWithinSize,
} from "#shared/collections/garment-design/design-revisions.ts";
import type { GarmentDesign, GarmentDesignFields } from "#shared/collections/garment-design/garment-design.schema.ts";
import type { GoodsLine, OrderCloth } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { type AppError, appError } from "#shared/errors.ts";
import { InvalidSagaInputError, insertStep, type SagaPlan, type SagaStep } from "#ui/db/sagas/plan.ts";
import { type StockSale, saleStep } from "#ui/db/sagas/stock-steps.ts";

export const ORDER_CREATION_FAILED_REASON =
  "This order could not be completed when it was taken, so it was cancelled automatically. Nothing was charged for it.";

const SALE_UNDONE_BECAUSE =
  "The order could not be completed, so the sale is cancelled by a new movement that puts the stock back.";

const DESIGN_KEPT_BECAUSE =
  "A saved design is insert-only and is never removed; it stays attached to the cancelled order and garment it was drawn for.";

export interface CreateOrderInput {
  readonly executionId: string;
  readonly brandId: string;
  readonly storeId: string;
  readonly businessLine: BusinessLine;
  readonly createdById: string;
  readonly createdByName?: string;
  readonly order: PlannedOrder;
  readonly garments: readonly PlannedGarment[];
  readonly designs?: readonly PlannedDesign[];
  /** Stamped on everything that is written. */
  readonly now: string;
}

type PlannedOrder = Pick<
  Order,
  | "id"
  | "clientOrderId"
  | "deviceId"
  | "deviceCode"
  | "orderNumber"
  | "trackingToken"
  | "customerId"
  | "customerName"
  | "customerPhone"
  | "discount"
  | "paymentStatus"
  | "promisedDeliveryDate"
  | "notes"
>;

export interface PlannedGarment
  extends
    GarmentProvenance,
    Pick<
      OrderDetail,
      | "id"
      | "clientOrderDetailId"
      | "detailNumber"
      | "quantity"
      | "pricingTier"
      | "appliedAttributes"
      | "unitAmount"
      | "discount"
      | "taxRatePercent"
      | "taxPricing"
      | "notes"
      | "promisedDeliveryDate"
      | "trialDate"
    > {
  readonly goods?: { readonly goodsLine: GoodsLine; readonly saleCancelMovementId: string };
  readonly cloth?: { readonly cloth: OrderCloth; readonly saleCancelMovementId?: string };
}

export type PlannedDesign = GarmentDesignFields & Pick<GarmentDesign, "id" | "orderDetailId">;

/**
 * Every order is written through this plan, so its checks apply to every caller. Pure: all ids and the time are in the
 * input.
 */
export function planCreateOrder(input: CreateOrderInput): SagaPlan {
  const { executionId, garments, designs = [] } = input;
  if (garments.length === 0) {
    throw new InvalidSagaInputError(
      "An order needs at least one garment — creating one without any is the state this saga exists to prevent.",
    );
  }
  return {
    saga: "create_order",
    executionId,
    steps: [
      orderStep(input),
      ...garments.map((garment) => garmentStep(input, garment)),
      ...designs.map((design) => designStep(input, design)),
      ...garments.flatMap((garment) => [...goodsSteps(input, garment), ...clothSteps(input, garment)]),
    ],
  };
}

function orderStep(input: CreateOrderInput): SagaStep {
  const { order, businessLine, now } = input;
  return insertStep({
    id: "create-order",
    description: `Create order ${order.deviceCode}-${order.orderNumber} for ${order.customerName}`,
    collection: "orders",
    document: {
      ...order,
      ...stampOf(input),
      businessLine,
      // Goods leave with the customer: there is nothing to promise.
      promisedDeliveryDate: isProductionLine(businessLine) ? order.promisedDeliveryDate : undefined,
      notes: order.notes || undefined,
    },
    idempotency: [{ field: "clientOrderId", value: order.clientOrderId }],
    compensation: { kind: "cancel", fields: { cancelledAt: now, cancellationReason: ORDER_CREATION_FAILED_REASON } },
  });
}

function garmentStep(input: CreateOrderInput, garment: PlannedGarment): SagaStep {
  const { id, clientOrderDetailId, detailNumber, promisedDeliveryDate, trialDate, taxRatePercent, taxPricing } =
    garment;
  const { now } = input;
  return insertStep({
    id: `create-garment-${detailNumber}`,
    description: `Add garment ${detailNumber} of ${input.garments.length} to the order`,
    collection: "order_details",
    document: {
      id,
      ...stampOf(input),
      clientOrderDetailId,
      orderId: input.order.id,
      detailNumber,
      quantity: garment.quantity,
      pricingTier: garment.pricingTier,
      ...(isProductionLine(input.businessLine)
        ? { status: "pending", promisedDeliveryDate, trialDate }
        : { status: "delivered", deliveredAt: now }),
      appliedAttributes: garment.appliedAttributes,
      unitAmount: garment.unitAmount,
      ...garmentProvenanceOf(garment),
      discount: garment.discount,
      notes: garment.notes || undefined,
      goodsLine: garment.goods?.goodsLine,
      cloth: garment.cloth?.cloth,
      // Stored only together: a rate alone does not say whether the price includes it.
      ...(taxRatePercent !== undefined && taxPricing && { taxRatePercent, taxPricing }),
    },
    idempotency: [{ field: "clientOrderDetailId", value: clientOrderDetailId }],
    compensation: {
      kind: "cancel",
      fields: { status: "cancelled", cancelledAt: now, cancellationReason: ORDER_CREATION_FAILED_REASON },
    },
  });
}

function designStep(input: CreateOrderInput, design: PlannedDesign): SagaStep {
  const { brandId, businessLine, createdByName, garments } = input;
  const { orderDetailId } = design;
  const detailNumber = garments.find(({ id }) => id === orderDetailId)?.detailNumber;
  if (detailNumber === undefined) {
    throw invalidPlan(
      `A design names garment ${orderDetailId}, which is not on this order.`,
      "design names a garment that is not on the order",
    );
  }
  if (!isProductionLine(businessLine)) {
    throw invalidPlan("A design rides only on a garment an artisan makes.", `design on the ${businessLine} line`);
  }
  if (!createdByName) {
    throw invalidPlan("A saved design names who took the order, and nobody is named.", "design without createdByName");
  }
  const document: GarmentDesign = {
    ...design,
    ...stampOf(input),
    orderId: input.order.id,
    designRevision: FIRST_GARMENT_DESIGN_REVISION,
    cause: "order",
    createdByName,
  };
  if (!isGarmentDesignWithinSize(document)) {
    throw invalidPlan(
      `Garment ${detailNumber}'s design is over the size a push carries.`,
      `garment ${detailNumber}: design over the size cap`,
    );
  }
  return insertStep({
    id: `save-design-${detailNumber}`,
    description: `Save the design drawn for garment ${detailNumber} of ${garments.length}`,
    collection: "garment_designs",
    document,
    idempotency: [
      { field: "brandId", value: brandId },
      { field: "orderDetailId", value: orderDetailId },
      { field: "designRevision", value: FIRST_GARMENT_DESIGN_REVISION },
    ],
    compensation: { kind: "none", because: DESIGN_KEPT_BECAUSE },
  });
}

function goodsSteps(input: CreateOrderInput, garment: PlannedGarment): readonly SagaStep[] {
  const { goods, detailNumber, unitAmount } = garment;
  if (!goods) return [];
  const { productId, variantId, title, unit, quantity, unitPrice, tracked, saleMovementId } = goods.goodsLine;
  const due = goodsLineAmount(unitPrice, quantity);
  if (garment.quantity !== 1 || unitAmount.amount !== due.amount || unitAmount.currencyCode !== due.currencyCode) {
    throw invalidPlan(
      `Garment ${detailNumber} carries a goods line that was not priced by goodsLineAmount(), or a quantity other than 1.`,
      `garment ${detailNumber}: goods line priced its own way`,
    );
  }
  if (tracked !== Boolean(saleMovementId)) {
    throw invalidPlan(
      `Garment ${detailNumber}: a goods line names its sale movement exactly when the variant is tracked.`,
      `garment ${detailNumber}: saleMovementId does not match tracked`,
    );
  }
  if (!saleMovementId) return [];
  return [
    stockStep(input, garment, {
      id: `sell-goods-${detailNumber}`,
      description: `Take ${quantity} ${unit} of ${title} off this branch's stock for garment ${detailNumber}`,
      sold: { productId, variantId, quantity, saleMovementId, cancelMovementId: goods.saleCancelMovementId },
    }),
  ];
}

function clothSteps(input: CreateOrderInput, garment: PlannedGarment): readonly SagaStep[] {
  const { detailNumber } = garment;
  if (!garment.cloth) return [];
  if (garment.goods || !hasArtisanStep(input.businessLine)) {
    throw invalidPlan(
      `Garment ${detailNumber}: cloth rides only on a garment an artisan makes, and never beside a goods line.`,
      `garment ${detailNumber}: cloth on a line with no artisan, or beside goods`,
    );
  }
  const { cloth, saleCancelMovementId: cancelMovementId } = garment.cloth;
  if (cloth.kind === "own") return [];
  const { productId, variantId, title, unit, quantity, tracked, saleMovementId } = cloth;
  if (!tracked && !saleMovementId && !cancelMovementId) return [];
  if (!tracked || !saleMovementId || !cancelMovementId || !productId || !variantId || quantity === undefined) {
    throw invalidPlan(
      `Garment ${detailNumber}: stock cloth names its sale (and the id that would cancel it) exactly when the variant is tracked.`,
      `garment ${detailNumber}: cloth saleMovementId does not match tracked`,
    );
  }
  return [
    stockStep(input, garment, {
      id: `sell-cloth-${detailNumber}`,
      description: `Cut ${quantity} ${unit} of ${title} from this branch's stock for garment ${detailNumber}`,
      sold: { productId, variantId, quantity, saleMovementId, cancelMovementId },
    }),
  ];
}

type SoldStock = Pick<StockSale, "productId" | "variantId" | "quantity" | "saleMovementId" | "cancelMovementId">;

function stockStep(
  input: CreateOrderInput,
  garment: PlannedGarment,
  { sold, ...step }: Pick<SagaStep, "id" | "description"> & { readonly sold: SoldStock },
): SagaStep {
  const { brandId, storeId, order, now } = input;
  return saleStep({
    ...step,
    sale: { ...sold, brandId, storeId, orderDetailId: garment.id, referenceNumber: formatOrderNumber(order) },
    audit: auditOf(input),
    occurredAt: now,
    because: SALE_UNDONE_BECAUSE,
  });
}

const auditOf = ({ createdById, createdByName, now }: CreateOrderInput) => ({
  createdAt: now,
  updatedAt: now,
  version: 1,
  createdById,
  ...(createdByName && { createdByName }),
});

const stampOf = (input: CreateOrderInput) => ({ ...auditOf(input), brandId: input.brandId, storeId: input.storeId });

const invalidPlan = (message: string, reason: string): AppError => appError("INVALID_SAGA_PLAN", message, { reason });
