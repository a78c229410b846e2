/*
 * Times the till's database against plain IndexedDB doing comparable work, for opening, writing,
 * reading the newest orders and a first replication. `fill` has to run first, because the opening
 * and reading figures need its 50,000 orders on disk. `replicate` uses two databases of its own
 * and leaves the filled one alone. The functions are put on the global object at the end, where a
 * caller outside the module can reach them.
 */
import type { Documents } from "#shared/registry/schemas.ts";
import { openDatabase } from "#ui/db/open/database.ts";
import { DATABASE_NAME } from "#ui/db/open/startup-failure.ts";
import { ReplicationLifecycle } from "#ui/db/replication/lifecycle.ts";
import { IndexedDbPort } from "#ui/db/store/indexed-db-port.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { openTillDatabase, type TillDatabase } from "#ui/db/till-database.ts";
import { timed } from "./timed.ts";

/*
 * What the till's store costs, each figure beside its floor: bare IndexedDB that reads and writes the same. For
 * `tests/bench/store.bench.ts`.
 */
const ORDERS = 50_000;
const PAGE = 50;
const BY_DATE = ["brandId", "storeId", "createdAt"] as const;

/**
 * Padded to a fixed 26 characters, so that ids sort as text in the order of their numbers.
 */
const idOf = (at: number) => `01J${String(at).padStart(23, "0")}`;

/** As large as an order of a shop. */
const orderAt = (at: number): Documents["orders"] => {
  // Each order is one minute younger than the one before, so the highest numbers are the newest.
  const createdAt = new Date(1.7e12 + at * 60_000).toISOString();
  return documentFor("orders", {
    id: idOf(at),
    createdAt,
    updatedAt: createdAt,
    version: 1,
    brandId: "brand",
    storeId: "store",
    clientOrderId: idOf(at),
    customerId: `customer-${at % 3000}`,
    customerName: "Maryam Tavakoli",
    orderNumber: (at % 999_999) + 1,
    notes: "To be fetched by her sister, who pays the rest. ".repeat(6),
  });
};

const ordersFrom = (start: number, count: number) => Array.from({ length: count }, (_, at) => orderAt(start + at));

async function fill(): Promise<void> {
  const database = await openDatabase();
  // Fifty batches of 1000, so that the 50,000 orders are never built at once.
  for (let at = 0; at < ORDERS; at += 1000) await database.orders.restore(ordersFrom(at, 1000));
  database.close();
}

// ── Opening, in a browser that has just started ──────────────────────────────

const openOurs = () => timed(openDatabase);

/**
 * Opens without a version, so it takes the database as it is. It relies on the stores and the
 * index having been created by an earlier open.
 */
const openBare = () =>
  timed(async () => {
    const database = await openRaw(DATABASE_NAME);
    const transaction = database.transaction(["$schemas", "saga_executions"]);
    await Promise.all([
      done(transaction.objectStore("$schemas").getAll()),
      done(transaction.objectStore("saga_executions").index("[state+startedAt]").getAll()),
    ]);
  });

// ── Reading and writing ──────────────────────────────────────────────────────

async function use() {
  const database = await openDatabase();
  const raw = await openRaw(DATABASE_NAME);
  const figures = {
    write: [] as number[],
    bareWrite: [] as number[],
    first: [] as number[],
    bareFirst: [] as number[],
    after: [] as number[],
  };
  for (let round = 0; round < 150; round++) {
    const id = idOf(round * 7);
    // The bare write takes the neighbour of our document: multiples of 7 here plus 1, so 0 and 1,
    // then 7 and 8. Neither side ever writes a document that the other has touched.
    figures.bareWrite.push(await timed(() => writeBare(raw, idOf(round * 7 + 1), round)));
    figures.write.push(await timed(() => database.orders.modify(id, (order) => ({ ...order, notes: `${round}` }))));
  }
  for (let round = 0; round < 30; round++) {
    figures.bareFirst.push(await timed(() => newestBare(raw)));
    const { first, after } = await newestLive(database, round);
    figures.first.push(first);
    figures.after.push(after);
  }
  return figures;
}

/** What a write of ours reads and writes: the document, and its outbox row with the state before. */
function writeBare(database: IDBDatabase, id: string, round: number): Promise<void> {
  // Strict durability asks for the data to reach the disk before the transaction completes.
  const transaction = database.transaction(["orders", "sync_state"], "readwrite", { durability: "strict" });
  const [orders, rows] = [transaction.objectStore("orders"), transaction.objectStore("sync_state")];
  const order = orders.get(id);
  const row = rows.get(`orders|${id}`);
  // Requests of one transaction succeed in the order they were made, so `order.result` is there
  // once the later `row` has succeeded.
  row.onsuccess = () => {
    const before = order.result as object;
    const updatedAt = new Date().toISOString();
    orders.put({ ...before, notes: `${round}` });
    rows.put({
      id: `orders|${id}`,
      collectionName: "orders",
      documentId: id,
      status: "pending",
      updatedAt,
      attempts: 0,
      before,
    });
    // Commits at once, without waiting for the events of the two puts.
    transaction.commit();
  };
  return finished(transaction);
}

function newestBare(database: IDBDatabase): Promise<void> {
  const index = database
    .transaction("orders")
    .objectStore("orders")
    .index(`[${BY_DATE.join("+")}]`);
  // An array sorts after any string as a key, so the empty one closes the range behind every
  // `createdAt` of this store. "prev" then starts at the newest.
  const cursor = index.openCursor(IDBKeyRange.bound(["brand", "store"], ["brand", "store", []]), "prev");
  let count = 0;
  return new Promise((resolve) => {
    cursor.onsuccess = () => {
      // The first record counts as 1 and the fiftieth ends the walk, so exactly a page is read if
      // there are that many.
      if (cursor.result && ++count < PAGE) cursor.result.continue();
      else resolve();
    };
  });
}

