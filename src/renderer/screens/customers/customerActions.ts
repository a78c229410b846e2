/*
 * Stands between the customer screens and the database functions. Each write is awaited through
 * orLog, and where a success line follows, it comes after that await, so a rejected write never
 * logs a success.
 */
import { log } from "#bridge/page/client.ts";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import type { Actor } from "#ui/db/audit.ts";
import { createCustomer, type NewCustomer, type RegistrationPlace } from "#ui/db/customers/create-customer.ts";
import {
  type CustomerEdits,
  restoreCustomer,
  retireCustomer,
  updateCustomer,
} from "#ui/db/customers/update-customer.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { orLog } from "#ui/screens/log-failure.ts";

/** What the screens of customers do. Each leaves a line in the log, with nothing personal in it, and rejects when it fails. */

export async function registerCustomer(
  database: TillDatabase,
  place: RegistrationPlace,
  input: NewCustomer,
): Promise<Customer> {
  const customer = await orLog("customers", "could not register a customer", createCustomer(database, place, input));
  // Only these two fields go into the log, which keeps the name and phone out of it.
  const { customerNumber, deviceCode } = customer;
  log.info("customers", "customer registered", { customerNumber, deviceCode });
  return customer;
}

/**
 * Passes on the version of the customer it was given, so the write is tied to the state that the
 * edits started from.
 */
export async function saveCustomer(
  database: TillDatabase,
  { id, version }: Customer,
  edits: CustomerEdits,
  actor: Actor,
): Promise<void> {
  // With no edits there is no write, so saving an unchanged form succeeds without touching the
  // database.
  if (Object.keys(edits).length === 0) return;
  await orLog("customers", "could not save a customer", updateCustomer(database, id, version, edits, actor));
}

/**
 * Takes only an id, so unlike saving it does not depend on the version that the screen last read.
 */
export async function archiveCustomer(database: TillDatabase, id: string, actor: Actor): Promise<void> {
  await orLog("customers", "could not retire a customer", retireCustomer(database, id, actor));
  log.info("customers", "customer retired from the record", { id });
}

export async function bringCustomerBack(database: TillDatabase, id: string, actor: Actor): Promise<void> {
  await orLog("customers", "could not restore a customer", restoreCustomer(database, id, actor));
  log.info("customers", "customer restored from the record", { id });
}
