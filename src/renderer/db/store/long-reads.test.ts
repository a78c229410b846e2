/*
 * Checks that reads too long for one transaction stay correct and cheap. The shared block runs
 * against real IndexedDB code and an in-memory port, with 900 garments whose expected results
 * follow from their numbers. Before each test the port's `run` is wrapped, so that each read-only
 * transaction reports how many records it returned and then calls a hook through which a test can
 * write between pages. The last two tests need neither the garments nor the wrapper, and open
 * databases of their own.
 */
import "fake-indexeddb/auto";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { Documents } from "#shared/registry/schemas.ts";
import { type BackupSource, readForBackup } from "#ui/db/outbox/backup.ts";
import { IndexedDbPort } from "#ui/db/store/indexed-db-port.ts";
import type { StoragePort, Steps } from "#ui/db/store/port.ts";
import type { Query } from "#ui/db/store/query.ts";
import { deleteRecords } from "#ui/db/store/requests.ts";
import { readFromBothEnds } from "#ui/db/store/table-pages.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase, type TillDatabase } from "#ui/db/till-database.ts";

type Garment = Documents["order_details"];

const BRANCH = { brandId: "b", storeId: "s" };
const BY_STATUS = ["brandId", "storeId", "status"] as const;
const BY_AGE = [...BY_STATUS, "createdAt"] as const;
/**
 * `Date.UTC` carries surplus minutes into hours, so garment 899, with minute 128, is created at
 * 02:08. ISO strings of this form sort by time.
 */
const at = (minute: number) => new Date(Date.UTC(2026, 0, 1, 0, minute)).toISOString();
/**
 * The padding makes string order equal numeric order, which the sorted expectations below rely on.
 */
const idOf = (n: number) => String(n).padStart(4, "0");
const ids = (documents: readonly { readonly id: string }[]) => documents.map(({ id }) => id);

/** Seven share each instant, so that pages end among equal keys. One in ten is pending, one in five is on a shelf. */
const garment = (n: number) =>
  documentFor("order_details", {
    id: idOf(n),
    ...BRANCH,
    orderId: `order ${n}`,
    createdAt: at(Math.floor(n / 7)),
    status: n % 10 === 0 ? "pending" : "delivered",
    ...(n % 5 === 1 && { shelfId: "shelf" }),
  });
/**
 * Position equals number, so a slice is also a range of ids. There are 90 pending and 810
 * delivered garments, and all 180 on a shelf are delivered.
 */
const GARMENTS = Array.from({ length: 900 }, (_, n) => garment(n));
const isDelivered = ({ status }: Garment) => status === "delivered";

