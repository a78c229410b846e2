import {
  catchError,
  EMPTY,
  finalize,
  firstValueFrom,
  map,
  type Observable,
  ReplaySubject,
  share,
  takeUntil,
  throwError,
} from "rxjs";
import { type AppError, toAppError } from "#shared/errors.ts";
import type { AnyCollectionName, Documents } from "#shared/registry/schemas.ts";
import { keyPlanFor, planFor, type WriteSteps } from "#ui/db/store/collection-steps.ts";
import type { DocumentStore } from "#ui/db/store/document-store.ts";
import { liveQuery } from "#ui/db/store/live-query.ts";
import { type Plan, planQuery } from "#ui/db/store/plan.ts";
import type { Steps } from "#ui/db/store/port.ts";
import type { IndexOf, KeyQuery, KeysOf, NewDocument, Query } from "#ui/db/store/query.ts";
import type { PlainDocument } from "#ui/db/store/record.ts";

/** A prepared query: run it once with `exec`, or subscribe to `$`. */
interface PreparedQuery<T> {
  exec(): Promise<T>;
  /** Emits the result, and again whenever it changes. Equal queries share one subscription. */
  readonly $: Observable<T>;
}

export interface BulkOutcome {
  readonly inserted: number;
  readonly refused: readonly { readonly id: string; readonly error: AppError }[];
}

/**
 * A collection as screens and writers use it: `database.orders`. For several in one transaction see `database.write`.
 */
export class Collection<C extends AnyCollectionName> {
  readonly name: C;
  readonly #store: DocumentStore;
  readonly #shared = new Map<string, Observable<readonly Documents[C][]>>();

  constructor(store: DocumentStore, name: C) {
    this.#store = store;
    this.name = name;
  }

  get(id: string): Promise<Documents[C] | undefined> {
    return this.#store.read([this.name], (all) => all[this.name].get(id));
  }

  get$(id: string): Observable<Documents[C] | undefined> {
    return this.find({ selector: { id } } as Query<C>).$.pipe(map(([document]) => document));
  }

  /** The documents that exist, in the order of the ids. */
  async getMany(ids: readonly string[]): Promise<readonly Documents[C][]> {
    const plan = planQuery(this.#store.model.schemas[this.name], { selector: { id: { $in: ids } } });
    const found = new Map((await this.#once(plan)).map((document) => [document.id, document]));
    return ids.flatMap((id) => found.get(id) ?? []) as unknown as readonly Documents[C][];
  }

  /**
   * Reads page by page. Throws `INTERNAL_ERROR` at once for a query that could miss documents, or whose limit no index
   * serves.
   */
  find(query: Query<C> = {}): PreparedQuery<readonly Documents[C][]> {
    const plan = planFor(this.#store.model, this.name, query);
    const live = () => this.#live(query, plan);
    return {
      exec: async () => (await this.#once(plan)) as unknown as readonly Documents[C][],
      get $() {
        return live();
      },
    };
  }

  findOne(query: Query<C>): PreparedQuery<Documents[C] | undefined> {
    const found = this.find({ ...query, limit: 1 });
    return {
      exec: async () => (await found.exec())[0],
      get $() {
        return found.$.pipe(map(([document]) => document));
      },
    };
  }

  /** See `ReadSteps.findKeys`. */
  async findKeys<I extends IndexOf<C>>(query: KeyQuery<C, I>): Promise<readonly KeysOf<C, I>[]> {
    return keysIn(await this.#once(keyPlanFor(this.#store.model, this.name, query)), query);
  }

  findKeys$<I extends IndexOf<C>>(query: KeyQuery<C, I>): Observable<readonly KeysOf<C, I>[]> {
    return this.#untilClosed(keyPlanFor(this.#store.model, this.name, query)).pipe(map((rows) => keysIn(rows, query)));
  }

  insert(document: NewDocument<C>): Promise<Documents[C]> {
    return this.#write((documents) => documents.insert(document));
  }

  upsert(document: NewDocument<C>): Promise<Documents[C]> {
    return this.#write((documents) => documents.upsert(document));
  }

  /** See `WriteSteps.modify`. It is atomic, and stamps nothing. */
  modify(id: string, change: (current: Documents[C]) => Documents[C]): Promise<Documents[C]> {
    return this.#write((documents) => documents.modify(id, change));
  }

  remove(id: string): Promise<void> {
    return this.#write((documents) => documents.remove(id));
  }

  /** Inserts the valid documents and reports the refused ones. */
  bulkInsert(documents: readonly NewDocument<C>[]): Promise<BulkOutcome> {
    return this.#write(function* (collection) {
      const refused: { id: string; error: AppError }[] = [];
      for (const document of documents) {
        try {
          yield* collection.insert(document);
        } catch (error) {
          refused.push({ id: (document as unknown as PlainDocument).id, error: toAppError(error) });
        }
      }
      return { inserted: documents.length - refused.length, refused };
    });
  }

  /**
   * Writes the documents of a backup and reports the invalid ones. It adds no outbox rows: the first pull afterwards
   * finds out what head office lacks. `_meta` holds the store's notes about a document.
   */
  restore(documents: readonly (Documents[C] & { readonly _meta?: object })[]): Promise<BulkOutcome> {
    const { name } = this;
    const { model } = this.#store;
    return this.#store.change([name], function* (scope) {
      const refused: { id: string; error: AppError }[] = [];
      for (const { _meta: notes, ...document } of documents as readonly unknown[] as readonly PlainDocument[]) {
        const error = model.validate(name, document);
        if (error) refused.push({ id: document.id, error });
        else yield* scope.put({ collection: name, id: document.id, after: document }, notes as object | undefined);
      }
      return { inserted: documents.length - refused.length, refused };
    });
  }

  #write<T>(steps: (documents: WriteSteps<C>) => Steps<T>): Promise<T> {
    return this.#store.write([this.name], (all) => steps(all[this.name]));
  }

  #once(plan: Plan): Promise<readonly PlainDocument[]> {
    return firstValueFrom(liveQuery(this.#store, this.name, plan));
  }

  #live(query: Query<C>, plan: Plan): Observable<readonly Documents[C][]> {
    const key = JSON.stringify(query);
    const known = this.#shared.get(key);
    if (known) return known;
    const rows = this.#untilClosed(plan).pipe(
      finalize(() => this.#shared.delete(key)),
      share({ connector: () => new ReplaySubject(1) }),
    );
    const live = rows as unknown as Observable<readonly Documents[C][]>;
    this.#shared.set(key, live);
    return live;
  }

  /** A screen may still be mounted while the database is replaced. Its queries then complete instead of failing. */
  #untilClosed(plan: Plan): Observable<readonly PlainDocument[]> {
    const store = this.#store;
    return liveQuery(store, this.name, plan).pipe(
      catchError((error: unknown) => (store.isClosed ? EMPTY : throwError(() => error))),
      takeUntil(store.closed$),
    );
  }
}

function keysIn<C extends AnyCollectionName, I extends IndexOf<C>>(
  rows: readonly PlainDocument[],
  { index }: KeyQuery<C, I>,
): readonly KeysOf<C, I>[] {
  // A document that was written since the read began arrives whole.
  const fields: readonly string[] = ["id", ...index];
  return rows.map((row) => Object.fromEntries(fields.map((field) => [field, row[field]])) as KeysOf<C, I>);
}
