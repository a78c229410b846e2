import type { AnyCollectionName, Documents } from "#shared/registry/schemas.ts";
import { newId } from "#ui/db/ids.ts";
import { KEPT_SUMS_TABLE } from "#ui/db/store/internal-tables.ts";
import type { Committed, KeyRange, Mode, Steps, StoredRecord } from "#ui/db/store/port.ts";
import { askAll, putRecords, readRecords } from "#ui/db/store/requests.ts";

/**
 * Sums over a collection's old documents, so that a figure of all years need not read all of them at every start. An id
 * begins with the time of its creation, so the documents of about twelve days share their first letters: a span. Every
 * write to a span replaces its sum by a new mark, in the same transaction, so no sum can be out of date.
 *
 * When you add a collection, raise its schema's version. Otherwise an older build could still write to it, without marks.
 */
const SUMMED_COLLECTIONS: readonly string[] = ["designer_assignments", "fiscal_invoices"] satisfies AnyCollectionName[];

const SPAN_LETTERS = 4;
const spanOf = (id: string): string => id.slice(0, SPAN_LETTERS);

/** How documents are added up. A sum can be anything that IndexedDB stores. */
export interface SumRule<Document, Sum> {
  /**
   * Sums of another name are not used. Start it with `import.meta.url`: the name of a built file contains a hash of its
   * code and of all that it imports. Under `npm start -- --dev` it does not, so use `--fresh` after changing a rule.
   */
  readonly name: string;
  /** Sums are kept of spans in which nothing was written since then. */
  readonly since: string;
  readonly start: () => Sum;
  readonly add: (sum: Sum, document: Document) => void;
  /** Receives each sum that was kept. */
  readonly take: (sum: Sum) => void;
}

interface KeptSum<Sum> {
  readonly name: string;
  readonly newest: string;
  readonly sum: Sum;
}

interface Row<Sum> extends StoredRecord {
  /** New with each write. */
  readonly mark: string;
  readonly kept?: KeptSum<Sum>;
}

type Rows<Sum> = ReadonlyMap<string, Row<Sum>>;

interface Store {
  transact<T>(mode: Mode, tables: readonly string[], start: () => Steps<T>): Promise<Committed<T>>;
}

/** One read of a collection that leaves out the documents of the kept sums. */
export class SummedRead<C extends AnyCollectionName, Sum> {
  readonly #store: Store;
  readonly #collection: C;
  readonly #rule: SumRule<Documents[C], Sum>;
  readonly #usable = new Set<string>();
  readonly #added = new Map<string, { newest: string; readonly sum: Sum }>();
  #rows: Rows<Sum> = new Map();

  constructor(store: Store, collection: C, rule: SumRule<Documents[C], Sum>) {
    this.#store = store;
    this.#collection = collection;
    this.#rule = rule;
  }

  /** Hands out the kept sums, and returns the ids of all other documents. */
  async begin(): Promise<readonly KeyRange[]> {
    const { name, since, take } = this.#rule;
    const collection = this.#collection;
    const { value } = await this.#store.transact("readonly", [collection, KEPT_SUMS_TABLE], function* () {
      const rows = yield* readRows<Sum>(collection);
      const usable = [...rows].flatMap(([span, { kept }]) =>
        kept && kept.name === name && kept.newest < since ? [[span, kept.sum] as const] : [],
      );
      const gaps = gapsBetween(usable.map(([span]) => span));
      const found = yield* askAll<readonly string[]>(
        gaps.map((range) => ({ kind: "ids", table: collection, range, count: 1 })),
      );
      return { rows, usable, rest: gaps.filter((_, at) => found[at]?.length) };
    });
    this.#rows = value.rows;
    for (const [span, sum] of value.usable) {
      this.#usable.add(span);
      take(sum);
    }
    return value.rest;
  }

  /** Whether a kept sum includes the document. */
  includes(id: string): boolean {
    return this.#usable.has(spanOf(id));
  }

  /** For each document of the other ids, as it was read. */
  add(document: Documents[C]): void {
    const { id, updatedAt } = document as { readonly id: string; readonly updatedAt: string };
    const span = this.#added.get(spanOf(id)) ?? { newest: "", sum: this.#rule.start() };
    this.#added.set(spanOf(id), span);
    if (updatedAt > span.newest) span.newest = updatedAt;
    this.#rule.add(span.sum, document);
  }

  /** After everything is added: keeps the new sums, except where a document has been written since `begin`. */
  async keep(): Promise<void> {
    const { name, since } = this.#rule;
    // A shorter id would share its letters with other spans.
    const old = [...this.#added].filter(([span, { newest }]) => newest < since && span.length === SPAN_LETTERS);
    this.#added.clear();
    if (old.length === 0) return;
    const [collection, before] = [this.#collection, this.#rows];
    await this.#store.transact("readwrite", [KEPT_SUMS_TABLE], function* () {
      const rows = yield* readRows<Sum>(collection);
      const unchanged = old.filter(([span]) => rows.get(span)?.mark === before.get(span)?.mark);
      yield* putRecords(
        KEPT_SUMS_TABLE,
        unchanged.map(([span, { newest, sum }]) => ({
          id: rowId(collection, span),
          mark: newId(),
          kept: { name, newest, sum },
        })),
      );
    });
  }
}

/** The tables that a write to these must include. */
export const withKeptSums = (tables: readonly string[]): readonly string[] =>
  tables.some((table) => SUMMED_COLLECTIONS.includes(table)) ? [...tables, KEPT_SUMS_TABLE] : tables;

/** For each write of a document. `marked` holds the spans that this transaction has marked already. */
export function* markSpan(collection: string, id: string, marked: Set<string>): Steps<void> {
  const row = rowId(collection, spanOf(id));
  if (!SUMMED_COLLECTIONS.includes(collection) || marked.has(row)) return;
  marked.add(row);
  yield* putRecords(KEPT_SUMS_TABLE, [{ id: row, mark: newId() }]);
}

const rowId = (collection: string, span: string): string => `${collection}|${span}`;

function* readRows<Sum>(collection: string): Steps<Rows<Sum>> {
  const range = { lower: rowId(collection, ""), upper: rowId(collection, "\uffff") };
  const rows = yield* readRecords(KEPT_SUMS_TABLE, { range });
  return new Map(rows.map((row) => [row.id.slice(range.lower.length), row as Row<Sum>]));
}

/** `spans` are sorted. */
const gapsBetween = (spans: readonly string[]): readonly KeyRange[] =>
  [undefined, ...spans].map((before, at) => ({
    ...(before !== undefined && { lower: `${before}\uffff` }),
    ...(spans[at] !== undefined && { upper: spans[at], upperOpen: true }),
  }));
