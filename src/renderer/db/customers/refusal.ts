import { combineLatest, map, type Observable, of, switchMap } from "rxjs";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { listedCodeOf, wasDeadLettered } from "#shared/collections/sync-state/dead-letters.ts";
import { syncStateId } from "#shared/collections/sync-state/sync-state.schema.ts";
import { customerWithPhone$ } from "#ui/db/customers/phones.ts";
import { customerById$ } from "#ui/db/customers/read-customer.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export interface CustomerRefusal {
  /** The customer that another till registered first with the same phone number. */
  readonly phoneHolder?: Customer | undefined;
  /** It was not refused: two tills changed the same field while apart, and only one text was kept. */
  readonly isContested?: boolean;
}

/** What is wrong with this customer's last write, or `null`. */
export const customerRefusal$ = (database: TillDatabase, id: string): Observable<CustomerRefusal | null> =>
  combineLatest([database.sync_state.get$(syncStateId("customers", id)), customerById$(database, id)]).pipe(
    switchMap(([row, customer]) => {
      if (!customer || !wasDeadLettered(row?.failureCode)) return of(null);
      if (row && listedCodeOf(row) === "WRITE_CONFLICT") return of({ isContested: true });
      if (row?.failureCode !== "DUPLICATE") return of({});
      const { brandId, phone } = customer;
      return customerWithPhone$(database, { brandId, phone, exceptId: id }).pipe(
        map((phoneHolder) => ({ phoneHolder })),
      );
    }),
  );
