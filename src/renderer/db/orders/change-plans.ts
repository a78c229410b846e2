/*
 * Builds the saga plans for cancelling an order or a garment, adding a garment with tracked stock
 * cloth, and changing a garment's cloth. Each exported planner turns its input into an ordered
 * list of steps, and each step it patches or inserts carries the compensation that undoes it.
 * Nothing is read here, so the caller must hand in the earlier values an undo needs, along with
 * the ids of the stock movements. The helpers below the planners make the steps for stock,
 * discount and garments, and stamp them from the same actor and time.
 */
import type { OrderCloth } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { OrderDetailStatus } from "#shared/constants/garment-statuses.ts";
import { appError } from "#shared/errors.ts";
import type { Money } from "#shared/utils/money.ts";
import { insertStep, patchStep, type SagaPlan, type SagaStep } from "#ui/db/sagas/plan.ts";
import { saleReversalStep, saleStep, stockMovementAudit } from "#ui/db/sagas/stock-steps.ts";
import type { SaleToReverse } from "#ui/db/stock/order-stock.ts";

/* The changes to a committed order that write several documents. Pure: every id and the time come with the input. */

const GARMENT_NOT_ADDED_REASON =
  "This garment could not be added when it was taken, so it was cancelled automatically. Nothing was charged for it.";

/**
 * Ends the explanations given to reversal steps. Undoing a reversal writes another sale movement,
 * so the text must not suggest that the cancelling movement disappears.
 */
const SOLD_AGAIN = "is sold again — by a new sale, never by removing the cancellation.";

/**
 * An open order or garment has no earlier value for these fields, so the undo clears them instead
 * of restoring something.
 */
const CANCELLATION_FIELDS = ["cancelledAt", "cancellationReason"];

/** Who makes the change, and the one instant that everything is stamped with. */
interface Change {
  readonly executionId: string;
  readonly by: { readonly id: string; readonly name?: string | undefined };
  readonly now: string;
}

interface Cancellation extends Change {
  readonly orderId: string;
  readonly reason: string;
  /**
   * One reversal step is made for each entry; an empty list makes none, and the plan then moves no
   * stock.
   */
  readonly salesToReverse: readonly SaleToReverse[];
  /** The order discount, where the cancellation lowers it. */
  readonly discount?: { readonly before: Money; readonly after: Money } | undefined;
}

/**
 * The previous status and shelf go into the compensation, which is fixed before the garment is
 * changed and could not recover them afterwards.
 */
export interface GarmentToCancel {
  readonly id: string;
  readonly previousStatus: OrderDetailStatus;
  readonly previousShelfId?: string | undefined;
  /** The version that was checked. The step fails if the garment has changed since. */
  readonly version?: number;
}

/** The order is cancelled last, so a failure anywhere leaves it open. */
export function planCancelOrder(
  input: Cancellation & {
    readonly garments: readonly GarmentToCancel[];
    /** Cancels the garments only. */
    readonly leavesOrderOpen?: boolean;
  },
): SagaPlan {
  const { executionId, orderId, garments, reason, now } = input;
  // This step is built in either case and left out of the list when the order stays open. Its undo
  // clears the cancellation but keeps the amendment stamp.
  const cancelOrder = patchStep({
    id: "cancel-order",
    description: "Cancel the order itself",
    collection: "orders",
    documentId: orderId,
    fields: { cancelledAt: now, cancellationReason: reason, ...amendmentStamp(input) },
    compensation: { kind: "restore", fields: {}, clearFields: CANCELLATION_FIELDS },
  });
  // With two garments, one sale and a lowered discount, the steps are two garment cancellations,
  // one reversal, the discount and then the order: five in all, or four if the order stays open.
  return {
    saga: "cancel_order",
    executionId,
    steps: [
      ...garments.map((garment, at) =>
        garmentCancellationStep(garment, `Cancel garment ${at + 1} of ${garments.length}`, input),
      ),
      ...reversalSteps(
        input,
        "the sale is cancelled with the order",
        `The order cancellation was undone, so the piece ${SOLD_AGAIN}`,
      ),
      ...discountSteps(input),
      ...(input.leavesOrderOpen ? [] : [cancelOrder]),
    ],
  };
}

/**
 * Unlike in `planCancelOrder`, the sales are reversed before the garment is marked. A reversal
 * that fails therefore stops the plan while the garment still has its old status and shelf.
 */
