import type { AnyCollectionName } from "#shared/registry/schemas.ts";
import type { Steps } from "#ui/db/store/port.ts";
import { type KeyedFields, type PlainDocument, toRecord } from "#ui/db/store/record.ts";
import { deleteRecords, putRecords } from "#ui/db/store/requests.ts";

/** One document before and after a write; without `before` it is new, without `after` it is gone. */
export interface Change {
  readonly collection: AnyCollectionName;
  readonly id: string;
  readonly before?: PlainDocument | undefined;
  readonly after?: PlainDocument | undefined;
}

/**
 * Stores each local write together with whatever belongs to it, in the same transaction. Replicated documents bypass
 * it.
 */
export interface WriteHook {
  /** The tables that it needs in addition to the writer's. */
  readonly tablesFor: (collections: readonly AnyCollectionName[]) => readonly string[];
  /** `notes` are the store's notes about the document before the write. */
  readonly write: (scope: WriteScope, change: Change, notes: object | undefined) => Steps<void>;
}

/** Collects the changes of one transaction, which are published after it commits. */
export class WriteScope {
  readonly changes: Change[] = [];
  readonly #keyed: (collection: AnyCollectionName) => KeyedFields;

  constructor(keyed: (collection: AnyCollectionName) => KeyedFields) {
    this.#keyed = keyed;
  }

  /**
   * Writes or removes a document with its notes, without validation or hooks. If `before` and `after` are the same
   * object, only the notes change and nothing is published.
   */
  *put(change: Change, notes?: object): Steps<void> {
    const { collection, id, after } = change;
    if (after) yield* putRecords(collection, [toRecord(after, this.#keyed(collection), notes)]);
    else yield* deleteRecords(collection, [id]);
    if (change.before !== after) this.changes.push(change);
  }
}
