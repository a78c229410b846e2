import { expect, it } from "vitest";
import { ticketsForPhone } from "#ui/db/returns/sales.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID, openTestTill } from "#ui/db/testing/till.ts";

it("finds the sales under both records of a customer whom two tills registered", async () => {
  const { database, context } = await openTestTill();
  const { storeId } = context;
  const phone = { brandId: BRAND_ID, phone: "0912", phoneNormalized: "0912" };
  await database.customers.restore([
    documentFor("customers", { ...phone, id: "archived", deletedAt: "2026-01-02T00:00:00.000Z" }),
    documentFor("customers", { ...phone, id: "kept", deletedAt: "" }),
  ]);
  for (const [day, customerId] of ["kept", "archived", "kept", "somebody"].entries()) {
    const createdAt = `2026-01-0${day + 1}T00:00:00.000Z`;
    const order = { id: `${day}`, brandId: BRAND_ID, storeId, businessLine: "retail", customerId, createdAt } as const;
    await database.orders.insert(documentFor("orders", order));
  }
  const found = await ticketsForPhone(database, { brandId: BRAND_ID, storeId }, "+98 912");
  expect(found?.customer.id).toBe("kept");
  expect(found?.orders.map(({ id }) => id)).toEqual(["2", "1", "0"]);
});
