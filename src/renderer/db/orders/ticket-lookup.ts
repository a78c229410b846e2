import { defer, distinctUntilChanged, map, type Observable, of, switchMap } from "rxjs";
import {
  formatOrderNumber,
  isTypedCode,
  type OrderNumberParts,
  parseOrderNumber,
} from "#shared/business/orders/order-number.ts";
import { bareOrderNumber } from "#shared/business/orders/order-rules.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { DEVICE_CODE_PATTERN } from "#shared/utils/codes.ts";
import { withoutDirectionMarks } from "#shared/utils/text-folding.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { brandCountry } from "#ui/db/customers/phones.ts";
import { customerIdsOfTerm, ticketMatcher } from "#ui/db/customers/search.ts";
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
const DEVICE_CODE_INDEX = ["deletedAt", "brandId", "deviceCode"] as const;

/**
 * A terminal has only its own branch's orders, but knows every till of the brand. So an order that is not here
 * is located by the device code in its number.
 */
export function ticketLookup$(database: TillDatabase, search: TicketSearch): Observable<TicketLookup> {
  return ticketIn$(database, search).pipe(
    switchMap((parts) => (parts ? orderOf$(database, search, parts) : of(NOT_A_TICKET))),
  );
}

type Term = Pick<TicketSearch, "brandId" | "term">;

/**
 * The number of an order or a garment that the term is. `555-0127` is a phone, unless there is a till 555, and `ٹ۶-۰۰۰۱` is
 * the number of a till whose code is a letter and a 6.
 */
export function ticketIn$(database: TillDatabase, { brandId, term }: Term): Observable<OrderNumberParts | undefined> {
  const parts = parseOrderNumber(term);
  if (!parts || /^[A-Z0-9]*[A-Z][A-Z0-9]*$/.test(parts.deviceCode)) return of(parts);
  return defer(() => codeOfTill(database, brandId, parts)).pipe(
    map((deviceCode) => (deviceCode === undefined ? undefined : { ...parts, deviceCode })),
  );
}

/** Returns the only till's code that can have been typed. Among several, it is the one whose order is here. */
async function codeOfTill(
  database: TillDatabase,
  brandId: string,
  { deviceCode: typed, orderNumber }: OrderNumberParts,
): Promise<string | undefined> {
  const [onOrders, devices] = await Promise.all([
    deviceCodesOnOrders(database, brandId),
    database.devices.find({ selector: { brandId }, index: DEVICE_CODE_INDEX }).exec(),
  ]);
  const known = new Set([...onOrders, ...devices.map(({ deviceCode }) => deviceCode)]);
  const codes = [...known].filter((code) => isTypedCode(typed, code));
  if (codes.length <= 1) return codes[0];
  const selector = { brandId, deviceCode: { $in: codes }, orderNumber };
  const [order, ...others] = await database.orders.find({ selector, index: ORDER_NUMBER_INDEX }).exec();
  return others.length === 0 ? order?.deviceCode : undefined;
}

function orderOf$(database: TillDatabase, search: TicketSearch, parts: OrderNumberParts): Observable<TicketLookup> {
  const { deviceCode, orderNumber } = parts;
  if (!DEVICE_CODE.test(deviceCode)) {
    return of({ kind: "no_such_ticket", label: withoutDirectionMarks(search.term).trim(), ownCode: false });
  }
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
  database.devices.find({ selector: { brandId, deviceCode }, index: DEVICE_CODE_INDEX }).$.pipe(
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

interface FoundReceipt {
  /** Its number as printed. */
  readonly receipt: string;
  readonly isRefund: boolean;
  readonly order: Order;
}

/**
 * Emits the order whose receipt or refund has the number in the term. They and the orders are counted apart but numbered
 * alike, so the order with that number is usually another one.
 */
export const orderOfReceipt$ = (
  database: TillDatabase,
  { brandId, term }: Term,
): Observable<FoundReceipt | undefined> =>
  ticketIn$(database, { brandId, term }).pipe(
    switchMap((parts) => {
      if (!parts || parts.detailNumber !== undefined) return of(undefined);
      const { deviceCode, orderNumber } = parts;
      const receipt = formatOrderNumber({ deviceCode, orderNumber });
      const selector = { brandId, deviceCode, paymentNumber: orderNumber };
      return database.payments.find({ selector, index: ["brandId", "deviceCode", "paymentNumber"] }).$.pipe(
        switchMap(([payment]) => {
          if (!payment) return of(undefined);
          const isRefund = payment.type === "refund";
          return database.orders.get$(payment.orderId).pipe(map((order) => order && { order, isRefund }));
        }),
        map((found) => (found && formatOrderNumber(found.order) !== receipt ? { receipt, ...found } : undefined)),
      );
    }),
  );

const storesOf = (documents: readonly { readonly storeId: string }[]): readonly string[] => [
  ...new Set(documents.map(({ storeId }) => storeId)),
];

// ── Narrowing a list of garments ─────────────────────────────────────────────

/** Which garments a search term means. */
export type GarmentNarrowing =
  | { readonly kind: "all" }
  /** The number of an order or a garment. There is no order id until the order has arrived. */
  | { readonly kind: "ticket"; readonly orderIds: readonly string[]; readonly detailNumber?: number }
  /** An order number without its till, or a customer's name or phone. */
  | {
      readonly kind: "text";
      readonly orderIds: readonly string[];
      readonly customerIds: readonly string[];
      readonly isOnTicket: ReturnType<typeof ticketMatcher>;
    };

/** Emits once, except for a full number, which may be scanned before its order has arrived from another till. */
export function garmentTermSelector$(database: TillDatabase, { brandId, term }: Term): Observable<GarmentNarrowing> {
  const typed = withoutDirectionMarks(term).trim();
  if (typed === "") return of({ kind: "all" });
  return ticketIn$(database, { brandId, term }).pipe(
    switchMap((parts) => (parts ? ofTicket$(database, brandId, parts) : ofText(database, brandId, typed))),
  );
}

function ofTicket$(database: TillDatabase, brandId: string, parts: OrderNumberParts): Observable<GarmentNarrowing> {
  const { deviceCode, orderNumber, detailNumber } = parts;
  return database.orders.find({ selector: { brandId, deviceCode, orderNumber }, index: ORDER_NUMBER_INDEX }).$.pipe(
    map((orders): GarmentNarrowing => {
      const orderIds = orders.map(({ id }) => id);
      return { kind: "ticket", orderIds, ...(detailNumber !== undefined && { detailNumber }) };
    }),
    distinctUntilChanged((before, after) => sameJson(before, after)),
  );
}

async function ofText(database: TillDatabase, brandId: string, term: string): Promise<GarmentNarrowing> {
  const orderNumber = bareOrderNumber(term);
  const [orderIds, customerIds, country] = await Promise.all([
    orderNumber === undefined ? [] : orderIdsOfNumber(database, brandId, orderNumber),
    customerIdsOfTerm(database, { brandId, term }),
    brandCountry(database, brandId),
  ]);
  return { kind: "text", orderIds, customerIds, isOnTicket: ticketMatcher(term, country) };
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
