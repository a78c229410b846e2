import { auditTime, firstValueFrom, merge, Observable, startWith, switchMap } from "rxjs";
import { log } from "#bridge/page/client.ts";
import { isCancellable } from "#shared/business/orders/cancelling.ts";
import { formatOrderNumber, formatPayoutNumber, formatReceiptNumber } from "#shared/business/orders/order-number.ts";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { COLLECTION_NAMES, type CollectionName } from "#shared/constants/collections.ts";
import { toAppError } from "#shared/errors.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import type { Money } from "#shared/utils/money.ts";
import { closingForDay$ } from "#ui/db/day-closing/reads.ts";
import { garmentOfRefused, readHeadOfficeHas } from "#ui/db/outbox/outbox.ts";
import { isLiveRecord } from "#ui/db/store/index-helpers.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { findOpenSpell } from "#ui/db/workshop/read-garment.ts";
import type { LiveQuery } from "#ui/hooks/live-reads.ts";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import type { StringKey } from "#ui/strings/string-table.ts";

interface RefusedRow {
  readonly id: string;
  readonly collectionName: CollectionName;
  readonly documentId: string;
  readonly failureCode?: string | undefined;
}

/** How staff know the document, such as a receipt's number and customer. */
export interface RefusedLabel {
  readonly kind: StringKey & `syncRefused${string}`;
  readonly number?: string;
  readonly name?: string | undefined;
  readonly amount?: Money;
  readonly day?: BusinessDate;
  /** What to do about it. Absent if nothing is missing at head office. */
  readonly advice?: StringKey | undefined;
  /** Whoever must be restored first. */
  readonly customer?: Pick<Customer, "id" | "name"> | undefined;
  /**
   * It cannot be dismissed: either its row is what makes the till send it again, or it would stay in this till's totals with
   * nothing to distinguish it from the accepted one.
   */
  readonly mustStay?: boolean;
  /** The path of the screen where it can be fixed. */
  readonly to?: string | undefined;
}

const CALM_MS = 250;

/**
 * Labels by outbox row id. A document that is gone, or of a kind that staff do not see, has none. The advice changes with
 * the documents: what head office has kept instead often arrives after its refusal.
 */
export const refusedLabels$: LiveQuery<readonly RefusedRow[], Readonly<Record<string, RefusedLabel>>> = (
  database,
  rows,
) =>
  merge(...COLLECTION_NAMES.filter((name) => DESCRIBE[name]).map((name) => changesOf(database, name))).pipe(
    auditTime(CALM_MS),
    startWith(undefined),
    switchMap(() => describeAll(database, rows)),
  );

const changesOf = (database: TillDatabase, collection: CollectionName): Observable<void> =>
  new Observable((subscriber) => database.feed.subscribe(collection, () => subscriber.next()));

async function describeAll(database: TillDatabase, rows: readonly RefusedRow[]) {
  const labels: Record<string, RefusedLabel> = {};
  for (const { id, collectionName, documentId, failureCode } of rows) {
    try {
      const isNew = await database.read([collectionName, "sync_state"], function* () {
        return (yield* readHeadOfficeHas(collectionName, documentId)) !== "yes";
      });
      const label = await DESCRIBE[collectionName]?.(database, documentId, { code: failureCode, isNew });
      if (label) labels[id] = label;
    } catch (error) {
      log.warn("sync", "a refused write could not be named", { row: id, code: toAppError(error).code });
    }
  }
  return labels;
}

interface Refusal {
  readonly code: string | undefined;
  /** Head office has no earlier state of the document either. */
  readonly isNew: boolean;
}

type Describe = (database: TillDatabase, id: string, refusal: Refusal) => Promise<RefusedLabel | undefined>;

/** Head office refuses what is new for an archived customer, and takes it once they are restored. */
async function waitingForCustomer(
  database: TillDatabase,
  { code }: Refusal,
  { customerId, cancelledAt }: Pick<Order, "customerId" | "cancelledAt">,
) {
  if (code !== "REFERENCE_INACTIVE") return undefined;
  const customer = await database.customers.get(customerId);
  const isArchived = customer && !isLiveRecord("customers", customer);
  // Its row is also what sends it again.
  const mustStay = !cancelledAt;
  if (!isArchived) return { advice: undefined, mustStay };
  return { advice: "syncRestoreCustomerAdvice", customer, mustStay } as const;
}

/** Only for what head office lacks. Recording a refused change again would make a second order beside the first. */
const recordAgain = ({ isNew }: Refusal, document: { readonly cancelledAt?: string | undefined }) =>
  isNew && !document.cancelledAt ? "syncRecordAgainAdvice" : undefined;

/** Two tills can use a name while they do not hear of each other. Whatever is changed is sent again. */
const renameAdvice = ({ code }: Refusal) => (code === "DUPLICATE" ? "syncNameTakenAdvice" : undefined);

const aboutOrder = ({ id, customerName }: Order): Omit<RefusedLabel, "kind"> => ({
  name: customerName,
  to: pathTo(ROUTES.orderSummary, { orderId: id }),
});

