import { garmentProvenanceOf } from "#shared/business/customers/provenance.ts";
import { type Obstacle, type ObstacleCode, obstaclesOf } from "#shared/business/orders/order-obstacles.ts";
import { orderTotals } from "#shared/business/orders/order-totals.ts";
import { type DraftLine, type LineRefusal, priceDraft } from "#shared/business/orders/price-draft.ts";
import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import { type BusinessLineWorkflow, offersTrial } from "#shared/business/workshop/business-line-workflow.ts";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { type AppError, appError, fieldRefusal } from "#shared/errors.ts";
import { todayBusinessDate } from "#shared/utils/business-date.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import { money } from "#shared/utils/money.ts";
import { storeTradingZone } from "#shared/utils/trading-zone.ts";
import { type Acting, capabilityRequired, holdsCapability, requireBrand, requireSaga } from "#ui/db/acting.ts";
import { findKeptCustomer } from "#ui/db/customers/same-customer.ts";
import { reserveDeviceNumber } from "#ui/db/device-numbers.ts";
import { newId, nowAsDateString } from "#ui/db/ids.ts";
import {
  ORDER_CREATION_FAILED_REASON,
  planCreateOrder,
  type PlannedDesign,
  type PlannedGarment,
} from "#ui/db/orders/create-order-plan.ts";
import { discardDraft, readDraft, renewDraftIdentity } from "#ui/db/orders/drafts.ts";
import { prepareFirstPayments } from "#ui/db/orders/first-payments.ts";
import { BOOKS } from "#ui/db/payments/books.ts";
import type { PaymentOutcome, TenderRow } from "#ui/db/payments/outcome.ts";
import { isDraftOfCopy, wasPulledInFull } from "#ui/db/replication/pull-state.ts";
import { runSagaWithSequel } from "#ui/db/sagas/run-at-once.ts";
import { isUnfinished } from "#ui/db/sagas/unfinished.ts";
import { readStockSources } from "#ui/db/stock/stock-sources.ts";
import type { DraftDesignCapturer } from "#ui/db/tappe/design-capture.ts";
import { readTicketTaxSnapshot } from "#ui/db/tax/standing.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export interface TakenOrder {
  readonly orderId: string;
  readonly orderNumber: number;
  readonly deviceCode: string;
}

export type AlreadyTaken = { readonly kind: "already_taken" } & TakenOrder;

// ── Before a commit ──────────────────────────────────────────────────────────

/**
 * Returns the draft to commit, as it is stored, or the order that it has become already. Call it before every commit.
 *
 * A restore copies drafts with the ids that are reserved for their orders. Each copy can be taken, and under one id head
 * office would merge the orders and their payments. So a draft that came with a restore gets new ids. Pass `commitsNow` only
 * right before the commit: until then the draft must still find its order, which a pull may bring.
 */
export async function prepareStoredDraft(
  database: TillDatabase,
  draftId: string,
  { commitsNow = false } = {},
): Promise<AlreadyTaken | { readonly kind: "ready"; readonly draft: OrderDraft }> {
  const draft = await readDraft(database, draftId);
  const prepared = await prepareDraftForCommit(database, draft);
  if (prepared.kind === "already_taken") return prepared;
  if (prepared.kind === "fresh") {
    if (!commitsNow || !(await isDraftOfCopy(database, draftId))) return { kind: "ready", draft };
    await renewDraftIdentity(database, draftId);
  }
  return { kind: "ready", draft: await readDraft(database, draftId) };
}

/**
 * Checks the draft's last run, so that no order is written twice and no run reuses ids that are used up. A restored
 * backup has no runs, but can bring back a draft that has been taken since, so its order counts too.
 */
export async function prepareDraftForCommit(
  database: TillDatabase,
  draft: OrderDraft,
): Promise<AlreadyTaken | { readonly kind: "fresh" | "renewed" }> {
  const [run, order] = await Promise.all([
    database.saga_executions.get(draft.executionId),
    database.orders.get(draft.orderId),
  ]);
  if (!run && !order) return { kind: "fresh" };
  if (run && isUnfinished(run)) {
    throw appError("STATE_CONFLICT", "This order is still being saved.", {
      collection: "saga_executions",
      invariant: "run_in_flight",
    });
  }
  const wasTaken = run ? run.state === "completed" : order?.cancellationReason !== ORDER_CREATION_FAILED_REASON;
  if (order && wasTaken && (await isTheSameOrder(database, draft, order))) {
    await discardDraft(database, draft.id);
    return { kind: "already_taken", orderId: order.id, orderNumber: order.orderNumber, deviceCode: order.deviceCode };
  }
  await renewDraftIdentity(database, draft.id);
  return { kind: "renewed" };
}

/**
 * Whether an order was taken from this draft as it is now. A restore can bring back an earlier state of a draft that has
 * been taken since, and what is entered in that is another order. The draft is removed only if this is certain.
 */
