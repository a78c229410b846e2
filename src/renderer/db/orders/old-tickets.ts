import { BehaviorSubject, map, type Observable, of, switchMap } from "rxjs";
import { log, subscribe } from "#bridge/page/client.ts";
import { hasDesignerTicket } from "#shared/business/workshop/business-line-workflow.ts";
import { isInShop } from "#shared/business/workshop/garment-status.ts";
import { trialChangesCount } from "#shared/business/workshop/trials.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { toAppError } from "#shared/errors.ts";
import { newId } from "#ui/db/ids.ts";
import { keepIds, readKeptIds } from "#ui/db/kept-ids.ts";
import type { CommittedChange } from "#ui/db/store/change-feed.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { type GarmentWithOrder, withOrders$ } from "#ui/db/workshop/with-orders.ts";

/*
 * A printed work ticket is old once something that it says was changed at this till, on whichever screen, until a new one
 * is printed here. What other tills print is not known, so each asks only for the changes that were made at it.
 */

/** The ids of garments, kept across restarts in the page's own storage. */
const KEY = "korvanest.old-tickets";
const IDS_KEPT = 1000;

const BY_ORDER = ["orderId", "detailNumber"] as const;

type Ids = BehaviorSubject<readonly string[]>;

/** The garments whose tickets in a print job say what the garment is now, by the job's reference. */
const garmentsOfJobs = new Map<string, readonly string[]>();

const idsOfDatabase = new WeakMap<TillDatabase, Ids>();

/** The garments that are still worked on and need a new ticket. */
export const oldTickets$ = (database: TillDatabase): Observable<readonly GarmentWithOrder[]> =>
  idsOf(database).pipe(
    switchMap((ids) =>
      ids.length === 0
        ? of([])
        : withOrders$(database, database.order_details.find({ selector: { id: { $in: ids } }, index: BY_ORDER }).$),
    ),
    map((rows) => rows.filter(isInWork).toSorted(byNumber)),
  );

const isInWork = ({ garment: { status }, order }: GarmentWithOrder): boolean =>
  isInShop(status) && status !== "ready_for_delivery" && hasDesignerTicket(order.businessLine);

const byNumber = (a: GarmentWithOrder, b: GarmentWithOrder): number =>
  a.order.orderNumber - b.order.orderNumber || a.garment.detailNumber - b.garment.detailNumber;

/**
 * Returns the reference for a print job with the tickets of these garments. Call it before their data is read. Once the job is
 * printed, maybe much later from a preview, they need no new tickets, except those that were changed again in the meantime.
 */
export function referenceForTickets(database: TillDatabase, garmentIds: readonly string[]): string {
  idsOf(database);
  const reference = newId();
  garmentsOfJobs.set(reference, garmentIds);
  return reference;
}

export function forgetOldTickets(database: TillDatabase, garmentIds: readonly string[]): void {
  const ids$ = idsOf(database);
  const left = ids$.value.filter((id) => !garmentIds.includes(id));
  if (left.length < ids$.value.length) keep(ids$, left);
}

function noteOldTickets(database: TillDatabase, garmentIds: readonly string[]): void {
  for (const [reference, ids] of garmentsOfJobs)
    garmentsOfJobs.set(
      reference,
      ids.filter((id) => !garmentIds.includes(id)),
    );
  const ids$ = idsOf(database);
  const added = garmentIds.filter((id) => !ids$.value.includes(id));
  if (added.length > 0) keep(ids$, [...ids$.value, ...added].slice(-IDS_KEPT));
}

/** Follows the changes from the first call on. Each screen that can make one calls it when it opens. */
function idsOf(database: TillDatabase): Ids {
  const known = idsOfDatabase.get(database);
  if (known) return known;
  const ids$: Ids = new BehaviorSubject(readKeptIds(KEY));
  idsOfDatabase.set(database, ids$);
  subscribe("print:printed", ({ reference }) => {
    forgetOldTickets(database, garmentsOfJobs.get(reference) ?? []);
    garmentsOfJobs.delete(reference);
  });
  for (const [collection, garmentId, makesOld] of [
    ["order_details", "id", makesTicketOld],
    ["garment_designs", "orderDetailId", isDrawnAnew],
    ["designer_assignments", "orderDetailId", namesFault],
  ] as const) {
    database.feed.subscribe(collection, (changes) =>
      noteOldTickets(
        database,
        changes.filter(makesOld).map(({ after }) => String(after?.[garmentId])),
      ),
    );
  }
  database.feed.subscribe("orders", (changes) => {
    const orderIds = changes.filter(movesPromisedDay).map(({ id }) => id);
    if (orderIds.length > 0) void noteOrders(database, orderIds);
  });
  return ids$;
}

/** What the workshop goes by. The amounts on a ticket change with every payment. */
const instructionsOf = (garment: OrderDetail) => {
  const { quantity, pricingTier, appliedAttributes, cloth, notes, trialDate, trials } = garment;
  return { quantity, pricingTier, appliedAttributes, cloth, notes, trialDate, corrections: trialChangesCount(trials) };
};

function makesTicketOld({ before, after, isReplicated }: CommittedChange): boolean {
  if (isReplicated || !after) return false;
  const [old, garment] = [before, after] as unknown as [OrderDetail | undefined, OrderDetail];
  // The tickets of a new order are printed with it. A garment that is added later is an amendment.
  return old ? !sameJson(instructionsOf(old), instructionsOf(garment)) : garment.amendedAt !== undefined;
}

/** The ticket names the design and its strips, which may change while the garment's answers stay. */
const isDrawnAnew = ({ before, after, isReplicated }: CommittedChange): boolean =>
  !isReplicated && !before && after?.["cause"] === "amend";

/** What is wrong with a garment is noted with whoever has it. */
const namesFault = ({ before, after, isReplicated }: CommittedChange): boolean =>
  !isReplicated && after?.["outcome"] === "in_progress" && after["notes"] !== before?.["notes"];

const movesPromisedDay = ({ before, after, isReplicated }: CommittedChange): boolean =>
  !isReplicated && before !== undefined && after?.["promisedDeliveryDate"] !== before["promisedDeliveryDate"];

async function noteOrders(database: TillDatabase, orderIds: readonly string[]): Promise<void> {
  try {
    const garments = await database.order_details
      .find({ selector: { orderId: { $in: orderIds } }, index: BY_ORDER })
      .exec();
    noteOldTickets(
      database,
      garments.map(({ id }) => id),
    );
  } catch (error) {
    log.warn("orders", "the tickets of a moved order could not be noted", { code: toAppError(error).code });
  }
}

function keep(ids$: Ids, ids: readonly string[]): void {
  ids$.next(ids);
  try {
    keepIds(KEY, ids);
  } catch (error) {
    log.warn("orders", "the old tickets could not be noted", { code: toAppError(error).code });
  }
}