export const planCancelGarment = (input: Cancellation & { readonly garment: GarmentToCancel }): SagaPlan => ({
  saga: "cancel_garment",
  executionId: input.executionId,
  steps: [
    ...reversalSteps(
      input,
      "the garment is cancelled",
      `The garment cancellation was undone, so its cloth ${SOLD_AGAIN}`,
    ),
    garmentCancellationStep(input.garment, "Cancel the garment", input),
    ...discountSteps(input),
  ],
});

/**
 * Writes the new amount itself, not a difference. If the discount falls from 100 to 60, the step
 * writes 60 and its undo writes 100.
 */
const discountSteps = ({ orderId, discount }: Cancellation): SagaStep[] =>
  discount
    ? [
        patchStep({
          id: "lower-discount",
          description: "Take the cancelled share off the order discount",
          collection: "orders",
          documentId: orderId,
          fields: { discount: discount.after },
          compensation: { kind: "restore", fields: { discount: discount.before }, clearFields: [] },
        }),
      ]
    : [];

interface ClothSale extends Change {
  /**
   * When a garment is added, `cloth` is what gets sold. When cloth is changed, it is the old
   * cloth, needed only to undo the patch.
   */
  readonly garment: Pick<OrderDetail, "id" | "brandId" | "storeId" | "cloth">;
  /**
   * Chosen in advance, so that the sale step already knows the id of the movement that would
   * cancel it.
   */
  readonly saleCancelMovementId?: string | undefined;
  /** The printed order number. */
  readonly referenceNumber: string;
}

export function planAddGarmentWithCloth(
  input: ClothSale & { readonly garment: OrderDetail; readonly saleCancelMovementId: string },
): SagaPlan {
  const { executionId, garment, now } = input;
  const { detailNumber, clientOrderDetailId } = garment;
  const sale = clothSaleStep(input, garment.cloth, {
    id: `sell-cloth-${detailNumber}`,
    cutFor: `garment ${detailNumber}`,
    because: "The garment could not be added, so its cloth is put back by a new movement.",
  });
  // Without a sale there is nothing to keep in step with the insert, so the planner refuses
  // instead of returning a saga of one step.
  if (!sale) {
    throw appError(
      "INVALID_SAGA_PLAN",
      "Only a garment drawing tracked stock cloth needs this saga; any other add is one document.",
      { reason: `garment ${detailNumber}: no tracked stock cloth` },
    );
  }
  // The undo keeps the document and marks it cancelled, with a reason that tells the reader
  // nothing was charged.
  const add = insertStep({
    id: `add-garment-${detailNumber}`,
    description: `Add garment ${detailNumber} to the order`,
    collection: "order_details",
    document: garment,
    idempotency: [{ field: "clientOrderDetailId", value: clientOrderDetailId }],
    compensation: {
      kind: "cancel",
      fields: { status: "cancelled", cancelledAt: now, cancellationReason: GARMENT_NOT_ADDED_REASON },
    },
  });
  return { saga: "garment_cloth", executionId, steps: [add, sale] };
}

export function planChangeGarmentCloth(
  input: ClothSale & {
    /**
     * Checked by the patch, which is the last step. A mismatch therefore shows up after the stock
     * movements, which then have to be undone.
     */
    readonly garment: { readonly version?: number };
    /** `undefined` takes the cloth off. */
    readonly nextCloth: OrderCloth | undefined;
    readonly salesToReverse: readonly SaleToReverse[];
  },
): SagaPlan {
  const { executionId, garment, nextCloth, saleCancelMovementId } = input;
  if (nextCloth?.kind === "stock") {
    const isTracked = Boolean(nextCloth.tracked);
    // Tracked cloth needs both ids and untracked cloth must have neither. If one were missing,
    // `clothSaleStep` would return `undefined`, and the garment would name a sale that no step
    // writes.
    if (isTracked !== Boolean(nextCloth.saleMovementId) || isTracked !== Boolean(saleCancelMovementId)) {
      throw appError(
        "INVALID_SAGA_PLAN",
        "New stock cloth names its sale, and the id that would cancel it, exactly when the variant is tracked.",
        { reason: `garment ${garment.id}: cloth saleMovementId does not match tracked` },
      );
    }
  }
  const sale = clothSaleStep(input, nextCloth, {
    id: `sell-cloth-${garment.id}`,
    cutFor: "the garment",
    because: "The cloth change was undone, so the new cloth is put back by a new movement.",
  });
  // The undo depends on what was there before: old cloth is put back, while a garment that had
  // none gets the field cleared.
  const setCloth = patchStep({
    id: `set-cloth-${garment.id}`,
    description: nextCloth ? "Put the new cloth on the garment" : "Take the cloth off the garment",
    collection: "order_details",
    documentId: garment.id,
    expectedVersion: garment.version,
    fields: { cloth: nextCloth, ...amendmentStamp(input) },
    compensation: garment.cloth
      ? { kind: "restore", fields: { cloth: garment.cloth } }
      : { kind: "restore", fields: {}, clearFields: ["cloth"] },
  });
  const reversals = reversalSteps(
    input,
    "the garment's cloth is being changed",
    `The cloth change was undone, so the old cloth ${SOLD_AGAIN}`,
  );
  // The old length returns to stock before the new one is cut. Going from 2 to 3 with 1 on hand
  // works because 1 + 2 covers the 3.
  return { saga: "garment_cloth", executionId, steps: [...reversals, ...(sale ? [sale] : []), setCloth] };
}

