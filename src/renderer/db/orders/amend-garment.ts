/*
 * Changes the garments of an order that is already recorded: their answers, quantity, notes, cloth
 * and drawings, and adds new ones. A change is worked out and checked first, against blocking
 * answers, stock, the garment's status and the order's money limit, and written last. Drawings and
 * stock are read before the write transaction opens, so the plain write paths read the garment or
 * order again inside it and repeat the decisive checks. Results that a form can show come back as
 * an `AmendOutcome`, while refusals and conflicts interrupt the call. Where cloth moves stock, a
 * planned saga replaces the plain transaction.
 */
import { isSizeChanged } from "#shared/business/customers/from-profile.ts";
import {
  composeAmendment,
  type GarmentRecord,
  isSizingOnlyChange,
  recordOfGarment,
  sameRecord,
} from "#shared/business/orders/amendments.ts";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { nextDetailNumber } from "#shared/business/orders/order-rules.ts";
import { orderTotals } from "#shared/business/orders/order-totals.ts";
import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import { blocksAmendment, type DroppedOption, droppedPricedOptions } from "#shared/business/pricing/dropped-options.ts";
import { type GarmentIssue, hasBlockingIssue, measurementIssuesOf } from "#shared/business/pricing/garment-issues.ts";
import type { StockIssue } from "#shared/business/stock/goods-verdicts.ts";
import { clothGate } from "#shared/business/stock/inventory-settings.ts";
import { checkStock, lineStopsOrder, type StockLine } from "#shared/business/stock/stock-line.ts";
import { type BusinessLineWorkflow, isProductionLine } from "#shared/business/workshop/business-line-workflow.ts";
import { canEditOrderDetail, canSizeOrderDetail } from "#shared/business/workshop/garment-status.ts";
import type { OrderCloth } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { exceedsMoneyLimit } from "#shared/utils/money.ts";
import { sumStockQuantities } from "#shared/utils/quantities.ts";
import {
  type Acting,
  changedElsewhere,
  garmentOf,
  orderOf,
  requireGarment,
  requireOrder,
  requireCapability,
  type Shown,
} from "#ui/db/acting.ts";
import { amendedBy, createdBy, patchWithAudit } from "#ui/db/audit.ts";
import type { SavedProfile } from "#ui/db/customer-profiles/save-profile.ts";
import { changeBy, refuseIfCancelled, runOrderChange, settleOrder } from "#ui/db/orders/change-order.ts";
import { planAddGarmentWithCloth, planChangeGarmentCloth } from "#ui/db/orders/change-plans.ts";
import { amendedCloth, type ClothChoice } from "#ui/db/orders/draft-cloth.ts";
import { readGarments } from "#ui/db/orders/order-view.ts";
import { BOOKS, readEntries } from "#ui/db/payments/books.ts";
import { refuse } from "#ui/db/refuse.ts";
import { type FailedRun, failureOf, runSagaWithSequel } from "#ui/db/sagas/run-at-once.ts";
import { goodsSalesToReverse, type SaleToReverse } from "#ui/db/stock/order-stock.ts";
import { readStockSources } from "#ui/db/stock/stock-sources.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import type { Steps } from "#ui/db/store/port.ts";
import type { GarmentDesignCapturer } from "#ui/db/tappe/design-capture.ts";
import { appendGarmentDesign, captureNewDesign } from "#ui/db/tappe/garment-designs.ts";
import { readTicketTaxSnapshot } from "#ui/db/tax/standing.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/**
 * The whole object is spread into `composeAmendment`, so a field added here reaches the pricing of
 * a garment as well.
 */
export interface GarmentContext extends Acting {
  /** The form of the order's business line. */
  readonly chain: AttributeChain;
  /**
   * The key is required although its value may be undefined, so a caller has to say outright that
   * there is no workflow.
   */
  readonly businessLineWorkflow: BusinessLineWorkflow | undefined;
  /** Without it, no design version is stored. */
  readonly captureDesign?: GarmentDesignCapturer | undefined;
}

