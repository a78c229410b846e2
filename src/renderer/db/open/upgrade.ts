import { log, tryInvoke } from "#bridge/page/client.ts";
import { failureRecord } from "#shared/collections/sync-state/dead-letters.ts";
import { type SyncState, syncStateId } from "#shared/collections/sync-state/sync-state.schema.ts";
import { appError } from "#shared/errors.ts";
import type { StoredDocument } from "#shared/migrations/steps.ts";
import { type AnyCollectionName, isLocalCollection } from "#shared/registry/schemas.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import type { State } from "#ui/db/merge/state.ts";
import { classifyFailure } from "#ui/db/open/startup-failure.ts";
import { type CollectionUpgrade, stepsBetween, upgradesFrom } from "#ui/db/open/stored-schemas.ts";
import { finishUpgrade, noteStep, reportUpgrade } from "#ui/db/open/upgrade-progress.ts";
import { documentNotesOf, unsentOf } from "#ui/db/outbox/unsent.ts";
import { REPLICATION_TABLE, SCHEMAS_TABLE, SET_ASIDE_TABLE, tablesOf } from "#ui/db/store/internal-tables.ts";
import type { Model } from "#ui/db/store/model.ts";
import { plainCopy, sameJson } from "#ui/db/store/plain.ts";
import type { StoragePort, StoredRecord, Steps } from "#ui/db/store/port.ts";
import { documentOf, keyedFieldsOf, notesOf, type PlainDocument, toRecord } from "#ui/db/store/record.ts";
import { deleteRecords, eachPage, getRecord, putRecords, readIds, readRecords } from "#ui/db/store/requests.ts";

const PAGE = 200;

/** A document that failed validation in an upgrade: its old state and its old schema version. */
interface SetAside {
  readonly id: string;
  readonly collection: AnyCollectionName;
  readonly version: number;
  readonly record: StoredRecord;
  readonly reason: string;
  /** Head office has it, or has deleted it since. It is restored only by a pull, never from here. */
  readonly wasSent?: boolean;
}

/** Called before a database is created or upgraded, and when an upgrade cannot read it. */
export type OnFound = (found: "new" | "whole" | "damaged") => Promise<void>;

/** Opens the stored database and upgrades it to this build's schemas, in one transaction. */
export async function openStorage(port: StoragePort, model: Model, onFound?: OnFound): Promise<void> {
  await port.open();
  const present = new Set(port.tables);
  const isNew = !present.has(SCHEMAS_TABLE);
  if (isNew) await onFound?.("new");
  const stored = isNew ? [] : (await port.run("readonly", [SCHEMAS_TABLE], () => readRecords(SCHEMAS_TABLE))).value;
  const upgrades = upgradesFrom(stored, model);
  const tables = tablesOf(model);
  if (upgrades.length === 0 && tables.every(({ name }) => present.has(name))) return;

  if (!isNew) {
    await requireRoom(port, upgrades);
    // An upgrade that is cut off can damage the data. The copy from before it counts as sound by then.
    await onFound?.("whole");
  }
  for (const { collection, from, buildsIndexes: isIndexing } of upgrades) {
    if (from !== undefined) reportUpgrade({ collection, status: "RUNNING", handled: 0, total: 0, isIndexing });
  }
  const setAside: SetAside[] = [];
  try {
    await port.restructure(tables, () => upgradeAll(model, upgrades, setAside));
  } catch (error) {
    // It also reads what was not looked through before, such as old indexes.
    if (!isNew && classifyFailure(error).kind === "unreadable") await onFound?.("damaged");
    throw error;
  }
  for (const { collection, record, version, reason } of setAside) {
    log.error("db", "a document that its new schema refuses was set aside", {
      collection,
      document: record.id,
      version,
      reason,
    });
  }
}

/** An upgrade that runs out of room can damage the database, so it does not begin. */
async function requireRoom(port: StoragePort, upgrades: readonly CollectionUpgrade[]): Promise<void> {
  const counts = new Map<string, number>();
  // Also finds data that can no longer be read, before the copy of it counts as sound.
  await port.run("readonly", port.tables, function* () {
    for (const table of port.tables) {
      counts.set(table, (yield* readIds(table)).length);
      noteStep();
    }
  });
  const rewritten = upgrades.filter(({ from, rewrites }) => from !== undefined && rewrites);
  if (rewritten.length === 0) return;
  const affected = sumOf(rewritten.map(({ collection }) => counts.get(collection) ?? 0));
  const share = affected / Math.max(1, sumOf([...counts.values()]));
  const missing = await tryInvoke("app:missing-for-upgrade", { share });
  if (!missing.ok || missing.value === 0) return;
  throw appError("STORAGE_UNAVAILABLE", "ENOSPC: the disk has no room to upgrade the database.", {
    missingBytes: missing.value,
  });
}

function* upgradeAll(model: Model, upgrades: readonly CollectionUpgrade[], setAside: SetAside[]): Steps<void> {
  // The browser answers the first request of an upgrade only after it has built the new indexes.
  yield* readIds(SCHEMAS_TABLE, { count: 1 });
  // All totals are known before the first document moves, so the progress runs only once from start to end.
  const totals = new Map<AnyCollectionName, number>();
  for (const { collection, from, rewrites } of upgrades) {
    const total = rewrites ? (yield* readIds(collection)).length : 0;
    totals.set(collection, total);
    if (from !== undefined) reportUpgrade({ collection, status: "RUNNING", handled: 0, total });
  }
  for (const upgrade of upgrades) {
    if (upgrade.rewrites) yield* rewrite(model, upgrade, totals.get(upgrade.collection) ?? 0, setAside);
    if (upgrade.from !== undefined) yield* takeBackSetAside(model, upgrade.collection);
    finishUpgrade(upgrade.collection);
  }
  yield* putRecords(
    SCHEMAS_TABLE,
    upgrades.map(({ row }) => ({ ...row })),
  );
}

