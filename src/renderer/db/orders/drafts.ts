import { map, type Observable } from "rxjs";
import {
  asBeforeFirstCustomer,
  changeToUndo,
  garmentFor,
  withoutCustomer,
  withMeasurementsKept,
  withoutEarlierCustomers,
} from "#shared/business/customers/other-customer.ts";
import { clothPendingOf } from "#shared/business/stock/draft-stock.ts";
import { withRenewedIdentity } from "#shared/collections/order-draft/draft-edits.ts";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { HOUR_MS } from "#shared/constants/durations.ts";
import { appError } from "#shared/errors.ts";
import { type BusinessDate, businessDateInZone } from "#shared/utils/business-date.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import { mintTrackingToken, newClientId, newId, nowAsDateString } from "#ui/db/ids.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

interface DraftContext {
  readonly brandId: string;
  readonly storeId: string;
  /** The counter's default promised day as of today, if it has one. */
  readonly promisedDeliveryDate?: BusinessDate;
}

type ReuseContext = DraftContext & { readonly businessLine?: BusinessLine };

/** Emits `null` while there is no such draft, so that a screen can distinguish "not found" from "loading". */
export const draft$ = (database: TillDatabase, id: string): Observable<OrderDraft | null> =>
  database.order_drafts.get$(id).pipe(map((draft) => draft ?? null));

/** Most recently changed first, empty ones included. */
export const draftsForStore$ = (database: TillDatabase, storeId: string): Observable<readonly OrderDraft[]> =>
  draftsOf(database, storeId).$;

export async function readDraft(database: TillDatabase, id: string): Promise<OrderDraft> {
  const draft = await database.order_drafts.get(id);
  if (draft) return draft;
  throw appError("RECORD_NOT_FOUND", "The order in progress is no longer on this terminal.", {
    collection: "order_drafts",
    id,
  });
}

/** A label, notes, a discount or dates alone don't make an order. */
export const draftIsEmpty = ({ garments, customerId }: OrderDraft): boolean => garments.length === 0 && !customerId;

export const createDraft = (database: TillDatabase, context: DraftContext): Promise<OrderDraft> =>
  database.order_drafts.insert(newDraft(context));

/** One transaction, so that two calls at the same moment get the same draft. */
export const reuseOrCreateDraft = (database: TillDatabase, context: ReuseContext): Promise<OrderDraft> =>
  database.write(["order_drafts"], function* ({ order_drafts: drafts }) {
    const known = yield* drafts.find(draftsQuery(context.storeId));
    const draft = known.find(draftIsEmpty) ?? (yield* drafts.insert(newDraft(context)));
    const businessLine = context.businessLine ?? draft.businessLine;
    const promisedDeliveryDate = draft.promisedDeliveryDate ?? context.promisedDeliveryDate;
    const reused = { ...forNextCustomer(draft), businessLine, promisedDeliveryDate };
    return sameJson(reused, draft) ? draft : yield* drafts.upsert({ ...reused, updatedAt: nowAsDateString() });
  });

/** What the next customer may have of an empty draft. Everything else was meant for somebody who has left. */
const forNextCustomer = (draft: OrderDraft): OrderDraft => ({
  id: draft.id,
  storeId: draft.storeId,
  brandId: draft.brandId,
  clientOrderId: draft.clientOrderId,
  orderId: draft.orderId,
  executionId: draft.executionId,
  trackingToken: draft.trackingToken,
  businessLine: draft.businessLine,
  promisedDeliveryDate: draft.promisedDeliveryDate,
  garments: [],
  createdAt: draft.createdAt,
  updatedAt: draft.updatedAt,
});

/** Whether anything was agreed that `forNextCustomer` removes. */
export function hasTerms({ customerId: _customerId, ...draft }: OrderDraft): boolean {
  const kept = forNextCustomer(draft);
  return Object.entries(draft).some(([field, value]) => value && !(field in kept));
}

/**
 * Screens use this to begin an order. Like `reuseOrCreateDraft`, but a left-over draft's promised date is not kept. Say so
 * if it `hadTerms`: they are gone.
 */
