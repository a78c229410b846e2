import { firstValueFrom } from "rxjs";
import { expect, test } from "vitest";
import { garment, minute, receipt, sample } from "#shared/business/testing/documents.ts";
import { customerRecord$ } from "#ui/db/customers/record.ts";
import { BRAND_ID as brandId, openTestTill } from "#ui/db/testing/till.ts";

const owner = { brandId, storeId: "store", customerId: "omid" };
const query = { ...owner, currencyCode: "PKR", zone: { kind: "offset", minutes: 0 }, range: undefined } as const;

test("a customer with more payments than are listed does not owe for the older ones", async () => {
  const { database } = await openTestTill();
  for (let n = 0; n < 130; n++) {
    const orderId = `o${n}`;
    await database.orders.insert(
      sample("orders", { id: orderId, ...owner, businessLine: "mens", createdAt: minute(n) }),
    );
    await database.order_details.insert(garment(1, 100, { id: `g${n}`, orderId, status: "delivered" }));
    for (const part of ["a", "b"])
      await database.payments.insert(receipt(`${part}${n}`, 50, { ...owner, orderId, paidAt: minute(n) }));
  }
  const { standing, receipts, atCeiling } = await firstValueFrom(customerRecord$(database, query));
  expect(standing).toMatchObject({ orderCount: 130, owes: false });
  expect([receipts.length, receipts[0]?.order?.id, atCeiling]).toEqual([200, "o129", false]);
});

test("a period narrows orders and payments, but not balances or what is in the shop", async () => {
  const { database } = await openTestTill();
  const days = { inside: "2026-05-04T00:00:00.000Z", after: "2026-05-05T00:00:00.000Z" };
  for (const [id, createdAt] of Object.entries(days)) {
    await database.orders.insert(sample("orders", { id, ...owner, businessLine: "mens", createdAt }));
    await database.order_details.insert(garment(1, 100, { id, orderId: id, status: "pending" }));
  }
  await database.payments.insert(receipt("late", 40, { ...owner, orderId: "inside", paidAt: days.after }));
  const record = await firstValueFrom(
    customerRecord$(database, { ...query, range: { from: "2026-05-04", to: "2026-05-04" } }),
  );
  expect(record).toMatchObject({
    standing: { balanceDue: { amount: 160 } },
    inShop: [{ order: { id: "inside" } }, { order: { id: "after" } }],
    history: [{ order: { id: "inside" }, totals: { computedBalanceDue: { amount: 60 } } }],
    receipts: [],
  });
});
