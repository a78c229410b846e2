/*
 * Runs upgrades on an in-memory IndexedDB and checks what becomes of documents, outbox rows,
 * indexes and progress reports, and when an opening is refused or counts as stalled. Most tests
 * open the storage "upgrade" with one model and then again with another from `buildOf`, so that
 * the second opening has to migrate. The open database sits in one shared variable, which `reopen`
 * closes and replaces and which is removed after each test.
 */
import "fake-indexeddb/auto";
import { afterEach, expect, test, vi } from "vitest";
import { wasDeadLettered } from "#shared/collections/sync-state/dead-letters.ts";
import { appError } from "#shared/errors.ts";
import { type MigrationStep, passThrough, stepsTo } from "#shared/migrations/steps.ts";
import { classifyFailure } from "#ui/db/open/startup-failure.ts";
import {
  readUpgradeProgress,
  reportUpgrade,
  subscribeUpgradeProgress,
  upgradeProgressSnapshot,
  watchUpgrades,
} from "#ui/db/open/upgrade-progress.ts";
import { dismissRefused } from "#ui/db/outbox/outbox.ts";
import { documentNotesOf, unsentOf } from "#ui/db/outbox/unsent.ts";
import { IndexedDbPort } from "#ui/db/store/indexed-db-port.ts";
import { REPLICATION_TABLE, SET_ASIDE_TABLE } from "#ui/db/store/internal-tables.ts";
import { ALL_COLLECTIONS, type Model, TILL_MODEL } from "#ui/db/store/model.ts";
import { putRecords, readRecords } from "#ui/db/store/requests.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { openTillDatabase, type TillDatabase } from "#ui/db/till-database.ts";
import { standInForHost } from "#ui/testing/host.ts";

const { customers } = TILL_MODEL.schemas;
let database: TillDatabase | undefined;
afterEach(() => database?.remove());

/** This build with the customers' schema `ahead` versions later. */
function buildOf(ahead: number, step?: MigrationStep, changes: Partial<typeof customers> = {}): Model {
  const version = customers.version + ahead;
  // The digest depends on `ahead` alone. Two builds with the same `ahead` therefore agree on it
  // even if their indexes differ, as a change of local indexes requires.
  return {
    schemas: { ...TILL_MODEL.schemas, customers: { ...customers, version, ...changes } },
    digests: { ...TILL_MODEL.digests, customers: `digest ${ahead}` },
    // Only the step to the newest version is defined. That suffices for a build two ahead if the
    // stored version is one ahead; from the present version it would lack the step between.
    stepsOf: (name) =>
      name === "customers" && step ? stepsTo(version, { [version]: step }) : TILL_MODEL.stepsOf(name),
    // Each build objects only to its own mark: "unfit 1" fails in the build one ahead, but not for
    // that reason in the build two ahead.
    validate: (name, document) =>
      name === "customers" && (document as { notes?: string }).notes === `unfit ${ahead}`
        ? appError("VALIDATION_FAILED", "Unfit.")
        : TILL_MODEL.validate(name, document),
  };
}

async function reopen(model: Model): Promise<TillDatabase> {
  // IndexedDB holds back a version change while another connection to the same database is open.
  database?.close();
  database = await openTillDatabase(new IndexedDbPort("upgrade"), model);
  return database;
}

const customer = (id: string, notes: string) =>
  documentFor("customers", { id, notes, phone: "1", phoneNormalized: "1", brandId: "b", deletedAt: "" });
/**
 * Turns "a" into "new a", but "odd" into the mark that the build with the same `ahead` refuses.
 * One step thus yields both valid and invalid documents.
 */
const renotedTo =
  (ahead: number): MigrationStep =>
  (document) => ({
    ...document,
    notes: document["notes"] === "odd" ? `unfit ${ahead}` : `new ${String(document["notes"])}`,
  });

