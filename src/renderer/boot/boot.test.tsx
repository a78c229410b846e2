import "fake-indexeddb/auto";
import { act } from "react";
import { afterEach, expect, test, vi } from "vitest";
import type { AppInfo, TerminalInfo } from "#bridge/contract.ts";
import { appError } from "#shared/errors.ts";
import { type BootValue, useBoot } from "#ui/boot/boot-value.ts";
import { boot } from "#ui/boot/boot.ts";
import { BootGate } from "#ui/boot/BootGate.tsx";
import { useServerContact } from "#ui/boot/server-contact.ts";
import { renderComponent } from "#ui/components/testing.tsx";
import { nowAsDateString } from "#ui/db/ids.ts";
import { initDatabase } from "#ui/db/open/database.ts";
import { DATABASE_NAME } from "#ui/db/open/startup-failure.ts";
import { reportUpgrade, watchUpgrades } from "#ui/db/open/upgrade-progress.ts";
import { IndexedDbPort } from "#ui/db/store/indexed-db-port.ts";
import { SCHEMAS_TABLE } from "#ui/db/store/internal-tables.ts";
import { getRecord, putRecords } from "#ui/db/store/requests.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";
import { BUILD_LANGUAGE, LanguageProvider } from "#ui/strings/language.tsx";
import { stringsFor } from "#ui/strings/string-table.ts";
import { type HostAnswers, standInForHost } from "#ui/testing/host.ts";

const t = stringsFor(BUILD_LANGUAGE);
const contactAt = (lastServerContactAt: string) => ({ contact: { exempt: false, lastServerContactAt } }) as const;
const HOST: HostAnswers = {
  "app:get-info": () => ({ version: "1.2.3" }) as AppInfo,
  "terminal:get-info": () => ({ deviceCode: "A1", serverContact: contactAt("then") }) as TerminalInfo,
};

function show(booting: Promise<BootValue>) {
  const { container } = renderComponent(
    <LanguageProvider>
      <BootGate booting={booting}>
        <Till />
      </BootGate>
    </LanguageProvider>,
  );
  return { container, text: () => container.textContent };
}

function Till() {
  const { appInfo, terminal } = useBoot();
  return `${appInfo.version} ${terminal.deviceCode} ${JSON.stringify(useServerContact())}`;
}

afterEach(() => void indexedDB.deleteDatabase(DATABASE_NAME));

test("an upgrade shows its progress over all collections, and what to do when it stalls", async () => {
  standInForHost(HOST);
  vi.useFakeTimers();
  const { text } = show(watchUpgrades(new Promise(() => {})));
  expect(text()).toBe(t.openingDatabase);
  act(() => {
    reportUpgrade({ collection: "orders", status: "RUNNING", handled: 10, total: 40 });
    reportUpgrade({ collection: "payments", status: "RUNNING", handled: 5, total: 60 });
  });
  expect(text()).toBe(`${t.upgradingDatabase}15 ${t.upgradeProgressOf} 100`);
  // A finished collection still counts, or the figures would start again with each one.
  act(() => reportUpgrade({ collection: "customers", status: "DONE", handled: 20, total: 20 }));
  expect(text()).toBe(`${t.upgradingDatabase}35 ${t.upgradeProgressOf} 120`);
  await act(() => vi.advanceTimersByTimeAsync(90_000));
  expect(text()).toContain(t.startupFailedStalledNext);
  expect(text()).toContain("UPGRADE_STALLED \u00B7 orders, payments");
  vi.useRealTimers();
});

test("data that a newer version has stored stays untouched, and the page says to install that version", async () => {
  standInForHost(HOST);
  const newer = await openTillDatabase(new IndexedDbPort(DATABASE_NAME));
  await newer.change([SCHEMAS_TABLE], function* () {
    const row = yield* getRecord(SCHEMAS_TABLE, "orders");
    if (row) yield* putRecords(SCHEMAS_TABLE, [{ ...row, version: 999 }]);
  });
  newer.close();

  const { text } = show(boot());
  await vi.waitFor(() => expect(text()).toContain(t.startupFailedNewerNext));
  expect(text()).toContain("korvanest_pos DM5 \u00B7 orders");
});

test.each([
  "The local database failed. QuotaExceededError: Encountered full disk while opening backing store.",
  "The local database failed. UnknownError: IO error: 000016.ldb: FILE_ERROR_NO_SPACE (WritableFileAppend::8)",
  "ENOSPC: no space left on device, write",
])("a full disk is named as the cause of: %s", async (message) => {
  const { text } = show(Promise.reject(appError("STORAGE_UNAVAILABLE", message)));
  await vi.waitFor(() => expect(text()).toContain(t.startupFailedFullNext));
});

