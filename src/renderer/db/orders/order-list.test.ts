import { firstValueFrom } from "rxjs";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { money } from "#shared/utils/money.ts";
import { ordersWithLeftovers$ } from "#ui/db/orders/leftover-garments.ts";
import { NO_FILTERS, type OrderListQuery } from "#ui/db/orders/order-candidates.ts";
import { type OrderList, orderList$ } from "#ui/db/orders/order-list.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID as brandId, openTestTill } from "#ui/db/testing/till.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

let database: TillDatabase;
const branch = { brandId, storeId: "store" };
const dayOf = (number: number) => new Date(Date.UTC(2026, 0, number, 12)).toISOString();

/** Order `n` is taken on the nth day of 2026, and each garment costs 100. */
async function addOrder(n: number, statuses: readonly OrderDetail["status"][], fields: Partial<Order> = {}) {
  const shared = { ...branch, createdAt: dayOf(n) };
  const order = { deviceCode: "T1", orderNumber: n, businessLine: "mens", paymentStatus: "unpaid" } as const;
  await database.orders.insert(documentFor("orders", { id: `o${n}`, ...shared, ...order, ...fields }));
  for (const [at, status] of statuses.entries()) {
    const garment = { orderId: `o${n}`, detailNumber: at + 1, status, quantity: 1, unitAmount: money(100, "IRT") };
    await database.order_details.insert(documentFor("order_details", { id: `g${n}-${at}`, ...shared, ...garment }));
  }
}

const list$ = (query: Partial<OrderListQuery>) =>
  orderList$(database, {
    ...branch,
    ...NO_FILTERS,
    term: "",
    thisDeviceId: "T1",
    currencyCode: "IRT",
    zone: { kind: "offset", minutes: 210 },
    ...query,
  });
const numbersOf = (list: OrderList | undefined) => list?.rows.map(({ order }) => order.orderNumber);
const days = (from: string, to: string) => ({ from, to }) as OrderListQuery["range"];

beforeEach(async () => {
  ({ database } = await openTestTill());
  await database.customers.insert(
    documentFor("customers", { id: "omid", brandId, name: "Omid", phoneNormalized: "09120000003", deletedAt: "" }),
  );
  await addOrder(1, ["delivered", "pending"], { customerId: "omid" });
  await addOrder(2, ["pending"], { createdById: "sara", createdByName: "Sara" });
  await addOrder(3, ["pending", "with_designer"]);
  await addOrder(4, ["ready_for_delivery", "cancelled"], { paymentStatus: "paid" });
  await addOrder(5, ["delivered"], { businessLine: "retail" });
  await addOrder(6, ["delivered"], { businessLine: "retail", cancelledAt: dayOf(7) });
  await addOrder(7, ["cancelled"]);
  await addOrder(8, [], { storeId: "bazaar" });
});

test.each<[Partial<OrderListQuery>, number[]]>([
  [{ term: "  " }, [7, 6, 5, 4, 3, 2, 1]],
  [{ term: "t1-0003-2" }, [3]],
  [{ term: "T1-8" }, []],
  [{ term: "omid" }, [1]],
  [{ term: "۳" }, [3, 1]],
  [{ term: "nobody" }, []],
  [{ term: "omid", workStatuses: ["pending"] }, []],
  [{ workStatuses: ["pending"] }, [2]],
  [{ workStatuses: ["in_progress", "ready_for_delivery"] }, [4, 3]],
  [{ workStatuses: ["partially_delivered"] }, [1]],
  [{ workStatuses: ["delivered"] }, [5]],
  [{ workStatuses: ["cancelled"] }, [7, 6]],
  [{ workStatuses: ["cancelled"], businessLines: ["retail"] }, [6]],
  [{ paymentStatuses: ["paid"] }, [4]],
  [{ paymentStatuses: ["unpaid"], businessLines: ["mens"] }, [7, 3, 2, 1]],
  [{ businessLines: ["mens", "retail"] }, [7, 6, 5, 4, 3, 2, 1]],
  [{ businessLines: ["tappe"] }, []],
  [{ workStatuses: ["in_progress", "ready_for_delivery"], paymentStatuses: ["unpaid"] }, [3]],
  [{ workStatuses: ["pending", "cancelled"], range: days("2026-01-03", "2026-01-06") }, [6]],
  [{ workStatuses: ["cancelled"], range: days("2026-01-07", "2026-01-07") }, [7]],
  [{ takenByIds: ["sara"] }, [2]],
  [{ range: days("2026-01-02", "2026-01-03") }, [3, 2]],
])("%j lists %j", async (query, numbers) => {
  expect(numbersOf(await firstValueFrom(list$(query)))).toEqual(numbers);
});

test("the list and its sums stop at fifty orders, and say so only when there are more", async () => {
  for (let n = 10; n < 53; n++) await addOrder(n, ["pending"]);
  expect(await firstValueFrom(list$({}))).toMatchObject({ capped: false, summary: { orderCount: 50 } });
  for (let n = 53; n < 61; n++) await addOrder(n, ["pending"]);
  for (const query of [{}, { workStatuses: ["pending"] }, { paymentStatuses: ["unpaid"] }] as const) {
    const list = await firstValueFrom(list$(query));
    expect(list).toMatchObject({ capped: true, summary: { orderCount: 50, due: { amount: 5000 } } });
    expect(numbersOf(list)?.[0]).toBe(60);
  }
});

