import { afterEach, expect, test, vi } from "vitest";
import type { SyncStatus } from "#bridge/sync.ts";
import { withoutDirectionMarks } from "#shared/utils/text-folding.ts";
import { dataLoss } from "#ui/db/open/data-loss.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";
import { DataLossNotice } from "#ui/features/backup/DataLossNotice.tsx";
import { renderScreen, WORDS as t } from "#ui/screens/testing.tsx";
import { fill } from "#ui/strings/fill.ts";

afterEach(() => dataLoss.set(null));

const orders = (numbers: string) => fill(t.dataLossOrders, { numbers });
const receipts = (numbers: string) => fill(t.dataLossReceipts, { numbers });
const payouts = (numbers: string) => fill(t.dataLossPayouts, { numbers });

type Held = Readonly<Record<"orders" | "payments" | "payouts", readonly number[]>>;

/** Number 9 was issued after the loss. */
test.each<readonly [string, SyncStatus["state"], Held, readonly string[]]>([
  [
    "the last order and the last payout",
    "offline",
    { orders: [1, 3, 9], payments: [4, 5], payouts: [1] },
    [t.dataLossMissing, orders("T1-0004"), payouts("T1-2"), t.dataLossMissingHint],
  ],
  [
    "several",
    "offline",
    { orders: [1, 9], payments: [4], payouts: [2] },
    [t.dataLossMissing, orders("T1-0002 – T1-0004"), receipts("T1-0005"), t.dataLossMissingHint],
  ],
  [
    "all but a payout",
    "offline",
    { orders: [], payments: [], payouts: [1] },
    [
      t.dataLossMissing,
      orders("T1-0001 – T1-0004"),
      receipts("T1-0001 – T1-0005"),
      payouts("T1-2"),
      t.dataLossMissingHint,
    ],
  ],
  ["nothing with a number", "offline", { orders: [4], payments: [5], payouts: [2] }, [t.dataLossNumbersHere]],
  [
    "everything until head office answers",
    "offline",
    { orders: [9], payments: [], payouts: [] },
    [fill(t.dataLossBody, { order: "T1-0004", receipt: "T1-0005" })],
  ],
  [
    "what head office is still sending",
    "online",
    { orders: [1], payments: [], payouts: [] },
    [fill(t.dataLossBody, { order: "T1-0004", receipt: "T1-0005" })],
  ],
])("a till that lacks %s says so", async (_, state, held, said) => {
  const database = await openTillDatabase(new MemoryPort());
  const own = { brandId: "b", deviceCode: "T1" };
  for (const orderNumber of held.orders)
    await database.orders.insert(documentFor("orders", { id: `${orderNumber}`, orderNumber, ...own }));
  await database.orders.insert(documentFor("orders", { id: "other", orderNumber: 4, brandId: "b", deviceCode: "T2" }));
  for (const paymentNumber of held.payments)
    await database.payments.insert(documentFor("payments", { id: `${paymentNumber}`, paymentNumber, ...own }));
  for (const payoutNumber of held.payouts)
    await database.designer_payments.insert(
      documentFor("designer_payments", { id: `${payoutNumber}`, payoutNumber, ...own }),
    );
  dataLoss.set({ lastIssuedOrderNumber: 4, lastIssuedPaymentNumber: 5, lastIssuedDesignerPayoutNumber: 2 });
  const text = withoutDirectionMarks(said.join(" "));
  const { container, remove } = renderScreen(<DataLossNotice />, {
    database,
    status: { connection: { state, since: "" } },
  });
  await vi.waitFor(() => expect(container.querySelector("p")?.textContent).toBe(text));
  remove();
  await database.remove();
});