test.each([
  [true, t.startupFailedFullNext],
  [false, t.startupFailedUnreadableNext],
])("when the database fails without a reason, the host knows whether the disk is full: %s", async (isFull, advice) => {
  let looks = 0;
  standInForHost({ ...HOST, "app:is-disk-full": () => looks++ > 0 && isFull });
  const opening = vi.spyOn(indexedDB, "open").mockImplementation(() => {
    const error = new DOMException("Internal error opening backing store.", "UnknownError");
    const request = Object.assign(new EventTarget(), { error }) as IDBOpenDBRequest;
    queueMicrotask(() => request.dispatchEvent(new Event("error")));
    return request;
  });
  const { text } = show(boot());
  await vi.waitFor(() => expect(text()).toContain(advice));
  opening.mockRestore();
});

test("where the data does not open, anybody may restore the newest sound copy of it", async () => {
  const snapshots = [
    { id: "broken", reason: "damaged", holdsUnsentWork: true },
    { id: "restored since", reason: "before_restore", holdsUnsentWork: false },
    { id: "sound", reason: "first_launch_today", holdsUnsentWork: false },
  ].map((snapshot) => ({ ...snapshot, createdAt: "2026-03-10T09:00:00.000Z" }));
  const restore = vi.fn<(request: object) => void>();
  standInForHost({ "backup:get-state": () => ({ snapshots }) as never, "backup:restore-snapshot": restore });
  const failure = appError("STORAGE_UNAVAILABLE", "UnknownError", { isBrowserFailure: true });
  const { container } = show(Promise.reject(failure));
  const button = () => [...container.querySelectorAll("button")].find((one) => one.textContent === t.snapshotRestore);
  await vi.waitFor(() => expect(button()).toBeDefined());
  await act(async () => button()?.click());
  expect(restore).toHaveBeenCalledExactlyOnceWith({ id: "sound", replacesDamage: true });
});

test("on a full disk the database is neither opened nor written to, and both work once there is room", async () => {
  const opening = vi.spyOn(indexedDB, "open");
  standInForHost({ ...HOST, "app:is-disk-full": () => true });
  const { text } = show(boot());
  await vi.waitFor(() => expect(text()).toContain(t.startupFailedFullNext));
  expect(opening).not.toHaveBeenCalled();

  const host = standInForHost({ ...HOST, "app:is-disk-full": () => false });
  const { database } = await boot();
  const shelf = documentFor("shelves", { id: "shelf" });
  host.push("app:disk-full", true);
  await expect(database.shelves.insert(shelf)).rejects.toThrow("ENOSPC");
  host.push("app:disk-full", false);
  await database.shelves.insert(shelf);
  expect(await database.shelves.get("shelf")).toEqual(shelf);
});

test("start-up fails if the host cannot identify the till, with the details ready to be copied", async () => {
  const refusal = appError("STORAGE_UNAVAILABLE", "The terminal's record cannot be read.");
  standInForHost({ ...HOST, "terminal:get-info": () => Promise.reject(refusal) });
  const copy = vi.spyOn(navigator.clipboard, "writeText").mockResolvedValue();
  const { container, text } = show(boot());
  await vi.waitFor(() => expect(text()).toContain(t.startupFailedGenericNext));
  await act(async () => container.querySelector("button")?.click());
  expect(copy).toHaveBeenCalledWith("STORAGE_UNAVAILABLE\n\nThe terminal's record cannot be read.");
  expect(text()).toContain(t.startupFailedCopied);
  // The database is still opening, and must not be removed half-way.
  await initDatabase();
});

test("the till opens once its database and the host are ready, and shows the host's later readings", async () => {
  const host = standInForHost(HOST);
  const { text } = show(boot());
  await vi.waitFor(() => expect(text()).toMatch(/^1\.2\.3 A1 .*then/));
  const clockReading = { time: Date.parse("2099-01-01T10:00:00Z"), clock: Date.now() };
  act(() => host.push("terminal:server-contact", { ...contactAt("now"), clockReading }));
  // On a busy machine the page has been drawn, but does not listen yet.
  await vi.waitFor(() => expect(text()).toContain("now"));
  expect(nowAsDateString()).toMatch(/^2099-01-01T10:00/);
});