/**
 * `notes` is taken out of the record type and declared anew, because an edit has to tell "remove"
 * from "leave alone".
 */
interface GarmentDraft extends Omit<GarmentRecord, "notes"> {
  /** `null` removes the notes; absent keeps them. */
  readonly notes?: string | null | undefined;
  /** The pattern set that was picked for it, where no answer names one. */
  readonly designSetId?: string | undefined;
}

/**
 * An absent `intent` behaves like "edit", since the code only ever compares it with "sizing".
 */
export interface GarmentEdit extends GarmentDraft {
  /** "sizing" records measurements, which is allowed after work has started. */
  readonly intent?: "sizing" | "edit";
}

/**
 * "blocked", "would_drop" and "cloth_blocked" are returned before the first write, so nothing has
 * been stored when a caller gets one. A failed run can come only from adding a garment or changing
 * its cloth, because those are the paths that run a saga.
 */
export type AmendOutcome =
  | FailedRun
  | { readonly kind: "saved" }
  | { readonly kind: "blocked"; readonly issues: readonly GarmentIssue[] }
  | { readonly kind: "would_drop"; readonly dropped: readonly DroppedOption[] }
  | { readonly kind: "cloth_blocked"; readonly issues: readonly StockIssue[] };

/**
 * A caller can pass just the cloth that its screen showed. A whole garment fits too, which
 * `setGarmentCloth` uses when it compares with its own earlier read.
 */
interface Clothed {
  readonly cloth?: OrderCloth | undefined;
}

const SAVED = { kind: "saved" } as const;

/** A garment is written together with its new drawing. */
const BOOKS_AND_DESIGNS = [...BOOKS, "garment_designs"] as const;

/**
 * Everything is checked in the transaction that writes it, so a change that arrives meanwhile cannot be overwritten.
 */
export async function amendGarment(
  database: TillDatabase,
  garmentId: string,
  edit: GarmentEdit,
  context: GarmentContext,
  { seen }: Shown<GarmentRecord> = {},
): Promise<AmendOutcome> {
  requireCapability(context, "order.update", "Changing a garment");
  const { entries, quantity, notes } = edit;
  const { actor } = context;
  const before = await garmentOf(database, garmentId);
  // The transaction body is a plain generator and cannot await, so the drawing is captured ahead
  // of it. The garment read here serves the drawing only; the checks below use the copy that is
  // read again inside.
  const design = await captureNewDesign(database, context, {
    ...designSubject(await orderOf(database, before.orderId), before),
    entries,
    pickedSetId: edit.designSetId,
    garment: before,
  });

  return database.write(BOOKS_AND_DESIGNS, function* (books): Steps<AmendOutcome> {
    const garment = requireGarment(yield* books.order_details.get(garmentId), garmentId);
    refuseByStatus(garment, edit.intent);
    const order = requireOrder(yield* books.orders.get(garment.orderId), garment.orderId);
    refuseIfCancelled(order);
    // With `seen`, a stored garment that differs from what the user was shown stops the edit.
    // Without it, the edit is applied to whatever is stored now.
    if (seen && !sameRecord(seen, recordOfGarment(garment))) throw changedElsewhere("order_details", garmentId);
    if (edit.intent === "sizing") refuseUnlessSizingOnly(garment, entries);

    // The order's own business line is spread last, so it wins over one that the context might
    // carry.
    const composed = composeAmendment(edit, garment, { ...context, businessLine: order.businessLine });
    const { appliedAttributes, unitAmount, tier: pricingTier } = composed;
    // A question that the form has gained since cannot be answered while the garment is in work.
    const issues = edit.intent === "sizing" ? measurementIssuesOf(composed.issues) : composed.issues;
    const dropped = droppedPricedOptions(garment.appliedAttributes, appliedAttributes, entries);
    // Blocking comes first: if the answers are blocked and options would be lost too, the caller
    // hears only of the issues. Lost priced options stop the edit as well, so they cannot
    // disappear without the caller being told.
    if (blocksAmendment(issues, dropped)) return { kind: "blocked", issues };
    if (dropped.length > 0) return { kind: "would_drop", dropped };
    // `composed` also carries `tierChanged`, which the check reads. The quantity is not part of
    // the composition and comes from the edit.
    if (edit.intent === "sizing") refuseIfMoneyMoves(garment, { ...composed, quantity });

    // These fields are merged into the garment for the limit check and then patched, so both see
    // the same values. For `notes`, undefined leaves the key out and the stored text stays, while
    // `null` or a blank text becomes undefined and clears it. A changed size clears only the
    // profile's label; `sourceProfileId` and `sourceProfileMeasurementId` stay.
    const changes = {
      appliedAttributes,
      unitAmount,
      quantity,
      pricingTier,
      ...(notes !== undefined && { notes: notes || undefined }),
      // The profile may be another person's.
      ...(isSizeChanged(recordOfGarment(garment).entries, entries) && { sourceProfileLabel: undefined }),
    };
    // The garments are read in this same transaction and the changed one is passed as it will be
    // after the patch. The check has to come before the patch, so that a total over the limit is
    // not written.
    refuseOversizedOrder(order, (yield* readEntries(books, order)).garments, { ...garment, ...changes });
    yield* patchWithAudit(books.order_details, garmentId, { ...changes, ...amendedBy(actor) }, actor);
    yield* appendGarmentDesign(books.garment_designs, design);
    // A sizing edit has been shown above to leave price, quantity and tier as they were, so the
    // order has nothing to settle.
    if (edit.intent !== "sizing") yield* settleOrder(books, order.id, context);
    return SAVED;
  });
}

