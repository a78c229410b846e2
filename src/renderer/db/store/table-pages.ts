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

/** A whole table in the order of its ids, one transaction per page. Writes get in between the pages. */
export function recordPages(store: PageSource, table: string): AsyncGenerator<TablePage<StoredRecord>> {
  const count = pageSizeOf(table);
  const read = (range: KeyRange) => store.readAfterWrites([table], () => readRecords(table, { range, count }));
  return pagesOf(read, count, ({ id }) => id);
}

/** Like `recordPages`, without reading the records. */
export function idPages(store: PageSource, table: string): AsyncGenerator<TablePage<string>> {
  const count = ID_PAGE_SIZE;
  const read = (range: KeyRange) => store.readAfterWrites([table], () => readIds(table, { range, count }));
  return pagesOf(read, count, (id) => id);
}

async function* pagesOf<Row>(
  read: (range: KeyRange) => Promise<readonly Row[]>,
  count: number,
  idOf: (row: Row) => string,
): AsyncGenerator<TablePage<Row>> {
  let previous: string | undefined;
  do {
    const after = previous;
    const rows = await read(after === undefined ? {} : { lower: after, lowerOpen: true });
    const lastRow = rows[count - 1];
    const last = lastRow === undefined ? undefined : idOf(lastRow);
    yield { rows, covers: (id) => (after === undefined || id > after) && (last === undefined || id <= last) };
    previous = last;
  } while (previous !== undefined);
}