async function describeGarment(database: TillDatabase, id: string | undefined): Promise<RefusedLabel | undefined> {
  const garment = id === undefined ? undefined : await database.order_details.get(id);
  const order = garment && (await database.orders.get(garment.orderId));
  if (!order) return undefined;
  const { deviceCode, orderNumber } = order;
  const number = formatOrderNumber({ deviceCode, orderNumber, detailNumber: garment.detailNumber });
  return { kind: "syncRefusedGarment", number, ...aboutOrder(order) };
}

const DESCRIBE: Partial<Record<CollectionName, Describe>> = {
  async orders(database, id, refusal) {
    const order = await database.orders.get(id);
    return (
      order && {
        kind: "syncRefusedOrder",
        number: formatOrderNumber(order),
        ...aboutOrder(order),
        advice: refusal.code === "WRITE_CONFLICT" ? "orderContestedAdvice" : recordAgain(refusal, order),
        ...(await waitingForCustomer(database, refusal, order)),
      }
    );
  },
  async payments(database, id, refusal) {
    const payment = await database.payments.get(id);
    return (
      payment && {
        kind: "syncRefusedPayment",
        number: formatReceiptNumber(payment),
        name: payment.customerName,
        // A refused receipt stays in this till's totals, so recording it again would count it twice.
        advice: refusal.isNew && !payment.cancelledAt ? "paymentRefusedAdvice" : undefined,
        ...(await waitingForCustomer(database, refusal, payment)),
      }
    );
  },
  async designer_payments(database, id, refusal) {
    const payout = await database.designer_payments.get(id);
    if (!payout) return undefined;
    const isSentAgain = refusal.code === "INVARIANT_VIOLATED" && !payout.cancelledAt;
    return {
      kind: "syncRefusedPayout",
      number: formatPayoutNumber(payout),
      name: payout.designerName,
      amount: payout.amount,
      advice: isSentAgain ? "syncRefusedPayoutAdvice" : recordAgain(refusal, payout),
      mustStay: isSentAgain,
    };
  },
  async order_details(database, id, refusal) {
    const label = await describeGarment(database, id);
    const garment = await database.order_details.get(id);
    if (!label || !garment) return undefined;
    const { code } = refusal;
    if (code === "WRITE_CONFLICT") return { ...label, advice: "orderContestedAdvice" };
    if (code !== "DUPLICATE") return { ...label, advice: recordAgain(refusal, garment) };
    // A refused garment stays in this till's totals until it is cancelled.
    return {
      ...label,
      ...(garment.status !== "cancelled" && { advice: "garmentNumberTakenAdvice" }),
      ...(isCancellable(garment) && { mustStay: true }),
    };
  },
  async garment_designs(database, id) {
    const garment = await describeGarment(database, await garmentOfRefused(database, "garment_designs", id));
    return garment && { ...garment, kind: "syncRefusedDesign", advice: "syncRefusedDesignAdvice" };
  },
  async designer_assignments(database, id, { code }) {
    const garmentId = await garmentOfRefused(database, "designer_assignments", id);
    const label = await describeGarment(database, garmentId);
    if (!label || garmentId === undefined) return undefined;
    const spell = await database.designer_assignments.get(id);
    const work = { ...label, kind: "syncRefusedWork", name: spell?.designerName ?? label.name } as const;
    if (code === "WRITE_CONFLICT") return { ...work, advice: "syncUnpaidWorkAdvice" };
    // Another till gave the garment out too. If that was to the same artisan, nothing is missing.
    const [garment, open] = [await database.order_details.get(garmentId), await findOpenSpell(database, garmentId)];
    const holderId = garment?.status === "with_designer" ? garment.designerId : undefined;
    return holderId === open?.designerId ? work : { ...work, advice: "syncWorkGivenTwiceAdvice" };
  },
  async customers(database, id) {
    const customer = await database.customers.get(id);
    return (
      customer && {
        kind: "syncRefusedCustomer",
        name: customer.name,
        to: pathTo(ROUTES.customerRecord, { customerId: id }),
      }
    );
  },
  /** Never refused, because tills do not send them, but a newer till's may be unreadable. */
  async users(database, id) {
    const person = await database.users.get(id);
    return person && { kind: "syncRefusedPerson", name: person.name };
  },
  async tappe_sets(database, id, refusal) {
    const set = await database.tappe_sets.get(id);
    const to = pathTo(ROUTES.tappeEditor, { setId: id });
    return set && { kind: "syncRefusedSet", name: set.name, to, advice: renameAdvice(refusal) };
  },
  async tappe_tiles(database, id, refusal) {
    const tile = await database.tappe_tiles.get(id);
    const to = ROUTES.tappeLibrary.path;
    return tile && { kind: "syncRefusedStrip", name: tile.code, to, advice: renameAdvice(refusal) };
  },
  async day_closings(database, id, { code, isNew }) {
    const closing = await database.day_closings.get(id);
    if (!closing) return undefined;
    const label = { kind: "syncRefusedClosing", day: closing.businessDate } as const;
    // Another till has closed the day, and once is enough.
    if (isNew && code === "DUPLICATE") return label;
    if (!isNew) return { ...label, advice: "dayClosingCorrectionRefused" };
    // It can have been closed again since.
    const day = await firstValueFrom(closingForDay$(database, closing));
    return day.closing ? label : { ...label, advice: "dayClosingWasRefused" };
  },
};