/** Records the profile that the garment's sizes were saved as. The next save over it starts from these sizes. */
export async function setGarmentSource(
  database: TillDatabase,
  garmentId: string,
  { id, label, measurementId }: SavedProfile,
  { actor }: Acting,
): Promise<void> {
  // The three fields are replaced together, so the label and the measurement belong to the profile
  // that is named. A blank `measurementId` is stored as undefined. The patch has no `amendedBy`
  // and settles no order, since it records only where the sizes were saved.
  const source = {
    sourceProfileId: id,
    sourceProfileLabel: label,
    sourceProfileMeasurementId: measurementId || undefined,
  };
  await patchWithAudit(database.order_details, garmentId, source, actor);
}

/** Stores the drawing of a garment whose answers stay as they are, if an earlier one was lost. */
export async function redrawGarment(
  database: TillDatabase,
  garment: OrderDetail,
  context: GarmentContext,
): Promise<void> {
  requireCapability(context, "order.update", "Changing a garment");
  // The answers come from the garment itself and not from a form, so the drawing shows what is
  // recorded.
  const { entries } = recordOfGarment(garment);
  const subject = designSubject(await orderOf(database, garment.orderId), garment);
  const design = await captureNewDesign(database, context, { ...subject, entries, garment });
  if (!design) return;
  // Only the drawings are opened for writing, because neither the garment nor the order's money
  // changes.
  await database.write(["garment_designs"], (books) => appendGarmentDesign(books.garment_designs, design));
}

/**
 * Builds the complete garment in memory, then writes it by one of two routes. If the cloth check
 * yields a `saleCancelMovementId`, a saga runs the plan and stores the drawing in its sequel.
 * Otherwise one transaction inserts the garment, stores the drawing and settles the order.
 */
