import { map, type Observable, startWith, Subject, switchMap } from "rxjs";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { logFiscalFailure } from "#ui/db/fiscal/log-failure.ts";
import { keepIds, readKeptIds } from "#ui/db/kept-ids.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/*
 * Orders whose final record this till failed to write. They are noted outside the database, which may be what failed,
 * and only on this till, so that two tills do not both write the missing record.
 */

const KEY = "korvanest.fbr.missingFinals";

const changed = new Subject<void>();

export function noteMissingFinal(orderId: string, isMissing: boolean): void {
  try {
    const ids = readKeptIds(KEY);
    if (ids.includes(orderId) === isMissing) return;
    keepIds(KEY, isMissing ? [...ids, orderId] : ids.filter((id) => id !== orderId));
    // Deferred, because a failure is noted during a transaction, when listeners must not start a read.
    setTimeout(() => changed.next());
  } catch (error) {
    logFiscalFailure("a missing final invoice could not be noted", error, { orderId });
  }
}

export const ordersMissingFinal$ = (database: TillDatabase, storeId: string): Observable<readonly Order[]> =>
  changed.pipe(
    startWith(undefined),
    switchMap(() => database.orders.getMany(readKeptIds(KEY))),
    map((orders) => orders.filter((order) => order.storeId === storeId)),
  );
