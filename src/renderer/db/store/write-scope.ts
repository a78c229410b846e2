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
 * Stores each document that a screen or a saga writes, and whatever must go with it, in the same transaction: all of it
 * is stored or nothing. Documents that arrive from head office take another way.
 */
export interface WriteHook {
  /** What it needs beside the tables of the writer. */
  readonly tablesFor: (collections: readonly AnyCollectionName[]) => readonly string[];
  /** `notes` are the store's own about the document as it was. */
  readonly write: (scope: WriteScope, change: Change, notes: object | undefined) => Steps<void>;
}

/** What the collections of one transaction share: the changes that everybody hears of once it has succeeded. */
export class WriteScope {
  readonly changes: Change[] = [];
  readonly #keyed: (collection: AnyCollectionName) => KeyedFields;

  constructor(keyed: (collection: AnyCollectionName) => KeyedFields) {
    this.#keyed = keyed;
  }

  /**
   * Writes a document with the store's notes about it, or removes it. Nothing is checked here, and no hook runs. Where
   * only the notes change, the same document stands on both sides and nobody hears of it.
   */
  *put(change: Change, notes?: object): Steps<void> {
    const { collection, id, after } = change;
    if (after) yield* putRecords(collection, [toRecord(after, this.#keyed(collection), notes)]);
    else yield* deleteRecords(collection, [id]);
    if (change.before !== after) this.changes.push(change);
  }
}
