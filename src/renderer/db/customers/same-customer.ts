import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { syncStateId } from "#shared/collections/sync-state/sync-state.schema.ts";
import { holdersOfPhone } from "#ui/db/customers/phones.ts";
import { documentNotesOf, unsentOf } from "#ui/db/outbox/unsent.ts";
import type { ReadSteps } from "#ui/db/store/collection-steps.ts";
import type { Steps } from "#ui/db/store/port.ts";
import { getRecord } from "#ui/db/store/requests.ts";

/*
 * Two tills can register the same person while offline. Head office keeps the record that arrives first. The other one
 * stays at its till, where it is listed as refused, and its phone number tells whom it means.
 */

/**
 * Returns the record that head office kept instead of this one, or this one. A step for a transaction over `customers` and
 * `sync_state`.
 */
export function* keptRecordOf(customers: ReadSteps<"customers">, customer: Customer): Steps<Customer> {
  const { id, brandId, phoneNormalized } = customer;
  const others = (yield* holdersOfPhone(customers, brandId, phoneNormalized)).filter((one) => one.id !== id);
  if (others.length === 0 || (yield* isAtHeadOffice(id))) return customer;
  for (const other of others) if (yield* isAtHeadOffice(other.id)) return other;
  return customer;
}

function* isAtHeadOffice(customerId: string): Steps<boolean> {
  const unsent = unsentOf(yield* getRecord("sync_state", syncStateId("customers", customerId)));
  if (unsent) return unsent.base !== undefined && !unsent.isGuess;
  // Dismissing a refusal notes that head office has no version of the document.
  return documentNotesOf(yield* getRecord("customers", customerId))?.known !== 0;
}
