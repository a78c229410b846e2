import "fake-indexeddb/auto";
import { forceCloseDatabase, IDBFactory } from "fake-indexeddb";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { IndexedDbPort } from "#ui/db/store/indexed-db-port.ts";
import type { StoragePort, Steps } from "#ui/db/store/port.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase, type TillDatabase } from "#ui/db/till-database.ts";
import { standInForHost } from "#ui/testing/host.ts";

const PORTS: readonly (readonly [string, () => StoragePort])[] = [
  ["IndexedDB", () => new IndexedDbPort("test")],
  ["memory", () => new MemoryPort()],
];

const order = (id: string, fields: object = {}) =>
  documentFor("orders", { id, brandId: "b", storeId: "s", customerId: "c", ...fields });
const at = (minute: number) => new Date(Date.UTC(2026, 0, 1, 0, minute)).toISOString();
const ids = (documents: readonly { readonly id: string }[] | undefined) => documents?.map(({ id }) => id).join(" ");

describe.each(PORTS)("on %s", (_name, createPort) => {
  let db: TillDatabase;
  beforeEach(async () => {
    db = await openTillDatabase(createPort());
  });
  afterEach(() => db.remove());

  const newest = (limit: number) =>
    db.orders.find({
      selector: { brandId: "b", storeId: "s" },
      index: ["brandId", "storeId", "createdAt"],
      sort: { createdAt: "desc" },
      limit,
    });

  test("a document is stored with its defaults, refused when invalid, and never half-written", async () => {
    const { version: _version, ...given } = order("1", { notes: undefined });
    const stored = await db.orders.insert(given);
    expect(stored).toEqual(await db.orders.get("1"));
    expect(stored).toMatchObject({ version: 1 });
    expect(stored).not.toHaveProperty("notes");

    await expect(db.orders.insert(order("1"))).rejects.toMatchObject({ code: "WRITE_CONFLICT" });
    await expect(db.orders.insert({ ...order("2"), colour: "red" } as never)).rejects.toMatchObject({
      code: "VALIDATION_FAILED",
    });
    await expect(db.orders.modify("1", (one) => ({ ...one, brandId: "x" }))).rejects.toMatchObject({
      code: "IMMUTABLE_FIELD",
      params: { field: "brandId" },
    });
    await expect(
      db.write(["orders", "payments"], function* ({ orders, payments }) {
        yield* orders.insert(order("2"));
        yield* payments.insert(documentFor("payments", { id: "p", amount: { amount: -1, currencyCode: "IRT" } }));
      }),
    ).rejects.toMatchObject({ code: "VALIDATION_FAILED" });
    expect(await db.orders.get("2")).toBeUndefined();
    expect(ids(await db.sync_state.find().exec())).toBe("orders|1");
  });

  test("a change listener that throws neither fails the write nor silences other listeners", async () => {
    const { logged } = standInForHost({});
    const listener = vi.fn<() => void>();
    db.feed.subscribe("orders", () => {
      throw new Error("A mistake in a screen.");
    });
    db.feed.subscribe("orders", listener);
    await expect(db.orders.insert(order("1"))).resolves.toMatchObject({ id: "1" });
    expect(listener).toHaveBeenCalledOnce();
    expect(JSON.stringify(logged)).toContain("A mistake in a screen.");
  });

  test("a writer that waits for anything but the store is stopped before it has written", async () => {
    const wrong = function* ({ orders }: { orders: { insert: (o: never) => Steps<unknown> } }) {
      yield* orders.insert(order("1") as never);
      yield fetch("http://localhost/") as never;
    };
    vi.stubGlobal("fetch", () => Promise.resolve());
    await expect(db.write(["orders"], wrong as never)).rejects.toThrow("may wait for the store only");
    const asynchronous = async ({ orders }: { orders: { insert: (o: never) => Steps<unknown> } }) =>
      void orders.insert(order("1") as never).next();
    await expect(db.write(["orders"], asynchronous as never)).rejects.toThrow("may wait for the store only");
    expect(await db.orders.get("1")).toBeUndefined();
  });

  test("queries find by value, list, range and union, in the wanted order", async () => {
    for (const [n, customerId] of "abcabcab".split("").entries()) {
      await db.orders.insert(
        order(`${n}`, { customerId, orderNumber: n + 1, createdAt: at(n % 7), storeId: n === 3 ? "t" : "s" }),
      );
    }
    expect(ids(await newest(3).exec())).toBe("6 5 4");
    const byCustomer = { index: ["brandId", "customerId", "createdAt"] } as const;
    const find = async (query: Parameters<typeof db.orders.find>[0]) => ids(await db.orders.find(query).exec());
    expect(await find({ ...byCustomer, selector: { brandId: "b", customerId: { $in: ["a", "c", "a"] } } })).toBe(
      "0 2 3 5 6",
    );
    expect(
      await find({
        ...byCustomer,
        selector: { brandId: "b", customerId: "b", createdAt: { $gt: at(0), $lte: at(4) } },
      }),
    ).toBe("1 4");
    expect(await find({ ...byCustomer, selector: { brandId: "b", customerId: "b", createdAt: { $lt: at(4) } } })).toBe(
      "1 7",
    );
    expect(
      await find({ ...byCustomer, selector: { brandId: "b", customerId: "b", createdAt: { $gt: at(9), $lt: at(3) } } }),
    ).toBe("");
    expect(
      await find({
        anyOf: [
          { ...byCustomer, selector: { brandId: "b", customerId: "c" } },
          {
            selector: { brandId: "b", deviceCode: "A1", orderNumber: { $lte: 3 } },
            index: ["brandId", "deviceCode", "orderNumber"],
          },
        ],
        sort: { createdAt: "desc" },
        limit: 3,
        scans: true,
      }),
    ).toBe("5 2 1");
    // A condition that the index does not cover: the read goes on until enough documents match.
    expect(
      ids(
        await db.orders
          .find({
            selector: { brandId: "b", storeId: "s", customerId: "a" },
            index: ["brandId", "storeId", "createdAt"],
            sort: { createdAt: "desc" },
            limit: 2,
          })
          .exec(),
      ),
    ).toBe("6 0");
  });

  test("booleans, and instants in other formats, are found and sorted correctly", async () => {
    const variant = (id: string, active: boolean) =>
      documentFor("product_variants", { id, brandId: "b", deletedAt: "", active });
    await db.product_variants.insert(variant("1", true));
    await db.product_variants.insert(variant("2", false));
    const sold = db.product_variants.find({ selector: { deletedAt: "", brandId: "b", active: false } });
    expect(await sold.exec()).toEqual([variant("2", false)]);

    await db.orders.insert(order("1", { createdAt: "2026-01-01T03:35:00+03:30" }));
    await db.orders.insert(order("2", { createdAt: at(4) }));
    await db.orders.insert(order("3", { createdAt: "2026-01-01T00:06:00Z" }));
    expect((await newest(9).exec()).map(({ createdAt }) => createdAt)).toEqual([
      "2026-01-01T00:06:00Z",
      "2026-01-01T03:35:00+03:30",
      at(4),
    ]);
  });

  test("findKeys returns the indexed fields only", async () => {
    const design = (id: string, designRevision: number) =>
      documentFor("garment_designs", { id, brandId: "b", orderDetailId: "d", designRevision });
    await db.garment_designs.insert(design("1", 1));
    await db.garment_designs.insert(design("2", 2));
    const index = ["brandId", "orderDetailId", "designRevision"] as const;
    const found = db.garment_designs.findKeys({
      index,
      selector: { brandId: "b", orderDetailId: "d", designRevision: { $gt: 1 } },
    });
    expect(await found).toEqual([{ id: "2", brandId: "b", orderDetailId: "d", designRevision: 2 }]);
    await expect(db.garment_designs.findKeys({ index, selector: { orderId: "o" } })).rejects.toThrow(
      "doesn't know orderId",
    );
  });

  test("a live query follows every write, keeps unchanged rows, and completes when the database closes", async () => {
    for (const n of [1, 2, 3, 4]) await db.orders.insert(order(`${n}`, { createdAt: at(n) }));
    const seen: (readonly { readonly id: string }[])[] = [];
    const ended = vi.fn<() => void>();
    newest(3).$.subscribe({ next: (rows) => seen.push(rows), complete: ended, error: ended });
    const last = () => ids(seen.at(-1));
    await vi.waitFor(() => expect(last()).toBe("4 3 2"));

    await db.orders.modify("3", (one) => ({ ...one, notes: "Changed" }));
    expect(seen.at(-1)?.[1]).toMatchObject({ notes: "Changed" });
    expect(seen.at(-1)?.[0]).toBe(seen.at(-2)?.[0]);

    await db.orders.insert(order("5", { createdAt: at(5) }));
    expect(last()).toBe("5 4 3");
    const count = seen.length;
    await db.orders.modify("1", (one) => ({ ...one, notes: "Out of sight" }));
    expect(seen).toHaveLength(count);
    // The next row has to be read from the database.
    await db.orders.remove("4");
    await vi.waitFor(() => expect(last()).toBe("5 3 2"));

    db.close();
    expect(ended).toHaveBeenCalledExactlyOnceWith();
  });
});