async function isTheSameOrder(database: TillDatabase, draft: OrderDraft, order: Order): Promise<boolean> {
  // This read starts first, or garments that a pull stores in between would be missed.
  const hasAllGarments = wasPulledInFull(database, draft, "order_details");
  const taken = await database.order_details.getMany(draft.garments.map(({ orderDetailId }) => orderDetailId));
  if (taken.length === draft.garments.length) {
    const [wanted, served] = [draft.customerId ?? "", order.customerId].map(async (id) => {
      const kept = await findKeptCustomer(database, id);
      return kept?.id ?? id;
    });
    return (await wanted) === (await served);
  }
  // While garments are still arriving, only a draft that nobody has touched since is known to be the order.
  return !(await hasAllGarments) && compareInstants(draft.updatedAt, order.createdAt) < 0;
}

// ── The commit ───────────────────────────────────────────────────────────────

/** The acting user's name may be empty. */
export interface CommitContext extends Acting {
  /** The form of the draft's business line. */
  readonly chain: AttributeChain;
  readonly businessLineWorkflow: BusinessLineWorkflow | undefined;
  readonly customerName: string;
  readonly customerPhone: string;
  /** From `draftDesignCapturer`. Without it the order is taken without designs. */
  readonly captureDesigns?: DraftDesignCapturer;
}

export type CommitOutcome =
  | ({ readonly kind: "committed"; readonly payments: PaymentOutcome } & TakenOrder)
  /** Nothing was written and no number was used up. */
  | { readonly kind: "blocked"; readonly refusals: readonly LineRefusal[] }
  /** What had been written is cancelled, and the draft is still there. */
  | { readonly kind: "rolled_back"; readonly failureReason?: string }
  /** Undoing failed too. The draft is still there. */
  | { readonly kind: "needs_attention"; readonly executionId: string };

/**
 * Turns a prepared draft into an order with its first payments. Writing them and removing the draft are one transaction,
 * so after a crash the till has either the draft or the paid order. The order is taken even if its payments fail.
 */
export async function commitDraft(
  database: TillDatabase,
  draft: OrderDraft,
  context: CommitContext,
  tenders: readonly TenderRow[] = [],
): Promise<CommitOutcome> {
  const { actor, brandId, storeId, deviceId } = context;
  requireSaga(context, "create_order", "Taking an order");
  const order = await readyOrder(database, draft, context);
  if (order.kind === "blocked") return order;
  const { brand, businessLine, customer, lines, totals } = order;
  const hasTrials = offersTrial(context.businessLineWorkflow, businessLine);
  const designs = await freezeDesigns(draft, context);

  // Last, because whatever fails from here on leaves a gap in the numbers.
  const { number, deviceCode } = await reserveDeviceNumber(database, deviceId, "lastIssuedOrderNumber", actor);
  const plan = planCreateOrder({
    executionId: draft.executionId,
    brandId,
    storeId,
    businessLine,
    createdById: actor.userId,
    createdByName: actor.name || undefined,
    order: {
      ...headerOf(draft, context),
      // An order that costs nothing is paid.
      paymentStatus: totals.computedPaymentStatus,
      customerId: customer.id,
      deviceCode,
      orderNumber: number,
    },
    garments: lines.map((line) => plannedGarment(line, hasTrials)),
    designs,
    now: nowAsDateString(),
  });
  const { save, unsaved } = await prepareFirstPayments(database, plan, tenders, {
    ...context,
    cashRounding: brand.cashRounding,
  });
  let payments = unsaved;
  const run = await runSagaWithSequel(database, plan, actor.userId, {
    collections: ["order_drafts", ...BOOKS],
    *write({ order_drafts: drafts, ...books }) {
      yield* drafts.remove(draft.id);
      if (save) payments = yield* save(books);
    },
  });

  if (run.state === "needs_attention") return { kind: "needs_attention", executionId: run.id };
  if (run.state !== "completed") return { kind: "rolled_back", failureReason: run.failureReason };
  return {
    kind: "committed",
    orderId: draft.orderId,
    orderNumber: number,
    deviceCode,
    payments: run.lacksSequel ? unsaved : payments,
  };
}

/**
 * Returns the draft's order as it stands now, or the lines that are blocked. Throws anything else that stops it: much can
 * have changed since the screen checked, while the customer was paying.
 */