describe.each<[string, () => StoragePort]>([
  ["IndexedDB", () => new IndexedDbPort("long reads")],
  ["memory", () => new MemoryPort()],
])("on %s", { timeout: 60_000 }, (_name, createPort) => {
  let db: TillDatabase;
  /** How many records each read transaction returned. */
  let pages: number[];
  // Runs when a read-only transaction settles. The wrapper looks it up as the transaction starts,
  // so set it before the read.
  let afterPage: () => void;

  // Relays each request and its answer unchanged, and adds one entry to `pages` when the
  // transaction's steps are done.
  function* counted<T>(steps: Steps<T>): Steps<T> {
    let records = 0;
    let step = steps.next();
    while (!step.done) {
      const answer = yield step.value;
      // An answer holds one result per request, and a result may itself be a list, so one level is
      // flattened before counting.
      records += (answer as unknown[]).flat().length;
      step = steps.next(answer);
    }
    pages.push(records);
    return step.value;
  }
  const recordsRead = () => pages.reduce((sum, records) => sum + records, 0);

  beforeEach(async () => {
    const port = createPort();
    db = await openTillDatabase(port);
    await db.order_details.restore(GARMENTS);
    // Taken after the garments are restored, so that opening and filling the database are not
    // counted.
    const run = port.run.bind(port);
    [pages, afterPage] = [[], () => {}];
    port.run = (mode, tables, start) =>
      mode === "readonly" ? run(mode, tables, () => counted(start())).finally(afterPage) : run(mode, tables, start);
  }, 60_000);
  // Each IndexedDB port uses the same database name, so the next test would otherwise find these
  // documents.
  afterEach(() => db.remove());

  test("a read from both ends visits each record once, wherever the two meet", async () => {
    // The counts must fall, because each pass deletes from what the previous one left.
    for (const count of [900, 129, 128, 65, 64, 1, 0]) {
      await db.change(["order_details"], () => deleteRecords("order_details", ids(GARMENTS.slice(count))));
      const visited: string[] = [];
      await readFromBothEnds(db, "order_details", (records) => {
        visited.push(...ids(records));
        return true;
      });
      // Sorting hides the order of the visits but not a repeated or skipped record, since either
      // changes the list.
      expect(visited.sort()).toEqual(ids(GARMENTS.slice(0, count)));
    }
  });

  test("each kind of read returns the right documents, in small pages, and reads little else", async () => {
    const newest = { index: BY_AGE, sort: { createdAt: "desc" } } as const;
    const delivered = { ...BRANCH, status: "delivered" } as const;
    // The last number caps the records read over all pages. For the 30 newest garments on a shelf,
    // the matches run from 896 down to 751. Delivered garments from 899 to 751 number 135, so a
    // cap of 200 allows some read-ahead but no scan of all 810.
    const cases: readonly [Query<"order_details">, readonly Garment[], mostRecordsRead: number][] = [
      [{ index: BY_STATUS, selector: delivered }, GARMENTS.filter(isDelivered), 810],
      [{ ...newest, selector: delivered, limit: 200 }, GARMENTS.filter(isDelivered).reverse().slice(0, 200), 200],
      [
        { ...newest, selector: { ...BRANCH, status: { $in: ["pending", "delivered"] } }, limit: 150 },
        GARMENTS.toReversed().slice(0, 150),
        350,
      ],
      [
        { ...newest, selector: { ...delivered, shelfId: { $exists: true } }, limit: 30 },
        GARMENTS.filter(({ shelfId }) => shelfId)
          .reverse()
          .slice(0, 30),
        200,
      ],
      [
        {
          index: BY_AGE,
          selector: { ...delivered, shelfId: { $exists: false } },
          sort: { createdAt: "asc" },
          limit: 3,
        },
        [2, 3, 4].map(garment),
        140,
      ],
      [
        {
          index: ["orderId", "detailNumber"],
          selector: { orderId: { $in: GARMENTS.slice(0, 401).map((one) => one.orderId) } },
        },
        GARMENTS.slice(0, 401),
        401,
      ],
      [{ index: BY_STATUS, selector: { id: { $in: ids(GARMENTS.slice(0, 401)) } } }, GARMENTS.slice(0, 401), 401],
    ];
    for (const [query, expected, mostRecordsRead] of cases) {
      pages = [];
      expect(ids(await db.order_details.find(query).exec())).toEqual(ids(expected));
      expect(recordsRead()).toBeLessThanOrEqual(mostRecordsRead);
      // No single transaction may hold writers up for long: the queries for 401 documents need at
      // least three.
      expect(Math.max(...pages)).toBeLessThanOrEqual(200);
    }
    expect(await db.order_details.findKeys({ index: BY_STATUS, selector: delivered })).toHaveLength(810);
  });

  test("writes get in between the pages, and the result includes them", async () => {
    afterPage = () => {
      // Disarms the hook first, so that later pages do not repeat the writes.
      afterPage = () => {};
      // "cancelled" sorts before "delivered", so this garment moves to the front of the index and
      // must not appear twice.
      void db.order_details.modify(idOf(1), (one) => ({ ...one, status: "cancelled" }));
      // Moves from the part that is still to be read into the part that was read.
      void db.order_details.modify(idOf(899), (one) => ({ ...one, status: "cancelled" }));
      // One removal leaves 899 of the 900 garments.
      void db.order_details.remove(idOf(2));
    };
    const found = await db.order_details.find({ index: BY_STATUS, selector: BRANCH }).exec();
    expect(found).toHaveLength(899);
    expect(ids(found.filter(({ status }) => status === "cancelled"))).toEqual([idOf(1), idOf(899)]);
  });

  test("a live read stops when nobody listens", async () => {
    db.order_details.find({ index: BY_STATUS, selector: BRANCH }).$.subscribe().unsubscribe();
    await db.order_details.getMany(ids(GARMENTS));
    // `getMany` accounts for 900. The rest leaves room for a page that was under way when the
    // subscription ended; a read that carried on would add up to 900.
    expect(recordsRead()).toBeLessThanOrEqual(900 + 128);
  });

  test("a backup sees one moment, whatever is written while it reads", async () => {
    const readAll = async (source: BackupSource) => {
      const documents = [];
      for await (const page of source.pages("order_details")) {
        documents.push(...page);
        const n = documents.length;
        // Changes garments on both sides of the current count. After 100 documents, for instance,
        // it removes 0105 and 0095 and adds "0101 new". None of this may show in the backup.
        await db.write(["order_details"], function* ({ order_details }) {
          yield* order_details.upsert({ ...garment(899), notes: `After ${n}` });
          yield* order_details.remove(idOf(n + 5));
          yield* order_details.remove(idOf(n - 5));
          yield* order_details.insert({ ...garment(n), id: `${idOf(n + 1)} new` });
        });
      }
      return {
        documents: documents.sort((a, b) => a.id.localeCompare(b.id)),
        count: await source.count("order_details"),
      };
    };
    expect(await readForBackup(db, ["order_details"], readAll)).toEqual({ documents: GARMENTS, count: 900 });
    // Proves that the writes were committed during the backup; otherwise the comparison above
    // would show nothing.
    expect(await db.order_details.get(idOf(899))).toHaveProperty("notes");
  });
});

test("a backup waits for a saga that is half done, and gives up on one that was interrupted", async () => {
  vi.useFakeTimers();
  const db = await openTillDatabase(new MemoryPort());
  const run = documentFor("saga_executions", { id: "run", state: "executing", completedStepIds: ["first"] });
  const countOrders = () => readForBackup(db, ["orders"], (source) => source.count("orders"));
  await db.saga_executions.insert(run);
  // The handler is attached at once, because the rejection arrives while the timers advance,
  // before anything awaits it.
  const interrupted = countOrders().catch((error: unknown) => error);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await interrupted).toMatchObject({ code: "STORAGE_UNAVAILABLE" });

  const waiting = countOrders();
  await vi.advanceTimersByTimeAsync(100);
  // The count must include this order, which shows that the backup did not start before the saga
  // was completed.
  await db.orders.insert(documentFor("orders", { id: "last step" }));
  await db.saga_executions.upsert({ ...run, state: "completed" });
  // The clock stands still from here, so the saga's completion has to end the wait, not a timer.
  expect(await waiting).toBe(1);
  vi.useRealTimers();
});

test("no local index silently leaves documents out", async () => {
  const { orders } = await openTillDatabase(new MemoryPort());
  const index = ["brandId", "storeId", "createdAt", "cancelledAt"] as const;
  // `find` itself throws, before anything is read. Asking for `cancelledAt`, as below, makes the
  // same index acceptable.
  expect(() => orders.find({ selector: BRANCH, index })).toThrow(/cancelledAt is absent from some documents/);
  expect(await orders.find({ selector: { ...BRANCH, cancelledAt: { $exists: true } }, index }).exec()).toEqual([]);
});
