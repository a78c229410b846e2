import { combineLatest, distinctUntilChanged, from, map, type Observable, of, startWith, switchMap } from "rxjs";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { keptForSession } from "#ui/db/branch-reads.ts";
import { type DirectoryEntry, directoryOf } from "#ui/db/customers/directory.ts";
import { findCustomerByPhone, keptRecordOf } from "#ui/db/customers/phones.ts";
import { customerById$ } from "#ui/db/customers/read-customer.ts";
import { type Stranger, strangersIn } from "#ui/db/customers/strangers.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/*
 * Orders can name the record of a customer that head office refused because another till had registered the same person
 * (see `phones.ts`). Only one till has that record, but the phone number on the order tells whom it means.
 */

interface SameCustomers {
  /** All ids that mean this customer, the given one included. */
  readonly idsOf: (customerId: string) => readonly string[];
  /** The records that head office refused because it had kept another one. */
  readonly refused: ReadonlySet<string>;
  readonly strangers: readonly Stranger[];
}

const NOBODY_TWICE: SameCustomers = { idsOf: (id) => [id], refused: new Set(), strangers: [] };

/** Emits at once, and then only if somebody was registered twice: no screen waits for that. */
export const sameCustomers$ = (database: TillDatabase, brandId: string): Observable<SameCustomers> =>
  knownSameCustomers$(database, brandId).pipe(startWith(NOBODY_TWICE), distinctUntilChanged());

/** Emits once all customers have been read. */
export const knownSameCustomers$ = (database: TillDatabase, brandId: string): Observable<SameCustomers> =>
  // All branches of a brand have the same customers.
  keptSameCustomers$(database, { brandId, storeId: "" });

const keptSameCustomers$ = keptForSession((database, { brandId }): Observable<SameCustomers> =>
  combineLatest([directoryOf(database), strangersIn(database, brandId)]).pipe(
    map(([directory, strangers]) => ({ strangers, groups: groupsOf(directory.values(), strangers, brandId) })),
    distinctUntilChanged((before, after) => sameJson(before, after)),
    switchMap(({ strangers, groups }) => {
      if (groups.length === 0 && strangers.length === 0) return of(NOBODY_TWICE);
      const idsOf = (id: string) => groups.find((ids) => ids.includes(id)) ?? [id];
      return from(refusedOf(database, groups.flat())).pipe(map((refused) => ({ idsOf, refused, strangers })));
    }),
  ),
);

/** Returns the ids that share a phone number, for each number with several. */
function groupsOf(
  entries: Iterable<DirectoryEntry>,
  strangers: readonly Stranger[],
  brandId: string,
): readonly (readonly string[])[] {
  const firstWith = new Map<string, string>();
  const groups = new Map<string, string[]>();
  const add = ({ id, phoneKey }: Stranger) => {
    const first = firstWith.get(phoneKey);
    if (phoneKey === "") return;
    if (first === undefined) firstWith.set(phoneKey, id);
    else groups.set(phoneKey, [...(groups.get(phoneKey) ?? [first]), id]);
  };
  for (const entry of entries) if (entry.brandId === brandId) add(entry);
  strangers.forEach(add);
  return [...groups.values()];
}

const refusedOf = (database: TillDatabase, ids: readonly string[]): Promise<ReadonlySet<string>> =>
  database.read(["customers", "sync_state"], function* ({ customers }) {
    const refused = new Set<string>();
    for (const customer of yield* customers.getMany(ids)) {
      if ((yield* keptRecordOf(customers, customer)).id !== customer.id) refused.add(customer.id);
    }
    return refused;
  });

/** Returns the record that head office kept of this customer. */
export const findKeptCustomer = (database: TillDatabase, id: string): Promise<Customer | undefined> =>
  database.read(["customers", "sync_state"], function* ({ customers }) {
    const customer = yield* customers.get(id);
    return customer && (yield* keptRecordOf(customers, customer));
  });

/** How an order names its customer. */
export type OrderCustomer = Pick<Order, "brandId" | "customerId" | "customerPhone">;

export const customerOfOrder = async (
  database: TillDatabase,
  { brandId, customerId, customerPhone }: OrderCustomer,
): Promise<Customer | undefined> =>
  (await findKeptCustomer(database, customerId)) ?? findCustomerByPhone(database, { brandId, phone: customerPhone });

export const customerOfOrder$ = (database: TillDatabase, order: OrderCustomer): Observable<Customer | undefined> =>
  from(customerOfOrder(database, order));

/** Emits `null` when there is no such customer. */
export const customerOfDraft$ = (database: TillDatabase, id: string): Observable<Customer | null> =>
  from(findKeptCustomer(database, id)).pipe(switchMap((kept) => customerById$(database, kept?.id ?? id)));
