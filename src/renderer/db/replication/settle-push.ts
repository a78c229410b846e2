import { log } from "#bridge/page/client.ts";
import type { PushAnswer } from "#bridge/sync.ts";
import { awaitsUpdate, blocksSending, isTemporary } from "#shared/collections/sync-state/dead-letters.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { documentsAreEqual, isTheSameState, type State } from "#ui/db/merge/state.ts";
import { waitingRow } from "#ui/db/outbox/outbox-hook.ts";
import { localRecordTables, loadLocalRecords, putLocalRecord } from "#ui/db/replication/local-records.ts";
import { writeClothChanges } from "#ui/db/replication/merged-cloth.ts";
import type { OutgoingDocument } from "#ui/db/replication/push-steps.ts";
import { accepted, isOlder, type LocalRecord, receive, refused } from "#ui/db/replication/reconcile.ts";
import type { SeenVersions } from "#ui/db/replication/seen-versions.ts";
import { fromWire } from "#ui/db/replication/wire.ts";
import type { DocumentStore } from "#ui/db/store/document-store.ts";

/**
 * When head office refuses a new document of these collections, it is removed locally. Otherwise this till alone would
 * count stock that never moved, or use a spell or design revision that lost to another till's.
 */
const WITHDRAWN_WHEN_REFUSED: Partial<Record<CollectionName, "any" | readonly string[]>> = {
  designer_assignments: ["DUPLICATE"],
  garment_designs: ["DUPLICATE"],
  stock_movements: "any",
};

interface Settlement {
  readonly accepted: number;
  /** A document was merged or edited again, and has to be sent once more. */
  readonly hasMore: boolean;
  /** The documents that the answer did not settle. Sent again at once they would loop, so they wait for the retry. */
  readonly unsettled: readonly string[];
}

type Refusal = PushAnswer["rejected"][number];

/**
 * Applies the answer to a push, in one transaction. `isEarly` tells which documents were sent before something that they
 * refer to, so that they may have been refused only for that.
 */
export function settlePush(
  store: DocumentStore,
  collection: CollectionName,
  outgoing: readonly OutgoingDocument[],
  answer: PushAnswer,
  seen: SeenVersions,
  askedAt: number,
  isEarly: (document: State) => boolean,
): Promise<Settlement> {
  const conflicts = new Map(answer.conflicts.map((document) => [String(document["id"]), fromWire(document).state]));
  const rejections = new Map(answer.rejected.map((rejection) => [rejection.id, rejection]));
  const validate = (document: State) => store.model.validate(collection, document);

  return store.change(localRecordTables(collection), function* (scope) {
    let taken = 0;
    let landed = 0;
    let hasMore = false;
    const unsettled: string[] = [];
    const refusals: Refusal[] = [];
    const localRecords = yield* loadLocalRecords(
      collection,
      outgoing.map(({ id }) => id),
    );
    for (const [at, sent] of outgoing.entries()) {
      const local = localRecords[at] ?? {};
      // False if the document was merged with a newer state meanwhile: then this answer is outdated.
      const isAwaited = local.unsent?.sentEdit === sent.edit;
      const master = conflicts.get(sent.id);
      const rejection = rejections.get(sent.id);
      // A refusal counts even when the response also includes head office's state, so it is recorded first.
      const isFinal = rejection !== undefined && !isTemporary(rejection.code) && !isEarly(sent.state);
      let next = rejection ? afterRefusal(collection, local, sent, rejection, isFinal) : local;
      // One that is repeated would fill the log.
      if (rejection && next.row?.failureReason !== local.row?.failureReason) refusals.push(rejection);
      let isStuck = rejection !== undefined && !isFinal;
      if (master && (seen.isOutdated(master, askedAt) || (!master._deleted && validate(master)))) {
        // This state is unreadable or outdated, so it settles nothing. The same write is sent again after a while.
        isStuck ||= !rejection;
      } else if (master) {
        // If nothing newer has arrived since the push, this state counts whatever its version.
        const isCurrent = isAwaited || !isOlder(next, master);
        if (isCurrent) seen.note(master);
        const merged = isCurrent ? receive(next, master, { collection, validate }) : undefined;
        yield* writeClothChanges(scope, merged);
        next = withoutSentState(merged ?? next, sent);
        isStuck ||= isAwaited && !merged && !rejection;
        if (isTheSameState(master, sent.state)) landed++;
        else if (documentsAreEqual(master, sent.state)) warnOfEqualStamps(collection, sent.id);
      } else if (!rejection) {
        if (!seen.isOutdated(sent.state, askedAt)) seen.note(sent.state);
        taken++;
        if (isAwaited) next = accepted(local);
      }
      yield* putLocalRecord(scope, collection, sent.id, local, next);
      const { row, unsent } = next;
      if (isStuck && row) unsettled.push(sent.id);
      else hasMore ||= row !== undefined && !blocksSending(row.failureCode) && unsent?.sentEdit === undefined;
    }
    const [refusal] = refusals;
    if (refusal) {
      const reason = `${refusal.code}: ${refusal.reason}`.slice(0, 200);
      log.warn("sync", "head office refused documents", { collection, documents: refusals.length, reason });
    }
    if (landed > 0) log.debug("sync", "equal conflicts recorded as landed", { collection, count: landed });
    return { accepted: taken, hasMore, unsettled };
  });
}

/** Marks the row as refused, unless the document was edited again and that edit is still to be sent. */
function afterRefusal(
  collection: CollectionName,
  local: LocalRecord,
  sent: OutgoingDocument,
  { code, reason }: Refusal,
  isFinal: boolean,
): LocalRecord {
  if (!local.row) {
    // Head office's own state has arrived meanwhile, and nothing is left to send again.
    if (!isFinal) return local;
    const unsent = { edits: sent.edit, sentEdit: sent.edit, base: local.document };
    return refused({ ...local, row: waitingRow(collection, sent.id), unsent }, code, reason, isFinal);
  }
  if (local.unsent?.sentEdit !== sent.edit) return local;
  const next = refused(local, code, reason, isFinal);
  const codes = WITHDRAWN_WHEN_REFUSED[collection];
  const isCovered = codes === "any" ? !awaitsUpdate(code) : codes?.includes(code);
  const isWithdrawn = isFinal && !sent.row.assumedMasterState && isCovered;
  // A later edit, such as the finishing of a spell, has not been refused and is still sent.
  if (!isWithdrawn || local.unsent.edits !== sent.edit) return next;
  log.info("sync", "a refused create was withdrawn on this device; head office keeps its own", {
    collection,
    document: sent.id,
  });
  // Another till has already returned the same sale to stock. Nothing is lost, and recording it again would count it
  // twice.
  if (code === "DUPLICATE" && "cancelsMovementId" in sent.state) return {};
  const { orderDetailId } = sent.state as { readonly orderDetailId?: string };
  return { row: next.row, unsent: { edits: sent.edit, withdrawnFrom: orderDetailId } };
}

/** Forgets the sent state, now that head office is known not to have it. */
function withoutSentState(local: LocalRecord, { edit }: OutgoingDocument): LocalRecord {
  if (local.unsent?.sentEdit !== edit) return local;
  return { ...local, unsent: { ...local.unsent, sentEdit: undefined, sent: undefined } };
}

const warnOfEqualStamps = (collection: CollectionName, document: string) =>
  log.warn("sync", "a conflict carries the pushed updatedAt and version with different content", {
    collection,
    document,
  });