export async function startDraft(
  database: TillDatabase,
  context: ReuseContext,
  zone: TradingZone,
): Promise<{ readonly draft: OrderDraft; readonly hadTerms: boolean }> {
  const reusable = (await draftsOf(database, context.storeId).exec()).find(draftIsEmpty);
  if (reusable) await refreshLeftOverDraft(database, reusable.id, context.promisedDeliveryDate, zone);
  return {
    draft: await reuseOrCreateDraft(database, context),
    hadTerms: reusable !== undefined && hasTerms(reusable),
  };
}

/** Unchanged for an hour, and from another day, which is a later one if the computer's clock was ahead. */
export const isLeftOver = ({ updatedAt }: OrderDraft, now: string, zone: TradingZone): boolean =>
  businessDateInZone(updatedAt, zone) !== businessDateInZone(now, zone) &&
  Math.abs(compareInstants(now, updatedAt)) >= HOUR_MS;

/**
 * Prepares an empty draft for the next customer if it is left over. It gets today's default promise, or none, and loses
 * what was meant for somebody else. From any empty draft it removes days that are over. Other drafts are unchanged. Call
 * it before the day's first edit, which marks the draft as today's.
 */
export async function refreshLeftOverDraft(
  database: TillDatabase,
  id: string,
  promisedDeliveryDate: BusinessDate | undefined,
  zone: TradingZone,
): Promise<void> {
  const now = nowAsDateString();
  const today = businessDateInZone(now, zone);
  const isOver = (day: BusinessDate | undefined) => day !== undefined && day < today;
  await database.write(["order_drafts"], function* ({ order_drafts: drafts }) {
    const draft = yield* drafts.get(id);
    if (!draft || !draftIsEmpty(draft)) return;
    const isForNext = isLeftOver(draft, now, zone);
    const needsPromise = isForNext || isOver(draft.promisedDeliveryDate);
    if (!needsPromise && !isOver(draft.trialDate)) return;
    const { trialDate, ...kept } = isForNext ? { ...forNextCustomer(draft), updatedAt: now } : draft;
    yield* drafts.upsert({
      ...kept,
      promisedDeliveryDate: needsPromise ? promisedDeliveryDate : draft.promisedDeliveryDate,
      trialDate: isOver(trialDate) ? undefined : trialDate,
    });
  });
}

/**
 * Every edit goes through here. `change` gets the newest stored state, so concurrent edits never overwrite each other.
 * If it throws, the draft is unchanged. An edit of a draft that is gone is dropped. An edit that leaves the draft without
 * customer and garments makes it the next customer's.
 */
export async function patchDraft(
  database: TillDatabase,
  id: string,
  change: (draft: OrderDraft) => OrderDraft,
): Promise<void> {
  await database.write(["order_drafts"], function* ({ order_drafts: drafts }) {
    const draft = yield* drafts.get(id);
    if (!draft) return;
    const changed = change(draft);
    const isLeft = draftIsEmpty(changed) && !draftIsEmpty(draft);
    yield* drafts.upsert({ ...(isLeft ? forNextCustomer(changed) : changed), updatedAt: nowAsDateString() });
  });
}

/** Resolves once every edit that was started before has ended, and live reads have it. */
export async function waitForEarlierEdits(database: TillDatabase, id: string): Promise<void> {
  await database.write(["order_drafts"], ({ order_drafts: drafts }) => drafts.get(id));
}

type HeaderField =
  | "customerId"
  | "businessLine"
  | "discountAmount"
  | "unreadDiscount"
  | "label"
  | "promisedDeliveryDate"
  | "notes";
export type DraftHeader = { readonly [F in HeaderField]?: OrderDraft[F] | "" };

/**
 * A field given as `undefined` or as the empty text is removed; 0 is stored. With another customer, the garments lose the
 * measurements of the one before.
 */
export function withHeader(draft: OrderDraft, header: DraftHeader): OrderDraft {
  const fields = Object.entries(header).map(([field, value]) => [field, value === "" ? undefined : value] as const);
  const { customerId } = header;
  const garments = draft.garments.map((garment) => {
    if (customerId) return garmentFor(customerId, garment, draft.customerId);
    return customerId === "" ? withoutCustomer(garment, draft.customerId) : garment;
  });
  return { ...draft, garments, ...Object.fromEntries(fields) };
}

