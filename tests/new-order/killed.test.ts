/*
 * Kills a running till at four moments around the confirmation of a payment, then checks head
 * office for four paid orders. One undisturbed sale is timed first, and its duration sets the
 * moments of the kills. Whatever a kill left as a draft is paid afterwards, so the final count
 * holds wherever the kill fell.
 */
import { setTimeout as pause } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { openShop, SYNCED } from "./shop.ts";

test("a till that is killed between the payment and the next order has the whole paid order or its draft", async () => {
  const { till, cashier, t, archive, booked } = await openShop("IR");
  const barcode = cashier.piecesForSale()[0]?.barcode ?? "";
  async function ringUp(quantity: number) {
    await cashier.openNewOrder();
    await cashier.chooseLine("retail");
    await cashier.findCustomer(cashier.customers()[0]?.phone ?? "");
    for (let scans = 0; scans < quantity; scans++) await cashier.scan(barcode);
    await cashier.openPayment();
  }

  // One kill falls into each quarter of the time that a take needs on this machine.
  await ringUp(1);
  const startedAt = Date.now();
  const firstNumber = await cashier.confirmPayment();
  const quarter = (Date.now() - startedAt) / 4;
  // With a take of 400 ms a quarter is 100 ms, so the third kill (index 2) falls between 200 and
  // 300 ms after Enter.
  const killAfterMs = [0, 1, 2, 3].map((at) => Math.round((at + Math.random()) * quarter));
  // The timed order must be in the archive before the snapshot, or it would later count as new and
  // add a second "1".
  await cashier.orderAtHeadOffice(firstNumber);
  const before = new Set(archive.all("orders").map(({ id }) => id));

  // Each order is known by its quantity.
  for (const [at, runMs] of killAfterMs.entries()) {
    await ringUp(at + 1);
    await cashier.press("Enter");
    await pause(runMs);
    await till.crash();
    await till.start();
    await cashier.waitForShell();
  }

  await cashier.openNewOrder();
  const parked = till.page
    .getByRole("list", { name: t.orderParked })
    .getByRole("button")
    .filter({ hasText: `${t.orderGoods}: 1` });
  await cashier.findCustomer(cashier.customers()[0]?.phone ?? "");
  for (await cashier.press("F7"); (await parked.count()) > 0; await cashier.press("F7")) {
    await cashier.use(parked.first());
    await cashier.openPayment();
    await cashier.confirmPayment();
  }

  await vi.waitFor(() => {
    const orders = archive.all("orders").filter(({ id }) => !before.has(id));
    const quantities = orders.map((order) =>
      booked(order)
        .garments.map(({ goodsLine }) => goodsLine?.quantity)
        .join(),
    );
    // A lost order would leave a quantity out and a doubled one would repeat it. The kill times
    // stand on both sides so that a failure prints them.
    expect({ killAfterMs, quantities: quantities.sort() }).toEqual({ killAfterMs, quantities: ["1", "2", "3", "4"] });
    expect(new Set(orders.map(({ orderNumber }) => orderNumber)).size).toBe(4);
    for (const order of orders) {
      const { payments, totals } = booked(order);
      expect([payments.length, order.paymentStatus]).toEqual([1, "paid"]);
      expect(totals.computedPaymentStatus).toBe(order.paymentStatus);
    }
  }, SYNCED);
});
