/*
 * Builds a branch whose tills each have a database in memory and share one simulated head office,
 * through which their records reach one another. What a till does is written to its own database
 * and stays there until it goes online. After that, `checkSent` settles the orders behind the rows
 * it sent, which may write new records that have to be sent in turn. `meet` repeats both steps
 * until the branch is at rest, and `figures` gives the totals to compare.
 */
import { expect } from "vitest";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { money } from "#shared/utils/money.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import { findOrderRecords } from "#ui/db/fiscal/records.ts";
import { settleOrdersAfterSync } from "#ui/db/orders/after-sync.ts";
import { readLedger } from "#ui/db/payments/ledger.ts";
import { recordPayments } from "#ui/db/payments/record-payments.ts";
import { recordRefunds } from "#ui/db/payments/refunds.ts";
import { voidPayment } from "#ui/db/payments/void-payment.ts";
import { ReplicationLifecycle } from "#ui/db/replication/lifecycle.ts";
import { handOverGarments } from "#ui/db/shelves/hand-over.ts";
import { tender } from "#ui/db/testing/cash-desk.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { issueNumbers, MARYAM } from "#ui/db/testing/till.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";
import { standInForHost } from "#ui/testing/host.ts";
import { HeadOffice, onlineHost } from "../simulation/head-office.ts";

/* Tills of one branch that are offline, and meet at head office now and then. */

export const COLLECTIONS = ["brands", "devices", "orders", "order_details", "payments", "fiscal_invoices"] as const;
const BRANCH = { brandId: "brand", storeId: "store" };
/**
 * Polls every millisecond, because `meet` goes online many times and each time polls twice.
 */
const OFTEN = { interval: 1 };
type Country = Partial<Brand> & Pick<Brand, "currencyCode">;

export type Till = Awaited<ReturnType<typeof openTill>>;

/** A head office with one order, "order", whose garments, "a", "b" and so on, are ready and cost these prices. */
export function openBranch(country: Country, prices: readonly number[]) {
  standInForHost(issueNumbers());
  const office = new HeadOffice();
  office.commit("brands", documentFor("brands", { id: BRANCH.brandId, ...country }));
  office.commit("orders", documentFor("orders", { id: "order", ...BRANCH, businessLine: "mens" }));
  for (const [at, price] of prices.entries()) {
    // Prices of 1000, 700 and 300 give the garments "a", "b" and "c" with the detail numbers 1, 2
    // and 3.
    const id = String.fromCodePoint("a".codePointAt(0)! + at);
    const suit = { orderId: "order", detailNumber: at + 1, status: "ready_for_delivery", quantity: 1 } as const;
    const unitAmount = money(price, country.currencyCode);
    office.commit("order_details", documentFor("order_details", { id, ...BRANCH, ...suit, unitAmount }));
  }
  return { openTill: (code: string) => openTill(office, code, country) };
}

async function openTill(office: HeadOffice, code: string, { currencyCode }: Country) {
  const device = { id: code, ...BRANCH, deviceCode: code, status: "active", fbrPosId: "4711" } as const;
  // The device is committed at head office, and reaches the till's own database with the first
  // sync below.
  office.commit("devices", documentFor("devices", { ...device, lastIssuedPaymentNumber: 0 }));
  const database = await openTillDatabase(new MemoryPort());
  const user = { role: "store_manager", active: true, storeIds: [BRANCH.storeId] } as const;
  const context = { ...BRANCH, deviceId: code, actor: MARYAM, currencyCode, user, roleConfigs: [] };
  const ledger = () => readLedger(database, "order", currencyCode);
  // Rows with a failure code are left out, or `goOnline` would wait for something that isn't going
  // to be sent.
  const unsent = async () =>
    (await database.sync_state.find().exec()).filter(({ failureCode }) => !failureCode).map(({ id }) => id);
  // Collects row ids over several syncs until `checkSent` takes them.
  const sent = new Set<string>();

  const till = {
    database,
    context,
    ledger,
    async pay(amount: number) {
      const { written } = await recordPayments(database, "order", [tender("cash", amount)], context);
      return written[0]?.id ?? "";
    },
    async refund(refundsPaymentId: string, amount: number) {
      const row = { ...tender("cash", amount), refundsPaymentId };
      const { written } = await recordRefunds(database, "order", [row], context);
      return written[0]?.id ?? "";
    },
    void: (paymentId: string) => voidPayment(database, paymentId, "Wrong amount", context),
    handOver: (...garmentIds: string[]) => handOverGarments(database, garmentIds, context),
    /** Sends and receives everything, or only some collections before the line is cut. */
    async goOnline(collections: readonly (typeof COLLECTIONS)[number][] = COLLECTIONS) {
      const replication = new ReplicationLifecycle(onlineHost(office), collections);
      // Row ids start with the collection's name and a bar. Rows of collections that are cut off
      // don't count, so a partial sync can end while they still wait.
      const waiting = async () =>
        (await unsent()).filter((id) => collections.some((name) => id.startsWith(`${name}|`)));
      // Has to happen before replication starts, since rows that have been sent are no longer
      // found among the unsent.
      for (const id of await waiting()) sent.add(id);
      await replication.start(database, BRANCH);
      await expect.poll(() => replication.status.latest.ready.size, OFTEN).toBe(collections.length);
      await expect.poll(waiting, OFTEN).toEqual([]);
      await replication.stop();
    },
    /** What the till does once it is at rest. Returns whether it had sent anything since the last time. */
    async checkSent() {
      // Copied before the set is emptied, so that ids added while the orders are being settled are
      // kept for the next call.
      const rows = [...sent];
      sent.clear();
      await settleOrdersAfterSync(database, rows, context);
      return rows.length > 0;
    },
    async figures() {
      const { moneyReceived, balanceDue } = await ledger();
      // Credits count as negative: a sale of 1000 and a credit of 100 declare 900.
      const declared = (await findOrderRecords(database, BRANCH.brandId, "order")).map(
        ({ kind, lines }) => (kind === "credit" ? -1 : 1) * sumOf(lines.map(({ total }) => total.amount)),
      );
      return { moneyReceived, balanceDue, declared: sumOf(declared) };
    },
  };
  // A till is handed out with the order and its garments already received.
  await till.goOnline();
  return till;
}

/** The network comes back for the whole branch, and stays until nothing is left to send. */
export async function meet(tills: readonly Till[]): Promise<void> {
  let isAtRest = false;
  while (!isAtRest) {
    // Two passes in a row let the first till receive what the last one sent in the first pass:
    // with tills A and B the order is A, B, A, B.
    for (const till of [...tills, ...tills]) await till.goOnline();
    const checks = await Promise.all(tills.map((till) => till.checkSent()));
    // Settling may have written new records, so another round follows until no till has sent
    // anything since its last check.
    isAtRest = !checks.includes(true);
  }
}
