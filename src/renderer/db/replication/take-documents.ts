import type { PullPage } from "#bridge/sync.ts";
import { log } from "#bridge/page/client.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { versionOf } from "#ui/db/merge/merge.ts";
import type { State } from "#ui/db/merge/state.ts";
import type { DocumentNotes } from "#ui/db/outbox/unsent.ts";
import { holdingTables, loadHoldings, putHolding } from "#ui/db/replication/holdings.ts";
import { type Place, type PullState, readPullState, writePullState } from "#ui/db/replication/pull-state.ts";
import { receive } from "#ui/db/replication/reconcile.ts";
import { fromWire, type WireFile } from "#ui/db/replication/wire.ts";
import type { DocumentStore } from "#ui/db/store/document-store.ts";
import { DELIVERED_TABLE, FILES_TABLE, REPLICATION_TABLE } from "#ui/db/store/internal-tables.ts";
import type { Steps } from "#ui/db/store/port.ts";
import { putRecords } from "#ui/db/store/requests.ts";

/**
 * The versions that head office was seen to have while its older answers may still be on their way. The documents
 * themselves say it, except where they are gone, or where everything is being asked for anew.
 */
export type SeenVersions = Map<string, number>;

export interface Delivery extends PullPage {
  readonly source: "pull" | "stream";
  /** The checkpoint follows on the stored one, with nothing between them. */
  readonly advances: boolean;
}

/**
 * Stores a page of head office's documents, and how far it leads, in one transaction: after a crash the same page is
 * asked for again, or the next one.
 */
export async function takeDocuments(
  store: DocumentStore,
  place: Place,
  collection: CollectionName,
  delivery: Delivery,
  seen: SeenVersions,
): Promise<PullState> {
  const schema = store.model.schemas[collection];
  const tables = [
    ...holdingTables(collection),
    REPLICATION_TABLE,
    DELIVERED_TABLE,
    ...(schema.attachments ? [FILES_TABLE] : []),
  ];

  const shown: SeenVersions = new Map();
  const state = await store.change(
    tables,
    function* (scope): Steps<PullState> {
      const before = yield* readPullState(place, collection);
      const isAnew = before.anew !== undefined;
      // Of a document that changed twice within the page, the later state counts.
      const latest = new Map(delivery.documents.map((document) => [String(document["id"]), fromWire(document)]));
      const ids = [...latest.keys()];
      const holdings = yield* loadHoldings(collection, ids);
      let hasGap = false;

      for (const [at, id] of ids.entries()) {
        const { state, files } = latest.get(id) as ReturnType<typeof fromWire>;
        const held = holdings[at] ?? {};
        const refusal = state._deleted ? undefined : store.model.validate(collection, state);
        if (refusal) {
          hasGap = true;
          log.warn("sync", "a document of head office's does not fit this build and was left out", {
            collection,
            document: id,
            reason: refusal.message.slice(0, 200),
          });
          continue;
        }
        const floor = seen.get(id);
        if (floor !== undefined && versionOf(state) < floor) continue;
        const rules = {
          collection,
          isAnew: isAnew && floor === undefined,
          validate: (document: State) => store.model.validate(collection, document),
        };
        const next = receive(held, state, rules);
        if (state._deleted || isAnew) shown.set(id, versionOf(state));
        if (!next) continue;
        if (held.row && !next.row) {
          log.info("sync", "an outbox row was settled: head office holds this state", {
            collection,
            document: id,
            status: held.row.status,
            code: held.row.failureCode ?? null,
          });
        }
        const notes = files ? { ...next.notes, attachments: yield* keepFiles(collection, id, files) } : next.notes;
        yield* putHolding(scope, collection, id, held, { ...next, notes });
      }

      if (isAnew && delivery.source === "pull") {
        yield* putRecords(DELIVERED_TABLE, [{ id: `${before.id}|${before.anew}`, ids }]);
      }
      const after: PullState = {
        ...before,
        ...(delivery.advances && { checkpoint: delivery.checkpoint }),
        ...(isAnew && delivery.source === "pull" && { anew: Number(before.anew) + 1 }),
        ...(hasGap && { refusedUnder: schema.version }),
      };
      yield* writePullState(after);
      return after;
    },
    { isReplicated: true },
  );
  for (const [id, version] of shown) seen.set(id, version);
  return state;
}

/** Puts the files apart, and answers what the wire wants to hear of them again. */
function* keepFiles(
  collection: CollectionName,
  id: string,
  files: Readonly<Record<string, WireFile>>,
): Steps<NonNullable<DocumentNotes["attachments"]>> {
  const entries = Object.entries(files);
  const sent = entries.filter(([, file]) => file.data !== undefined);
  yield* putRecords(
    FILES_TABLE,
    sent.map(([name, file]) => ({ ...file, id: `${collection}|${id}|${name}` })),
  );
  return Object.fromEntries(entries.map(([name, { digest, length, type }]) => [name, { digest, length, type }]));
}