function* rewrite(model: Model, upgrade: CollectionUpgrade, total: number, setAside: SetAside[]): Steps<void> {
  const { collection, from = 0 } = upgrade;
  const { convert, convertRecord } = migrationFrom(model, collection, from);
  let handled = 0;
  const unfit: SetAside[] = [];
  yield* eachPage(collection, PAGE, function* (records) {
    const converted: StoredRecord[] = [];
    for (const record of records) {
      const next = convertRecord(record);
      const refusal = model.validate(collection, documentOf(next));
      if (refusal) unfit.push(setAsideOf(collection, from, record, refusal.message));
      else if (!sameJson(next, record)) converted.push(next);
    }
    yield* putRecords(collection, converted);
    handled += records.length;
    reportUpgrade({ collection, status: "RUNNING", handled, total });
  });
  yield* convertOutbox(collection, convert);
  if (unfit.length > 0) yield* moveAside(collection, unfit);
  setAside.push(...unfit);
}

/** Returns the conversions of a collection's documents, and of their records, from an older schema version. */
function migrationFrom(model: Model, collection: AnyCollectionName, version: number) {
  const steps = stepsBetween(model, collection, version);
  const keyed = keyedFieldsOf(model.schemas[collection]);
  const convert = (state: PlainDocument) =>
    steps.reduce<StoredDocument>((converted, step) => step(converted), state) as PlainDocument;

  function convertRecord(record: StoredRecord): StoredRecord {
    const notes = documentNotesOf(record);
    const { heldBefore, sentBefore } = notes ?? {};
    // After a restore, the first pull compares these states with head office's, and drops the write if they differ.
    const converted = notes && {
      ...notes,
      ...(heldBefore && { heldBefore: convert(heldBefore) }),
      ...(sentBefore && { sentBefore: convert(sentBefore) }),
    };
    return toRecord(convert(documentOf(record)), keyed, converted);
  }
  return { convert, convertRecord };
}

/** Documents that an earlier upgrade set aside may be valid under this schema. */
function* takeBackSetAside(model: Model, collection: AnyCollectionName): Steps<void> {
  for (const entry of (yield* readRecords(SET_ASIDE_TABLE)) as readonly unknown[] as readonly SetAside[]) {
    if (entry.collection !== collection) continue;
    const record = migrationFrom(model, collection, entry.version).convertRecord(entry.record);
    if (model.validate(collection, documentOf(record)) || (yield* getRecord(collection, record.id))) continue;
    if (entry.wasSent) yield* pullAgain(collection);
    else if (isLocalCollection(collection) || (yield* markRow(collection, record.id, WAITING))) {
      yield* putRecords(collection, [record]);
    }
    // Somebody has dismissed the write, and recorded it again.
    else continue;
    yield* deleteRecords(SET_ASIDE_TABLE, [entry.id]);
  }
}

const WAITING = { status: "pending", failureCode: undefined, failureReason: undefined } as const;

const setAsideOf = (
  collection: AnyCollectionName,
  version: number,
  record: StoredRecord,
  reason: string,
): SetAside => ({
  id: `${collection}|${record.id}`,
  collection,
  version,
  record,
  reason,
});

/** Outbox rows hold copies of documents, which need the migration too. */
function* convertOutbox(collection: AnyCollectionName, convert: (state: State) => State): Steps<void> {
  const range = { lower: `${collection}|`, upper: `${collection}|\uffff` };
  const rows = yield* readRecords("sync_state", { range });
  const changed = (state: State | undefined) => state && convert(state);
  yield* putRecords(
    "sync_state",
    rows.flatMap((row) => {
      const unsent = unsentOf(row);
      if (!unsent) return [];
      const { base, sent, removed } = unsent;
      const notes = { ...unsent, base: changed(base), sent: changed(sent), removed: changed(removed) };
      return [toRecord(documentOf(row), [], notes)];
    }),
  );
}

/**
 * One invalid document must not block the upgrade. It is kept for a later build, the collection is pulled again, and an
 * unsent write of it is listed as refused.
 */
function* moveAside(collection: AnyCollectionName, unfit: readonly SetAside[]): Steps<void> {
  for (const entry of unfit) {
    const { record, reason } = entry;
    const refused = { status: "failed", ...failureRecord("VALIDATION_FAILED", reason, true) } as const;
    const isUnsent = yield* markRow(collection, record.id, refused);
    yield* putRecords(SET_ASIDE_TABLE, [{ ...entry, wasSent: !isUnsent && !isLocalCollection(collection) }]);
    yield* deleteRecords(collection, [record.id]);
  }
  yield* pullAgain(collection);
}

function* pullAgain(collection: AnyCollectionName): Steps<void> {
  const pulls = yield* readRecords(REPLICATION_TABLE);
  yield* deleteRecords(
    REPLICATION_TABLE,
    pulls.filter((pull) => pull["collection"] === collection).map(({ id }) => id),
  );
}

/** Marks a document's outbox row. Returns whether it has one. */
function* markRow(collection: AnyCollectionName, id: string, mark: Partial<SyncState>): Steps<boolean> {
  const row = yield* getRecord("sync_state", syncStateId(collection as SyncState["collectionName"], id));
  if (!row) return false;
  const marked = plainCopy({ ...documentOf(row), ...mark });
  yield* putRecords("sync_state", [toRecord(marked, [], notesOf(row))]);
  return true;
}