test("an upgrade without room does not begin, and says how much is missing", async () => {
  await (await reopen(buildOf(0))).customers.insert(customer("c", "old"));
  const shares: number[] = [];
  const host = { missing: 5_000_000 };
  // `host.missing` is read at each call, so setting it to 0 below lets the next attempt through.
  standInForHost({ "app:missing-for-upgrade": ({ share }) => (shares.push(share), host.missing) });
  const failure: unknown = await reopen(buildOf(1, renotedTo(1))).catch((error: unknown) => error);
  expect(classifyFailure(failure)).toMatchObject({ kind: "noRoom", missingBytes: 5_000_000 });
  // The other documents are the customer's outbox row and one schema for each collection.
  expect(shares[0]).toBeCloseTo(1 / (2 + ALL_COLLECTIONS.length));

  host.missing = 0;
  // "new old", and not "new new old", shows that the step had not been applied in the refused
  // attempt.
  expect(await (await reopen(buildOf(1, renotedTo(1)))).customers.get("c")).toMatchObject({ notes: "new old" });
});

test.each<[string, MigrationStep, string]>([
  ["changes the documents", (document) => ({ ...document, notes: "fits" }), "fits"],
  ["only accepts more of them", passThrough, "odd"],
])(
  "an upgrade migrates documents and outbox rows, and sets an invalid document aside until a build %s",
  async (_what, laterStep, notes) => {
    const before = await reopen(buildOf(0));
    // Restored documents get no outbox row. The three rows checked below come from the change to
    // customer 1 and the inserts of 3 and 4, so customer 2 alone has nothing unsent.
    await before.customers.restore([customer("1", "a"), customer("2", "odd")]);
    // The outbox row now keeps "a" as its base while the document says "b", and the upgrade has to
    // migrate both.
    await before.customers.modify("1", (one) => ({ ...one, notes: "b" }));
    await before.customers.insert(customer("3", "odd"));
    await before.customers.insert(customer("4", "odd"));

    // The new version brings an index too, so one upgrade has to rewrite the documents and build
    // that index.
    const after = await reopen(
      buildOf(1, renotedTo(1), { indexes: [...(customers.indexes ?? []), ["deletedAt", "phone"]] }),
    );
    // Customers 2 and 3 became "unfit 1", which this build refuses, so they are absent from the
    // result.
    expect(await after.customers.getMany(["1", "2", "3"])).toMatchObject([{ id: "1", notes: "new b" }]);
    // Documents that are set aside count as handled too: three of these four were.
    expect(readUpgradeProgress()).toEqual([{ collection: "customers", status: "DONE", handled: 4, total: 4 }]);
    const { value: rows } = await after.transact("readonly", ["sync_state"], () => readRecords("sync_state"));
    expect(unsentOf(rows[0])?.base).toMatchObject({ notes: "new a" });
    // The unsent documents exist nowhere else, so they must be listed as refused.
    expect(rows.map((row) => wasDeadLettered(row["failureCode"] as string))).toEqual([false, true, true]);
    // Customer 4 is dismissed and 3 is not, so that the next upgrade meets both cases.
    expect(await dismissRefused(after, "customers|4")).toBe(true);
    const { value: found } = await after.transact("readonly", ["customers"], () =>
      readRecords("customers", { index: ["deletedAt", "phone"] }),
    );
    // The new index holds only customer 1, as the others have left the table.
    expect(found).toHaveLength(1);

    // This record is planted so that its absence after the next upgrade shows that customers will
    // be pulled anew.
    await after.transact("readwrite", [REPLICATION_TABLE], () =>
      putRecords(REPLICATION_TABLE, [{ id: "pull", collection: "customers" }]),
    );
    // With `passThrough`, customer 3 returns with "odd" and not "unfit 1": it is taken up again as
    // it was before the step that made it invalid.
    const later = await reopen(buildOf(2, laterStep));
    // Head office may have deleted the second meanwhile, so it is left to a new pull. The fourth was dismissed, and so
    // has been recorded again.
    expect(await later.customers.getMany(["1", "2", "3", "4"])).toMatchObject([{ id: "1" }, { id: "3", notes }]);
    const { value: pulls } = await later.transact("readonly", [REPLICATION_TABLE], () =>
      readRecords(REPLICATION_TABLE),
    );
    expect(pulls).toEqual([]);
    const { value: setAside } = await later.transact("readonly", [SET_ASIDE_TABLE], () => readRecords(SET_ASIDE_TABLE));
    // The dismissed customer stays set aside, since it was never sent and no pull could bring it
    // back.
    expect(setAside).toMatchObject([{ id: "customers|4" }]);
    // These are the rows of customers 1 and 3. The latter was refused before and now waits to be
    // sent again.
    expect((await later.sync_state.find().exec()).map(({ status }) => status)).toEqual(["pending", "pending"]);
  },
);

