/*
 * Plays the server in memory: it stores documents by collection, pages through them for pulls, and
 * checks pushes against the stored state. Pushes, edits made here and migrations all end in
 * commit, which converts the document, numbers it and announces it. Documents are cloned when a
 * push brings them in and when they go out on the wire, so a till and the server never change each
 * other's copy.
 */
import type { ChangeStreamEvent, PullPage, PushAnswer, SyncCheckpoint, WireDocument } from "#bridge/sync.ts";
import { isTemporary } from "#shared/collections/sync-state/dead-letters.ts";
import { COLLECTION_NAMES, type CollectionName } from "#shared/constants/collections.ts";
import type { SyncHost } from "#ui/db/replication/lifecycle.ts";
import type { PushRow } from "#ui/db/replication/wire.ts";
import { sameJson } from "#ui/db/store/plain.ts";

export type ServerDocument = Readonly<Record<string, unknown>> & { readonly id: string; readonly _deleted?: true };
interface Refusal {
  readonly code: string;
  readonly reason: string;
  /** The document is stored all the same, as after a timeout between two servers. */
  readonly isStored?: boolean;
}
type PushValidator = (collection: CollectionName, next: ServerDocument, isNew: boolean) => Refusal | undefined;

/** A minimal head office: one state per document, and every commit gets the next sequence number. */
export class HeadOffice {
  readonly #documents = new Map<CollectionName, Map<string, { document: ServerDocument; at: number }>>(
    COLLECTION_NAMES.map((name) => [name, new Map()]),
  );
  /**
   * One counter for all collections, so the numbers within a collection rise but may have gaps.
   */
  #commits = 0;
  /** The documents refused for good, by collection and id as the tills' outbox rows. */
  readonly refused = new Set<string>();
  /**
   * Returning undefined accepts the document. It is asked only after the conflict check has
   * passed.
   */
  validatePush: PushValidator = () => undefined;
  /** What the server's own build makes of a document that it stores. */
  convert: (collection: CollectionName, document: ServerDocument) => ServerDocument = (_collection, document) =>
    document;
  onCommit: (frame: ChangeStreamEvent) => void = () => {};

  /**
   * Also finds documents marked as deleted, which all() leaves out.
   */
  get(collection: CollectionName, id: string): ServerDocument | undefined {
    return this.#table(collection).get(id)?.document;
  }

  all(collection: CollectionName): readonly ServerDocument[] {
    return [...this.#table(collection).values()].map(({ document }) => document).filter(({ _deleted }) => !_deleted);
  }

  /**
   * Replaces both the earlier state and its number, so a pull meets each document once, at its
   * latest commit.
   */
  commit(collection: CollectionName, document: ServerDocument): void {
    const at = ++this.#commits;
    const stored = this.convert(collection, document);
    this.#table(collection).set(document.id, { document: stored, at });
    this.onCommit({ collection, documents: [onWire(stored)], checkpoint: checkpointAt(at) });
  }

  /** Migrates the server's documents to a new build, and sends the changed ones to the tills. */
  upgrade(convert: HeadOffice["convert"]): void {
    // Must be set before the loop, because commit applies it.
    this.convert = convert;
    for (const collection of this.#documents.keys()) {
      // Change is detected by identity, so a converter must return the same object for a document
      // that it leaves alone. The list holds unconverted documents, because commit converts them
      // itself.
      const changed = this.all(collection).filter((one) => convert(collection, one) !== one);
      for (const document of changed) this.commit(collection, document);
    }
  }

  pull(collection: CollectionName, checkpoint: SyncCheckpoint | null, limit: number): PullPage {
    const from = Number(checkpoint?.updatedAt ?? 0);
    // A recommitted document keeps its old place in the map, hence the sort. With commits 2, 5 and
    // 9, a checkpoint at 2 and a limit of 1, the page holds 5 and the next pull starts after 5.
    const page = [...this.#table(collection).values()]
      .filter(({ at }) => at > from)
      .sort((a, b) => a.at - b.at)
      .slice(0, limit);
    // An empty page hands back the caller's checkpoint, so the till keeps its position.
    const last = page.at(-1);
    return {
      documents: page.map(({ document }) => onWire(document)),
      checkpoint: last ? checkpointAt(last.at) : checkpoint,
    };
  }

  push(collection: CollectionName, rows: readonly PushRow[]): PushAnswer {
    const conflicts: WireDocument[] = [];
    const rejected: PushAnswer["rejected"][number][] = [];
    // Rows are handled in order, so a later row for the same document is compared with what an
    // earlier one stored.
    for (const { newDocumentState, assumedMasterState } of rows) {
      const next = contentOf(newDocumentState);
      const current = this.get(collection, next.id);
      // A document that is not stored yet never conflicts, whatever the till assumed. contentOf
      // brings the assumed state into the stored form, without a false _deleted, so that the two
      // can be compared.
      if (current && !sameJson(current, assumedMasterState && contentOf(assumedMasterState))) {
        conflicts.push(onWire(current));
        continue;
      }
      const refusal = this.validatePush(collection, next, !current);
      if (refusal) {
        rejected.push({ id: next.id, ...refusal });
        // Only lasting refusals are noted, since a row refused for the moment may still be
        // accepted later.
        if (!isTemporary(refusal.code)) this.refused.add(`${collection}|${next.id}`);
        // A refusal with isStored goes on to the commit: the till hears of a failure although the
        // document is there.
        if (!refusal.isStored) continue;
      }
      const receivedAt = new Date().toISOString();
      this.commit(collection, collection === "stock_movements" ? { ...next, receivedAt } : next);
    }
    return { conflicts, rejected };
  }

  /**
   * The cast relies on #documents having a table for every name in COLLECTION_NAMES from the
   * start.
   */
  #table(collection: CollectionName) {
    return this.#documents.get(collection) as Map<string, { document: ServerDocument; at: number }>;
  }
}

/** The host of a till that is always online, and that hears nothing from the office between two pulls. */
export const onlineHost = (office: HeadOffice): SyncHost => ({
  syncClient: {
    pull: async ({ collection, checkpoint, limit }) => office.pull(collection, checkpoint, limit),
    push: async ({ collection, rows }) => office.push(collection, rows),
  },
  start: async () => ({ ok: true, value: { state: "online", since: new Date(0).toISOString() } }),
  stop: async () => {},
  onEvent: () => () => {},
  onStatus: () => () => {},
});

/**
 * The commit number travels as text in updatedAt, and pull reads it back from there. The id is
 * constant and plays no part in paging.
 */
const checkpointAt = (at: number): SyncCheckpoint => ({ updatedAt: String(at), id: "head-office" });

const onWire = (document: ServerDocument): WireDocument =>
  structuredClone({ ...document, _deleted: document._deleted ?? false });

/**
 * The reverse of onWire: _deleted stays only when it is true.
 */
const contentOf = ({ _deleted, ...document }: WireDocument) =>
  structuredClone(_deleted === true ? { ...document, _deleted } : document) as ServerDocument;
