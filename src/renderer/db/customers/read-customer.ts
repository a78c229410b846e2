import { map, type Observable } from "rxjs";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { appError } from "#shared/errors.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Finds retired customers too. */
const findCustomerById = (database: TillDatabase, id: string): Promise<Customer | undefined> =>
  database.customers.get(id);

/** Emits `null` when there is no such customer, so that a screen can tell "not found" from "loading". */
export const customerById$ = (database: TillDatabase, id: string): Observable<Customer | null> =>
  database.customers.get$(id).pipe(map((customer) => customer ?? null));

/** Throws `RECORD_NOT_FOUND` when there is no such customer. */
export async function loadCustomer(database: TillDatabase, id: string): Promise<Customer> {
  const customer = await findCustomerById(database, id);
  if (customer) return customer;
  throw appError("RECORD_NOT_FOUND", "That customer no longer exists on this terminal.", {
    collection: "customers",
    id,
  });
}