export const updateDraftHeader = (database: TillDatabase, id: string, header: DraftHeader): Promise<void> =>
  patchDraft(database, id, (draft) => withHeader(draft, header));

/** Returns to the customer before the one whose choice took measurements off the order, and brings them back. */
export const undoCustomer = (database: TillDatabase, id: string): Promise<void> =>
  patchDraft(database, id, (draft) => {
    const before = changeToUndo(draft);
    if (!before) return draft;
    const { customerId } = before;
    const undone = withHeader(draft, { customerId });
    return customerId ? undone : { ...undone, garments: undone.garments.map(asBeforeFirstCustomer) };
  });

/** For a person who says that the measurements that left are the new customer's. */
export const keepMeasurements = (database: TillDatabase, id: string): Promise<void> =>
  patchDraft(database, id, (draft) => {
    const { customerId, garments } = draft;
    if (!customerId) return draft;
    return { ...draft, garments: garments.map((garment) => withMeasurementsKept(customerId, garment)) };
  });

/** For a person who does without them. */
export const forgetEarlierCustomers = (database: TillDatabase, id: string): Promise<void> =>
  patchDraft(database, id, (draft) => ({
    ...draft,
    garments: draft.garments.map(withoutEarlierCustomers),
  }));

/** What the repeated garments lack of the ones before. A cloth is missing until another one is chosen. */
export const notCopiedOf = ({ garments }: OrderDraft) => ({
  options: sumOf(garments.map(({ notCopied }) => notCopied?.options ?? 0)),
  cloths: garments.filter(({ notCopied, cloth }) => notCopied?.cloth && !cloth).length,
  drawings: garments.filter(({ notCopied }) => notCopied?.isRedrawn).length,
  notCompared: garments.filter(({ notCopied }) => notCopied?.isNotCompared).length,
  // They were made for one person. Once the order is another customer's, the garment is no longer `fromOrder`.
  trialChanges: garments.flatMap(({ notCopied, fromOrder }, index) =>
    fromOrder && notCopied?.trialChanges?.length ? [{ number: index + 1, changes: notCopied.trialChanges }] : [],
  ),
});

/** Whoever dismisses the notice does without the cloth, and is not asked for it again. */
export const forgetNotCopied = (database: TillDatabase, id: string): Promise<void> =>
  patchDraft(database, id, (draft) => ({
    ...draft,
    garments: draft.garments.map(({ notCopied, typedCloth, ...garment }) => ({
      ...garment,
      typedCloth: notCopied?.cloth && clothPendingOf(typedCloth) === "fabric" ? undefined : typedCloth,
    })),
  }));

/** Sets or removes the trial day of the draft and of all its lines. */
export const setDraftTrialDate = (database: TillDatabase, id: string, date: BusinessDate | undefined): Promise<void> =>
  patchDraft(database, id, (draft) => ({
    ...draft,
    trialDate: date,
    garments: draft.garments.map((garment) => ({ ...garment, trialDate: date })),
  }));

export async function discardDraft(database: TillDatabase, id: string): Promise<void> {
  await database.order_drafts.remove(id);
}

/** Gives the draft new ids for everything its order will write, after a run has used up the old ones. */
export const renewDraftIdentity = (database: TillDatabase, id: string): Promise<void> =>
  patchDraft(database, id, (draft) =>
    withRenewedIdentity(draft, { newId, newClientId, newTrackingToken: mintTrackingToken }),
  );

const draftsQuery = (storeId: string) =>
  ({ selector: { storeId }, index: ["storeId", "updatedAt"], sort: { updatedAt: "desc" } }) as const;

const draftsOf = (database: TillDatabase, storeId: string) => database.order_drafts.find(draftsQuery(storeId));

function newDraft({ brandId, storeId, promisedDeliveryDate }: DraftContext): OrderDraft {
  const now = nowAsDateString();
  return {
    id: newId(),
    storeId,
    brandId,
    clientOrderId: newClientId(),
    orderId: newId(),
    executionId: newId(),
    trackingToken: mintTrackingToken(),
    garments: [],
    promisedDeliveryDate,
    createdAt: now,
    updatedAt: now,
  };
}