test.each([40, 700])(
  "of %i customers with one name the newest orders are found, archived customers' too",
  async (count) => {
    const people = Array.from({ length: count }, (_, at) => `ali-${String(at).padStart(3, "0")}`);
    const fields = { brandId, name: "Ali Khan", phoneNormalized: "0300" };
    await database.customers.bulkInsert(
      people.map((id, at) => documentFor("customers", { ...fields, id, deletedAt: at % 2 ? dayOf(1) : "" })),
    );
    const latest = people.slice(-40);
    for (const [at, customerId] of latest.entries()) await addOrder(10 + at, ["pending"], { customerId });
    const list = await firstValueFrom(list$({ term: "khan ali" }));
    expect([numbersOf(list), list.capped]).toEqual([latest.map((_, at) => 49 - at), false]);
  },
);

test("an unfinished order is found by the name and phone on its ticket, and by those that its customer has now", async () => {
  const ticket = { customerId: "omid", customerName: "Umeed Khan", customerPhone: "0935 111 2233" };
  await addOrder(10, ["with_designer"], ticket);
  await addOrder(11, ["pending"], { ...ticket, storeId: "bazaar" });
  for (const term of ["khan umeed", "2233"]) expect(numbersOf(await firstValueFrom(list$({ term })))).toEqual([10]);
  expect(numbersOf(await firstValueFrom(list$({ term: "omid" })))).toEqual([10, 1]);
  expect(numbersOf(await firstValueFrom(list$({ term: "umeed", businessLines: ["womens"] })))).toEqual([]);
});

test("an order whose number was typed is listed behind the many newer ones of a customer with that phone", async () => {
  for (let n = 10; n < 80; n++) await addOrder(n, ["pending"], { customerId: "omid" });
  const list = await firstValueFrom(list$({ term: "3" }));
  expect([list.capped, list.rows.length, numbersOf(list)?.at(0), numbersOf(list)?.at(-1)]).toEqual([true, 50, 79, 3]);
});

test("an old order of a rare status is found behind many others", async () => {
  for (let n = 10; n < 200; n++) await addOrder(n, ["pending"]);
  const list = await firstValueFrom(list$({ workStatuses: ["partially_delivered"] }));
  expect([numbersOf(list), list.capped]).toEqual([[1], false]);
});

test("an order moves into a filtered list when its last garment is handed over", async () => {
  let list: OrderList | undefined;
  const reading = list$({ workStatuses: ["delivered"] }).subscribe((next) => (list = next));
  onTestFinished(() => reading.unsubscribe());
  await vi.waitFor(() => expect(numbersOf(list)).toEqual([5]));
  await database.order_details.modify("g1-1", (garment) => ({ ...garment, status: "delivered" }));
  await vi.waitFor(() => expect(numbersOf(list)).toEqual([5, 1]));
});

test("an order counts as partly delivered after a hand-over, and when a garment is added to a delivered one", async () => {
  let list: OrderList | undefined;
  const reading = list$({ workStatuses: ["partially_delivered"] }).subscribe((next) => (list = next));
  onTestFinished(() => reading.unsubscribe());
  await vi.waitFor(() => expect(numbersOf(list)).toEqual([1]));
  await database.order_details.modify("g3-1", (garment) => ({ ...garment, status: "delivered" }));
  await vi.waitFor(() => expect(numbersOf(list)).toEqual([3, 1]));
  const added = { id: "added", ...branch, orderId: "o5", detailNumber: 2, unitAmount: money(100, "IRT") };
  await database.order_details.insert(documentFor("order_details", { ...added, status: "pending" }));
  await vi.waitFor(() => expect(numbersOf(list)).toEqual([5, 3, 1]));
});

test("a full list of cancelled orders includes, in the right position, those without a cancellation time", async () => {
  for (let n = 10; n < 80; n++) await addOrder(n, ["cancelled"], n === 40 ? {} : { cancelledAt: dayOf(200 - n) });
  const list = await firstValueFrom(list$({ workStatuses: ["cancelled"] }));
  expect([numbersOf(list), list.capped]).toEqual([Array.from({ length: 50 }, (_, at) => 79 - at), true]);
});

test.each([10, 20])(
  "a list of finished orders is full behind %i that were cancelled garment by garment",
  async (count) => {
    for (let n = 10; n < 80 + count; n++) await addOrder(n, [n < 80 ? "delivered" : "cancelled"]);
    const list = await firstValueFrom(list$({ workStatuses: ["delivered"] }));
    expect([numbersOf(list), list.capped]).toEqual([Array.from({ length: 50 }, (_, at) => 79 - at), true]);
  },
);

test("a garment left on a cancelled order is named, however many orders were cancelled since", async () => {
  await addOrder(9, ["cancelled", "pending"], { cancelledAt: dayOf(9) });
  for (let n = 10; n < 111; n++) await addOrder(n, ["cancelled"], { cancelledAt: dayOf(n) });
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout", "setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  const found = firstValueFrom(ordersWithLeftovers$(database, branch));
  await vi.advanceTimersByTimeAsync(10_000);
  expect((await found).map(({ orderNumber }) => orderNumber)).toEqual([9]);
});
