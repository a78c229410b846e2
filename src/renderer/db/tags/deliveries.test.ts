import { expect, test } from "vitest";
import { tradingZoneFor } from "#shared/utils/trading-zone.ts";
import { readDeliveries } from "#ui/db/tags/deliveries.ts";
import { openTestCounter } from "#ui/db/testing/counter.ts";

test("of a long ledger the newest deliveries are read, each of them whole", async () => {
  const { database, context, move } = await openTestCounter();
  const receive = (variantId: string, hour: number, referenceNumber: string) =>
    move(variantId, {
      reason: "received",
      quantity: 1,
      referenceNumber,
      occurredAt: new Date(Date.UTC(2026, 1, 1, hour)).toISOString(),
    });
  // The newest delivery began before all others, and the first page ends between its first three lines.
  for (const variantId of ["cotton", "linen", "wool"]) await receive(variantId, 0, "SPLIT");
  for (let hour = 1; hour <= 40; hour++) await receive("silk", hour, `GRN-${hour}`);
  for (let line = 0; line < 957; line++) await receive(`lawn-${line}`, 50, "LARGE");
  await receive("silk", 60, "SPLIT");

  const deliveries = await readDeliveries(database, context, tradingZoneFor("PK"));
  expect(deliveries[0]?.rows.map(({ variantId, quantity }) => [variantId, quantity])).toEqual([
    ["cotton", 1],
    ["linen", 1],
    ["silk", 1],
    ["wool", 1],
  ]);
  expect(deliveries.map(({ reference }) => reference)).toEqual([
    "SPLIT",
    "LARGE",
    ...Array.from({ length: 29 }, (_, place) => `GRN-${40 - place}`),
  ]);
});