test("a database that the browser closes after a disk error can be used again, also if it cannot be opened at once", async () => {
  const open = vi.spyOn(indexedDB, "open");
  const db = await openTillDatabase(new IndexedDbPort("test"));
  const connection = open.mock.results.at(-1)?.value as IDBOpenDBRequest;
  open.mockImplementationOnce(() => {
    throw new Error("The disk is busy.");
  });
  forceCloseDatabase(connection.result as never);
  await vi.waitFor(() => db.orders.insert(order("1")));
  expect(await db.orders.get("1")).toBeDefined();
  await db.remove();
});

test.each(["nothing more", "that it was aborted"])(
  "a write that was stored as the browser closed the database succeeds, when the browser says %s",
  async (said) => {
    const open = vi.spyOn(indexedDB, "open");
    const db = await openTillDatabase(new IndexedDbPort("test"));
    const opened = open.mock.results.at(-1)?.value as IDBOpenDBRequest;
    const connection = opened.result;
    const listed = vi.fn<(rows: readonly unknown[]) => void>();
    db.orders.find({ index: ["clientOrderId"] }).$.subscribe(listed);
    await vi.waitFor(() => expect(listed).toHaveBeenCalled());

    const begin = connection.transaction.bind(connection);
    vi.spyOn(connection, "transaction").mockImplementationOnce((...request) => {
      const transaction = begin(...request);
      const listeners = new Map<string, () => void>();
      transaction.addEventListener("complete", () => {
        if (said !== "nothing more") listeners.get("abort")?.();
        setTimeout(() => forceCloseDatabase(connection as never));
      });
      return Object.assign(transaction, { addEventListener: listeners.set.bind(listeners) });
    });
    expect(await db.orders.insert(order("1"))).toMatchObject({ id: "1" });
    expect(listed).toHaveBeenLastCalledWith([expect.objectContaining({ id: "1" })]);
    await db.remove();
  },
);

