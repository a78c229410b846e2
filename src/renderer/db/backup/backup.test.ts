/*
 * Exercises the dump of a till to JSON and its restore, against a fake IndexedDB that is replaced
 * before each test. Bytes travel seven at a time in both directions, to cut tokens and letters
 * apart. A restore puts its data into another storage, so the tests call `openDatabase` again
 * afterwards to see which data is live. Around that they check what becomes of the replaced
 * storage, of unsent work and of the till's own numbers, also when the storage fails halfway.
 */
import { IDBFactory, IDBKeyRange } from "fake-indexeddb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { TerminalDump } from "#shared/backup/dump.ts";
import { dumpTerminal } from "#ui/db/backup/dump.ts";
import { restoreReplaced, restoreTerminal, reviewReplaced } from "#ui/db/backup/restore.ts";
import { openDatabase } from "#ui/db/open/database.ts";
import { deleteReplacedStorage, liveStorage, replacedStorages } from "#ui/db/open/live-storage.ts";
import { wasComparedWithHeadOffice } from "#ui/db/replication/pull-state.ts";
import { IndexedDbPort } from "#ui/db/store/indexed-db-port.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { finishFirstPull } from "#ui/db/testing/first-pull.ts";
import { openTestTill } from "#ui/db/testing/till.ts";
import { openTillDatabase, type TillDatabase } from "#ui/db/till-database.ts";
import { standInForHost } from "#ui/testing/host.ts";

beforeEach(() => {
  // A new factory starts without databases, so nothing carries over from one test to the next.
  vi.stubGlobal("indexedDB", new IDBFactory());
  vi.stubGlobal("IDBKeyRange", IDBKeyRange);
  standInForHost({});
});
afterEach(() => void vi.unstubAllGlobals());

/** What parsers and piecewise decoding get wrong: a byte order mark, half a character, quotes and brackets. */
const AWKWARD = '\uFEFFمریم 🧵 \uD800 "]},\\';

async function filledTill() {
  const { database } = await openTestTill();
  for (const id of ["c1", "c2", "c3"]) await database.customers.insert(documentFor("customers", { id, name: AWKWARD }));
  await database.order_drafts.insert(documentFor("order_drafts", { id: "parked" }));
  return database;
}

/**
 * `onPiece` runs after a piece has been received, so a test can write to the database while the
 * dump is still under way.
 */
async function dumpOf(database: TillDatabase, onPiece: () => unknown = () => {}) {
  // One decoder serves the whole dump. With `stream` it holds back the bytes of an unfinished
  // letter until the next piece; a new decoder for each piece would yield replacement characters.
  const decoder = new TextDecoder();
  let text = "";
  const summary = await dumpTerminal(database, {
    pieceBytes: 7,
    onProgress: () => {},
    send: async (bytes) => {
      text += decoder.decode(bytes, { stream: true });
      await onPiece();
    },
  });
  return { ...summary, text, collections: (JSON.parse(text) as TerminalDump).collections };
}

/** Seven bytes at a time, so that every kind of token and letter is cut somewhere. */
async function* inPieces(text: string): AsyncGenerator<Uint8Array> {
  const bytes = new TextEncoder().encode(text);
  // `subarray` stops at the end of the bytes, so 16 bytes give pieces of 7, 7 and 2.
  for (let at = 0; at < bytes.length; at += 7) yield bytes.subarray(at, at + 7);
}

const BRANCH = { brandId: "brand", storeId: "store" };
/**
 * `deviceId` tells the restore which device document is this till's own.
 */
const OPTIONS = { terminal: { ...BRANCH, deviceId: "this till" }, onProgress: () => {} };

const storageNames = async () => (await indexedDB.databases()).map(({ name }) => name ?? "").sort();