async function readyOrder(database: TillDatabase, draft: OrderDraft, context: CommitContext) {
  const { brandId, storeId, businessLineWorkflow, currencyCode } = context;
  const { businessLine, customerId } = draft;
  const [savedBrand, store, customer, stock] = await Promise.all([
    database.brands.get(brandId),
    database.stores.get(storeId),
    customerId ? findKeptCustomer(database, customerId) : undefined,
    readStockSources(database, context),
  ]);
  const brand = { ...requireBrand(savedBrand, brandId), businessLineWorkflow };

  async function price(line: BusinessLine) {
    const tax = await readTicketTaxSnapshot(database, brandId, storeId, line);
    const { lines, refusals } = priceDraft(draft.garments, line, { ...context, ...stock, brand, tax });
    const { discount } = headerOf(draft, context);
    const rows = lines.map(({ row }) => row);
    return { lines, refusals, totals: orderTotals({ businessLine: line, discount }, rows, [], currencyCode) };
  }
  const priced = businessLine && (await price(businessLine));

  const [obstacle] = obstaclesOf({
    draft,
    priced,
    brand,
    customer,
    canDiscount: holdsCapability(context, "order.discount"),
    today: todayBusinessDate(storeTradingZone(brand, store ?? {})),
  });
  const refusal = obstacle && refusalOf(obstacle, draft);
  if (refusal) throw refusal;
  // Whoever lacks one of the last three has met an obstacle; only the compiler does not know.
  if (obstacle || !businessLine || !customer || !priced) {
    return { kind: "blocked", refusals: priced?.refusals ?? [] } as const;
  }
  return { kind: "ready", brand, businessLine, customer, lines: priced.lines, totals: priced.totals } as const;
}

/** `null` for what is wrong with a line: the outcome lists all blocked lines, for the screen to mark them. */
const REFUSALS: Readonly<Record<ObstacleCode, ((draft: OrderDraft, garmentNumber: number) => AppError) | null>> = {
  no_garments: () => appError("EMPTY_ORDER", "An order must hold at least one garment."),
  line_switched_off: ({ businessLine }) =>
    fieldRefusal("businessLine", "line_switched_off", `The brand no longer offers the ${businessLine} line.`),
  not_priced_yet: null,
  discount_unread: () => fieldRefusal("discount", "unread", "The discount cannot be read."),
  number_unread: null,
  cloth_length_missing: null,
  total_too_large: () => fieldRefusal("quantity", "total_too_large", "The order's total is too large to record."),
  discount_too_big: () => fieldRefusal("discount", "max", "The order's discount is more than the whole of it."),
  discount_not_allowed: () => capabilityRequired("order.discount", "Giving a discount"),
  answer_refused: null,
  goods_refused: null,
  cloth_missing: null,
  cloth_refused: null,
  no_business_line: () => fieldRefusal("businessLine", "required", "An order needs a business line."),
  no_customer: () => fieldRefusal("customerId", "required", "An order needs a customer."),
  customer_archived: () => fieldRefusal("customerId", "customer_archived", "This customer has been archived."),
  promise_passed: () => fieldRefusal("promisedDeliveryDate", "day_passed", "The promised day has passed."),
  trial_passed: (_, number) =>
    fieldRefusal("trialDate", "day_passed", `Garment ${number}: the day of its trial has passed.`),
  trial_after_promise: (_, number) =>
    fieldRefusal("trialDate", "after_ready", `Garment ${number}: the trial is after the day it is promised.`),
};

function refusalOf({ code, place }: Obstacle, draft: OrderDraft): AppError | undefined {
  const lineId = place && "lineId" in place ? place.lineId : undefined;
  return REFUSALS[code]?.(draft, draft.garments.findIndex(({ orderDetailId }) => orderDetailId === lineId) + 1);
}

/** A saved design must name who took the order, so a user without a name takes it without designs. */
async function freezeDesigns(draft: OrderDraft, { actor, captureDesigns }: CommitContext): Promise<PlannedDesign[]> {
  if (!actor.name || !captureDesigns) return [];
  const contents = await captureDesigns(draft);
  return draft.garments.flatMap(({ orderDetailId, goods }) => {
    const content = contents.get(orderDetailId);
    return content && !goods ? [{ ...content, id: newId(), orderDetailId }] : [];
  });
}

const headerOf = (draft: OrderDraft, { deviceId = "", customerName, customerPhone, currencyCode }: CommitContext) => ({
  id: draft.orderId,
  clientOrderId: draft.clientOrderId,
  deviceId,
  trackingToken: draft.trackingToken,
  customerName,
  customerPhone,
  discount: draft.discountAmount ? money(draft.discountAmount, currencyCode) : undefined,
  promisedDeliveryDate: draft.promisedDeliveryDate,
  notes: draft.notes,
});

const plannedGarment = ({ garment, row, goods, cloth }: DraftLine, hasTrials: boolean): PlannedGarment => ({
  ...row,
  clientOrderDetailId: garment.clientOrderDetailId,
  ...garmentProvenanceOf(garment),
  promisedDeliveryDate: garment.promisedDeliveryDate,
  trialDate: hasTrials ? garment.trialDate : undefined,
  goods: garment.goods &&
    goods?.goodsLine && { goodsLine: goods.goodsLine, saleCancelMovementId: garment.goods.saleCancelMovementId },
  cloth: cloth?.cloth && { cloth: cloth.cloth, saleCancelMovementId: cloth.saleCancelMovementId },
});
