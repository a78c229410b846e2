import { expect, test, vi } from "vitest";
import type { PrintJob } from "#bridge/print-job.ts";
import { money } from "#shared/utils/money.ts";
import { openCashDesk } from "#ui/db/testing/cash-desk.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { printOrderRequest } from "#ui/features/print-requests/order-request.ts";

test("a paid order is not printed before its payments have arrived", async () => {
  const print = vi.fn<(request: { readonly job: PrintJob }) => void>();
  const { database, context } = await openCashDesk(700, undefined, { "print:document": print });
  await database.orders.modify("order", (order) => ({ ...order, paymentStatus: "paid" }));
  const brand = (await database.brands.get(context.brandId))!;
  const request = { id: "r", kind: "customer_receipt", orderId: "order", requestedByName: "Sara" } as const;
  const printing = printOrderRequest({ database, brand, language: "en" }, { ...request, createdAt: "" });
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(print).not.toHaveBeenCalled();

  const { brandId, storeId } = context;
  const paid = { orderId: "order", type: "payment", amount: money(700, "PKR") } as const;
  await database.payments.insert(documentFor("payments", { id: "p", brandId, storeId, ...paid }));
  expect(await printing).toEqual({ ok: true });
  expect(print.mock.calls[0]?.[0].job.documents[0]).toMatchObject({
    totals: { amountPaid: expect.stringContaining("700") },
  });
});