test("a dump is the compact JSON of one moment, with the drafts and without outbox and sagas", async () => {
  const database = await filledTill();
  const late = documentFor("customers", { id: "late" });
  // This write repeats with the pieces, so it has to be an upsert: a second insert of the same id
  // would clash.
  const dump = await dumpOf(database, () => database.customers.upsert(late));
  const names = dump.collections.map(({ name }) => name);

  // Parsing and writing again gives the same text only if the dump has no spare whitespace.
  expect(JSON.stringify(JSON.parse(dump.text))).toBe(dump.text);
  expect(dump.text).toMatch(
    /^{"name":"korvanest_pos","instanceToken":".{10}","collections":\[{"name":"\w+","schemaHash":"[^"]+","docs":\[/,
  );
  // Lists what the dump leaves out, so a new collection that is missing from it fails here.
  expect(database.collectionNames.filter((name) => !names.includes(name))).toEqual(["saga_executions", "sync_state"]);
  expect(dump.documentCounts).toMatchObject({ customers: 3, order_drafts: 1, orders: 0 });
  expect(dump.schemaHashes).toEqual(Object.fromEntries(dump.collections.map((one) => [one.name, one.schemaHash])));
  // The customer was stored during the dump, yet the dump shows the moment at which it began.
  expect(dump.text).not.toContain('"late"');
});

test("a restore replaces everything, even when repeated, and leaves one database behind if head office has it all", async () => {
  const original = await dumpOf(await filledTill());
  // The live storage changes its name with a restore and returns to the first name with the next
  // one, so two rounds cover both directions.
  for (const live of ["korvanest_pos_2", "korvanest_pos"]) {
    const replaced = await openDatabase();
    // Once compared with head office and without unsent work, the replaced storage has nothing to
    // keep it, so a single database remains.
    await finishFirstPull(replaced, BRANCH);
    // `restore` does not mark the customer as unsent. With `insert`, the replaced storage would be
    // kept.
    await replaced.customers.restore([documentFor("customers", { id: "after the backup" })]);
    await replaced.order_drafts.remove("parked");
    expect(await restoreTerminal(replaced, inPieces(original.text), OPTIONS)).toBe(6);
    expect(await storageNames()).toEqual([live, "korvanest_pos_live"]);

    const restored = await openDatabase();
    expect((await dumpOf(restored)).collections).toEqual(original.collections);
    expect(await restored.customers.get("c1")).toMatchObject({ name: AWKWARD });
    restored.close();
  }
});

const UNSENT = documentFor("customers", { id: "unsent" });
/**
 * Both parts must be there: the `sync_state` row that marks the customer as still to be sent, and
 * the customer itself.
 */
const isUnsentHere = async (database: TillDatabase) =>
  (await database.sync_state.get("customers|unsent")) !== undefined &&
  (await database.customers.get("unsent")) !== undefined;

test("what a restore replaces is kept while head office lacks some of it, and can be brought back or deleted", async () => {
  const { text } = await dumpOf(await filledTill());
  const first = await openDatabase();
  await finishFirstPull(first, BRANCH);
  // An ordinary insert leaves a row in `sync_state`, and this is what keeps the storage after the
  // restore.
  await first.customers.insert(UNSENT);
  await restoreTerminal(first, inPieces(text), OPTIONS);

  const second = await openDatabase();
  expect(await isUnsentHere(second)).toBe(false);
  const [kept] = await replacedStorages();
  await restoreReplaced(second, kept?.name ?? "", OPTIONS.terminal);
  const third = await openDatabase();
  expect(await isUnsentHere(third)).toBe(true);
  // It may be behind head office.
  expect(await wasComparedWithHeadOffice(third, BRANCH)).toBe(false);

  // Nobody knows whether the customers of the backup are at head office, as it was never compared with it.
  const [uncompared, ...others] = await replacedStorages();
  // The storage that was brought back is live again and no longer counts as replaced. What remains
  // is the one that held the backup.
  expect(others).toEqual([]);
  await deleteReplacedStorage(uncompared?.name ?? "");
  expect(await storageNames()).toEqual(["korvanest_pos", "korvanest_pos_live"]);
  expect(await isUnsentHere(third)).toBe(true);
  third.close();
});

/** The same stamps as on `UNSENT`, as after two merges with the same state of head office. */
const OTHERWISE = { ...UNSENT, name: "another name" };

// The cases give a label, whether the replaced data should count as sent in the end, and the work
// done after the backup.
test.each<[string, boolean, (live: TillDatabase) => unknown]>([
  ["the same work was sent", true, () => {}],
  ["work came after the backup", false, (live) => live.customers.insert(documentFor("customers", { id: "later" }))],
  ["the same document was changed after the backup", false, (live) => live.customers.upsert(OTHERWISE)],
  [
    "an order was typed after the backup",
    false,
    (live) => live.order_drafts.insert(documentFor("order_drafts", { id: "parked", customerId: "unsent" })),
  ],
])(
  "replaced data stays, and counts as sent only if the restored data has sent all of it: %s",
  async (_, isSent, work) => {
    const live = await openDatabase();
    await finishFirstPull(live, BRANCH);
    await live.customers.insert(UNSENT);
    // The dump already holds the unsent customer but not the work that follows, so that work is
    // all the restored data can lack.
    const { text } = await dumpOf(live);
    await work(live);
    await restoreTerminal(live, inPieces(text), OPTIONS);

    const restored = await openDatabase();
    const review = async () => (await reviewReplaced(restored, OPTIONS.terminal)).map((one) => one.isSent ?? false);
    // Before the restored data has been compared with head office, nothing counts as sent.
    expect(await review()).toEqual([false]);
    await finishFirstPull(restored, BRANCH);
    expect(await review()).toEqual([isSent]);
    // What happens to the document afterwards changes nothing.
    await restored.customers.upsert({ ...UNSENT, name: "changed later" });
    expect(await review()).toEqual([isSent]);
    restored.close();
  },
);

const KNOWN = documentFor("customers", { id: "known" });

// The number is how many replaced storages should remain at the end. The function changes the
// backup before it is dumped.
test.each<[string, number, (backup: TillDatabase) => unknown]>([
  ["untouched, is deleted", 0, () => {}],
  // Nobody compares the edits, so both tries stay.
  ["with an unsent edit, is kept", 2, (backup) => backup.customers.upsert({ ...KNOWN, name: "edited" })],
  [
    "with a customer of its own, is kept",
    1,
    (backup) => backup.customers.insert(documentFor("customers", { id: "c" })),
  ],
  [
    "with a typed order of its own, is kept",
    1,
    (backup) => backup.order_drafts.insert(documentFor("order_drafts", { id: "d", customerId: "known" })),
  ],
])("once the data from before is back, a backup that was only tried, %s", async (_, kept, workOn) => {
  const { database: backup } = await openTestTill();
  const live = await openDatabase();
  // Both sides start with the same customer, and below with the same devices, so they differ just
  // by the unsent customer and by what `workOn` adds.
  for (const database of [backup, live]) await database.customers.restore([KNOWN]);
  await live.devices.restore(await backup.devices.find({}).exec());
  await live.customers.insert(UNSENT);
  await workOn(backup);
  const { text } = await dumpOf(backup);

  await restoreTerminal(live, inPieces(text), OPTIONS);
  // Remembers the storage from before the first try, since later restores add others to the list.
  const [before] = await replacedStorages();
  // A second try replaces the first, which holds the same.
  await restoreTerminal(await openDatabase(), inPieces(text), OPTIONS);
  await restoreReplaced(await openDatabase(), before?.name ?? "", OPTIONS.terminal);
  expect(await replacedStorages()).toHaveLength(kept);
});

// Both ways of restoring go through the same cuts. The second one ignores the pieces it is handed.
test.each([
  ["from a file", restoreTerminal],
  ["of what an earlier one replaced", restoreReplacedFirst],
])(
  "a restore %s that is cut off at any step leaves the old or the new data live, and no unsent work is lost",
  async (_, restore) => {
    const { text } = await dumpOf(await filledTill());
    const outcomes: string[] = [];
    // Every round starts afresh and lets one more step through than the last, until a restore gets
    // to its end before the power goes.
    for (let steps = 1; outcomes.at(-1) !== "finished"; steps++) {
      vi.stubGlobal("indexedDB", new IDBFactory());
      const first = await openDatabase();
      await first.customers.insert(documentFor("customers", { id: "first" }));
      // This restore still has power. It leaves a replaced storage with the unsent customer
      // "first", which the second variant needs and neither may lose.
      await restoreTerminal(first, inPieces(text), OPTIONS);
      const second = await openDatabase();
      await second.customers.insert(documentFor("customers", { id: "second" }));

      // The cut begins after the preparations, so the steps counted are those of the restore under
      // test.
      const power = cutPowerAfter(steps);
      const isReportedAsDone = await restore(second, inPieces(text), OPTIONS).then(
        () => true,
        () => false,
      );
      second.close();
      const isFinished = !power.isOut();
      // The storage must work again before the next `openDatabase`, which plays the restart of the
      // program.
      power.restore();

      const started = await openDatabase();
      // The customer "second" exists in neither the file nor the earlier storage, so finding it
      // live means that the old data is still in use.
      const isOld = (await started.customers.get("second")) !== undefined;
      started.close();
      // Compared as a full list, so a customer that turned up in two storages would fail as well
      // as a lost one.
      expect(await unsentAnywhere()).toEqual(["first", "second"]);
      // A restore may report success just when the new data is live, even if the power went during
      // the cleanup.
      expect(isReportedAsDone).toBe(!isOld);
      outcomes.push(isFinished ? "finished" : isOld ? "old" : "new");
    }
    // A set keeps the order of first appearance: early cuts leave the old data, later ones the
    // new, and at last nothing is cut.
    expect([...new Set(outcomes)]).toEqual(["old", "new", "finished"]);
  },
);

async function restoreReplacedFirst(live: TillDatabase): Promise<void> {
  const [first] = await replacedStorages();
  await restoreReplaced(live, first?.name ?? "", OPTIONS.terminal);
}

/** The unsent customers of the live database and of those that were replaced. */
async function unsentAnywhere(): Promise<readonly string[]> {
  // Reads the storages directly, because `openDatabase` would show the live one alone.
  const ports = [await liveStorage(), ...(await replacedStorages()).map(({ name }) => new IndexedDbPort(name))];
  const ids = await Promise.all(
    ports.map(async (port) => {
      const database = await openTillDatabase(port);
      const rows = await database.sync_state.find({}).exec();
      database.close();
      return rows.map(({ documentId }) => documentId);
    }),
  );
  return ids.flat().sort();
}

/** Lets so many steps of the storage happen. Every later one fails, as if the program were gone. */
function cutPowerAfter(steps: number) {
  // With 2 steps, two calls pass and bring this to 0; the third fails and makes it -1. Below zero
  // therefore means that a step was really refused, not merely that the last one was used up.
  let left = steps;
  const cut = (["open", "restructure", "run", "destroy"] as const).map((name) => {
    // Patching the prototype reaches ports that are already open as well as those that the restore
    // creates.
    const original = IndexedDbPort.prototype[name] as (...input: unknown[]) => Promise<unknown>;
    return vi.spyOn(IndexedDbPort.prototype, name).mockImplementation(function (this: unknown, ...input: unknown[]) {
      return left-- > 0 ? original.apply(this, input) : Promise.reject(new Error("The power is out."));
    } as never);
  });
  return { isOut: () => left < 0, restore: () => cut.forEach((one) => one.mockRestore()) };
}

test("a restore keeps this till's own device document, where the backup is older than the pairing", async () => {
  const { text } = await dumpOf(await filledTill());
  const live = await openDatabase();
  const own = documentFor("devices", { id: "this till" });
  expect(await live.devices.restore([own, documentFor("devices", { id: "another" })])).toMatchObject({ inserted: 2 });
  await restoreTerminal(live, inPieces(text), OPTIONS);

  const { devices } = await openDatabase();
  // This till's document survives although the backup lacks it. The other device goes, as a
  // restore replaces the rest.
  expect([await devices.get("this till"), await devices.get("another")]).toEqual([own, undefined]);
});

test("a restore never sets this till's numbers back", async () => {
  const { text } = await dumpOf(await filledTill());
  const counted = (orders: number, payments: number) =>
    documentFor("devices", { id: "T1", lastIssuedOrderNumber: orders, lastIssuedPaymentNumber: payments });
  // Gives the backup a definite order number, 40, which is lower than the live 50 in the first
  // round and higher than the live 30 in the second.
  const older = text.replace(/"lastIssuedOrderNumber":\d+/, '"lastIssuedOrderNumber":40');
  const live = await openDatabase();
  await live.devices.restore([counted(50, 7)]);
  await restoreTerminal(live, inPieces(older), { ...OPTIONS, terminal: { deviceId: "T1" } });
  const again = await openDatabase();
  expect(await again.devices.get("T1")).toMatchObject({ lastIssuedOrderNumber: 50, lastIssuedPaymentNumber: 7 });

  // Now the backup is ahead for orders and the till for payments. The expected 40 and 8 show that
  // the higher value is taken for either number separately.
  await again.devices.restore([counted(30, 8)]);
  await restoreTerminal(again, inPieces(older), { ...OPTIONS, terminal: { deviceId: "T1" } });
  const { devices } = await openDatabase();
  expect(await devices.get("T1")).toMatchObject({ lastIssuedOrderNumber: 40, lastIssuedPaymentNumber: 8 });
});

// The cases give a label, a way to spoil the text and the expected message. In the last one `$&`
// puts the matched id back and adds a strange field behind it, to c2 and c3 but not c1, hence 2 of
// 3.
test.each<[string, (text: string) => string, string]>([
  ["is cut short", (text) => text.slice(0, -1), "incomplete or damaged"],
  ["is JSON but no dump", () => "{}", "incomplete or damaged"],
  [
    "holds a strange collection",
    (text) => text.replace('"name":"order_drafts"', '"name":"close"'),
    "This backup contains a 'close' collection, which this build does not have.",
  ],
  [
    "holds unfit documents",
    (text) => text.replaceAll(/"id":"c[23]"/g, '$&,"strange":1'),
    "2 of 3 documents in 'customers' were refused by the local database, so this restore is incomplete. " +
      "The first refusal was on 'c2' (status 422).",
  ],
])("a dump that %s leaves the live database as it is", async (_, spoil, message) => {
  const { text } = await dumpOf(await filledTill());
  const live = await openDatabase();
  await live.customers.insert(documentFor("customers", { id: "unsent" }));
  await expect(restoreTerminal(live, inPieces(spoil(text)), OPTIONS)).rejects.toThrow(message);

  // No half-filled storage is left behind by the failed restore.
  expect(await storageNames()).toEqual(["korvanest_pos", "korvanest_pos_live"]);
  // Checks the handle from before the failure too, as the till goes on working with it.
  for (const database of [live, await openDatabase()]) {
    // The dump held three customers, so a count of one shows that none of them got in.
    expect((await dumpOf(database)).documentCounts).toMatchObject({ customers: 1, brands: 0 });
    expect(await database.sync_state.get("customers|unsent")).toBeDefined();
  }
});
