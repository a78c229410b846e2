import { IDBFactory, IDBKeyRange } from "fake-indexeddb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { TerminalDump } from "#shared/backup/dump.ts";
import { dumpTerminal } from "#ui/db/backup/dump.ts";
import { restoreTerminal } from "#ui/db/backup/restore.ts";
import { openDatabase } from "#ui/db/open/database.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { openTestTill } from "#ui/db/testing/till.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { standInForHost } from "#ui/testing/host.ts";

beforeEach(() => {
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

async function dumpOf(database: TillDatabase, onPiece: () => unknown = () => {}) {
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
  for (let at = 0; at < bytes.length; at += 7) yield bytes.subarray(at, at + 7);
}

const OPTIONS = { deviceId: "this till", onProgress: () => {} };

const storageNames = async () => (await indexedDB.databases()).map(({ name }) => name ?? "").sort();

test("a dump is the compact JSON of one moment, with the drafts and without outbox and sagas", async () => {
  const database = await filledTill();
  const late = documentFor("customers", { id: "late" });
  const dump = await dumpOf(database, () => database.customers.upsert(late));
  const names = dump.collections.map(({ name }) => name);

  expect(JSON.stringify(JSON.parse(dump.text))).toBe(dump.text);
  expect(dump.text).toMatch(
    /^{"name":"korvanest_pos","instanceToken":".{10}","collections":\[{"name":"\w+","schemaHash":"[^"]+","docs":\[/,
  );
  expect(database.collectionNames.filter((name) => !names.includes(name))).toEqual(["saga_executions", "sync_state"]);
  expect(dump.documentCounts).toMatchObject({ customers: 3, order_drafts: 1, orders: 0 });
  expect(dump.schemaHashes).toEqual(Object.fromEntries(dump.collections.map((one) => [one.name, one.schemaHash])));
  expect(dump.text).not.toContain('"late"');
});

test("a restore replaces everything, even when repeated, and leaves one database behind", async () => {
  const original = await dumpOf(await filledTill());
  for (const live of ["korvanest_pos_2", "korvanest_pos"]) {
    const replaced = await openDatabase();
    await replaced.customers.insert(documentFor("customers", { id: "after the backup" }));
    expect(await restoreTerminal(replaced, inPieces(original.text), OPTIONS)).toBe(6);
    expect(await storageNames()).toEqual([live, "korvanest_pos_live"]);

    const restored = await openDatabase();
    expect((await dumpOf(restored)).collections).toEqual(original.collections);
    expect(await restored.customers.get("c1")).toMatchObject({ name: AWKWARD });
    restored.close();
  }
});

test("a restore keeps this till's own device document, where the backup is older than the pairing", async () => {
  const { text } = await dumpOf(await filledTill());
  const live = await openDatabase();
  const own = documentFor("devices", { id: "this till" });
  expect(await live.devices.restore([own, documentFor("devices", { id: "another" })])).toMatchObject({ inserted: 2 });
  await restoreTerminal(live, inPieces(text), OPTIONS);

  const { devices } = await openDatabase();
  expect([await devices.get("this till"), await devices.get("another")]).toEqual([own, undefined]);
});

test("a restore never sets this till's numbers back", async () => {
  const { text } = await dumpOf(await filledTill());
  const counted = (orders: number, payments: number) =>
    documentFor("devices", { id: "T1", lastIssuedOrderNumber: orders, lastIssuedPaymentNumber: payments });
  const older = text.replace(/"lastIssuedOrderNumber":\d+/, '"lastIssuedOrderNumber":40');
  const live = await openDatabase();
  await live.devices.restore([counted(50, 7)]);
  await restoreTerminal(live, inPieces(older), { ...OPTIONS, deviceId: "T1" });
  const again = await openDatabase();
  expect(await again.devices.get("T1")).toMatchObject({ lastIssuedOrderNumber: 50, lastIssuedPaymentNumber: 7 });

  await again.devices.restore([counted(30, 8)]);
  await restoreTerminal(again, inPieces(older), { ...OPTIONS, deviceId: "T1" });
  const { devices } = await openDatabase();
  expect(await devices.get("T1")).toMatchObject({ lastIssuedOrderNumber: 40, lastIssuedPaymentNumber: 8 });
});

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

  expect(await storageNames()).toEqual(["korvanest_pos", "korvanest_pos_live"]);
  for (const database of [live, await openDatabase()]) {
    expect((await dumpOf(database)).documentCounts).toMatchObject({ customers: 1, brands: 0 });
    expect(await database.sync_state.get("customers|unsent")).toBeDefined();
  }
});
