/*
 * Fills a test till with orders, garments and payments of one customer, then reads them back
 * through `customerRecord$` and `customerStanding$`. Each test opens its own till, so no documents
 * carry over; they share only the ids and the base `query`, parts of which a read may override.
 * Together they cover lists longer than their limits, balances that follow later writes, and date
 * ranges. Expected balances are garment prices less discount and uncancelled receipts.
 */
import { firstValueFrom, map } from "rxjs";
import { expect, onTestFinished, test, vi } from "vitest";
import { garment, minute, receipt, rupees, sample } from "#shared/business/testing/documents.ts";
import { customerRecord$ } from "#ui/db/customers/record.ts";
import { customerStanding$ } from "#ui/db/customers/standing.ts";
import { BRAND_ID as brandId, openTestTill } from "#ui/db/testing/till.ts";

const branch = { brandId, storeId: "store" };
const owner = { ...branch, customerId: "omid" };
/**
 * Lower than the 230 orders of the first test, so its oldest rows drop off both lists until a read
 * raises the limits.
 */
const limits = { history: 200, receipts: 200 };
type Query = Parameters<typeof customerRecord$>[1];
const zone = { kind: "offset", minutes: 0 } as const;
const query: Query = { ...owner, currencyCode: "PKR", zone, paymentStatuses: [], limits };

test("a customer with more orders than are listed owes for the oldest, which is found in every way", async () => {
  const { database } = await openTestTill();
  for (let n = 0; n < 230; n++) {
    // Only `o0` is still owed for: its garment costs 100 and its receipt is 40, which leaves 60.
    // The other 229 are paid in full, so a total of 60 proves that the oldest order was counted.
    const [orderId, isOldest] = [`o${n}`, n === 0];
    const createdAt = isOldest ? "2026-04-01T10:00:00.000Z" : minute(n);
    const paymentStatus = isOldest ? "partially_paid" : "paid";
    await database.orders.insert(
      sample("orders", { id: orderId, ...owner, businessLine: "mens", createdAt, paymentStatus }),
    );
    const status = isOldest ? "ready_for_delivery" : "delivered";
    await database.order_details.insert(garment(1, 100, { id: `g${n}`, ...branch, orderId, status }));
    await database.payments.insert(receipt(`p${n}`, isOldest ? 40 : 100, { ...owner, orderId, paidAt: createdAt }));
  }
  const standings = await firstValueFrom(
    customerStanding$(database, { ...branch, customerIds: ["omid"], currencyCode: "PKR" }),
  );
  expect(standings.get("omid")).toMatchObject({ orderCount: 230, owes: true, balanceDue: { amount: 60 } });

  const read = (change: Partial<Query>) => firstValueFrom(customerRecord$(database, { ...query, ...change }));
  const newest = await read({});
  // The garment of `o0` is listed although its order is not among the newest 200, because the
  // limits do not apply to `inShop`.
  expect(newest.inShop).toMatchObject([{ order: { id: "o0" } }]);
  for (const { rows, hasMore } of [newest.history, newest.receipts]) {
    expect([rows.length, rows[0]?.order?.id, hasMore]).toEqual([200, "o229", true]);
  }
  const oldest = { rows: [{ order: { id: "o0" } }], hasMore: false };
  // The range is applied before the limit, so a day with one order gives one row and nothing more
  // to load.
  expect(await read({ range: { from: "2026-04-01", to: "2026-04-01" } })).toMatchObject({
    history: oldest,
    receipts: oldest,
  });
  expect((await read({ paymentStatuses: ["partially_paid"] })).history).toMatchObject(oldest);
  const { history, receipts } = await read({ limits: { history: 400, receipts: 400 } });
  for (const { rows, hasMore } of [history, receipts]) {
    expect([rows.length, rows.at(-1)?.order?.id, hasMore]).toEqual([230, "o0", false]);
  }
});

test("a balance that was read once follows every later change, whether or not somebody looks", async () => {
  const { database } = await openTestTill();
  const balance$ = customerStanding$(database, { ...branch, customerIds: ["omid"], currencyCode: "PKR" }).pipe(
    map((standings) => standings.get("omid")?.balanceDue.amount),
  );
  const order = sample("orders", { id: "o", ...owner, businessLine: "mens", createdAt: minute(0) });
  await database.orders.insert(order);
  await database.order_details.insert(garment(1, 100, { id: "g1", ...branch, orderId: "o" }));
  expect(await firstValueFrom(balance$)).toBe(100);
  // Written while nobody is subscribed, since `firstValueFrom` leaves after one value. The next
  // read must still give 100 - 30 = 70.
  await database.payments.insert(receipt("p1", 30, { ...owner, orderId: "o" }));
  expect(await firstValueFrom(balance$)).toBe(70);

  let shown: number | undefined;
  const following = balance$.subscribe((balance) => (shown = balance));
  onTestFinished(() => following.unsubscribe());
  // A write can resolve before the subscription has delivered the new balance, so this waits for
  // the value instead of checking once.
  const shows = (balance: number) => vi.waitFor(() => expect(shown).toBe(balance));
  // Cancelling the receipt of 30 brings 70 back to 100. The later steps build on that: a garment
  // of 50 gives 150, a discount of 20 gives 130, and a second order of 5 gives 135.
  await database.payments.modify("p1", (payment) => ({ ...payment, cancelledAt: minute(1) }));
  await shows(100);
  await database.order_details.insert(garment(2, 50, { id: "g2", ...branch, orderId: "o" }));
  await shows(150);
  await database.orders.modify("o", (current) => ({ ...current, discount: rupees(20) }));
  await shows(130);
  await database.orders.insert({ ...order, id: "o2", clientOrderId: "o2" });
  await database.order_details.insert(garment(1, 5, { id: "g3", ...branch, orderId: "o2" }));
  await shows(135);
});

test("a period narrows orders and payments, but not what is in the shop", async () => {
  const { database } = await openTestTill();
  // Both instants are midnight in a zone with offset 0, so they test the edges: the range includes
  // the start of its day and excludes the start of the next.
  const days = { inside: "2026-05-04T00:00:00.000Z", after: "2026-05-05T00:00:00.000Z" };
  for (const [id, createdAt] of Object.entries(days)) {
    await database.orders.insert(sample("orders", { id, ...owner, businessLine: "mens", createdAt }));
    await database.order_details.insert(garment(1, 100, { id, ...branch, orderId: id, status: "pending" }));
  }
  // Paid a day after the range ends, so it is missing from `receipts`, yet it still lowers the
  // balance of its order from 100 to 60.
  await database.payments.insert(receipt("late", 40, { ...owner, orderId: "inside", paidAt: days.after }));
  const record = await firstValueFrom(
    customerRecord$(database, { ...query, range: { from: "2026-05-04", to: "2026-05-04" } }),
  );
  expect(record).toMatchObject({
    inShop: [{ order: { id: "inside" } }, { order: { id: "after" } }],
    history: { rows: [{ order: { id: "inside" }, totals: { computedBalanceDue: { amount: 60 } } }] },
    receipts: { rows: [] },
  });
});
