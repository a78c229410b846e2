import type { CommittedChange } from "#ui/db/store/change-feed.ts";
import { deepFreeze, sameJson } from "#ui/db/store/plain.ts";
import type { Plan } from "#ui/db/store/plan.ts";
import type { PlainDocument } from "#ui/db/store/record.ts";

type RowCriteria = Pick<Plan, "matches" | "compare" | "limit">;

/**
 * The rows of a query, updated from changes without reading again. Unchanged rows stay the same frozen objects, so
 * screens can memoise by identity.
 */
export class LiveRows {
  readonly #plan: RowCriteria;
  #rows: readonly PlainDocument[] = [];
  #ids: ReadonlySet<string> = new Set();
  /** More documents may match beyond the limit. */
  #hasMore = false;

  constructor(plan: RowCriteria) {
    this.#plan = plan;
  }

  get rows(): readonly PlainDocument[] {
    return this.#rows;
  }

  /** Replaces the rows with a fresh result. */
  replace(answer: readonly PlainDocument[]): void {
    const previous = new Map(this.#rows.map((row) => [row.id, row]));
    const rows = answer.map((row) => {
      const known = previous.get(row.id);
      return known && sameJson(known, row) ? known : row;
    });
    this.#keep(rows, rows.length >= this.#plan.limit);
  }

  /** Applies changes. Returns "unknown" when a row left a limited result and the next one has to be read. */
  apply(changes: readonly CommittedChange[]): "same" | "changed" | "unknown" {
    const { matches, compare, limit } = this.#plan;
    const latest = new Map(changes.map(({ id, after }) => [id, after]));
    const entering: PlainDocument[] = [];
    let isTouched = false;
    for (const [id, after] of latest) {
      const isMatch = after !== undefined && matches(after);
      if (isMatch) entering.push(after);
      isTouched ||= isMatch || this.#ids.has(id);
    }
    if (!isTouched) return "same";

    const staying = this.#rows.filter((row) => !latest.has(row.id));
    const rows = merge(staying, entering.sort(compare), compare);
    const last = this.#rows.at(-1);
    if (this.#hasMore && last) {
      // After the old last row there may be documents that this query has never read.
      const certain = rows.findLastIndex((row) => compare(row, last) <= 0) + 1;
      if (certain < limit) return "unknown";
    }
    const isUnchanged = rows.length >= limit && rows.slice(0, limit).every((row, at) => row === this.#rows[at]);
    this.#keep(rows.slice(0, limit), this.#hasMore || rows.length >= limit);
    return isUnchanged ? "same" : "changed";
  }

  #keep(rows: readonly PlainDocument[], hasMore: boolean): void {
    this.#rows = Object.freeze(rows.map(deepFreeze));
    this.#ids = new Set(rows.map(({ id }) => id));
    this.#hasMore = hasMore;
  }
}

function merge(
  staying: readonly PlainDocument[],
  entering: readonly PlainDocument[],
  compare: Plan["compare"],
): PlainDocument[] {
  const rows: PlainDocument[] = [];
  let at = 0;
  for (const row of staying) {
    for (let next = entering[at]; next && compare(next, row) < 0; next = entering[++at]) rows.push(next);
    rows.push(row);
  }
  return [...rows, ...entering.slice(at)];
}
