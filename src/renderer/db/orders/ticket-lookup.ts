import { defer, distinctUntilChanged, map, type Observable, of, switchMap } from "rxjs";
import { formatOrderNumber, type OrderNumberParts, parseOrderNumber } from "#shared/business/orders/order-number.ts";
import { bareOrderNumber } from "#shared/business/orders/order-rules.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { DEVICE_CODE_PATTERN } from "#shared/utils/codes.ts";
import { withoutDirectionMarks } from "#shared/utils/text-folding.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { searchCustomers } from "#ui/db/customers/search.ts";
import { garmentsOf$ } from "#ui/db/orders/order-view.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/*
 * Here and in the lists that use it, a "ticket" is an order as a search term names it: by its number, or by the number of
 * one of its garments.
 */

/** Where the ticket's order is. `label` is the order's number as printed. */
export type TicketLookup =
  | { readonly kind: "not_a_ticket" }
  /** `ownCode`: this terminal would have issued it. */
  | { readonly kind: "no_such_ticket"; readonly label: string; readonly ownCode: boolean }
  | {
      readonly kind: "here";
      readonly label: string;
      readonly order: Order;
      readonly garments: readonly OrderDetail[];
      /** Set when the term names a garment. The caller checks whether the order has it. */
      readonly detailNumber?: number;
      readonly garmentLabel?: string;
    }
  | { readonly kind: "other_branch"; readonly label: string; readonly storeName?: string }
  /** The order has yet to arrive from there. */
  | { readonly kind: "this_branch_other_till"; readonly label: string }
  /** The device code has been used by tills both at this branch and at others. */
  | { readonly kind: "unsure"; readonly label: string };

const NOT_A_TICKET: TicketLookup = Object.freeze({ kind: "not_a_ticket" });

export interface TicketSearch extends Branch {
  readonly thisDeviceId: string | undefined;
  readonly term: string;
}

const DEVICE_CODE = new RegExp(DEVICE_CODE_PATTERN);
export const ORDER_NUMBER_INDEX = ["brandId", "deviceCode", "orderNumber"] as const;

/**
 * A terminal has only its own branch's orders, but knows every till of the brand. So an order that is not here
 * is located by the device code in its number.
 */
export function ticketLookup$(database: TillDatabase, search: TicketSearch): Observable<TicketLookup> {
  const term = withoutDirectionMarks(search.term).trim();
  const parts = parseOrderNumber(term);
  if (!parts) return of(NOT_A_TICKET);
  const { deviceCode, orderNumber } = parts;
  if (!DEVICE_CODE.test(deviceCode)) return of({ kind: "no_such_ticket", label: term, ownCode: false });

  const label = formatOrderNumber({ deviceCode, orderNumber });
  const selector = { brandId: search.brandId, deviceCode, orderNumber };
  return database.orders.find({ selector, index: ORDER_NUMBER_INDEX }).$.pipe(
    switchMap((orders) => {
      const order = orders.find(({ storeId }) => storeId === search.storeId);
      if (order) return here$(database, order, parts, label);
      if (orders.length > 0) return otherBranch$(database, label, storesOf(orders));
      return fromDevices$(database, search, deviceCode, label);
    }),
  );
}

function here$(database: TillDatabase, order: Order, parts: OrderNumberParts, label: string): Observable<TicketLookup> {
  const { detailNumber } = parts;
  const garment = detailNumber !== undefined && { detailNumber, garmentLabel: formatOrderNumber(parts) };
  return garmentsOf$(database, order).pipe(map((garments) => ({ kind: "here", label, order, garments, ...garment })));
}

/** Includes removed tills, because their orders still exist. */
const fromDevices$ = (
  database: TillDatabase,
  { brandId, storeId, thisDeviceId }: TicketSearch,
  deviceCode: string,
  label: string,
): Observable<TicketLookup> =>
  database.devices.find({ selector: { brandId, deviceCode }, index: ["deletedAt", "brandId", "deviceCode"] }).$.pipe(
    switchMap((devices): Observable<TicketLookup> => {
      const storeIds = storesOf(devices.filter(({ id }) => id !== thisDeviceId));
      if (storeIds.length === 0) return of({ kind: "no_such_ticket", label, ownCode: devices.length > 0 });
      if (!storeIds.includes(storeId)) return otherBranch$(database, label, storeIds);
      return of({ kind: storeIds.length === 1 ? "this_branch_other_till" : "unsure", label });
    }),
  );

