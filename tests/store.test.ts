import { setTimeout as pause } from "node:timers/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import { PageUnderTest } from "./page-under-test.ts";

/** From the first acknowledged order on; each kill hits another moment. */
const KILL_AFTER_MS = [150, 290, 430, 570];

let store: PageUnderTest;
beforeAll(async () => {
  store = await PageUnderTest.serve("tests/pages/store.ts");
});
afterAll(() => store.close());

interface Found {
  readonly orders: readonly { id: string; isWhole: boolean; isCancelled: boolean; garments: readonly string[] }[];
  readonly sales: number;
  readonly cancelledSales: number;
  readonly runs: readonly string[];
  /** The number of customers pulled. Each is one commit at head office. */
  readonly customers: number;
  readonly pulledTo: number;
}

test("a till that is killed while it takes orders and pulls keeps no partial write", async () => {
  const acknowledged: string[] = [];
  for (const runMs of KILL_AFTER_MS) {
    const page = await store.open();
    const firstOrder = new Promise<void>((resolve) => {
      page.on("console", (message) => {
        acknowledged.push(message.text());
        resolve();
      });
    });
    await page.evaluate("void pull(), void takeOrders()");
    await firstOrder;
    await pause(runMs);
    await store.kill();
  }

  const page = await store.open();
  const { orders, sales, cancelledSales, runs, customers, pulledTo } = await page.evaluate<Found>("examine()");
  const whole = orders.filter((order) => order.isWhole && !order.isCancelled);
  const undone = orders.filter((order) => order.isCancelled);
  expect(whole.map(({ id }) => `completed ${id}`)).toEqual(expect.arrayContaining(acknowledged));
  expect(whole.length + undone.length).toBe(orders.length);
  expect(whole.filter(({ garments }) => garments.join() !== "pending,pending,pending")).toEqual([]);
  expect(undone.flatMap(({ garments }) => garments).filter((status) => status !== "cancelled")).toEqual([]);
  expect(sales - cancelledSales).toBe(whole.length);
  expect(runs.filter((state) => state !== "completed" && state !== "compensated")).toEqual([]);
  // Otherwise the kills missed the orders, or the pages.
  expect(undone.length).toBeGreaterThan(0);
  expect(pulledTo).toBeGreaterThan(0);
  expect(customers).toBe(pulledTo);
});