test("a write is on the disk before it is reported as done", async () => {
  const begin = vi.spyOn(IDBDatabase.prototype, "transaction");
  const db = await openTillDatabase(new IndexedDbPort("test"));
  await db.orders.insert(order("1"));
  expect(begin).toHaveBeenLastCalledWith(expect.anything(), "readwrite", { durability: "strict" });
  await db.remove();
});

test("a write that began as the browser closed the database fails, and says why the database cannot be opened again", async () => {
  const open = vi.spyOn(indexedDB, "open");
  const db = await openTillDatabase(new IndexedDbPort("test"));
  const opened = open.mock.results.at(-1)?.value as IDBOpenDBRequest;
  // On a full disk Chromium sends such a transaction no event at all.
  const silent = { objectStore: () => ({ get: () => ({}) }), addEventListener: () => {} };
  vi.spyOn(opened.result, "transaction").mockReturnValueOnce(silent as never);
  const write = db.orders.insert(order("1"));
  open.mockImplementationOnce(() => {
    throw new Error("The disk is full.");
  });
  forceCloseDatabase(opened.result as never);
  await expect(write).rejects.toThrow("The disk is full.");
  await db.orders.insert(order("1"));
  await db.remove();
});

test("when the browser has deleted a damaged database, the page is loaded again", async () => {
  const reload = vi.fn<() => void>();
  standInForHost({ "backup:reload": reload });
  const open = vi.spyOn(indexedDB, "open");
  const db = await openTillDatabase(new IndexedDbPort("test"));
  const opened = open.mock.results.at(-1)?.value as IDBOpenDBRequest;
  open.mockImplementationOnce(() => new IDBFactory().open("test"));
  forceCloseDatabase(opened.result as never);
  await vi.waitFor(() => expect(reload).toHaveBeenCalledOnce());
  await db.remove();
});

test.each<[string, (db: TillDatabase) => unknown, string]>([
  [
    "no index where documents lack fields",
    (db) => db.users.find({ selector: { username: "u" } }),
    'names no index, and that collection declares a sparse index over brandId.* — \\["deletedAt","updatedAt"\\] sees every row',
  ],
  [
    "an unpinned sparse field",
    (db) => db.users.find({ selector: { username: "u" }, index: ["deletedAt", "brandId", "username"] }),
    "whose field brandId is absent from some documents",
  ],
  [
    "an index that nobody declared",
    (db) => db.orders.find({ index: ["brandId"] as never }),
    "which that collection does not declare. Declared: ",
  ],
  [
    "a sparse field that must be absent",
    (db) => db.order_details.find({ selector: { shelfId: { $exists: false } }, index: ["shelfId"] }),
    "whose field shelfId is absent from some documents",
  ],
  [
    "a limit that its index cannot serve",
    (db) =>
      db.order_details.find({
        selector: { brandId: "b", storeId: "s", status: "delivered" },
        index: ["brandId", "storeId", "status"],
        sort: { createdAt: "desc" },
        limit: 400,
      }),
    'Name the index \\["brandId","storeId","status","createdAt"\\]',
  ],
  [
    "a value that is missing",
    (db) => db.shelves.find({ selector: { storeId: undefined } }),
    "compares storeId with undefined",
  ],
])("a query is refused when it is built: %s", async (_what, build, message) => {
  const db = await openTillDatabase(new MemoryPort());
  expect(() => build(db)).toThrow(new RegExp(message));
});
