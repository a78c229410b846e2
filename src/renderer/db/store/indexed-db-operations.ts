import type { KeyRange, Operation } from "#ui/db/store/port.ts";

type Answer = (value: unknown) => void;

/** Carries an operation out in a transaction of IndexedDB. */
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
    // A write need not be waited for: should it fail, the whole transaction does.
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
    case "entries": {
      const cursor = sourceOf(transaction, operation).openKeyCursor(keysOf(operation.range));
      walk(cursor, operation.count, ({ key, primaryKey }) => ({ key, id: primaryKey }), answer);
      break;
    }
    case "read":
      read(sourceOf(transaction, operation), operation, answer);
  }
}

/** As Dexie names them. */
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

/** Not in every browser yet: many records in one answer, the last ones first. */
interface BackwardReader {
  getAllRecords(options: {
    query?: IDBKeyRange | undefined;
    count?: number | undefined;
    direction: "prev";
  }): IDBRequest<readonly { readonly value: unknown }[]>;
}

function read(source: Source, { reverse, range, count }: Extract<Operation, { kind: "read" }>, answer: Answer): void {
  const query = keysOf(range);
  if (!reverse) {
    whenDone(source.getAll(query, count), answer);
  } else if ("getAllRecords" in source) {
    const request = (source as unknown as BackwardReader).getAllRecords({ query, count, direction: "prev" });
    whenDone(request, () => answer(request.result.map((record) => record.value)));
  } else {
    walk(source.openCursor(query, "prev"), count, (cursor) => cursor.value as unknown, answer);
  }
}

function walk<C extends IDBCursor>(
  request: IDBRequest<C | null>,
  count = Infinity,
  take: (cursor: C) => unknown,
  answer: Answer,
): void {
  const taken: unknown[] = [];
  request.onsuccess = () => {
    const cursor = request.result;
    if (cursor) taken.push(take(cursor));
    if (cursor && taken.length < count) cursor.continue();
    else answer(taken);
  };
}

function whenDone<T>(request: IDBRequest<T>, answer: Answer): void {
  request.onsuccess = () => answer(request.result);
}

/** Answers with all the answers, in the order of the questions. */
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
