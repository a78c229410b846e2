import type { StockMovement } from "#shared/collections/stock-movement/stock-movement.schema.ts";
import { insertStep, type SagaStep } from "#ui/db/sagas/plan.ts";

/** Stock that is sold with a garment or goods line, and the ids of the movements that record and cancel the sale. */
export interface StockSale extends Pick<
  StockMovement,
  "brandId" | "storeId" | "productId" | "variantId" | "referenceNumber"
> {
  readonly saleMovementId: string;
  readonly cancelMovementId: string;
  readonly orderDetailId: string;
  readonly quantity: number;
}

type Audit = Pick<StockMovement, "createdAt" | "updatedAt" | "version" | "createdById" | "createdByName">;

interface StockStep<S extends StockSale> {
  readonly id: string;
  readonly description: string;
  readonly sale: S;
  readonly audit: Audit;
  readonly occurredAt: string;
  readonly because: string;
}

export const stockMovementAudit = (actorId: string | undefined, actorName: string | undefined, now: string): Audit => ({
  createdAt: now,
  updatedAt: now,
  version: 1,
  ...(actorId !== undefined && { createdById: actorId }),
  ...(actorName !== undefined && { createdByName: actorName }),
});

/** The fields that all movements of one sale share. */
export const movementRow = (sale: StockSale, audit: Audit, occurredAt: string) => ({
  ...audit,
  brandId: sale.brandId,
  storeId: sale.storeId,
  productId: sale.productId,
  variantId: sale.variantId,
  quantity: sale.quantity,
  occurredAt,
  sourceKind: "order_detail" as const,
  sourceId: sale.orderDetailId,
  ...(sale.referenceNumber !== undefined && { referenceNumber: sale.referenceNumber }),
});

/** Takes goods out of the stock; undone by a row that cancels the sale. */
export function saleStep({ sale, audit, occurredAt, because, ...step }: StockStep<StockSale>): SagaStep {
  const row = movementRow(sale, audit, occurredAt);
  return ledgerStep(step, { ...row, id: sale.saleMovementId, reason: "sale" }, cancellationOf(sale, row), because);
}

/** Puts the goods of an earlier sale back; undone by selling them once more. */
export function saleReversalStep({
  sale,
  audit,
  occurredAt,
  because,
  ...step
}: StockStep<StockSale & { readonly resaleMovementId: string }>): SagaStep {
  const row = movementRow(sale, audit, occurredAt);
  return ledgerStep(step, cancellationOf(sale, row), { ...row, id: sale.resaleMovementId, reason: "sale" }, because);
}

export const cancellationOf = (sale: StockSale, row: ReturnType<typeof movementRow>): StockMovement => ({
  ...row,
  id: sale.cancelMovementId,
  reason: "sale_cancelled",
  cancelsMovementId: sale.saleMovementId,
});

/** Stock movements are never edited: one is undone by adding its opposite. */
const ledgerStep = (
  step: Pick<SagaStep, "id" | "description">,
  document: StockMovement,
  counterRow: StockMovement,
  because: string,
): SagaStep =>
  insertStep({
    ...step,
    collection: "stock_movements",
    document,
    idempotency: [{ field: "id", value: document.id }],
    compensation: { kind: "append", collection: "stock_movements", document: counterRow, because },
  });
