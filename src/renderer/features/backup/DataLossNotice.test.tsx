import { afterEach, expect, test, vi } from "vitest";
import { withoutDirectionMarks } from "#shared/utils/text-folding.ts";
import { dataLoss } from "#ui/db/open/data-loss.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";
import { DataLossNotice } from "#ui/features/backup/DataLossNotice.tsx";
import { renderScreen, WORDS as t } from "#ui/screens/testing.tsx";
import { fill } from "#ui/strings/fill.ts";

afterEach(() => dataLoss.set(null));

/** Number 9 was issued after the loss, and T2 is another till. */
test.each<readonly [string, readonly number[], readonly number[], string, Readonly<Record<string, string>>]>([
  ["the last order", [1, 3, 9], [4, 5], t.dataLossMissing, { order: "T1-0004", receipt: "—" }],
  ["several", [1, 9], [4], t.dataLossMissing, { order: "T1-0002 – T1-0004", receipt: "T1-0005" }],
  ["nothing with a number", [4], [5], t.dataLossNumbersHere, {}],
  ["everything until head office answers", [9], [], t.dataLossBody, { order: "T1-0004", receipt: "T1-0005" }],
])("a till that lacks %s says so", async (_, orders, payments, template, numbers) => {
  const database = await openTillDatabase(new MemoryPort());
  const own = { brandId: "b", deviceCode: "T1" };
  for (const orderNumber of orders)
    await database.orders.insert(documentFor("orders", { id: `${orderNumber}`, orderNumber, ...own }));
  await database.orders.insert(documentFor("orders", { id: "other", orderNumber: 4, brandId: "b", deviceCode: "T2" }));
  for (const paymentNumber of payments)
    await database.payments.insert(documentFor("payments", { id: `${paymentNumber}`, paymentNumber, ...own }));
  dataLoss.set({ lastIssuedOrderNumber: 4, lastIssuedPaymentNumber: 5 });
  const text = withoutDirectionMarks(fill(template, numbers));
  const { container, remove } = renderScreen(<DataLossNotice />, { database });
  await vi.waitFor(() => expect(container.querySelector("p")?.textContent).toBe(text));
  remove();
  await database.remove();
});
