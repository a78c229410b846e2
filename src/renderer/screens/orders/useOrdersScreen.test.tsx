/*
 * Tests the model of the orders screen without its page. `openScreen` renders a component that
 * draws nothing and passes each model to a spy, and the tests read the latest one, add orders to
 * the database and call the filters.
 */
import { act } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { sample } from "#shared/business/testing/documents.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { openCashDesk } from "#ui/db/testing/cash-desk.ts";
import { type OrdersModel, useOrdersScreen } from "#ui/screens/orders/useOrdersScreen.ts";
import { PERSON, renderScreen, sessionOf } from "#ui/screens/testing.tsx";

async function openScreen() {
  const { database, context } = await openCashDesk(1000);
  const { brandId, storeId, deviceId } = context;
  const addOrder = (id: string, fields: Partial<Order> = {}) =>
    database.orders.insert(sample("orders", { id, brandId, storeId, businessLine: "mens", ...fields }));
  const seen = vi.fn<(model: OrdersModel) => void>();
  function Screen() {
    seen(useOrdersScreen());
    return null;
  }
  const session = sessionOf({ ...PERSON, brandId, storeIds: [storeId] }, storeId);
  const { remove } = renderScreen(<Screen />, { database, terminal: { brandId, storeId, deviceId }, session });
  // Its search would go on for a moment after the test.
  onTestFinished(remove);
  // A function, because each render makes a new model and an old one would hold outdated filters
  // and people.
  return { addOrder, model: () => seen.mock.lastCall?.[0] };
}

test("an order that arrives leaves the listed ones as they are, so that only its own row is drawn", async () => {
  const { addOrder, model } = await openScreen();
  const listed = await vi.waitUntil(() => model()?.list?.rows[0]);
  // The far date puts the new order on top, so the listed one moves to index 1.
  await addOrder("newer", { createdAt: "2099-01-01T00:00:00.000Z" });
  await vi.waitFor(() => expect(model()?.list?.rows).toHaveLength(2));
  // Compares by identity: an equal copy would fail, since it would make the row draw again.
  expect(model()?.list?.rows[1]).toBe(listed);
});

test("the person whose orders are listed keeps their name when another filter leaves out all those orders", async () => {
  const { addOrder, model } = await openScreen();
  await addOrder("old", { createdById: "left", createdByName: "Reza" });
  const names = () => model()?.takers?.map(({ name }) => name);

  await vi.waitFor(() => expect(names()).toContain("Reza"));
  act(() => model()?.filterByTaker("left"));
  // The order is of the line "mens", so this filter empties the list.
  act(() => model()?.filter({ businessLines: ["retail"] }));
  await vi.waitFor(() => expect(model()?.list?.rows).toEqual([]));
  expect(names()).toContain("Reza");
});