export async function addGarment(
  database: TillDatabase,
  orderId: string,
  draft: GarmentDraft & { readonly cloth?: ClothChoice | undefined },
  clientOrderDetailId: string,
  context: GarmentContext,
): Promise<AmendOutcome> {
  requireCapability(context, "order.update", "Adding a garment");
  requireClothDiscountCapability(draft.cloth, context);
  const order = await orderOf(database, orderId);
  // Refuses early, before pricing, drawing and stock are worked out for an order that takes no
  // more garments.
  refuseAddition(order);
  const { businessLine } = order;
  const { actor, brandId, storeId } = context;
  const { appliedAttributes, unitAmount, issues, tier } = composeAmendment(draft, undefined, {
    ...context,
    businessLine,
  });
  // A new garment has no earlier options to lose, so blocking issues alone decide here and
  // "would_drop" is not returned.
  if (hasBlockingIssue(issues)) return { kind: "blocked", issues };
  // Called once and kept, because the drawing has to be captured under the same id that the
  // garment is inserted with.
  const stamp = createdBy(actor);
  const { entries, designSetId: pickedSetId } = draft;
  const subject = designSubject(order, { id: stamp.id, storeId });
  const design = await captureNewDesign(database, context, { ...subject, entries, pickedSetId, garment: undefined });
  const clothLine = draft.cloth && (await checkCloth(database, draft.cloth, order, context));
  // `lineStopsOrder` decides, not the mere presence of issues. They are handed back only when the
  // line stops the order.
  if (clothLine && lineStopsOrder(clothLine)) return { kind: "cloth_blocked", issues: clothLine.issues };

  // The rate and the tax pricing are copied onto the garment, so it carries the terms that stood
  // when it was added. Without a snapshot both fields are left out.
  const tax = await readTicketTaxSnapshot(database, brandId, storeId, businessLine);
  const garments = await readGarments(database, order);
  const garment: OrderDetail = {
    ...stamp,
    ...amendedBy(actor),
    brandId,
    storeId,
    orderId,
    clientOrderDetailId,
    detailNumber: nextDetailNumber(garments),
    status: "pending",
    quantity: draft.quantity,
    pricingTier: tier,
    appliedAttributes,
    unitAmount,
    deliverables: [],
    ...(draft.notes && { notes: draft.notes }),
    ...(clothLine && { cloth: clothLine.cloth }),
    ...(tax && { taxRatePercent: tax.taxRatePercent, taxPricing: tax.taxPricing }),
  };

  // The new garment is not in `garments` yet, so the check compares the order with it and without
  // it.
  refuseOversizedOrder(order, garments, garment);

  const saleCancelMovementId = clothLine?.saleCancelMovementId;
  // Without this id there is no stock plan to run, and the garment goes in by the plain
  // transaction below.
  if (saleCancelMovementId) {
    const referenceNumber = formatOrderNumber(order);
    const plan = planAddGarmentWithCloth({ ...changeBy(context), garment, saleCancelMovementId, referenceNumber });
    const run = await runSagaWithSequel(database, plan, actor.userId, {
      collections: BOOKS_AND_DESIGNS,
      // The design is no step of the plan, because a design that cannot be stored must not undo the garment.
      *write(books) {
        yield* appendGarmentDesign(books.garment_designs, design);
        yield* settleOrder(books, orderId, context);
      },
    });
    return failureOf(run) ?? SAVED;
  }
  await database.write(BOOKS_AND_DESIGNS, function* (books) {
    // The order may have been cancelled while the drawing and the stock were read, so it is read
    // and tested again in the transaction that inserts.
    refuseAddition(requireOrder(yield* books.orders.get(orderId), orderId));
    yield* books.order_details.insert(garment);
    yield* appendGarmentDesign(books.garment_designs, design);
    // Comes after the insert, so that settling on these same books takes in the new garment.
    yield* settleOrder(books, orderId, context);
  });
  return SAVED;
}

