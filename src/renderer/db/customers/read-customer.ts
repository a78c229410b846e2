import { map, type Observable } from "rxjs";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { appError } from "#shared/errors.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Also somebody who was retired: the caller judges. */
export const findCustomerById = (database: TillDatabase, id: string): Promise<Customer | undefined> =>
  database.customers.get(id);

/** `null` while there is no such customer, so that a screen can tell it from an answer that is still awaited. */
export const customerById$ = (database: TillDatabase, id: string): Observable<Customer | null> =>
  database.customers.get$(id).pipe(map((customer) => customer ?? null));

/** For writers, which need one. */
export async function loadCustomer(database: TillDatabase, id: string): Promise<Customer> {
  const customer = await findCustomerById(database, id);
  if (customer) return customer;
  throw appError("RECORD_NOT_FOUND", "That customer no longer exists on this terminal.", {
    collection: "customers",
    id,
  });
}
