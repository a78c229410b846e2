import { log } from "#bridge/page/client.ts";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { blocksSending } from "#shared/collections/sync-state/dead-letters.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { integrityRulesFor } from "#shared/rules/registry.ts";
import { keptRecordOf } from "#ui/db/customers/phones.ts";
import type { State } from "#ui/db/merge/state.ts";
import { retryForChangedCustomers } from "#ui/db/outbox/outbox.ts";
import { headOfficeHas, isPushed } from "#ui/db/outbox/unsent.ts";
import { localRecordOf, localRecordTables, putLocalRecord, rowRange } from "#ui/db/replication/local-records.ts";
import type { LocalRecord } from "#ui/db/replication/reconcile.ts";
import type { MustWait } from "#ui/db/replication/waiting-for-unique-values.ts";
import type { ReadSteps } from "#ui/db/store/collection-steps.ts";
import type { DocumentStore } from "#ui/db/store/document-store.ts";
import { isLiveRecord } from "#ui/db/store/index-helpers.ts";
import type { Steps } from "#ui/db/store/port.ts";
import { getRecords, readRecords } from "#ui/db/store/requests.ts";

/*
 * Two tills can register the same person while offline. Head office keeps one record and refuses the other. What was
 * written for a new customer therefore waits until head office has answered for that customer, and goes out under the
 * record that it kept.
 */

/** Orders, payments and saved measurements. */
export const namesCustomer = (collection: CollectionName): boolean =>
  isPushed(collection) && integrityRulesFor(collection)?.references["customerId"] !== undefined;

/**
 * The kept record can arrive a little after the refusal of the other one. What waits for it longer than this is sent as it
 * is: a number may also be refused for a record that never reaches this till.
 */
const KEPT_RECORD_PATIENCE_MS = 60_000;

/**
 * When each refused customer was first found to lack a kept record. The outbox row does not tell: it is dated anew
 * whenever head office refuses the customer again.
 */
const lackingSince = new WeakMap<DocumentStore, Map<string, number>>();

interface CustomerWait {
  /** A test for the documents that must wait for their customer. */
  readonly mustWait: MustWait;
  /** Whether head office has not answered for the customer of this document yet. */
  readonly isEarly: (document: State) => boolean;
  /** Nothing will tell when the wait is over. */
  readonly mustLookAgain: boolean;
}

/**
 * Names the kept records in unsent documents, and tells which documents must wait. No order is kept from head office because
 * it fails at the customer again and again (`isHeldUp`).
 */
export async function waitForCustomers(
  store: DocumentStore,
  collection: CollectionName,
  isForeign: MustWait,
  isHeldUp: (customerId: string) => boolean,
): Promise<CustomerWait> {
  if (!namesCustomer(collection)) return { mustWait: () => false, isEarly: () => false, mustLookAgain: false };
  const { unanswered, lacking, kept } = await store.read(["customers", "sync_state"], ({ customers }) =>
    findUnsettled(customers, isForeign),
  );
  const expected = lacking.filter((id) => isExpected(store, id));
  if (kept.size > 0) await nameKept(store, collection, kept);
  const waitedFor = new Set([...unanswered.filter((id) => !isHeldUp(id)), ...expected]);
  return {
    mustWait: (_row, document) => waitedFor.has(String(document["customerId"])),
    isEarly: (document) => unanswered.includes(String(document["customerId"])),
    mustLookAgain: expected.length > 0,
  };
}

/** Whether the kept record of this refused customer may still arrive. */
function isExpected(store: DocumentStore, customerId: string): boolean {
  const since = lackingSince.get(store) ?? new Map<string, number>();
  lackingSince.set(store, since);
  const first = since.get(customerId) ?? performance.now();
  since.set(customerId, first);
  return performance.now() - first < KEPT_RECORD_PATIENCE_MS;
}

const nameKept = (store: DocumentStore, collection: CollectionName, kept: ReadonlyMap<string, string>): Promise<void> =>
  store.change(localRecordTables(collection), function* (scope) {
    for (const local of yield* readUnsent(collection)) {
      const { document, row } = local;
      const customerId = kept.get(String(document?.["customerId"]));
      // Head office would refuse another customer in a document that it has.
      if (!document || !row || customerId === undefined || headOfficeHas(local) !== "no") continue;
      // Head office may have refused it only because of its customer.
      const { failureCode: _code, failureReason: _reason, ...waiting } = row;
      yield* putLocalRecord(scope, collection, document.id, local, {
        ...local,
        document: { ...document, customerId },
        row: { ...waiting, status: "pending" },
      });
      log.info("sync", "a write for a customer who was registered twice names the kept record", {
        collection,
        document: document.id,
      });
    }
  });

/** Call it whenever a customer has changed at head office. */
export async function retryAfterCustomerChange(store: DocumentStore): Promise<void> {
  const freed = await store.read(["customers", "sync_state"], ({ customers }) => findFreed(customers));
  await retryForChangedCustomers(store, freed);
}

/** Returns the customers who were refused for a phone number that the kept record no longer has. */
function* findFreed(customers: ReadSteps<"customers">): Steps<ReadonlySet<string>> {
  const freed = new Set<string>();
  for (const local of yield* readUnsent("customers")) {
    const { document, row } = local;
    if (!document || row?.failureCode !== "DUPLICATE" || headOfficeHas(local) === "yes") continue;
    if ((yield* keptRecordOf(customers, document as object as Customer)).id === document.id) freed.add(document.id);
  }
  return freed;
}

interface Unsettled {
  /** The new or restored customers for whom head office has not answered. */
  readonly unanswered: readonly string[];
  /** Those refused without a kept record at this till. */
  readonly lacking: readonly string[];
  /** The records that it kept, by the refused ones. */
  readonly kept: ReadonlyMap<string, string>;
}

function* findUnsettled(customers: ReadSteps<"customers">, isForeign: MustWait): Steps<Unsettled> {
  const unanswered: string[] = [];
  const lacking: string[] = [];
  const kept = new Map<string, string>();
  for (const local of yield* readUnsent("customers")) {
    const { document, row, unsent } = local;
    if (!document || !row || isForeign(row, document)) continue;
    // Head office refuses an order for a customer whom it still has as archived.
    if (unsent?.base && headOfficeHas(local) === "yes" && isLiveRecord("customers", unsent.base as object)) continue;
    if (!blocksSending(row.failureCode)) unanswered.push(document.id);
    if (row.failureCode !== "DUPLICATE") continue;
    const { id } = yield* keptRecordOf(customers, document as object as Customer);
    if (id !== document.id) kept.set(document.id, id);
    else lacking.push(document.id);
  }
  return { unanswered, lacking, kept };
}

function* readUnsent(collection: CollectionName): Steps<readonly LocalRecord[]> {
  const rows = yield* readRecords("sync_state", { range: rowRange(collection) });
  const documents = yield* getRecords(
    collection,
    rows.map((row) => String(row["documentId"])),
  );
  return rows.map((row, at) => localRecordOf(documents[at], row));
}