test("an upgrade between a restore and the first pull migrates the states by which an unsent write is recognised", async () => {
  const before = await reopen(buildOf(0));
  const states = { heldBefore: customer("1", "a"), sentBefore: customer("1", "b") };
  // The two states are nested in `_meta`, so a step applied only to the document itself would
  // leave them at "a" and "b".
  await before.customers.restore([{ ...customer("1", "unsent"), _meta: states }]);

  const after = await reopen(buildOf(1, renotedTo(1)));
  const { value: records } = await after.transact("readonly", ["customers"], () => readRecords("customers"));
  expect(documentNotesOf(records[0])).toMatchObject({ heldBefore: { notes: "new a" }, sentBefore: { notes: "new b" } });
});

test("a new local index is built over the stored documents, without a new schema version", async () => {
  const before = await reopen(buildOf(0));
  // 10:00 at +03:30 is 06:30 UTC, so customer 1 is the older one, although its text sorts after
  // "07:00". The query below finds it only if the index orders by instant.
  const instants = { 1: "2026-01-01T10:00:00+03:30", 2: "2026-01-01T07:00:00.000Z" };
  await before.customers.restore(
    Object.entries(instants).map(([id, createdAt]) => ({ ...customer(id, ""), createdAt })),
  );

  const phases: boolean[] = [];
  // Subscribed before reopening, because the progress is emptied again once the upgrade ends.
  const unsubscribe = subscribeUpgradeProgress(() =>
    phases.push(upgradeProgressSnapshot().some(({ isIndexing }) => isIndexing)),
  );
  const index = ["brandId", "createdAt"];
  const after = await reopen(buildOf(0, undefined, { indexes: [...(customers.indexes ?? []), index] }));
  unsubscribe();
  const oldest = after.customers.findOne({ selector: { brandId: "b" }, sort: { createdAt: "asc" } });
  expect(await oldest.exec()).toMatchObject({ id: "1", createdAt: instants[1] });
  expect(phases.slice(0, 2)).toEqual([true, false]);
});

test.each([
  [true, "open"],
  [false, "UPGRADE_STALLED"],
])("five minutes without progress (building an index: %s) end as %s", async (isIndexing, outcome) => {
  vi.useFakeTimers();
  const opening = watchUpgrades(new Promise((resolve) => setTimeout(() => resolve("open"), 300_000))).catch(String);
  // This must follow `watchUpgrades`, which clears the entries. The report counts as a step, so
  // the poll at 5 s resets the count and the twelfth quiet poll, at 65 s, reaches the one-minute
  // limit. While an index is being built the limit is an hour, and the opening finishes first.
  reportUpgrade({ collection: "customers", status: "RUNNING", handled: 0, total: 0, isIndexing });
  await vi.advanceTimersByTimeAsync(300_000);
  expect(await opening).toContain(outcome);
  vi.useRealTimers();
});

