import { rmSync } from "node:fs";
import type { UpdateStatus } from "#bridge/contract.ts";
import { changed } from "#dev/head-office/devices.ts";
import { EVENT, type ToPage } from "#main/shell/chromium/wire.ts";
import { isInShop } from "#shared/business/workshop/garment-status.ts";
import { HOUR_MS } from "#shared/constants/durations.ts";
import { todayBusinessDate } from "#shared/utils/business-date.ts";
import { tradingZoneFor } from "#shared/utils/trading-zone.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import { backupDesk } from "../backup-desk.ts";
import type { Cashier } from "../cashier.ts";
import { at, click, type Scene, andThen } from "./scenes.ts";
import { goTo } from "./window.ts";

/** The frame's banners and indicators, one on top of the other, at a branch that reports to the FBR. */
export const troubleScenes = (): Scene[] => [
  at("restored-offline", ROUTES.backup.path, restoreOffline),
  at("backup-folder-gone", ROUTES.home.path, removeBackupFolder, ({ page }) => goTo(page, ROUTES.backup.path)),
  at("fbr-overdue", ROUTES.home.path, leaveInvoicesUnaccepted, click("fbrNearDetails")),
  at("day-closed-meanwhile", ROUTES.dayClosing.path, click("dayClosingFile"), closeDayElsewhere),
  at("banners", ROUTES.orders.path, cancelOrderOnly, loseFinalInvoice),
  at("printing-off-update-ready", ROUTES.settings.path, haltPrinting, announceUpdate),
  at("writes-refused", ROUTES.newOrder.path, ({ till }) => Promise.resolve(till.office.setFaults([REFUSAL])), sell),
  andThen("writes-waiting", ({ till }) => Promise.resolve(till.office.setFaults([{ kind: "gone" }])), sell),
  andThen("unsent-for-hours", (cashier) =>
    push(cashier, "terminal:server-contact", { contact: { exempt: false, lastServerContactAt: hoursAgo(26) } }),
  ),
  at("sync-in-trouble", ROUTES.sync.path, announceUpdate),
  at("revoked", ROUTES.home.path, revoke, announceUpdate),
];

const REFUSAL = { kind: "refuse-row", code: "VALIDATION_FAILED", collection: "payments", times: 1 } as const;

const hoursAgo = (hours: number) => new Date(Date.now() - hours * HOUR_MS).toISOString();

async function ordersOfBranch({ till }: Cashier) {
  const { storeId } = await till.invoke("terminal:get-info");
  return till.office.archive.all("orders").filter((order) => order.storeId === storeId);
}

async function restoreOffline({ till, language }: Cashier): Promise<void> {
  const desk = backupDesk(till, language);
  await desk.setUp();
  await desk.prepareRestore(await desk.backUp());
  till.office.setFaults([{ kind: "gone" }]);
  await desk.restore();
}

async function removeBackupFolder({ till }: Cashier): Promise<void> {
  const { folder } = await till.invoke("backup:get-state");
  if (folder) rmSync(folder, { recursive: true });
}

async function closeDayElsewhere({ till, dialog, t }: Cashier): Promise<void> {
  const { archive } = till.office;
  const { storeId = "" } = await till.invoke("terminal:get-info");
  const businessDate = todayBusinessDate(tradingZoneFor("PK"));
  const closings = archive.all("day_closings").slice(-1);
  archive.commit(closings.map((closing) => ["day_closings", changed(closing, { storeId, businessDate })]));
  await dialog.getByText(t.dayClosingClosedMeanwhile).waitFor();
}

async function leaveInvoicesUnaccepted(cashier: Cashier): Promise<void> {
  cashier.till.office.setFaults([]);
  const { brandId = "", storeId = "", deviceId = "" } = await cashier.till.invoke("terminal:get-info");
  const invoice = (hours: number) =>
    documentFor("fiscal_invoices", {
      id: `invoice-${hours}`,
      brandId,
      storeId,
      deviceId,
      invoiceNumber: `T1-00${hours}`,
      issuedAt: hoursAgo(hours),
      attempts: [{ at: hoursAgo(hours), channel: "ims_local", outcome: "rejected" }],
    });
  cashier.till.office.archive.commit([21, 23].map((hours) => ["fiscal_invoices", invoice(hours)]));
  await cashier.button(cashier.t.fbrNearDetails).waitFor();
}

/** As if another till had added a garment meanwhile. The branch has no orders of its own, so two are moved to it. */
async function cancelOrderOnly(cashier: Cashier): Promise<void> {
  const { archive } = cashier.till.office;
  const { storeId = "" } = await cashier.till.invoke("terminal:get-info");
  const garments = archive.all("order_details").filter(({ status }) => isInShop(status));
  for (const garment of [...garments.slice(0, 1), ...garments.slice(-1)]) {
    const order = archive.get("orders", garment.orderId);
    if (!order) continue;
    archive.commit([
      ["orders", changed(order, { storeId, cancelledAt: hoursAgo(0) })],
      ["order_details", changed(garment, { storeId })],
    ]);
  }
  await cashier.page.getByText(cashier.t.orderLeftoverGarment).waitFor();
}

async function loseFinalInvoice(cashier: Cashier): Promise<void> {
  const ids = (await ordersOfBranch(cashier)).slice(0, 2).map(({ id }) => id);
  await cashier.page.evaluate(`localStorage.setItem("korvanest.fbr.missingFinals", "${ids.join(" ")}")`);
  await cashier.page.reload();
  await cashier.button(cashier.t.shelvesFinalRetry).waitFor();
  await cashier.page.getByText(cashier.t.orderLeftoverGarment).waitFor();
}

const haltPrinting = ({ page, t }: Cashier) => page.getByRole("switch", { name: t.settingsPrintingHaltLabel }).click();

/** Only a packaged till looks for updates. */
const announceUpdate = (cashier: Cashier) =>
  push(cashier, "update:status", {
    state: "ready",
    availableVersion: "9.0.0",
    since: hoursAgo(0),
  } satisfies UpdateStatus);

/** Sends the page a message in the host's name. */
async function push({ page }: Cashier, channel: string, value: unknown): Promise<void> {
  const message: ToPage = { type: "push", channel, body: { value, long: [] } };
  await page.evaluate(
    `dispatchEvent(new CustomEvent("${EVENT}", { detail: ${JSON.stringify(JSON.stringify(message))} }))`,
  );
}

async function sell(cashier: Cashier): Promise<void> {
  await cashier.chooseLine("retail");
  await cashier.findCustomer(cashier.customers()[0]?.phone ?? "");
  await cashier.scan(cashier.piecesForSale()[0]?.barcode ?? "");
  await cashier.openPayment();
  await cashier.confirmPayment();
}

async function revoke({ till, page, t }: Cashier): Promise<void> {
  till.office.setFaults([{ kind: "refuse", code: "DEVICE_REVOKED" }]);
  await page.getByRole("link", { name: t.pairAgain }).first().waitFor({ timeout: 60_000 });
}
