import { randomUUID } from "node:crypto";
import { closeSync, existsSync, mkdirSync, openSync, readFileSync, renameSync, truncateSync, writeSync } from "node:fs";
import { dirname } from "node:path";
import type { OwnRecords } from "#dev/head-office/own-records.ts";
import type { WireDocument } from "#dev/head-office/wire.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import type { Documents } from "#shared/registry/schemas.ts";

type Tables = Pick<Documents, CollectionName> & OwnRecords;
type TableName = keyof Tables;

/** One write of a document, with its sequence number. */
export interface Entry {
  readonly at: number;
  readonly table: TableName;
  readonly document: WireDocument;
  readonly previous: WireDocument | undefined;
}

export type Write = { readonly [T in TableName]: readonly [table: T, document: Tables[T]] }[TableName];

interface Row {
  readonly at: number;
  readonly id: string;
  /** Loaded from the file on first use, because most of a busy shop's documents are never read. */
  document: WireDocument | (() => WireDocument);
}

interface Table {
  readonly rows: Map<string, Row>;
  /** Every write, oldest first. Readers skip a row that a later write has replaced. */
  readonly log: Row[];
}

/** The file is written in batches of this many lines: a busy shop's data does not fit in one string. */
const LINES_AT_ONCE = 5_000;
const [NEWLINE, TAB] = [10, 9];

export type Archive = ReturnType<typeof openArchive>;

/**
 * Head office's database: kept in memory, with every write appended to a file. Without a file it is lost when the
 * process ends.
 */
export function openArchive(file: string | undefined) {
  const tables = new Map<string, Table>();
  const listeners = new Set<(entries: readonly Entry[]) => void>();
  let id: string = randomUUID();
  let last = 0;
  let lines = 0;

  if (file !== undefined && existsSync(file)) truncateSync(file, load(readFileSync(file)));
  const isEmpty = last === 0;
  let descriptor: number | undefined;
  if (file !== undefined) {
    mkdirSync(dirname(file), { recursive: true });
    const rows = [...tables.values()].reduce((sum, table) => sum + table.rows.size, 0);
    if (isEmpty || lines > 2 * rows) rewrite(file);
    descriptor = openSync(file, "a");
  }

  return {
    /** Changes whenever the archive is created anew, so that a checkpoint of an earlier one is recognised. */
    id,
    isEmpty,
    get,
    all,
    commit,
    changesAfter,
    latest: () => last,
    onCommit: (listener: (entries: readonly Entry[]) => void) => void listeners.add(listener),
    close(): void {
      if (descriptor !== undefined) closeSync(descriptor);
      descriptor = undefined;
    },
  };

  function get<T extends TableName>(table: T, documentId: string): Tables[T] | undefined {
    const row = tables.get(table)?.rows.get(documentId);
    return row && (contentOf(row) as object as Tables[T]);
  }

  function all<T extends TableName>(table: T): readonly Tables[T][] {
    return [...(tables.get(table)?.rows.values() ?? [])].map((row) => contentOf(row) as object as Tables[T]);
  }

  /** Stores all entries, in this order, before any listener is notified. */
  function commit(writes: readonly Write[]): void {
    const entries = writes.map(([table, written]): Entry => {
      const document = written as object as WireDocument;
      const known = tables.get(table)?.rows.get(document.id);
      last += 1;
      keep(table, { at: last, id: document.id, document });
      return { at: last, table, document, previous: known && contentOf(known) };
    });
    if (descriptor !== undefined) append(descriptor, entries);
    for (const listener of listeners) listener(entries);
  }

  /** Returns what was written after a sequence number, oldest first, each document once. */
  function changesAfter<T extends TableName>(
    name: T,
    after: number,
    limit: number,
    isWanted: (document: Tables[T]) => boolean,
  ): readonly { readonly at: number; readonly document: Tables[T] }[] {
    const { log, rows } = tableOf(name);
    let [low, high] = [0, log.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((log[middle]?.at ?? 0) <= after) low = middle + 1;
      else high = middle;
    }
    const changes: { at: number; document: Tables[T] }[] = [];
    for (let row = log[low]; row && changes.length < limit; row = log[++low]) {
      if (rows.get(row.id) !== row) continue;
      const document = contentOf(row) as object as Tables[T];
      if (isWanted(document)) changes.push({ at: row.at, document });
    }
    return changes;
  }

  function tableOf(name: string): Table {
    let table = tables.get(name);
    if (!table) tables.set(name, (table = { rows: new Map(), log: [] }));
    return table;
  }

  function keep(name: string, row: Row): void {
    const { rows, log } = tableOf(name);
    rows.set(row.id, row);
    log.push(row);
  }

  /** Returns the length of the file's intact part: a crash may have cut off the last, unacknowledged write. */
  function load(bytes: Buffer): number {
    let from = 0;
    for (let end = bytes.indexOf(NEWLINE); end !== -1; end = bytes.indexOf(NEWLINE, from)) {
      const idStart = bytes.indexOf(TAB, bytes.indexOf(TAB, from) + 1) + 1;
      const start = bytes.indexOf(TAB, idStart) + 1;
      const [at = "", table = ""] = bytes.toString("latin1", from, idStart).split("\t");
      const documentId = JSON.parse(bytes.toString("utf8", idStart, start)) as string;
      const lineEnd = end;
      const read = () => JSON.parse(bytes.toString("utf8", start, lineEnd)) as WireDocument;
      if (table === "") id = documentId;
      else keep(table, { at: Number(at), id: documentId, document: read });
      last = Number(at);
      lines += 1;
      from = end + 1;
    }
    return from;
  }

  /** Skips rows that a later write has replaced. */
  function rewrite(path: string): void {
    const fresh = openSync(`${path}.new`, "w");
    // The first line belongs to no table: it identifies the archive.
    append(fresh, [{ at: 0, table: "", document: { id } }]);
    const entries = [...tables].flatMap(([table, { rows }]) =>
      [...rows.values()].map((row) => ({ at: row.at, table, document: contentOf(row) })),
    );
    append(
      fresh,
      entries.sort((a, b) => a.at - b.at),
    );
    closeSync(fresh);
    renameSync(`${path}.new`, path);
  }
}

function contentOf(row: Row): WireDocument {
  if (typeof row.document === "function") row.document = row.document();
  return row.document;
}

/** A line holds the sequence number, the table, the id and the document, separated by tabs. */
function append(
  descriptor: number,
  entries: readonly { readonly at: number; readonly table: string; readonly document: WireDocument }[],
): void {
  for (let from = 0; from < entries.length; from += LINES_AT_ONCE) {
    const text = entries
      .slice(from, from + LINES_AT_ONCE)
      .map(
        ({ at, table, document }) => `${at}\t${table}\t${JSON.stringify(document.id)}\t${JSON.stringify(document)}\n`,
      );
    writeSync(descriptor, text.join(""));
  }
}
