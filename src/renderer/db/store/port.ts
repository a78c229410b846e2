/**
 * What the document store stands on: tables of records with an `id`, indexes over their fields, and transactions.
 * In the till that is IndexedDB (`indexed-db-port.ts`); tests run thousands of tills in memory (`memory-port.ts`).
 */

export type StoredRecord = { readonly id: string } & Readonly<Record<string, unknown>>;

export interface Table {
  readonly name: string;
  /** A record that lacks a field of an index is missing from that index. */
  readonly indexes: readonly (readonly string[])[];
}

/** Of an index over one field the key is its value, of any other the list of its values. */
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
  /** The fields of an index; without them the records are taken by their ids. */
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
  /** The keys of an index beside the ids: what an index answers without its records being read. */
  | ({ readonly kind: "entries" } & Page)
  | { readonly kind: "put"; readonly table: string; readonly records: readonly StoredRecord[] }
  | { readonly kind: "delete"; readonly table: string; readonly ids: readonly string[] }
  /** Several at once; answers the list of their answers. */
  | { readonly kind: "all"; readonly operations: readonly Operation[] };

/** The only thing that the steps of a transaction may wait for. */
export class StoreRequest {
  readonly operation: Operation;
  constructor(operation: Operation) {
    this.operation = operation;
  }
}

/**
 * The steps of a transaction, as a generator that yields nothing but `StoreRequest`s. An ordinary asynchronous function
 * could wait for a timer or an answer of the host in between: the browser then commits what was written so far, and a
 * later failure can no longer take it back.
 */
export type Steps<T> = Generator<StoreRequest, T, unknown>;

export type Mode = "readonly" | "readwrite";

export interface Committed<T> {
  readonly value: T;
  /**
   * Counts the transactions in the order of their creation. Where the tables of two overlap and one of them writes, that
   * is also the order in which they take effect: a reader has seen exactly the writers with a lower number.
   */
  readonly order: number;
}

export interface StoragePort {
  /** Opens what is stored, whatever its structure. Where there is nothing, creates it without tables. */
  open(): Promise<void>;
  /** The tables that exist. */
  readonly tables: readonly string[];
  /** Gives the store these tables and indexes and converts its records, as one transaction: all of it happens or none. */
  restructure(tables: readonly Table[], convert: () => Steps<void>): Promise<void>;
  /**
   * Resolves once everything is on disk. Whatever the steps throw undoes all they wrote, and rejects.
   */
  run<T>(mode: Mode, tables: readonly string[], start: () => Steps<T>): Promise<Committed<T>>;
  close(): void;
  /** Closes, and removes everything that is stored. */
  destroy(): Promise<void>;
}
