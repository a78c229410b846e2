import { isEmptyRange, isInRange } from "#ui/db/store/keys.ts";
import { ID_PAGE_SIZE, pageSizeOf } from "#ui/db/store/page-size.ts";
import type { KeyRange, Steps, StoredRecord } from "#ui/db/store/port.ts";
import { readIds, readRecords } from "#ui/db/store/requests.ts";

export interface PageSource {
  readAfterWrites<T>(tables: readonly string[], steps: () => Steps<T>): Promise<T>;
}

interface TablePage<Row> {
  readonly rows: readonly Row[];
  /** Whether an id falls into this page's part of the table. Each possible id falls into exactly one page. */
  readonly covers: (id: string) => boolean;
}

/** A table, or a range of its ids, in the order of the ids. One transaction per page, so writes get in between. */
export function recordPages(
  store: PageSource,
  table: string,
  within: KeyRange = {},
  count: number = pageSizeOf(table),
) {
  const read = (range: KeyRange) => store.readAfterWrites([table], () => readRecords(table, { range, count }));
  return pagesOf<StoredRecord>(read, within, count, ({ id }) => id);
}

/**
 * Every record once, in no particular order, in less time than `recordPages`: two readers work towards each other, so the
 * browser fetches one's page while the other's is unpacked. Their pages are twice as large, because each transaction
 * costs as much as reading dozens of short documents. `visit` returns whether to go on.
 */
export async function readFromBothEnds(
  store: PageSource,
  table: string,
  visit: (records: readonly StoredRecord[]) => boolean,
): Promise<void> {
  const count = 2 * pageSizeOf(table);
  let unread: KeyRange = {};
  let isDone = false;
  async function readFromEnd(reverse: boolean): Promise<void> {
    while (!isDone && !isEmptyRange(unread)) {
      const range = unread;
      const rows = await store.readAfterWrites([table], () => readRecords(table, { range, count, reverse }));
      if (isDone) return;
      // The other reader may have taken some of them meanwhile.
      const fresh = rows.filter(({ id }) => isInRange(id, unread));
      const last = fresh[count - 1]?.id;
      isDone = !visit(fresh) || last === undefined;
      if (last === undefined) return;
      unread = reverse ? { ...unread, upper: last, upperOpen: true } : { ...unread, lower: last, lowerOpen: true };
    }
  }
  await Promise.all([readFromEnd(false), readFromEnd(true)]).finally(() => (isDone = true));
}

/** Like `recordPages`, without reading the records. */
export function idPages(store: PageSource, table: string) {
  const count = ID_PAGE_SIZE;
  const read = (range: KeyRange) => store.readAfterWrites([table], () => readIds(table, { range, count }));
  return pagesOf<string>(read, {}, count, (id) => id);
}

async function* pagesOf<Row>(
  read: (range: KeyRange) => Promise<readonly Row[]>,
  within: KeyRange,
  count: number,
  idOf: (row: Row) => string,
): AsyncGenerator<TablePage<Row>> {
  for (let rest = within; !isEmptyRange(rest);) {
    const rows = await read(rest);
    const lastRow = rows[count - 1];
    const covered = lastRow === undefined ? rest : { ...rest, upper: idOf(lastRow), upperOpen: false };
    yield { rows, covers: (id) => isInRange(id, covered) };
    if (lastRow === undefined) return;
    rest = { ...rest, lower: idOf(lastRow), lowerOpen: true };
  }
}
