/*
 * Times reads of a filled till database from inside the page, either alone or while payments are
 * being written. The database is opened once, when the module loads, and the timings share that
 * promise. Each read is looked up by name and resolves to a count, and the timing under writes
 * runs the plain timing beside its own loop. Both timings are put on the global object so that
 * they can be called from outside the module.
 */
import { firstValueFrom } from "rxjs";
import { COLLECTION_NAMES } from "#shared/constants/collections.ts";
import { ORDER_DETAIL_STATUSES } from "#shared/constants/garment-statuses.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { newId } from "#ui/db/ids.ts";
import { liveStorage } from "#ui/db/open/live-storage.ts";
import { DATABASE_NAME } from "#ui/db/open/startup-failure.ts";
import { readForBackup } from "#ui/db/outbox/backup.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { openTillDatabase, type TillDatabase } from "#ui/db/till-database.ts";

// For `tests/bench/large-shop.bench.ts`, which runs this inside the page of a till that holds the large shop.

const BY_AGE = ["brandId", "storeId", "status", "createdAt"] as const;

interface Shop {
  readonly database: TillDatabase;
  readonly branch: { readonly brandId: string; readonly storeId: string };
  readonly orderIds: readonly string[];
}

async function openShop(): Promise<Shop> {
  const database = await openTillDatabase(await liveStorage());
  // At most 5000 ids are kept, as many as the largest payments read asks for; a till with fewer
  // orders makes that read smaller.
  const orders = await database.orders.find({ index: ["clientOrderId"], limit: 5000 }).exec();
  if (!orders[0]) throw new Error("The till holds no orders.");
  // The first order decides the brand and the store that the reads are narrowed to.
  const { brandId, storeId } = orders[0];
  return { database, branch: { brandId, storeId }, orderIds: orders.map(({ id }) => id) };
}
/**
 * Kept as a promise: if opening fails, each timing rejects with the same error.
 */
const opening = openShop();

/** Each resolves to the number of documents that it found. */
type Read = (shop: Shop) => Promise<number>;
const lengthOf = ({ length }: readonly unknown[]) => length;

const newestGarments =
  (selector: object): Read =>
  ({ database, branch }) => {
    const query = {
      selector: { ...branch, ...selector },
      index: BY_AGE,
      sort: { createdAt: "desc" },
      limit: 400,
    } as const;
    // Takes the first result of the live query and then unsubscribes, so later changes to the
    // table are not counted.
    return firstValueFrom(database.order_details.find(query).$).then(lengthOf);
  };

const paymentsOf =
  (orders: number): Read =>
  ({ database, branch: { brandId }, orderIds }) =>
    database.payments
      .find({
        selector: { brandId, orderId: { $in: orderIds.slice(0, orders) } },
        index: ["brandId", "orderId", "paidAt"],
      })
      .exec()
      .then(lengthOf);

/**
 * Walks the index through IndexedDB directly, without the till's query layer, for comparison with
 * `newestDelivered`.
 */
const bareNewestDelivered: Read = ({ branch: { brandId, storeId } }) =>
  new Promise((resolve) => {
    const request = indexedDB.open(DATABASE_NAME);
    request.addEventListener("success", () => {
      const garments = request.result.transaction("order_details").objectStore("order_details");
      const prefix = [brandId, storeId, "delivered"];
      // In IndexedDB an array sorts after any string, number or date, so the prefix with `[]`
      // added lies above each delivered garment of this store, whatever its `createdAt`. Going
      // "prev" from there meets the newest first.
      const cursor = garments
        .index(`[${BY_AGE.join("+")}]`)
        .openCursor(IDBKeyRange.bound(prefix, [...prefix, []]), "prev");
      const found: unknown[] = [];
      cursor.addEventListener("success", () => {
        // `push` returns the new length, so the 400th garment ends the walk. With fewer garments
        // the cursor becomes null and the promise resolves to what was found.
        if (cursor.result && found.push(cursor.result.value) < 400) cursor.result.continue();
        else resolve(found.length);
      });
      // Closing waits for transactions that have already begun, so the cursor above still runs to
      // its end.
      request.result.close();
    });
  });

const READS = {
  bareNewestDelivered,
  newestDelivered: newestGarments({ status: "delivered" }),
  newestOfAnyStatus: newestGarments({ status: { $in: keysOf(ORDER_DETAIL_STATUSES) } }),
  newestDeliveredWithoutArtisan: newestGarments({ status: "delivered", designerId: { $exists: false } }),
  paymentsOf400: paymentsOf(400),
  paymentsOf401: paymentsOf(401),
  paymentsOf5000: paymentsOf(5000),
  // Reads nothing for three seconds, which gives `timeWritesDuring` a measure of writes with no
  // read beside them.
  nothing: () => new Promise((resolve) => setTimeout(() => resolve(0), 3000)),
  // `notes` is not part of the index, so the garments themselves have to be tested.
  everyGarment: ({ database, branch }) =>
    database.order_details
      .find({ selector: { ...branch, notes: "no such note" }, index: ["brandId", "storeId", "status"] })
      .exec()
      .then(lengthOf),
  everyTile: ({ database }) => database.tappe_tiles.find().exec().then(lengthOf),
  everyDesign: ({ database }) => database.garment_designs.find().exec().then(lengthOf),
  backup: ({ database }) =>
    readForBackup(database, COLLECTION_NAMES, async (source) => {
      // Pages are counted one at a time and not collected, so the count itself holds no copy of
      // the shop.
      let documents = 0;
      for (const name of COLLECTION_NAMES) for await (const page of source.pages(name)) documents += page.length;
      return documents;
    }),
} satisfies Record<string, Read>;
type ReadName = keyof typeof READS;

async function timeRead(name: ReadName) {
  const shop = await opening;
  // The clock starts after the shop is open, so `ms` leaves out the opening.
  const start = performance.now();
  const found = await READS[name](shop);
  return { ms: performance.now() - start, found };
}

/** Writes a payment every tenth of a second while the read runs, in a transaction that locks all the tables of a sale. */
async function timeWritesDuring(name: ReadName) {
  const { database, branch } = await opening;
  const read = { isRunning: true };
  // Not awaited here, so the writes run beside the read. `finally` clears the flag after a failure
  // too, which ends the loop and lets the error surface at the last `await`.
  const reading = timeRead(name).finally(() => (read.isRunning = false));
  const writes: number[] = [];
  let heapBytes = 0;
  while (read.isRunning) {
    // Taken before the wait, so that a blocked page counts as well: a timer 30 ms late and a write
    // of 20 ms are recorded as 50.
    const dueAt = performance.now() + 100;
    await new Promise((resolve) => setTimeout(resolve, 100));
    await database.write(
      ["orders", "order_details", "garment_designs", "stock_movements", "payments"],
      ({ payments }) => payments.insert(documentFor("payments", { id: newId(), ...branch })),
    );
    writes.push(performance.now() - dueAt);
    // `performance.memory` is specific to Chromium. The heap is sampled once after each write, so
    // a peak between two writes is missed.
    heapBytes = Math.max(
      heapBytes,
      (performance as unknown as { memory: { usedJSHeapSize: number } }).memory.usedJSHeapSize,
    );
  }
  return { ...(await reading), writes, heapBytes };
}

Object.assign(globalThis, { timeRead, timeWritesDuring });
