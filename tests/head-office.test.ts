import { mkdtemp, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import type { SyncStatus } from "#bridge/sync.ts";
import { startHeadOffice } from "#dev/head-office/start.ts";
import { systemClock } from "#main/clock.ts";
import type { ShellUpdater } from "#main/shell/shell.ts";
import { startTestHost } from "#main/testing/host.ts";
import { createUpdates } from "#main/updates/updates.ts";

async function openOffice() {
  const office = await startHeadOffice({ size: "empty" });
  onTestFinished(() => office.close());
  return office;
}

test("a till pairs, pulls, pushes, receives others' writes, and reconnects after a cut", async () => {
  const office = await openOffice();
  const till = startTestHost(office.origin);
  onTestFinished(() => till.stop());
  const states = () =>
    till.pushes.filter(({ channel }) => channel === "sync:status").map(({ payload }) => (payload as SyncStatus).state);

  await till.invoke("terminal:get-info");
  const code = office.pairingCodes[0]?.code ?? "";
  const paired = await till.invoke("device:pair", { code: `${code.slice(0, 5)}-${code.slice(5).toLowerCase()}` });
  expect(Object.keys(paired)).toEqual(["deviceCode", "storeId", "countryCode"]);
  expect(await till.invoke("terminal:get-info")).toMatchObject({ provisioned: true, storeId: paired.storeId });

  await till.invoke("sync:start");
  await vi.waitFor(() => expect(states().at(-1)).toBe("online"));
  const firstPage = { collection: "attribute_options", checkpoint: null, limit: 1 } as const;
  const page = await till.invoke("sync:pull", firstPage);
  const next = await till.invoke("sync:pull", { ...firstPage, checkpoint: page.checkpoint });
  expect(next.documents[0]?.["id"]).not.toBe(page.documents[0]?.["id"]);

  const customer = newCustomer(office.archive.all("brands")[0]?.id);
  const push = (newDocumentState: typeof customer, assumedMasterState?: typeof customer) =>
    till.invoke("sync:push", { collection: "customers", rows: [{ newDocumentState, assumedMasterState }] });
  expect(await push(customer)).toEqual({ conflicts: [], rejected: [] });
  const changed = { ...customer, name: "Zahra", version: 2 };
  expect(await push(changed, customer)).toEqual({ conflicts: [], rejected: [] });
  expect(await push({ ...customer, name: "Late", version: 2 }, customer)).toEqual({
    conflicts: [changed],
    rejected: [],
  });

  office.requestPrint({ kind: "customer_receipt", orderId: "o1" });
  await vi.waitFor(() => expect(till.pushes).toContainEqual({ channel: "sync:event", payload: { type: "print" } }));
  expect(await till.invoke("print-request:list-pending")).toMatchObject({});

  office.dropStreams("cut");
  await vi.waitFor(() => expect(states().slice(-3)).toEqual(["offline", "connecting", "online"]), 3000);

  office.setDeviceStatus(paired.deviceCode, "revoked");
  await expect(till.invoke("sync:pull", firstPage)).rejects.toMatchObject({
    code: "DEVICE_REVOKED",
  });
});

function newCustomer(brandId: string | undefined) {
  const now = new Date().toISOString();
  return {
    id: "customer-1",
    createdAt: now,
    updatedAt: now,
    version: 1,
    deletedAt: "",
    brandId,
    clientCustomerId: "client-1",
    customerNumber: 1,
    deviceCode: "T9",
    name: "Zahre",
    phone: "09001",
    phoneNormalized: "09001",
    _deleted: false,
  };
}

/** The platform's updater, reduced to what the feed asks of it. */
async function feedReader(feedUrl: string): Promise<ShellUpdater> {
  const folder = await mkdtemp(join(tmpdir(), "till-feed-"));
  let installer = "";
  return {
    async check(url) {
      const description = await (await fetch(`${url}latest.yml`)).text();
      const valueOf = (name: string) => new RegExp(`${name}: (.+)`).exec(description)?.[1] ?? "";
      installer = valueOf("url");
      return { version: valueOf("version"), isNewer: true, files: [{ url: installer, sha512: valueOf("sha512") }] };
    },
    async download() {
      const file = join(folder, installer);
      await writeFile(file, Buffer.from(await (await fetch(new URL(installer, feedUrl))).arrayBuffer()));
      return [file];
    },
    install: () => Promise.reject(new Error("It would run now.")),
  };
}

test.each([
  [false, { state: "ready", availableVersion: "9.0.0" }, "It would run now."],
  [true, { state: "failed", failureCode: "UPDATE_VERIFICATION_FAILED" }, "There is no verified update"],
])("the till accepts a release only if it is not forged (forged: %s)", async (isForged, status, outcome) => {
  const office = await openOffice();
  office.publishUpdate({ version: "9.0.0", isForged });
  const updates = createUpdates({
    netFetch: (url, init) => fetch(url, init),
    clock: systemClock,
    updater: await feedReader(office.updateFeedUrl),
    finishWork: async () => {},
    resolveFeed: async () => office.updateFeedUrl,
    publicKeySpkiBase64: office.updatePublicKey,
    appVersion: "1.0.0",
    push: () => {},
  });
  expect(await updates.checkForUpdate()).toMatchObject(status);
  await expect(updates.installUpdate()).rejects.toThrow(outcome);
});