test("an upgrade that takes half a minute to read through each table does not count as stalled", async () => {
  await (await reopen(buildOf(0))).customers.insert(customer("c", "old"));
  // Only the intervals are faked, because the stall poll uses them. Other timers stay real, so
  // that the database's own work goes on.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  // The original is taken before the spy replaces it; otherwise the mock would call itself.
  const { getAllKeys } = Object.getOwnPropertyDescriptors(IDBObjectStore.prototype);
  const reading = vi.spyOn(IDBObjectStore.prototype, "getAllKeys").mockImplementation(function (this: IDBObjectStore) {
    // Thirty seconds are six polls, and twelve quiet polls in a row are a stall, so repeated
    // readings pass only if steps are noted between them.
    vi.advanceTimersByTime(30_000);
    return getAllKeys.value!.call(this);
  });
  const upgraded = await watchUpgrades(reopen(buildOf(1, renotedTo(1))));
  expect(await upgraded.customers.get("c")).toMatchObject({ notes: "new old" });
  reading.mockRestore();
  vi.useRealTimers();
});

test("an upgrade that fails leaves everything as it was, and has said before that the data opened", async () => {
  const before = await reopen(buildOf(0));
  await before.customers.restore([customer("1", "a")]);
  const failing = buildOf(1, () => {
    throw new Error("A mistake in a step.");
  });
  // Closed by hand, because the openings below bypass `reopen` in order to pass `onFound`.
  before.close();
  const onFound = vi.fn<() => Promise<void>>();
  await expect(openTillDatabase(new IndexedDbPort("upgrade"), failing, onFound)).rejects.toThrow(
    "A mistake in a step.",
  );
  // A step that throws is not reported as damage: the only call is the one made before the
  // upgrade.
  expect(onFound.mock.calls).toEqual([["whole"]]);
  // The browser meets damage that only an upgrade reads.
  const damaged = new IndexedDbPort("upgrade");
  const failure = appError("STORAGE_UNAVAILABLE", "The local database failed.", { isBrowserFailure: true });
  // Only the restructuring fails on this port. The data is therefore reported as whole first, and
  // as damaged once the browser's failure arrives.
  vi.spyOn(damaged, "restructure").mockRejectedValue(failure);
  await expect(openTillDatabase(damaged, failing, onFound)).rejects.toBe(failure);
  expect(onFound.mock.calls).toEqual([["whole"], ["whole"], ["damaged"]]);
  // This build would be refused if the stored version had been raised, so the opening proves that
  // the version was kept as well as the notes.
  expect(await (await reopen(buildOf(0))).customers.get("1")).toMatchObject({ notes: "a" });
});

test.each<[string, Model, string]>([
  [
    "a schema that changed without a new version",
    { ...buildOf(0), digests: { ...TILL_MODEL.digests, customers: "other" } },
    "DB6",
  ],
  ["a version without a migration step", buildOf(2), "COL12"],
  ["an older build", buildOf(-1), "DM5"],
])("%s is refused, and nothing is touched", async (_what, model, databaseCode) => {
  // Stores the present version with "digest 0". Against it, the first model differs in digest
  // alone, the second needs a step that nobody defined, and the third has a lower version.
  await reopen(buildOf(0));
  await expect(reopen(model)).rejects.toMatchObject({ params: { databaseCode, collection: "customers" } });
  // This succeeds only if the refused opening left the stored version and digest alone.
  await reopen(buildOf(0));
});

test("correcting the clock during an upgrade does not count as a stall", async () => {
  vi.useFakeTimers();
  const opening = watchUpgrades(new Promise((resolve) => setTimeout(() => resolve("open"), 20_000)));
  await vi.advanceTimersByTimeAsync(6000);
  // The clock jumps by a day, far beyond the one-minute limit, but only four polls fit into these
  // 20 s and twelve quiet ones are needed.
  vi.setSystemTime(Date.now() + 86_400_000);
  await vi.advanceTimersByTimeAsync(14_000);
  await expect(opening).resolves.toBe("open");
  vi.useRealTimers();
});
