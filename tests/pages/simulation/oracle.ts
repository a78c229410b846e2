import { CONTESTED, wasDeadLettered } from "#shared/collections/sync-state/dead-letters.ts";
import { syncStateId } from "#shared/collections/sync-state/sync-state.schema.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { documentNotesOf } from "#ui/db/outbox/unsent.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import { documentOf } from "#ui/db/store/record.ts";
import { readRecords } from "#ui/db/store/requests.ts";
import { Books } from "./books.ts";
import type { HeadOffice, ServerDocument } from "./head-office.ts";
import { REPLICATED, type SimulatedTill } from "./till.ts";

type Check = (document: ServerDocument) => boolean;

interface AcknowledgedWrite {
  readonly till: SimulatedTill | undefined;
  readonly collection: CollectionName;
  readonly id: string;
  readonly what: string;
  readonly holds: Check;
}

/**
 * Records every acknowledged write as a promise that must hold for the document in the end. A later promise replaces an
 * earlier one of the same name.
 */
export class Oracle {
  readonly books: Books;
  readonly #promises = new Map<string, AcknowledgedWrite>();
  readonly #headOffice: HeadOffice;

  constructor(headOffice: HeadOffice) {
    this.#headOffice = headOffice;
    this.books = new Books(headOffice);
  }

  get size(): number {
    return this.#promises.size;
  }

  promise(till: SimulatedTill | undefined, collection: CollectionName, id: string, what: string, holds: Check): void {
    // An edit of a document that the backup had older than head office may be the earlier one of the two.
    if (what !== "exists" && till?.isUncertain(collection)) return;
    this.#promises.set(`${collection}|${id}|${what}`, { till, collection, id, what, holds });
  }

  /** A restored till has only what its backup had. Other promises still count only if head office already has them. */
  restore(till: SimulatedTill, backup: ReadonlyMap<CollectionName, readonly ServerDocument[]>): void {
    this.books.restore(till, backup.get("orders") ?? []);
    for (const [key, promised] of this.#promises) {
      if (promised.till !== till) continue;
      const { collection, id, what, holds } = promised;
      const known = this.#headOffice.get(collection, id);
      if (known && holds(known)) continue;
      const isFound = !known && what === "exists" && backup.get(collection)?.some((one) => one.id === id);
      if (isFound) this.#promises.set(key, { ...promised, holds: () => true });
      else this.#promises.delete(key);
    }
  }

  /** Returns the problems found once everything has settled. */
  async problems(tills: readonly SimulatedTill[]): Promise<readonly string[]> {
    const problems: string[] = [];
    const refused = new Map<SimulatedTill, ReadonlyMap<string, unknown>>();
    for (const till of tills) refused.set(till, await this.#compare(till, problems));
    for (const { till, collection, id, what, holds } of this.#promises.values()) {
      if (till && refused.get(till)?.has(syncStateId(collection, id))) continue;
      const document = this.#headOffice.get(collection, id) ?? { id, _deleted: true };
      if (!holds(document)) problems.push(`lost: ${what} of ${collection}/${id} by till ${till?.index}`);
    }
    return [...problems, ...this.books.problems()];
  }

  /** Compares a till with head office, and returns the rows that it lists as refused. */
  async #compare(till: SimulatedTill, problems: string[]): Promise<ReadonlyMap<string, unknown>> {
    const { database } = till;
    if (!database) throw new Error(`Till ${till.index} is not running.`);
    const { value: rows } = await database.transact("readonly", ["sync_state"], () => readRecords("sync_state"));
    const refused = new Map<string, unknown>();
    for (const row of rows) {
      if (!wasDeadLettered(row["failureCode"] as string | undefined)) {
        problems.push(`till ${till.index} still waits with ${row.id}: ${JSON.stringify(row)}`);
      } else if (this.#headOffice.refused.has(row.id)) {
        refused.set(row.id, row["failureCode"]);
      } else if (row["failureReason"] !== CONTESTED.failureReason) {
        // A garment that was cancelled here and handed over there is listed too, but must agree with head office.
        problems.push(`till ${till.index} lists ${row.id} as refused, which nobody refused: ${JSON.stringify(row)}`);
      }
    }
    for (const collection of REPLICATED) {
      const { value: records } = await database.transact("readonly", [collection], () => readRecords(collection));
      const ours = new Map(records.map((record) => [record.id, record]));
      const theirs = this.#headOffice.all(collection);
      for (const document of theirs) {
        const record = ours.get(document.id);
        ours.delete(document.id);
        if (refused.has(syncStateId(collection, document.id))) continue;
        // Written here although only head office writes it: that lasts until the next pull.
        if (documentNotesOf(record)?.known !== undefined) continue;
        const held = record && documentOf(record);
        if (!sameJson(held, document)) {
          problems.push(`till ${till.index} differs in ${collection}/${document.id}: ${difference(held, document)}`);
        }
      }
      for (const [id, record] of ours) {
        const isListed = refused.has(syncStateId(collection, id)) || documentNotesOf(record)?.known === 0;
        const code = refused.get(syncStateId(collection, id));
        const isLeftOver =
          collection === "stock_movements" || (collection === "garment_designs" && code === "DUPLICATE");
        if (!isListed || isLeftOver) problems.push(`till ${till.index} alone has ${collection}/${id}`);
      }
    }
    return refused;
  }
}

function difference(ours: object | undefined, theirs: object): string {
  if (!ours) return "missing here";
  const [a, b] = [ours, theirs] as Readonly<Record<string, unknown>>[] as [
    Record<string, unknown>,
    Record<string, unknown>,
  ];
  return [...new Set([...Object.keys(a), ...Object.keys(b)])]
    .filter((field) => !sameJson(a[field], b[field]))
    .map((field) => `${field} ${JSON.stringify(a[field])} / ${JSON.stringify(b[field])}`)
    .join(", ");
}