function otherBranch$(database: TillDatabase, label: string, storeIds: readonly string[]): Observable<TicketLookup> {
  const [storeId, ...more] = storeIds;
  if (storeId === undefined || more.length > 0) return of({ kind: "other_branch", label });
  return database.stores.get$(storeId).pipe(
    map((store) => {
      const storeName = store?.name.trim();
      return { kind: "other_branch", label, ...(storeName && { storeName }) };
    }),
  );
}

const storesOf = (documents: readonly { readonly storeId: string }[]): readonly string[] => [
  ...new Set(documents.map(({ storeId }) => storeId)),
];

// ── Narrowing a list of garments ─────────────────────────────────────────────

/** Without `orderIds` every garment is shown. */
export interface GarmentNarrowing {
  readonly orderIds?: readonly string[];
  readonly detailNumber?: number;
}

/**
 * Which garments a search term means: an order's or a garment's number, an order number without its till, or a
 * customer's name or phone. `null` when none can match. Emits once, except for a full number, which may be scanned before
 * its order has arrived from another till.
 */
export function garmentTermSelector$(
  database: TillDatabase,
  { brandId, term }: { readonly brandId: string; readonly term: string },
): Observable<GarmentNarrowing | null> {
  const typed = withoutDirectionMarks(term).trim();
  if (typed === "") return of({});
  const parts = parseOrderNumber(typed);
  if (!parts) return defer(() => orderIdsOfFreeText(database, brandId, typed)).pipe(map((ids) => narrowingTo(ids)));
  const { deviceCode, orderNumber, detailNumber } = parts;
  return database.orders.find({ selector: { brandId, deviceCode, orderNumber }, index: ORDER_NUMBER_INDEX }).$.pipe(
    map((orders) => orders.map(({ id }) => id)),
    map((ids) => narrowingTo(ids, detailNumber)),
    distinctUntilChanged((before, after) => sameJson(before, after)),
  );
}

function narrowingTo(orderIds: readonly string[], detailNumber?: number): GarmentNarrowing | null {
  if (orderIds.length === 0) return null;
  return { orderIds, ...(detailNumber !== undefined && { detailNumber }) };
}

/** The orders that a number without its till, or a customer's name or phone, can mean. Reads only index entries. */
async function orderIdsOfFreeText(database: TillDatabase, brandId: string, term: string): Promise<readonly string[]> {
  const orderNumber = bareOrderNumber(term);
  const byNumber = orderNumber === undefined ? [] : await orderIdsOfNumber(database, brandId, orderNumber);
  const customers = await searchCustomers(database, { brandId, term });
  const byCustomer = await database.orders.findKeys({
    selector: { brandId, customerId: { $in: customers.map(({ id }) => id) } },
    index: ["brandId", "customerId", "createdAt"],
  });
  return [...new Set([...byNumber, ...byCustomer.map(({ id }) => id)])];
}

/** The orders with this number, whichever till issued it. */
async function orderIdsOfNumber(database: TillDatabase, brandId: string, orderNumber: number): Promise<string[]> {
  const selector = { brandId, deviceCode: { $in: await deviceCodesOnOrders(database, brandId) }, orderNumber };
  return (await database.orders.findKeys({ selector, index: ORDER_NUMBER_INDEX })).map(({ id }) => id);
}

/** Skips through the index from one code to the next. The device documents would miss a code that is no longer used. */
export const deviceCodesOnOrders = (database: TillDatabase, brandId: string): Promise<readonly string[]> =>
  database.read(["orders"], function* ({ orders }) {
    const codes: string[] = [];
    for (;;) {
      const [order] = yield* orders.find({
        selector: { brandId, deviceCode: { $gt: codes.at(-1) ?? "" } },
        index: ORDER_NUMBER_INDEX,
        sort: { deviceCode: "asc", orderNumber: "asc" },
        limit: 1,
      });
      if (!order) return codes;
      codes.push(order.deviceCode);
    }
  });
