import { expect, test } from "vitest";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { money } from "#shared/utils/money.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import { findOrderRecords } from "#ui/db/fiscal/records.ts";
import { readLedger } from "#ui/db/payments/ledger.ts";
import { recordPayments } from "#ui/db/payments/record-payments.ts";
import { recordRefunds } from "#ui/db/payments/refunds.ts";
import { syncPaymentStatusAfter } from "#ui/db/payments/status-after-sync.ts";
import { voidPayment } from "#ui/db/payments/void-payment.ts";
import { ReplicationLifecycle } from "#ui/db/replication/lifecycle.ts";
import { INTEGRATED, tender } from "#ui/db/testing/cash-desk.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { issueNumbers, MARYAM } from "#ui/db/testing/till.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";
import { standInForHost } from "#ui/testing/host.ts";
import { HeadOffice, onlineHost } from "./simulation/head-office.ts";

/* Two tills of one branch are offline, and both give back or take back the same money. */

const COLLECTIONS = ["brands", "devices", "orders", "order_details", "payments", "fiscal_invoices"] as const;
const BRANCH = { brandId: "brand", storeId: "store" };
const PLAIN = { countryCode: "US", currencyCode: "USD" } as const;
const OFTEN = { interval: 1 };
type Country = Partial<Brand> & Pick<Brand, "currencyCode">;

async function openTill(office: HeadOffice, code: string, { currencyCode }: Country) {
  const device = { id: code, ...BRANCH, deviceCode: code, status: "active", fbrPosId: "4711" } as const;
  office.commit("devices", documentFor("devices", { ...device, lastIssuedPaymentNumber: 0 }));
  const database = await openTillDatabase(new MemoryPort());
  const user = { role: "store_manager", active: true, storeIds: [BRANCH.storeId] } as const;
  const context = { ...BRANCH, deviceId: code, actor: MARYAM, currencyCode, user, roleConfigs: [] };
  const ledger = () => readLedger(database, "order", currencyCode);

  const till = {
    database,
    ledger,
    async pay(amount: number) {
      const { written } = await recordPayments(database, "order", [tender("cash", amount)], context);
      return written[0]?.id ?? "";
    },
    async refund(refundsPaymentId: string, amount: number) {
      const { written } = await recordRefunds(
        database,
        "order",
        [{ ...tender("cash", amount), refundsPaymentId }],
        context,
      );
      return written[0]?.id ?? "";
    },
    void: (paymentId: string) => voidPayment(database, paymentId, "Wrong amount", context),
    async goOnline() {
      const replication = new ReplicationLifecycle(onlineHost(office), COLLECTIONS);
      await replication.start(database, BRANCH);
      await expect.poll(() => replication.status.latest.ready.size, OFTEN).toBe(COLLECTIONS.length);
      await expect.poll(() => database.sync_state.find().exec(), OFTEN).toEqual([]);
      await replication.stop();
    },
    checkOrder: () => syncPaymentStatusAfter(database, ["orders|order"], context),
    async figures() {
      const { moneyReceived, balanceDue } = await ledger();
      const declared = (await findOrderRecords(database, BRANCH.brandId, "order")).map(
        ({ kind, lines }) => (kind === "credit" ? -1 : 1) * sumOf(lines.map(({ total }) => total.amount)),
      );
      return { moneyReceived, balanceDue, declared: sumOf(declared) };
    },
  };
  await till.goOnline();
  return till;
}
type Till = Awaited<ReturnType<typeof openTill>>;

/** One order of 1000, paid in full at the first till. */
async function openBranch(country: Country) {
  standInForHost(issueNumbers());
  const office = new HeadOffice();
  office.commit("brands", documentFor("brands", { id: BRANCH.brandId, ...country }));
  office.commit("orders", documentFor("orders", { id: "order", ...BRANCH, businessLine: "mens" }));
  const suit = { orderId: "order", quantity: 1, unitAmount: money(1000, country.currencyCode) };
  office.commit("order_details", documentFor("order_details", { id: "suit", ...BRANCH, ...suit }));
  const front = await openTill(office, "T1", country);
  const receipt = await front.pay(1000);
  await front.goOnline();
  return { front, back: await openTill(office, "T2", country), receipt };
}

interface Story {
  readonly story: string;
  readonly play: (front: Till, back: Till, receipt: string) => Promise<unknown>;
  readonly received: number;
}

test.each<Story>([
  {
    story: "both void the payment",
    play: async (front, back, receipt) => [await front.void(receipt), await back.void(receipt)],
    received: 0,
  },
  {
    story: "both void its refund",
    play: async (front, back, receipt) => {
      const refund = await front.refund(receipt, 300);
      await front.goOnline();
      await back.goOnline();
      return [await front.void(refund), await back.void(refund)];
    },
    received: 1000,
  },
  {
    story: "one refunds a part, the other voids the payment",
    play: async (front, back, receipt) => [await front.refund(receipt, 300), await back.void(receipt)],
    received: -300,
  },
  {
    story: "both refund all of it",
    play: async (front, back, receipt) => [await front.refund(receipt, 1000), await back.refund(receipt, 1000)],
    received: -1000,
  },
])("$story: the money that left the drawer is owed, and the sale is declared once", async ({ play, received }) => {
  for (const country of [INTEGRATED, PLAIN]) {
    const { front, back, receipt } = await openBranch(country);
    const tills = [front, back];
    await play(front, back, receipt);
    for (const till of [...tills, front]) await till.goOnline();
    // Both at once, as when the network comes back for the whole branch.
    await Promise.all(tills.map((till) => till.checkOrder()));
    for (const till of [...tills, front]) await till.goOnline();

    const declares = country === INTEGRATED;
    const due = 1000 - received;
    const figures = { moneyReceived: received, balanceDue: due, declared: declares ? Math.max(0, received) : 0 };
    expect([await front.figures(), await back.figures()]).toEqual([figures, figures]);

    if (due > 0) await back.pay(due);
    expect(await back.figures()).toEqual({ moneyReceived: 1000, balanceDue: 0, declared: declares ? 1000 : 0 });
  }
});

test("a refund that two tills gave is voided at both, and the sale is declared as before", async () => {
  const { front, back, receipt } = await openBranch(INTEGRATED);
  const refunds = [await front.refund(receipt, 1000), await back.refund(receipt, 1000)];
  const meet = async () => {
    for (const till of [front, back, front]) await till.goOnline();
    await front.checkOrder();
    await back.checkOrder();
    for (const till of [front, back, front]) await till.goOnline();
  };
  await meet();
  for (const refund of refunds) await front.void(refund);
  await meet();
  expect(await back.figures()).toEqual({ moneyReceived: 1000, balanceDue: 0, declared: 1000 });
});
