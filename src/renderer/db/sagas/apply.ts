import { compensationOf, type PersistedCompensation } from "#shared/collections/saga-execution/compensation.blocks.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { appError } from "#shared/errors.ts";
import { log } from "#bridge/page/client.ts";
import { lookupFor } from "#ui/db/sagas/lookup.ts";
import type { SagaStep, SagaWrite } from "#ui/db/sagas/plan.ts";
import type { WriteSteps } from "#ui/db/store/collection-steps.ts";
import type { Steps } from "#ui/db/store/port.ts";
import type { NewDocument } from "#ui/db/store/query.ts";

type Collections = { readonly [C in CollectionName]?: WriteSteps<C> };
type AnyCollection = WriteSteps<"orders">;
type Stamped = { readonly version?: number };

/** The collections of one step's transaction. A saga names them at run time, so their documents have no one type. */
const collectionOf = (collections: Collections, name: CollectionName): AnyCollection => {
  const found = collections[name];
  if (found) return found as unknown as AnyCollection;
  throw appError("INTERNAL_ERROR", `Saga step names collection '${name}', which is not open on this terminal.`);
};

/** Applies the forward write of a step. */
export function* applyWrite(collections: Collections, step: SagaStep, now: string): Steps<void> {
  const { collection: name, write } = step;
  const collection = collectionOf(collections, name);
  switch (write.kind) {
    case "insert": {
      const [known] = yield* collection.find(lookupFor(name, write.idempotency) as object);
      if (!known) return void (yield* collection.insert(write.document as NewDocument<"orders">));
      return log.debug("saga", "step already applied, skipping insert", {
        collection: name,
        documentId: write.document.id,
      });
    }
    case "patch":
      return yield* patch(collection, name, write, now);
    case "delete_where": {
      if (write.match.length === 0) {
        throw appError(
          "INVALID_SAGA_PLAN",
          `A delete_where step on ${name} has an empty predicate, which would match every row across every tenant.`,
          { reason: "empty delete predicate" },
        );
      }
      const found = yield* collection.find(lookupFor(name, write.match) as object);
      for (const { id } of found) yield* collection.remove(id);
    }
  }
}

function* patch(
  collection: AnyCollection,
  name: CollectionName,
  { id, fields, expectedVersion }: Extract<SagaWrite, { kind: "patch" }>,
  now: string,
): Steps<void> {
  const document = yield* collection.get(id);
  if (!document) {
    throw appError("RECORD_NOT_FOUND", `Saga step patches ${name}/${id}, which does not exist.`, { collection: name, id });
  }
  if (expectedVersion !== undefined && document.version !== expectedVersion) {
    throw appError(
      "WRITE_CONFLICT",
      `${name}/${id} is at version ${document.version}, but the saga planned against ${expectedVersion}.`,
      { collection: name, documentId: id },
    );
  }
  yield* collection.modify(id, (current) => ({ ...current, ...fields, ...nextStamp(current, now) }));
}

/** Undoes a step, whatever state its document has reached since. Applied twice, it does the same. */
export function* applyCompensation(collections: Collections, entry: PersistedCompensation, now: string): Steps<void> {
  const compensation = compensationOf(entry);
  const { stepId, collection: name, targetId } = entry;
  if (compensation.kind === "none") return;
  if (compensation.kind === "append") {
    const ledger = collectionOf(collections, compensation.collection) as unknown as WriteSteps<"stock_movements">;
    const { document } = compensation;
    if (!(yield* ledger.get(document.id))) return void (yield* ledger.insert(document));
    return log.debug("saga", "undo already appended, skipping", {
      collection: compensation.collection,
      documentId: document.id,
      step: stepId,
    });
  }
  if (targetId === undefined) {
    throw appError("INVALID_SAGA_PLAN", `Step '${stepId}' must be undone but records no target document.`, {
      reason: `step '${stepId}' has a compensation with no targetId`,
    });
  }
  const collection = collectionOf(collections, name);
  if (!(yield* collection.get(targetId))) {
    return log.warn("saga", "nothing to undo — target document is absent", {
      collection: name,
      documentId: targetId,
      step: stepId,
    });
  }
  const fields = compensationFields(compensation, now);
  yield* collection.modify(targetId, (current) => ({ ...current, ...fields, ...nextStamp(current, now) }));
}

/** What an undo writes; a field without a value is removed. */
export const compensationFields = (
  { fields, clearFields = [] }: { readonly fields: Readonly<Record<string, unknown>>; readonly clearFields?: readonly string[] },
  now: string,
): Readonly<Record<string, unknown>> => ({
  ...fields,
  ...Object.fromEntries(clearFields.map((field) => [field, undefined])),
  updatedAt: now,
});

const nextStamp = ({ version = 0 }: Stamped, now: string) => ({ updatedAt: now, version: version + 1 });
