// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { PrintJob } from "#bridge/print-job.ts";
import type { PullPage } from "#bridge/sync.ts";
import { money } from "#shared/utils/money.ts";
import { startReplication, stopReplication } from "#ui/db/replication/replication.ts";
import { openCashDesk } from "#ui/db/testing/cash-desk.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { printOrderRequest } from "#ui/features/print-requests/order-request.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A phone asks for the receipt of an order that is stored as paid, without its payment. `office` is still to be pulled. */
async function askForReceipt(office: Partial<Record<string, PullPage["documents"]>> = {}) {
  const print = vi.fn<(request: { readonly job: PrintJob }) => void>();
  const { database, context } = await openCashDesk(700, undefined, {
    "print:document": print,
    "sync:start": () => ({ state: "online", since: "2026-01-01T00:00:00.000Z" }),
    "sync:stop": () => {},
    "sync:pull": ({ collection }) => ({
      documents: office[collection] ?? [],
      checkpoint: { updatedAt: "1", id: "x" },
    }),
    "sync:push": () => ({ conflicts: [], rejected: [] }),
  });
  await startReplication(database, context.brandId, context.storeId);
  onTestFinished(() => stopReplication());
  // The stored order says paid while no payment is here, which is what makes the request wait.
  await database.orders.modify("order", (order) => ({ ...order, paymentStatus: "paid" }));
  const brand = (await database.brands.get(context.brandId))!;
  const request = { id: "r", kind: "customer_receipt", orderId: "order", requestedByName: "Sara" } as const;
  // Not awaited, because it settles only when payments arrive or the wait runs out.
  const printing = printOrderRequest({ database, brand, language: "en" }, { ...request, createdAt: "" });
  // Uses up 59 of the 60 seconds of the wait. A test that advances by less than a second more sees
  // a print caused by its payments; a full second ends the wait.
  await vi.advanceTimersByTimeAsync(59_000);
  expect(print).not.toHaveBeenCalled();
  const { brandId, storeId } = context;
  const payment = documentFor("payments", { id: "p", brandId, storeId, orderId: "order", amount: money(700, "PKR") });
  // `receipt` looks at the print call when it is called, and gives undefined as long as nothing
  // was sent.
  return { database, payment, printing, receipt: () => print.mock.calls[0]?.[0].job.documents[0] };
}

test("a paid order is printed once all its payments have arrived", async () => {
  const { database, payment, printing, receipt } = await askForReceipt();
  // 300 of 700 is not enough, so nothing may be printed yet. The 500 ms stay within the last
  // second of the wait, or the timeout would print the order anyway.
  await database.payments.insert({ ...payment, type: "payment", amount: money(300, "PKR") });
  await vi.advanceTimersByTimeAsync(500);
  expect(receipt()).toBeUndefined();
  // 300 and 400 make the full 700, and the wait ends without the clock moving on.
  await database.payments.insert({ ...payment, id: "p2", type: "payment", amount: money(400, "PKR") });
  expect(await printing).toEqual({ ok: true });
  expect(receipt()).toMatchObject({ totals: { amountPaid: expect.stringContaining("700") } });
});

test("an order whose payments never arrive is printed after a minute", async () => {
  const { printing, receipt } = await askForReceipt();
  // The wait ends at 60 seconds with the order as it stands: no payment, so the whole 700 is still
  // due.
  await vi.advanceTimersByTimeAsync(1000);
  expect(await printing).toEqual({ ok: true });
  expect(receipt()).toMatchObject({ totals: { balanceDue: expect.stringContaining("700") } });
});

test("the fiscal record that another till sends after its payment is on the receipt", async () => {
  // The pull handler looks into this object at each pull, so what is added later is delivered by
  // the next one.
  const office: Record<string, PullPage["documents"]> = {};
  const { database, payment, printing, receipt } = await askForReceipt(office);
  const { id: paymentId, brandId, orderId } = payment;
  const record = documentFor("fiscal_invoices", { id: "usin", brandId, orderId, paymentId, kind: "advance" });
  // Put in place before the payment, because the payment lets the printing go on and the fiscal
  // records are pulled right after. The first pull, before the wait, could not have brought it.
  office["fiscal_invoices"] = [{ ...record, _deleted: false }];
  await database.payments.insert({ ...payment, type: "payment", fbrStanding: { tier: 3, registration: {} } });
  await vi.advanceTimersByTimeAsync(500);
  expect(await printing).toEqual({ ok: true });
  expect(receipt()).toMatchObject({ fiscal: { usin: "usin" } });
});
