/**
 * The storage under the document store: tables of records with an `id`, indexes and transactions. The till uses
 * IndexedDB (`indexed-db-port.ts`); tests can use memory (`testing/memory-port.ts`).
 */

export type StoredRecord = { readonly id: string } & Readonly<Record<string, unknown>>;

export interface Table {
  readonly name: string;
  /** A record that lacks a field of an index is missing from that index. */
  readonly indexes: readonly (readonly string[])[];
}

/** The key of a one-field index is that field's value; the key of a compound index is an array of values. */
export type KeyPart = string | number | readonly never[];
export type IndexKey = KeyPart | readonly KeyPart[];

export interface KeyRange {
  readonly lower?: IndexKey;
  readonly upper?: IndexKey;
  readonly lowerOpen?: boolean;
  readonly upperOpen?: boolean;
}

/** A record's position in an index. Records with equal keys are ordered by id. */
export interface IndexEntry {
  readonly key: IndexKey;
  readonly id: string;
}

interface Source {
  readonly table: string;
  /** The fields of the index to read. Without it, records are read by id. */
  readonly index?: readonly string[];
  readonly range?: KeyRange;
  readonly count?: number;
}

interface Page extends Source {
  readonly reverse?: boolean;
  /** Continues a read: only what comes after this position in the direction of reading. */
  readonly after?: IndexEntry;
}

export type Operation =
  | { readonly kind: "get"; readonly table: string; readonly ids: readonly string[] }
  | ({ readonly kind: "read" } & Page)
  | ({ readonly kind: "ids" } & Source)
  /** Returns `IndexEntry` rows, without reading the records. */
  | ({ readonly kind: "entries" } & Page)
  | { readonly kind: "put"; readonly table: string; readonly records: readonly StoredRecord[] }
  | { readonly kind: "delete"; readonly table: string; readonly ids: readonly string[] }
  /** Several operations in parallel. Returns an array of their results. */
  | { readonly kind: "all"; readonly operations: readonly Operation[] };

/** The only thing that the steps of a transaction may wait for. */
export class StoreRequest {
  readonly operation: Operation;
  constructor(operation: Operation) {
    this.operation = operation;
  }
}

/**
 * The steps of a transaction: a generator that yields only `StoreRequest`s. An async function could await a timer or
 * the host in between. The browser would then commit what was written so far, and a later failure could not roll it
 * back.
 */
export type Steps<T> = Generator<StoreRequest, T, unknown>;

export type Mode = "readonly" | "readwrite";

export interface Committed<T> {
  readonly value: T;
  /**
   * Numbers the transactions in the order of their creation. Transactions that share a table also take effect in that
   * order, so a reader has seen exactly the writers with a lower number.
   */
  readonly order: number;
}

export interface StoragePort {
  /** Opens the stored database as it is, or creates one without tables. */
  open(): Promise<void>;
  /** The tables that exist. */
  readonly tables: readonly string[];
  /** Sets the tables and indexes and runs `convert`, all in one transaction. */
  restructure(tables: readonly Table[], convert: () => Steps<void>): Promise<void>;
  /** Resolves once everything is on disk. If the steps throw, it rolls back and rejects. */
  run<T>(mode: Mode, tables: readonly string[], start: () => Steps<T>): Promise<Committed<T>>;
  close(): void;
  /** Closes, and removes everything that is stored. */
  destroy(): Promise<void>;
}
