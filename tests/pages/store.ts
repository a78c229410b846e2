/*
 * Gives a browser page three global functions that a test can call from outside. One writes orders
 * without end, one replicates customers from a simulated head office, and one reports what the
 * database holds. They share no variables: each opens the database for itself, so what the last
 * one reports has come out of storage and not out of memory left by the others.
 */
import type { SyncCheckpoint } from "#bridge/sync.ts";
import { initDatabase } from "#ui/db/open/database.ts";
import { ReplicationLifecycle } from "#ui/db/replication/lifecycle.ts";
import { runSaga } from "#ui/db/sagas/run-saga.ts";
import { REPLICATION_TABLE } from "#ui/db/store/internal-tables.ts";
import { readRecords } from "#ui/db/store/requests.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { HeadOffice } from "./simulation/head-office.ts";
import { BRAND, fresh, orderPlan, STORE } from "./simulation/order-plan.ts";

/* Runs the till's store on its own for `tests/store.test.ts`, which starts some work and then kills the browser. */
const CUSTOMERS = 20_000;

/** Takes orders until it is killed, and reports each as soon as it is acknowledged. */
async function takeOrders(): Promise<void> {
  const database = await initDatabase();
  for (;;) {
    const { plan, orderId } = orderPlan(3);
    const { state } = await runSaga(database, plan, "user");
    // Printed after the saga has resolved, so an order whose id was printed can be looked for
    // after a kill. An order cut off midway leaves no line.
    console.log(`${state} ${orderId}`);
  }
}

/** Pulls a head office with more customers than there is time for. */
async function pull(): Promise<void> {
  const database = await initDatabase();
  const headOffice = new HeadOffice();
  for (let at = 0; at < CUSTOMERS; at++) {
    // Padding to six digits makes the ids sort as text in the order of their numbers:
    // customer-000009 comes before customer-000010.
    const id = `customer-${String(at).padStart(6, "0")}`;
    const customer = documentFor("customers", { id, brandId: BRAND, deletedAt: "", clientCustomerId: id, ...fresh() });
    headOffice.commit("customers", customer);
  }
  const replication = new ReplicationLifecycle(
    {
      syncClient: {
        pull: async ({ collection, checkpoint, limit }) => headOffice.pull(collection, checkpoint, limit),
        push: async ({ collection, rows }) => headOffice.push(collection, rows),
      },
      start: async () => ({ ok: true, value: { state: "online", since: new Date().toISOString() } }),
      stop: async () => {},
      onEvent: () => () => {},
      onStatus: () => () => {},
    },
    ["customers"],
  );
  await replication.start(database, { brandId: BRAND, storeId: STORE });
}

/** What the till finds when it starts again. */
async function examine() {
  const database = await initDatabase();
  const { value } = await database.transact("readonly", [REPLICATION_TABLE], () => readRecords(REPLICATION_TABLE));
  // Without a stored row the checkpoint is undefined, and `pulledTo` below becomes 0.
  const checkpoint = value[0]?.["checkpoint"] as SyncCheckpoint | undefined;
  const names = ["customers", "orders", "order_details", "stock_movements", "saga_executions"] as const;
  return database.read(names, function* (collections) {
    const garments = yield* collections.order_details.find({ index: ["orderId", "detailNumber"] });
    const movements = yield* collections.stock_movements.find();
    const orders = (yield* collections.orders.find({ index: ["clientOrderId"] })).map((order) => ({
      id: order.id,
      isWhole: movements.some(({ sourceId }) => garments.find(({ id }) => id === sourceId)?.orderId === order.id),
      isCancelled: order.cancelledAt !== undefined,
      garments: garments.filter(({ orderId }) => orderId === order.id).map(({ status }) => status),
    }));
    // Movements with any other reason are reported as `cancelledSales`, by subtraction.
    const sales = movements.filter(({ reason }) => reason === "sale").length;
    const runs = (yield* collections.saga_executions.find()).map(({ state }) => state);
    const customers = (yield* collections.customers.find()).length;
    const pulledTo = Number(checkpoint?.updatedAt ?? 0);
    return { orders, sales, cancelledSales: movements.length - sales, runs, customers, pulledTo };
  });
}

Object.assign(globalThis, { takeOrders, pull, examine });
