import { expect, test } from "vitest";
import { groupByOrder } from "#ui/features/workshop/order-groups.ts";

test("an order's rows are grouped at the position of its first row", () => {
  const lane = ["b", "a", "b"].map((id, at) => ({
    at,
    order: { id, deviceCode: "T1", orderNumber: 1, customerName: "" },
  }));
  expect(groupByOrder(lane).map(({ orderId, rows }) => [orderId, rows.map(({ at }) => at)])).toEqual([
    ["b", [0, 2]],
    ["a", [1]],
  ]);
});
