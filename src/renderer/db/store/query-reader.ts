import { indexKeyOf } from "#ui/db/store/keys.ts";
import { PAGE_SIZE, pageSizeOf } from "#ui/db/store/page-size.ts";
import type { LookupPlan, Plan } from "#ui/db/store/plan.ts";
import type { IndexEntry, KeyRange, Operation, Steps, StoredRecord } from "#ui/db/store/port.ts";
import { documentOf, keyKindOf, type PlainDocument } from "#ui/db/store/record.ts";
import { askAll, getRecords } from "#ui/db/store/requests.ts";

/** A range that is not read to its end yet. */
interface Walk {
  readonly lookup: LookupPlan;
  readonly range: KeyRange;
  /** The last document read, whether it matched or not. */
  readonly last?: { readonly entry: IndexEntry; readonly document: PlainDocument };
}

/** A page is split among the ranges so that each gets at least about this many documents. */
const MIN_DOCUMENTS_PER_RANGE = 4;

/** Reads a query one page at a time. The caller decides whether the pages share a transaction. */
export class QueryReader {
  readonly #plan: Plan;
  readonly #pageSize: number;
  readonly #found = new Map<string, PlainDocument>();
  readonly #ids: string[];
  #walks: readonly Walk[];
  #documentsRead = 0;

  constructor(plan: Plan) {
    this.#plan = plan;
    this.#pageSize = plan.keysOnly ? PAGE_SIZE : pageSizeOf(plan.schema.title);
    this.#ids = plan.lookups.flatMap(({ ids = [] }) => ids);
    this.#walks = plan.lookups.flatMap((lookup) => lookup.ranges.map((range) => ({ lookup, range })));
  }

  get isDone(): boolean {
    return this.#plan.limit === 0 || (this.#ids.length === 0 && this.#walks.length === 0);
  }

  /** The matches so far, sorted and cut to the limit. */
  get documents(): PlainDocument[] {
    return [...this.#found.values()].sort(this.#plan.compare).slice(0, this.#plan.limit);
  }

  *readPage(): Steps<void> {
    if (this.isDone) return;
    yield* this.#ids.length > 0 ? this.#readIds() : this.#readRanges();
  }

  *#readIds(): Steps<void> {
    const records = yield* getRecords(this.#plan.schema.title, this.#ids.splice(0, this.#pageSize));
    this.#keepMatches(records.flatMap((record) => (record ? [documentOf(record)] : [])));
  }

  /** The ranges take turns, so that none is read far beyond the point where the others fill the limit. */
  *#readRanges(): Steps<void> {
    const { schema, limit, keysOnly } = this.#plan;
    const walks = this.#walks.slice(0, this.#pageSize / MIN_DOCUMENTS_PER_RANGE);
    const share = Math.min(this.#pageSize, Math.ceil((1.5 * this.#pageSize) / walks.length));
    // While every document has matched, read no more than the limit still needs.
    const missing = this.#documentsRead === this.#found.size ? limit - this.#found.size : 0;
    const countOf = ({ lookup }: Walk) => (lookup.isOrdered && missing > 0 ? Math.min(share, missing) : share);
    const pages = yield* askAll<readonly StoredRecord[]>(
      walks.map((walk): Operation => {
        const { index, reverse } = walk.lookup;
        const page = { index, reverse, range: walk.range, after: walk.last?.entry, count: countOf(walk) };
        return { kind: keysOnly ? "entries" : "read", table: schema.title, ...page };
      }),
    );

    const unfinished = walks.flatMap((walk, at): Walk[] => {
      const rows = pages[at] ?? [];
      const documents = rows.map((row) => this.#documentOf(walk.lookup, row));
      this.#keepMatches(documents);
      const [row, document] = [rows.at(-1), documents.at(-1)];
      if (!row || !document || rows.length < countOf(walk)) return [];
      return [{ ...walk, last: { entry: this.#entryOf(walk.lookup, row), document } }];
    });
    this.#walks = this.#stillNeeded([...this.#walks.slice(walks.length), ...unfinished]);
  }

  #keepMatches(documents: readonly PlainDocument[]): void {
    this.#documentsRead += documents.length;
    for (const document of documents) {
      if (this.#plan.matches(document)) this.#found.set(document.id, document);
    }
  }

  /** Once the limit is filled, an ordered range that has passed the last wanted document has nothing to add. */
  #stillNeeded(walks: readonly Walk[]): readonly Walk[] {
    const { limit, compare } = this.#plan;
    const lastWanted = this.#found.size >= limit ? this.#dropBeyondLimit() : undefined;
    if (!lastWanted) return walks;
    return walks.filter(({ lookup, last }) => !lookup.isOrdered || !last || compare(last.document, lastWanted) < 0);
  }

  /** Returns the last document that is kept. */
  #dropBeyondLimit(): PlainDocument | undefined {
    const { documents } = this;
    this.#found.clear();
    for (const document of documents) this.#found.set(document.id, document);
    return documents.at(-1);
  }

  #entryOf({ index }: LookupPlan, row: StoredRecord): IndexEntry {
    if (this.#plan.keysOnly) return row as unknown as IndexEntry;
    return { id: row.id, key: (index && indexKeyOf(row, index)) ?? row.id };
  }

  /** An index entry becomes a document with the indexed fields only. */
  #documentOf({ index = [] }: LookupPlan, row: StoredRecord): PlainDocument {
    if (!this.#plan.keysOnly) return documentOf(row);
    const values = index.length === 1 ? [row["key"]] : (row["key"] as readonly unknown[]);
    const fields = index.map((field, at) => {
      const isBoolean = keyKindOf(this.#plan.schema.properties[field]) === "boolean";
      return [field, isBoolean ? values[at] === 1 : values[at]] as const;
    });
    return { ...Object.fromEntries(fields), id: row.id };
  }
}

/** Reads the whole query within the caller's transaction. */
export function* findDocuments(plan: Plan): Steps<PlainDocument[]> {
  const reader = new QueryReader(plan);
  while (!reader.isDone) yield* reader.readPage();
  return reader.documents;
}
