import { type Operation, type StoredRecord, StoreRequest, type Steps } from "#ui/db/store/port.ts";

// The basic steps of a transaction.

export const getRecords = (table: string, ids: readonly string[]) =>
  ask<readonly (StoredRecord | undefined)[]>({ kind: "get", table, ids });

export function* getRecord(table: string, id: string): Steps<StoredRecord | undefined> {
  return (yield* getRecords(table, [id]))[0];
}

type Options<K extends Operation["kind"]> = Omit<Extract<Operation, { kind: K }>, "kind" | "table">;

export const readRecords = (table: string, options: Options<"read"> = {}) =>
  ask<readonly StoredRecord[]>({ kind: "read", table, ...options });

export const readIds = (table: string, options: Options<"ids"> = {}) =>
  ask<readonly string[]>({ kind: "ids", table, ...options });

export const putRecords = (table: string, records: readonly StoredRecord[]) =>
  ask<void>({ kind: "put", table, records });

export const deleteRecords = (table: string, ids: readonly string[]) => ask<void>({ kind: "delete", table, ids });

/** Runs several operations in parallel and returns their results. */
export const askAll = <T>(operations: readonly Operation[]) => ask<readonly T[]>({ kind: "all", operations });

/** Visits every record of a table in pages, within one transaction. For upgrades; other reads use `table-pages.ts`. */
export function* eachPage(
  table: string,
  count: number,
  visit: (records: readonly StoredRecord[]) => Steps<void> | void,
): Steps<void> {
  let last: string | undefined;
  for (;;) {
    const range = last === undefined ? {} : { range: { lower: last, lowerOpen: true } };
    const records = yield* readRecords(table, { ...range, count });
    const steps = visit(records);
    if (steps) yield* steps;
    if (records.length < count) return;
    last = records.at(-1)?.id;
  }
}

function* ask<T>(operation: Operation): Steps<T> {
  return (yield new StoreRequest(operation)) as T;
}
