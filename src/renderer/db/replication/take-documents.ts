import { log } from "#bridge/page/client.ts";
import type { PullPage } from "#bridge/sync.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { isRecord } from "#shared/utils/unknown-values.ts";
import { isTheSameState, type State } from "#ui/db/merge/state.ts";
import { keepFiles } from "#ui/db/replication/files.ts";
import { localRecordTables, loadLocalRecords, putLocalRecord } from "#ui/db/replication/local-records.ts";
import { writeClothChanges } from "#ui/db/replication/merged-cloth.ts";
import {
  type SyncScope,
  type PullState,
  readPullState,
  withGap,
  writePullState,
} from "#ui/db/replication/pull-state.ts";
import { readDocument } from "#ui/db/replication/readable-part.ts";
import { isOlder, type LocalRecord, receive } from "#ui/db/replication/reconcile.ts";
import type { SeenVersions } from "#ui/db/replication/seen-versions.ts";
import { awaitWagePlaces } from "#ui/db/replication/wage-moves.ts";
import { assertPullPage, fromWire } from "#ui/db/replication/wire.ts";
import type { DocumentStore } from "#ui/db/store/document-store.ts";
import { DELIVERED_TABLE, FILES_TABLE, REPLICATION_TABLE } from "#ui/db/store/internal-tables.ts";
import type { Steps } from "#ui/db/store/port.ts";
import { putRecords } from "#ui/db/store/requests.ts";
import type { WriteScope } from "#ui/db/store/write-scope.ts";

interface ReceivedPage extends PullPage {
  /** Whether to store the page's checkpoint: true only if nothing was missed since the stored one. */
  readonly advances: boolean;
  /** When the page was asked for, by `SeenVersions.now`. Absent for a page of the change stream. */
  readonly askedAt?: number;
}

interface TakeResult {
  readonly state: PullState;
  /** A document was merged and has to be sent, or was settled, which another one may have waited for. */
  readonly hasChangedOutbox: boolean;
  /** The stream brought a state that looks older than the till's. Only a pull can tell, so the checkpoint has not moved. */
  readonly isInDoubt: boolean;
  /** See `awaitWagePlaces`. */
  readonly awaitsWagePlaces: boolean;
}

/**
 * Stores a page of head office's documents together with its checkpoint, in one transaction. After a crash the page is
 * either stored completely or pulled again.
 */
export async function takeDocuments(
  store: DocumentStore,
  syncScope: SyncScope,
  collection: CollectionName,
  delivery: ReceivedPage,
  seen: SeenVersions,
): Promise<TakeResult> {
  assertPullPage(collection, delivery);
  const { attachments, version } = store.model.schemas[collection];
  const tables = [
    ...localRecordTables(collection),
    REPLICATION_TABLE,
    DELIVERED_TABLE,
    ...(attachments ? [FILES_TABLE] : []),
  ];
  // If a document appears twice in the page, the later state counts. What is no document at all is left out below.
  const documents = delivery.documents.map((document) => (isRecord(document) ? document : {}));
  const page = new Map(documents.map((document) => [String(document["id"]), fromWire(document)]));

  return store.change(
    tables,
    function* (scope) {
      const before = yield* readPullState(syncScope, collection);
      const context = { store, collection, seen, askedAt: delivery.askedAt };
      const localRecords = yield* loadLocalRecords(collection, [...page.keys()]);
      const received = [...page].map(([id, { state, files }], at) => {
        const local = localRecords[at] ?? {};
        return { id, local, files, ...readDocument(store.model, collection, state, local.document) };
      });
      const outcomes = new Set<Outcome>();
      for (const { id, local, state, files } of received) {
        if (state) outcomes.add(yield* takeOne(scope, context, id, local, { state, files }));
      }
      const moves = received.map(({ local, state }) => ({ before: local.document, after: state }));
      const awaitsWagePlaces = yield* awaitWagePlaces(syncScope, collection, moves);
      const ids = [...page.keys()];
      const unreadable = received
        .filter(({ gap }) => gap === "document")
        .map(({ id }) => page.get(id)?.state ?? { id });
      const isInDoubt = outcomes.has("in doubt");
      const after = {
        ...withGap(before, { ids, unreadable }, version),
        ...(received.some(({ gap }) => gap === "fields") && { trimmedUnder: before.trimmedUnder ?? version }),
        ...(delivery.advances && !isInDoubt && { checkpoint: delivery.checkpoint }),
      };
      const state = yield* keepState(after, ids);
      return { state, hasChangedOutbox: outcomes.has("reconciled"), isInDoubt, awaitsWagePlaces };
    },
    { isReplicated: true },
  );
}

/** "reconciled": it had or has an outbox row. "in doubt": see `isInDoubt`. */
type Outcome = "known" | "taken" | "reconciled" | "in doubt";

interface TakeContext {
  readonly store: DocumentStore;
  readonly collection: CollectionName;
  readonly seen: SeenVersions;
  readonly askedAt: number | undefined;
}

/** Stores one pulled document. */
function* takeOne(
  scope: WriteScope,
  { store, collection, seen, askedAt }: TakeContext,
  id: string,
  local: LocalRecord,
  { state, files }: ReturnType<typeof fromWire>,
): Steps<Outcome> {
  const isStreamed = askedAt === undefined;
  if (seen.isOutdated(state, askedAt) || (isStreamed && isOlder(local, state)))
    return isStreamed ? "in doubt" : "known";
  // A document that is still here has the version itself.
  if (isStreamed || state._deleted || seen.has(id)) seen.note(state);

  const validate = (document: State) => store.model.validate(collection, document);
  const received = receive(local, state, { collection, validate });
  // A document may have come before its files did.
  const next = received ?? (files && isTheSameState(local.document, state) ? local : undefined);
  if (!next) return "known";
  if (local.row && !next.row) {
    log.info("sync", "an outbox row was settled: head office holds this state", {
      collection,
      document: id,
      status: local.row.status,
      code: local.row.failureCode ?? null,
    });
  }
  const notes = files ? { ...next.notes, attachments: yield* keepFiles(collection, id, files) } : next.notes;
  yield* putLocalRecord(scope, collection, id, local, { ...next, notes });
  yield* writeClothChanges(scope, received);
  return local.row || next.row ? "reconciled" : "taken";
}

/**
 * Stores the pull state. During a pull from the beginning it also records the ids of each page, for `completePull`. The
 * stream's pages count too: the pull may have passed the place of a document that is new at head office.
 */
function* keepState(state: PullState, ids: readonly string[]): Steps<PullState> {
  const { id, anew } = state;
  if (anew !== undefined) yield* putRecords(DELIVERED_TABLE, [{ id: `${id}|${anew}`, ids }]);
  const next = anew === undefined ? state : { ...state, anew: anew + 1 };
  yield* writePullState(next);
  return next;
}
