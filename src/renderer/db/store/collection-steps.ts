import { type AppError, appError, appErrorForStorageStatus } from "#shared/errors.ts";
import type { AnyCollectionName, Documents } from "#shared/registry/schemas.ts";
import type { Model } from "#ui/db/store/model.ts";
import { deepFreeze, plainCopy, sameJson } from "#ui/db/store/plain.ts";
import { type Plan, planQuery } from "#ui/db/store/plan.ts";
import type { StoredRecord, Steps } from "#ui/db/store/port.ts";
import { guardLookup } from "#ui/db/store/query-guards.ts";
import { findDocuments } from "#ui/db/store/query-reader.ts";
import type { IndexOf, KeyQuery, KeysOf, NewDocument, PlainLookup, PlainQuery, Query } from "#ui/db/store/query.ts";
import { documentOf, notesOf, type PlainDocument } from "#ui/db/store/record.ts";
import { getRecord, getRecords } from "#ui/db/store/requests.ts";
import type { WriteHook, WriteScope } from "#ui/db/store/write-scope.ts";

/** One collection inside a transaction. Call each method with `yield*`: `yield* orders.get(id)`. */
export class ReadSteps<C extends AnyCollectionName> {
  protected readonly collection: C;
  protected readonly model: Model;

  constructor(collection: C, model: Model) {
    this.collection = collection;
    this.model = model;
  }

  *get(id: string): Steps<Documents[C] | undefined> {
    const record = yield* getRecord(this.collection, id);
    return record && (documentOf(record) as unknown as Documents[C]);
  }

  /** The documents that exist, in the order of the ids. */
  *getMany(ids: readonly string[]): Steps<readonly Documents[C][]> {
    const records = yield* getRecords(this.collection, ids);
    return records.flatMap((record) => (record ? [documentOf(record) as unknown as Documents[C]] : []));
  }

  *find(query: Query<C> = {}): Steps<readonly Documents[C][]> {
    const plan = planFor(this.model, this.collection, query);
    return (yield* findDocuments(plan)) as unknown as readonly Documents[C][];
  }

  /**
   * Returns only the id and the indexed fields of each match, without reading the documents. Use it for large
   * documents. The selector may name only fields of the index.
   */
  *findKeys<I extends IndexOf<C>>(query: KeyQuery<C, I>): Steps<readonly KeysOf<C, I>[]> {
    const found = yield* findDocuments(keyPlanFor(this.model, this.collection, query));
    return found as unknown as readonly KeysOf<C, I>[];
  }
}

export class WriteSteps<C extends AnyCollectionName> extends ReadSteps<C> {
  readonly #scope: WriteScope;
  readonly #hook: WriteHook;

  constructor(collection: C, model: Model, scope: WriteScope, hook: WriteHook) {
    super(collection, model);
    this.#scope = scope;
    this.#hook = hook;
  }

  /** Returns the stored document. Throws `WRITE_CONFLICT` if the id is taken. */
  *insert(document: NewDocument<C>): Steps<Documents[C]> {
    const { id } = document as unknown as PlainDocument;
    if (yield* getRecord(this.collection, id)) {
      throw appErrorForStorageStatus(409, { collection: this.collection, documentId: id });
    }
    return yield* this.#write(undefined, document);
  }

  /** Inserts the document, or replaces the one with the same id. */
  *upsert(document: NewDocument<C>): Steps<Documents[C]> {
    return yield* this.#write(yield* getRecord(this.collection, (document as unknown as PlainDocument).id), document);
  }

  /**
   * Replaces a document with the result of `change`; a field that is `undefined` is removed. If `change` throws, the
   * transaction is rolled back. If it returns its argument, nothing is written. This stamps nothing: edit replicated
   * documents with `patchWithAudit`, or the edit can lose a merge against an earlier one.
   */
  *modify(id: string, change: (current: Documents[C]) => Documents[C]): Steps<Documents[C]> {
    const record = yield* getRecord(this.collection, id);
    if (!record) {
      throw appError("RECORD_NOT_FOUND", `There is no ${this.collection}/${id}.`, { collection: this.collection, id });
    }
    const current = deepFreeze(documentOf(record)) as unknown as Documents[C];
    const next = change(current);
    return next === current ? current : yield* this.#write(record, next);
  }

  /** Deletes the document for good. Documents that others refer to are retired with `deletedAt` instead. */
  *remove(id: string): Steps<void> {
    const record = yield* getRecord(this.collection, id);
    if (record) yield* this.#put(record, undefined, id);
  }

  *#write(record: StoredRecord | undefined, given: object): Steps<Documents[C]> {
    const after = plainCopy(record ? given : { ...this.#defaults(), ...given }) as PlainDocument;
    const refusal = this.model.validate(this.collection, after) ?? (record && this.#frozenFieldRefusal(record, after));
    if (refusal) throw refusal;
    yield* this.#put(record, after, after.id);
    return after as unknown as Documents[C];
  }

  #put(record: StoredRecord | undefined, after: PlainDocument | undefined, id: string): Steps<void> {
    const before = record && documentOf(record);
    return this.#hook.write(this.#scope, { collection: this.collection, id, before, after }, notesOf(record));
  }

  #defaults(): Readonly<Record<string, unknown>> {
    const fields = Object.entries(this.model.schemas[this.collection].properties);
    return Object.fromEntries(
      fields.flatMap(([name, field]) => (field.default === undefined ? [] : [[name, field.default]])),
    );
  }

  #frozenFieldRefusal(record: StoredRecord, after: PlainDocument): AppError | undefined {
    const before = documentOf(record);
    const { properties } = this.model.schemas[this.collection];
    const field = Object.keys(properties).find(
      (name) => (name === "id" || properties[name]?.final) && !sameJson(before[name], after[name]),
    );
    if (field === undefined) return undefined;
    const params = { collection: this.collection, field };
    return appError("IMMUTABLE_FIELD", `${this.collection}.${field} is fixed when the document is created.`, params);
  }
}

/** Plans a query before anything is read. Throws if it could miss documents or be unexpectedly slow. */
export function planFor<C extends AnyCollectionName>(model: Model, collection: C, query: Query<C>) {
  const plain = query as PlainQuery;
  for (const lookup of plain.anyOf ?? [plain]) guardLookup(collection, lookup);
  return planQuery(model.schemas[collection], plain);
}

/** The plan of `findKeys`. Results come in the order of the index. */
export function keyPlanFor(model: Model, collection: AnyCollectionName, lookup: PlainLookup): Plan {
  guardLookup(collection, lookup);
  const { index = [], selector = {} } = lookup;
  const foreign = Object.keys(selector).find((field) => !index.includes(field));
  if (foreign !== undefined) {
    throw appError("INTERNAL_ERROR", `The index ${JSON.stringify(index)} of ${collection} doesn't know ${foreign}.`);
  }
  const sort = Object.fromEntries(index.map((field) => [field, "asc" as const]));
  return { ...planQuery(model.schemas[collection], { ...lookup, sort }), keysOnly: true };
}