/** The undo does not clear the amendment fields, because that could erase an earlier, real amendment. */
function garmentCancellationStep(garment: GarmentToCancel, description: string, input: Cancellation): SagaStep {
  // Cancelling also takes the garment off its shelf. The undo puts a known shelf back; without one
  // it clears `shelfId` together with the cancellation fields.
  const { id, previousStatus: status, previousShelfId: shelfId, version } = garment;
  return patchStep({
    id: `cancel-garment-${id}`,
    description,
    collection: "order_details",
    documentId: id,
    expectedVersion: version,
    fields: {
      status: "cancelled",
      cancelledAt: input.now,
      cancellationReason: input.reason,
      shelfId: undefined,
      ...amendmentStamp(input),
    },
    compensation: shelfId
      ? { kind: "restore", fields: { status, shelfId }, clearFields: CANCELLATION_FIELDS }
      : { kind: "restore", fields: { status }, clearFields: [...CANCELLATION_FIELDS, "shelfId"] },
  });
}

/**
 * The step id contains the sale's movement id, so reversals of different sales in one plan have
 * different ids.
 */
const reversalSteps = (input: Change & Pick<Cancellation, "salesToReverse">, why: string, because: string) =>
  input.salesToReverse.map((sale) =>
    saleReversalStep({
      id: `reverse-sale-${sale.saleMovementId}`,
      description: `Put ${sale.quantity} back on this branch's stock — ${why}`,
      sale,
      because,
      ...movementStamp(input),
    }),
  );

/** `undefined` for cloth that moves no stock. */
function clothSaleStep(
  input: ClothSale,
  cloth: OrderCloth | undefined,
  { id, cutFor, because }: Readonly<Record<"id" | "cutFor" | "because", string>>,
): SagaStep | undefined {
  const { garment, saleCancelMovementId: cancelMovementId, referenceNumber } = input;
  if (cloth?.kind !== "stock" || !cloth.tracked) return undefined;
  const { productId, variantId, quantity, saleMovementId, unit, title } = cloth;
  // Only `undefined` counts as a missing quantity, so 0 gets past this line. An empty id counts as
  // missing.
  if (!saleMovementId || !cancelMovementId || !productId || !variantId || quantity === undefined) return undefined;
  const { brandId, storeId, id: orderDetailId } = garment;
  const sold = { productId, variantId, quantity, saleMovementId, cancelMovementId };
  return saleStep({
    id,
    description: `Cut ${quantity} ${unit} of ${title} from this branch's stock for ${cutFor}`,
    sale: { ...sold, brandId, storeId, orderDetailId, referenceNumber },
    because,
    ...movementStamp(input),
  });
}

/**
 * An empty name is passed on as `undefined`, so the audit does not receive a blank one.
 */
const movementStamp = ({ by, now }: Change) => ({
  audit: stockMovementAudit(by.id, by.name || undefined, now),
  occurredAt: now,
});

/**
 * Spreading an empty or missing name adds nothing, so the two name fields are then absent from the
 * patch instead of blank.
 */
const amendmentStamp = ({ by, now }: Change) => ({
  lastModifiedById: by.id,
  amendedById: by.id,
  amendedAt: now,
  ...(by.name && { lastModifiedByName: by.name, amendedByName: by.name }),
});
