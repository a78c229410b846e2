import { act } from "react";
import { expect, test, vi } from "vitest";
import { sample } from "#shared/business/testing/documents.ts";
import { openCashDesk } from "#ui/db/testing/cash-desk.ts";
import { type OrdersModel, useOrdersScreen } from "#ui/screens/orders/useOrdersScreen.ts";
import { PERSON, renderScreen, sessionOf } from "#ui/screens/testing.tsx";

test("the person whose orders are listed keeps their name when another filter leaves out all those orders", async () => {
  const { database, context } = await openCashDesk(1000);
  const { brandId, storeId, deviceId } = context;
  const taken = { createdById: "left", createdByName: "Reza" };
  await database.orders.insert(sample("orders", { id: "old", brandId, storeId, businessLine: "mens", ...taken }));
  const seen = vi.fn<(model: OrdersModel) => void>();
  function Screen() {
    seen(useOrdersScreen());
    return null;
  }
  const session = sessionOf({ ...PERSON, brandId, storeIds: [storeId] }, storeId);
  renderScreen(<Screen />, { database, terminal: { brandId, storeId, deviceId }, session });
  const model = () => seen.mock.lastCall?.[0];
  const names = () => model()?.takers.map(({ name }) => name);

  await vi.waitFor(() => expect(names()).toContain("Reza"));
  act(() => model()?.filterByTaker("left"));
  act(() => model()?.filter({ businessLines: ["retail"] }));
  await vi.waitFor(() => expect(model()?.list?.rows).toEqual([]));
  expect(names()).toContain("Reza");
});