/** The newest orders as a screen follows them: until they are there, and from a write until it shows. */
async function newestLive(database: TillDatabase, round: number) {
  const newest = database.orders.find({
    selector: { brandId: "brand", storeId: "store" },
    index: BY_DATE,
    sort: { createdAt: "desc" },
    limit: PAGE,
  });
  let onAnswer = () => {};
  const answer = () => new Promise<void>((resolve) => (onAnswer = resolve));
  const start = performance.now();
  const firstAnswer = answer();
  // Calls through the variable and not a fixed resolver, so that a later `answer()` can wait for a
  // later result.
  const subscription = newest.$.subscribe(() => onAnswer());
  await firstAnswer;
  const first = performance.now() - start;
  // Armed before the write, so that its answer cannot slip past.
  const next = answer();
  const after = await timed(async () => {
    // Rounds 0 to 29 change orders 49,999 down to 49,970. These are among the newest fifty, so
    // each write must show in the followed result.
    void database.orders.modify(idOf(ORDERS - 1 - round), (order) => ({ ...order, notes: "Changed" }));
    await next;
  });
  subscription.unsubscribe();
  return { first, after };
}

// ── The first replication ────────────────────────────────────────────────────

/** Pages as they come over the bridge: fresh objects every time. */
const pageAt = (orders: readonly Readonly<Record<string, unknown>>[], at: number) =>
  structuredClone(orders.slice(at, at + PAGE));

async function replicate() {
  // Replicated documents have a deletion flag, which stored ones lack.
  const orders = ordersFrom(0, ORDERS).map((order) => ({ ...order, _deleted: false }));
  const longTasks: number[] = [];
  const observer = new PerformanceObserver((list) =>
    longTasks.push(...list.getEntries().map(({ duration }) => duration)),
  );
  const ours = await openTillDatabase(new IndexedDbPort("bench-ours"));
  // Opened by the till's code once, so that the bare database has the same stores and indexes,
  // then closed and opened raw.
  const bare = await openTillDatabase(new IndexedDbPort("bench-bare"));
  bare.close();
  const raw = await openRaw("bench-bare");

  const bareMs = await timed(async () => {
    for (let at = 0; at < ORDERS; at += PAGE) await storeBare(raw, pageAt(orders, at), at);
  });
  // Observes only from here on, so the long tasks of the bare run are not counted as ours.
  observer.observe({ entryTypes: ["longtask"] });
  const ms = await timed(() => pullAll(ours, (at) => pageAt(orders, at)));
  observer.disconnect();
  return { ms, bareMs, longTasks };
}

function storeBare(
  database: IDBDatabase,
  page: readonly { _deleted?: boolean; id?: string }[],
  at: number,
): Promise<void> {
  const transaction = database.transaction(["orders", "sync_state", "$replication"], "readwrite", {
    durability: "strict",
  });
  const orders = transaction.objectStore("orders");
  // The results are not used: a replication has to look up what is stored before it overwrites it,
  // and the floor pays for the same reads.
  for (const { id } of page) orders.get(id as string);
  for (const { _deleted, ...order } of page) orders.put(order);
  // The checkpoint is in the same transaction as the page, so neither can be stored without the
  // other.
  transaction.objectStore("$replication").put({ id: "orders", checkpoint: { updatedAt: String(at), id: "x" } });
  transaction.commit();
  return finished(transaction);
}

async function pullAll(
  database: TillDatabase,
  page: (at: number) => readonly Readonly<Record<string, unknown>>[],
): Promise<void> {
  const replication = new ReplicationLifecycle(
    {
      syncClient: {
        // The checkpoint's `updatedAt` has the position as text: none means 0, then "50", "100"
        // and so on. Past the last order the page is empty and the position stands still.
        pull: async ({ checkpoint }) => {
          const at = Number(checkpoint?.updatedAt ?? 0);
          const documents = page(at);
          return { documents, checkpoint: { updatedAt: String(at + documents.length), id: "x" } };
        },
        // Accepts whatever is pushed, so that no conflict adds to the time.
        push: async () => ({ conflicts: [], rejected: [] }),
      },
      start: async () => ({ ok: true, value: { state: "online", since: new Date().toISOString() } }),
      stop: async () => {},
      onEvent: () => () => {},
      onStatus: () => () => {},
    },
    ["orders"],
  );
  await replication.start(database, { brandId: "brand", storeId: "store" });
  await new Promise<void>((resolve) => {
    replication.status.subscribe(() => {
      // Only "orders" is replicated, so one ready collection means that the pull is through.
      if (replication.status.current.ready.size > 0) resolve();
    });
  });
}

// ── Bare IndexedDB ───────────────────────────────────────────────────────────

const done = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.addEventListener("success", () => resolve(request.result));
    request.addEventListener("error", () => reject(request.error));
  });
const openRaw = (name: string): Promise<IDBDatabase> => done(indexedDB.open(name));
/**
 * Waits for the whole transaction, as a successful request alone does not mean that its data was
 * committed.
 */
const finished = (transaction: IDBTransaction): Promise<void> =>
  new Promise((resolve, reject) => {
    transaction.addEventListener("complete", () => resolve());
    transaction.addEventListener("abort", () => reject(transaction.error));
  });

Object.assign(globalThis, { fill, openOurs, openBare, use, replicate });
