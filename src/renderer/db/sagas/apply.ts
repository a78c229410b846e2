import { log } from "#bridge/page/client.ts";
import {
  compensationOf,
  type PersistedCompensation,
  type SagaCompensation,
} from "#shared/collections/saga-execution/compensation.blocks.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { appError } from "#shared/errors.ts";
import { lookupFor } from "#ui/db/sagas/lookup.ts";
import type { SagaStep, SagaWrite } from "#ui/db/sagas/plan.ts";
import type { WriteSteps } from "#ui/db/store/collection-steps.ts";
import type { Steps } from "#ui/db/store/port.ts";
import type { NewDocument } from "#ui/db/store/query.ts";

/** The collections of one step's transaction, by name. */
type Collections = Readonly<Record<string, unknown>>;

/**
 * A saga names its collections at run time, so there is no single document type. The type of orders stands in for all.
 */
type AnyCollection = WriteSteps<"orders">;
const collectionOf = (collections: Collections, name: CollectionName) => collections[name] as AnyCollection;

/** Applies the forward write of a step. */
export function* applyWrite(collections: Collections, step: SagaStep, now: string): Steps<void> {
  const { collection: name, write } = step;
  const collection = collectionOf(collections, name);
  switch (write.kind) {
    case "insert":
      yield* insert(collection, name, write);
      break;
    case "patch":
      yield* patch(collection, name, write, now);
      break;
    case "delete_where":
      yield* deleteWhere(collection, name, write);
  }
}

type Write<K extends SagaWrite["kind"]> = Extract<SagaWrite, { kind: K }>;

function* insert(
  collection: AnyCollection,
  name: CollectionName,
  { document, idempotency }: Write<"insert">,
): Steps<void> {
  const [known] = yield* collection.find(lookupFor(name, idempotency) as object);
  if (known) {
    const documentId = document.id;
    log.debug("saga", "step already applied, skipping insert", { collection: name, documentId });
  } else {
    yield* collection.insert(document as NewDocument<"orders">);
  }
}

function* deleteWhere(collection: AnyCollection, name: CollectionName, { match }: Write<"delete_where">): Steps<void> {
  if (match.length === 0) {
    throw appError(
      "INVALID_SAGA_PLAN",
      `A delete_where step on ${name} has an empty predicate, which would match every row across every tenant.`,
      { reason: "empty delete predicate" },
    );
  }
  for (const { id } of yield* collection.find(lookupFor(name, match) as object)) yield* collection.remove(id);
}

function* patch(
  collection: AnyCollection,
  name: CollectionName,
  { id, fields, expectedVersion }: Write<"patch">,
  now: string,
): Steps<void> {
  const document = yield* collection.get(id);
  if (!document) {
    throw appError("RECORD_NOT_FOUND", `Saga step patches ${name}/${id}, which does not exist.`, {
      collection: name,
      id,
    });
  }
  if (expectedVersion !== undefined && document.version !== expectedVersion) {
    throw appError(
      "WRITE_CONFLICT",
      `${name}/${id} is at version ${document.version}, but the saga planned against ${expectedVersion}.`,
      { collection: name, documentId: id },
    );
  }
  yield* collection.modify(id, (current) => ({ ...current, ...fields, updatedAt: now, version: current.version + 1 }));
}

/** Undoes a step, whatever state its document is in now. Safe to repeat. */
export function* applyCompensation(collections: Collections, entry: PersistedCompensation, now: string): Steps<void> {
  const compensation = compensationOf(entry);
  switch (compensation.kind) {
    case "none":
      break;
    case "append":
      yield* append(collections, entry.stepId, compensation);
      break;
    case "cancel":
    case "restore":
      yield* rewrite(collectionOf(collections, entry.collection), entry, compensationFields(compensation, now));
  }
}

function* append(
  collections: Collections,
  step: string,
  { collection, document }: Extract<SagaCompensation, { kind: "append" }>,
): Steps<void> {
  const ledger = collections[collection] as WriteSteps<"stock_movements">;
  if (yield* ledger.get(document.id)) {
    log.debug("saga", "undo already appended, skipping", { collection, documentId: document.id, step });
  } else {
    yield* ledger.insert(document);
  }
}

function* rewrite(
  target: AnyCollection,
  { stepId, collection, targetId }: PersistedCompensation,
  fields: ReturnType<typeof compensationFields>,
): Steps<void> {
  if (targetId === undefined) {
    throw appError("INVALID_SAGA_PLAN", `Step '${stepId}' must be undone but records no target document.`, {
      reason: `step '${stepId}' has a compensation with no targetId`,
    });
  }
  if (yield* target.get(targetId)) {
    yield* target.modify(targetId, (current) => ({ ...current, ...fields, version: current.version + 1 }));
  } else {
    log.warn("saga", "nothing to undo — target document is absent", {
      collection,
      documentId: targetId,
      step: stepId,
    });
  }
}

/** The fields that an undo writes. A field that is `undefined` is removed. */
const compensationFields = (
  {
    fields,
    clearFields = [],
  }: { readonly fields: Readonly<Record<string, unknown>>; readonly clearFields?: readonly string[] },
  now: string,
) => ({
  ...fields,
  ...Object.fromEntries(clearFields.map((field) => [field, undefined])),
  updatedAt: now,
});