/** `null` takes the cloth off. */
export async function setGarmentCloth(
  database: TillDatabase,
  garmentId: string,
  choice: ClothChoice | null,
  context: Acting,
  { seen }: Shown<Clothed> = {},
): Promise<AmendOutcome> {
  requireCapability(context, "order.update", "Changing a garment");
  const garment = await garmentOf(database, garmentId);
  requireClothDiscountCapability(choice, context, garment.cloth?.discount?.amount);
  // Without `seen` the garment is compared with itself, so only its status can refuse here.
  refuseClothChange(garment, seen ?? garment);
  const order = await orderOf(database, garment.orderId);
  refuseIfCancelled(order);
  // Found before the new cloth is checked, because `checkCloth` takes into account what these
  // sales put back.
  const salesToReverse = await goodsSalesToReverse(database, order, [garment]);
  const clothLine = choice
    ? await checkCloth(database, choice, order, context, { stored: garment.cloth, salesToReverse })
    : undefined;
  if (clothLine && lineStopsOrder(clothLine)) return { kind: "cloth_blocked", issues: clothLine.issues };

  // When the cloth is taken off there is no line, so both names are undefined and the patch below
  // clears the field.
  const { cloth: nextCloth, saleCancelMovementId } = clothLine ?? {};
  refuseOversizedOrder(order, await readGarments(database, order), { ...garment, cloth: nextCloth });
  // Either side can call for the plan. Taking off cloth that was sold brings no new id but leaves
  // a sale to reverse, while a first cloth may bring an id with nothing to reverse.
  if (salesToReverse.length > 0 || saleCancelMovementId) {
    const sale = { saleCancelMovementId, referenceNumber: formatOrderNumber(order) };
    const plan = planChangeGarmentCloth({ ...changeBy(context), ...sale, garment, nextCloth, salesToReverse });
    return (await runOrderChange(database, order.id, plan, context)) ?? SAVED;
  }
  const { actor } = context;
  await database.write(BOOKS, function* (books) {
    // Compared with the garment read at the start and not with `seen`, because the discount, stock
    // and total were judged on that copy. Cloth that has changed since then stops the write.
    refuseClothChange(requireGarment(yield* books.order_details.get(garmentId), garmentId), garment);
    yield* patchWithAudit(books.order_details, garmentId, { cloth: nextCloth, ...amendedBy(actor) }, actor);
    yield* settleOrder(books, order.id, context);
  });
  return SAVED;
}

/**
 * The first test holds for both intents and the second only for edits, so a garment in work can
 * still take measurements. The order matters for the message: one that has left the shop is
 * refused as that, not as work already started.
 */
function refuseByStatus(garment: OrderDetail, intent: GarmentEdit["intent"]): void {
  if (!canSizeOrderDetail(garment.status)) {
    refuse(
      "status",
      "left_the_shop",
      "This garment has been handed over or cancelled, so it can no longer be changed.",
    );
  }
  if (intent !== "sizing" && !canEditOrderDetail(garment)) {
    refuse("status", "not_pending", "Work has already started on this garment, so it can no longer be changed.");
  }
}

/**
 * The status rule lets a sizing edit through after work has started, so the answers themselves
 * must prove that nothing but measurements changes.
 */
function refuseUnlessSizingOnly({ appliedAttributes }: OrderDetail, entries: GarmentEdit["entries"]): void {
  if (isSizingOnlyChange(appliedAttributes, entries)) return;
  refuse(
    "appliedAttributes",
    "sizing_only",
    "A sizing edit may change measurements only, and this one changes what the garment is.",
  );
}

/** An artisan's pay is based on the garment's price from the moment work starts. */
function refuseIfMoneyMoves(
  stored: OrderDetail,
  next: Pick<OrderDetail, "unitAmount" | "quantity"> & { readonly tierChanged: boolean },
): void {
  // The amount is an object with a currency, so it is compared by content. Two equal amounts would
  // differ by reference.
  if (!sameJson(next.unitAmount, stored.unitAmount)) {
    refuse("unitAmount", "sizing_only", "A sizing edit cannot change what the garment costs.");
  }
  if (next.quantity !== stored.quantity)
    refuse("quantity", "sizing_only", "A sizing edit cannot change how many there are.");
  if (next.tierChanged) refuse("pricingTier", "sizing_only", "A sizing edit cannot change the pricing tier.");
}

