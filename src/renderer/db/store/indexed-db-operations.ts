import { compareKeys, isEmptyRange } from "#ui/db/store/keys.ts";
import type { IndexEntry, KeyRange, Operation } from "#ui/db/store/port.ts";

type Answer = (value: unknown) => void;

/** Performs an operation in an IndexedDB transaction. */
export function performIn(transaction: IDBTransaction, operation: Operation, answer: Answer): void {
  switch (operation.kind) {
    case "all": {
      const questions = operation.operations.map((one) => (next: Answer) => performIn(transaction, one, next));
      gather(questions, answer);
      break;
    }
    case "get": {
      const store = transaction.objectStore(operation.table);
      const questions = operation.ids.map((id) => (next: Answer) => whenDone(store.get(id), next));
      gather(questions, answer);
      break;
    }
    // Writes are not awaited: if one fails, the whole transaction aborts.
    case "put":
      for (const record of operation.records) transaction.objectStore(operation.table).put(record);
      answer(undefined);
      break;
    case "delete":
      for (const id of operation.ids) transaction.objectStore(operation.table).delete(id);
      answer(undefined);
      break;
    case "ids":
      whenDone(sourceOf(transaction, operation).getAllKeys(keysOf(operation.range), operation.count), answer);
      break;
    case "entries":
    case "read":
      readPage(sourceOf(transaction, operation), operation, answer);
  }
}

/** The name under which an index is stored. Changing it would build every index anew. */
export const indexName = (index: readonly string[]): string =>
  index.length === 1 ? String(index[0]) : `[${index.join("+")}]`;

type Source = IDBObjectStore | IDBIndex;

function sourceOf(
  transaction: IDBTransaction,
  { table, index }: { readonly table: string; readonly index?: readonly string[] },
): Source {
  const store = transaction.objectStore(table);
  return index ? store.index(indexName(index)) : store;
}

/** Reads many records backwards in one request. Not every browser has it yet. */
interface BackwardReader {
  getAllRecords(options: {
    query?: IDBKeyRange | undefined;
    count?: number | undefined;
    direction: "prev";
  }): IDBRequest<readonly { readonly value: unknown }[]>;
}

type Page = Extract<Operation, { kind: "read" | "entries" }>;
type Rows = (rows: readonly unknown[]) => void;

/** A key range cannot start among records with equal keys, so a continued read first finishes those with a cursor. */
function readPage(source: Source, page: Page, answer: Rows): void {
  const { after, index, range = {}, reverse, count } = page;
  if (!after) {
    readRange(source, page, answer);
    return;
  }
  const rest = reverse
    ? { ...range, upper: after.key, upperOpen: true }
    : { ...range, lower: after.key, lowerOpen: true };
  const readRest: Rows = (first) => {
    if (first.length === count || isEmptyRange(rest)) answer(first);
    else {
      const remaining = { ...page, range: rest, count: count && count - first.length };
      readRange(source, remaining, (rows) => answer([...first, ...rows]));
    }
  };
  if (index) walk(source, { ...page, range: { lower: after.key, upper: after.key } }, after, readRest);
  else readRest([]);
}

function readRange(source: Source, page: Page, answer: Rows): void {
  const { kind, reverse, range, count } = page;
  const query = keysOf(range);
  if (kind === "read" && !reverse) {
    const request = source.getAll(query, count);
    whenDone(request, () => answer(request.result));
  } else if (kind === "read" && "getAllRecords" in source) {
    const request = (source as unknown as BackwardReader).getAllRecords({ query, count, direction: "prev" });
    whenDone(request, () => answer(request.result.map((record) => record.value)));
  } else {
    walk(source, page, undefined, answer);
  }
}

/** Reads with a cursor. With `after`, the range must hold that one key only. */
function walk(source: Source, page: Page, after: IndexEntry | undefined, answer: Rows): void {
  const { kind, range, reverse, count = Infinity } = page;
  const direction = reverse ? "prev" : "next";
  const request =
    kind === "read" ? source.openCursor(keysOf(range), direction) : source.openKeyCursor(keysOf(range), direction);
  const rows: unknown[] = [];
  request.onsuccess = () => {
    const cursor = request.result;
    if (!cursor) {
      answer(rows);
      return;
    }
    const distance = after ? compareKeys(cursor.primaryKey, after.id) * (reverse ? -1 : 1) : 1;
    if (after && distance < 0) {
      cursor.continuePrimaryKey(cursor.key, after.id);
      return;
    }
    if (distance > 0) {
      rows.push(kind === "read" ? (cursor as IDBCursorWithValue).value : { key: cursor.key, id: cursor.primaryKey });
    }
    if (rows.length < count) cursor.continue();
    else answer(rows);
  };
}

function whenDone<T>(request: IDBRequest<T>, answer: Answer): void {
  request.onsuccess = () => answer(request.result);
}

/** Runs the requests in parallel and passes on their results in the same order. */
function gather(questions: readonly ((answer: Answer) => void)[], answer: Answer): void {
  const answers = Array.from<unknown>({ length: questions.length });
  let missing = questions.length;
  for (const [at, ask] of questions.entries()) {
    ask((value) => {
      answers[at] = value;
      missing--;
      if (missing === 0) answer(answers);
    });
  }
  if (questions.length === 0) answer(answers);
}

function keysOf({ lower, upper, lowerOpen = false, upperOpen = false }: KeyRange = {}): IDBKeyRange | undefined {
  if (lower !== undefined && upper !== undefined) return IDBKeyRange.bound(lower, upper, lowerOpen, upperOpen);
  if (lower !== undefined) return IDBKeyRange.lowerBound(lower, lowerOpen);
  return upper === undefined ? undefined : IDBKeyRange.upperBound(upper, upperOpen);
}