/** An order that is over the limit already, as after two tills have added to it, may still be made smaller. */
function refuseOversizedOrder(order: Order, garments: readonly OrderDetail[], changed: OrderDetail): void {
  // Both totals use the same calculation and the currency of the changed garment, so they can be
  // compared.
  const grossOf = (lines: readonly OrderDetail[]) =>
    orderTotals(order, lines, [], changed.unitAmount.currencyCode).computedGrossTotal.amount;
  // The stored version of the changed garment is left out, or it would count twice. Discount and
  // tax aside, garments of 300 and 200 with the second changed to 250 give 550, against 500
  // before. For a new garment the filter removes nothing.
  const gross = grossOf([...garments.filter(({ id }) => id !== changed.id), changed]);
  // Both conditions must hold. If the limit were 1000, going from 900 to 1100 or from 1200 to 1300
  // would be refused, while 1200 to 1100, or a change that keeps 1200, would pass.
  if (exceedsMoneyLimit(gross) && gross > grossOf(garments)) {
    refuse("quantity", "total_too_large", "With this change the order's total is too large to record.");
  }
}

/**
 * Cancellation is tested first, so a cancelled order gives that reason even if its business line
 * would not take additions either.
 */
function refuseAddition(order: Order): void {
  refuseIfCancelled(order, "This order has been cancelled, so nothing can be added.");
  if (isProductionLine(order.businessLine)) return;
  refuse(
    "businessLine",
    "order_closed_sale",
    "A finished sale is not added to, so no garment can be added to this order. Ring up a new sale instead.",
  );
}

function refuseClothChange(garment: OrderDetail, seen: Clothed): void {
  const { id, status, cloth } = garment;
  if (!canEditOrderDetail(garment)) {
    // The status itself serves as the constraint, so the caller learns which one stood in the way.
    // A pending garment that still cannot be edited is reported as "not_pending".
    const constraint = status === "pending" ? "not_pending" : status;
    refuse("status", constraint, "The cloth can only be changed while the garment is waiting to be cut.");
  }
  if (!sameJson(cloth, seen.cloth)) throw changedElsewhere("order_details", id);
}

/** Keeping or lowering a discount needs no capability. */
function requireClothDiscountCapability(choice: ClothChoice | null | undefined, context: Acting, standing = 0) {
  // An absent discount counts as 0. With 500 standing, a choice of 300 or 500 passes and 501 needs
  // the capability. A new garment has 0 standing, so a discount above 0 needs it.
  if (choice?.kind !== "stock" || (choice.discountAmount ?? 0) <= standing) return;
  requireCapability(context, "order.discount", "Giving a discount");
}

async function checkCloth(
  database: TillDatabase,
  choice: ClothChoice,
  { businessLine }: Order,
  context: Acting,
  before: { readonly stored?: OrderCloth | undefined; readonly salesToReverse?: readonly SaleToReverse[] } = {},
): Promise<StockLine> {
  const { stored, salesToReverse = [] } = before;
  const [brand, sources] = await Promise.all([
    database.brands.get(context.brandId),
    readStockSources(database, context),
  ]);
  // Returned stock helps only if the new choice takes the same variant. If a sale of 3 of variant
  // A is reversed, a new choice of A is checked with those 3 coming back, and a choice of variant
  // B without them.
  const comingBack = salesToReverse.filter((sale) => choice.kind === "stock" && sale.variantId === choice.variantId);
  const puttingBack = sumStockQuantities(comingBack.map(({ quantity }) => quantity));
  return checkStock(amendedCloth("", choice, stored, puttingBack), clothGate(brand, businessLine), sources);
}

/**
 * Needs only the garment's id and store, so `addGarment` can call it before the garment's row
 * exists.
 */
const designSubject = (
  { id: orderId, businessLine }: Order,
  { id: orderDetailId, storeId }: Pick<OrderDetail, "id" | "storeId">,
) => ({
  storeId,
  orderId,
  orderDetailId,
  businessLine,
});
