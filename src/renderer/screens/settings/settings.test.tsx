import { act } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import type { UpdateStatus } from "#bridge/contract.ts";
import { appError } from "#shared/errors.ts";
import { seedDiskEncryption } from "#ui/boot/disk-encryption.ts";
import { ThemeProvider } from "#ui/components/theme.tsx";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";
import { UpdateIndicator } from "#ui/features/updates/UpdateIndicator.tsx";
import { SettingsScreen } from "#ui/screens/settings/SettingsScreen.tsx";
import { renderScreen, WORDS } from "#ui/screens/testing.tsx";
import { type HostAnswers, standInForHost } from "#ui/testing/host.ts";

const since = "2026-03-01T12:00:00.000Z";
const refuse = () => Promise.reject(appError("INTERNAL_ERROR", "The disk is full."));
const button = (label: string) => [...document.querySelectorAll("button")].find((one) => one.textContent === label);
const press = (label: string) => act(async () => button(label)?.click());

async function open(answers: HostAnswers = {}, mayManage = true) {
  const host = standInForHost({
    "library:get": () => ({}),
    "print:printers": () => [{ name: "desk", displayName: "Desk printer" }],
    "print:get-routing": () => ({}),
    "update:get-status": () => ({ state: "ready", since, availableVersion: "9.0.0" }),
    ...answers,
  });
  const database = await openTillDatabase(new MemoryPort());
  const { container, remove } = renderScreen(
    <ThemeProvider>
      <UpdateIndicator />
      <SettingsScreen />
    </ThemeProvider>,
    { database, session: { can: () => mayManage } },
  );
  onTestFinished(remove);
  await act(async () => {});
  const text = () => container.textContent;
  return {
    host,
    database,
    container,
    text,
    shows: (wanted: string) => vi.waitFor(() => expect(text()).toContain(wanted)),
  };
}

test("shows every state of an update, and offers only a ready one", async () => {
  const { host, text } = await open();
  expect(text()).toContain(WORDS.updateReadyPill);
  const states: readonly [Omit<UpdateStatus, "since">, string, string?][] = [
    [{ state: "unconfigured" }, WORDS.updateDevBuild],
    [{ state: "unconfigured", failureCode: "DEVICE_NOT_REGISTERED" }, WORDS.updateNeedsPairing],
    [{ state: "unconfigured", failureCode: "PROVIDER_NOT_CONFIGURED" }, WORDS.updateNoFeed],
    [{ state: "checking" }, WORDS.updateStateChecking, WORDS.updateCheckBusy],
    [{ state: "downloading" }, `${WORDS.updateStateDownloading} 0%`, WORDS.updateCheckBusy],
    [{ state: "downloading", progressPercent: 41 }, "41%", WORDS.updateCheckBusy],
    [{ state: "verifying" }, WORDS.updateStateVerifying, WORDS.updateCheckBusy],
    [{ state: "unavailable" }, WORDS.updateStateUpToDate],
    [{ state: "failed", failureCode: "TIMEOUT" }, `${WORDS.updateStateFailed} TIMEOUT`],
    [{ state: "failed", failureCode: "UPDATE_VERIFICATION_FAILED" }, WORDS.updateNotVerified],
  ];
  for (const [status, line, checkLabel = WORDS.settingsCheckUpdates] of states) {
    act(() => host.push("update:status", { ...status, since }));
    expect(text()).toContain(line);
    expect(text()).toContain(checkLabel);
    expect(text()).not.toContain(WORDS.updateReadyPill);
    expect(button(WORDS.updateInstallNow)).toBeUndefined();
  }
});

test("claims neither that nothing waits, nor that there are no backups, before it can know", async () => {
  const { text, shows } = await open({
    "backup:get-state": () => ({ folder: "/stick", folderUnreadable: true, backups: [] }) as never,
  });
  await shows(`${WORDS.syncWaitingCard}—`);
  await shows(WORDS.backupListUnreadable);
  expect(text()).not.toContain(`0 ${WORDS.backupCountTitle}`);
});

test("a person who may not manage the till sees a ready update but cannot install it", async () => {
  const { text } = await open({}, false);
  expect(text()).toContain(WORDS.updateStateReady);
  expect(button(WORDS.updateInstallNow)).toBeUndefined();
});

test("installs only after a confirmation, and offers it again after a refusal", async () => {
  const install = vi.fn<() => Promise<void>>(async () => {}).mockImplementationOnce(refuse);
  const { shows } = await open({ "update:install": install });
  await press(WORDS.updateInstallNow);
  expect(install).not.toHaveBeenCalled();
  await press(WORDS.updateInstallConfirm);
  await shows(WORDS.errorUnexpected);
  await vi.waitFor(() => expect(button(WORDS.updateInstallConfirm)).toBeUndefined());
  await press(WORDS.updateInstallNow);
  await press(WORDS.updateInstallConfirm);
  expect(button(WORDS.updateInstalling)?.disabled).toBe(true);
});

test("lists each library of the live catalogue once, and says when a folder cannot be stored", async () => {
  const { database, container, shows } = await open({ "library:choose": refuse });
  await shows(WORDS.settingsImagesEmpty);
  const named = (imageLibrary: string, deletedAt = "") => ({ id: imageLibrary, brandId: "b", imageLibrary, deletedAt });
  await database.attribute_fields.bulkInsert(
    [named("cuffs"), named("gone", since)].map((fields) => documentFor("attribute_fields", fields)),
  );
  await database.design_layers.bulkInsert(
    [named("cuffs"), named("collars")].map((fields) => documentFor("design_layers", fields)),
  );
  const names = () => [...container.querySelectorAll("li .font-mono")].map((name) => name.textContent);
  await vi.waitFor(() => expect(names()).toEqual(["collars", "cuffs"]));
  await press(WORDS.settingsChooseFolder);
  await shows(WORDS.settingsLoadFailed);
});

test("shows a line's own printer, the fallback, and a printer that was removed", async () => {
  const { container } = await open({
    "print:get-routing": () => ({ designer_ticket: "desk", "designer_ticket:tappe": "old" }),
  });
  const [receipt, tappe, next] = [...container.querySelectorAll("[role=combobox]")].map((one) => one.textContent);
  expect(receipt).toContain(WORDS.settingsPrinterSystemDefault);
  expect(tappe).toContain("old");
  expect(next).toContain("Desk printer");
});

test.each<[HostAnswers, string, boolean]>([
  [{ "print:printers": refuse }, WORDS.settingsLoadFailed, true],
  [{ "print:printers": () => [] }, WORDS.settingsPrinterNone, false],
])("without a list of printers it says why (%#)", async (answers, notice, hasRows) => {
  const { text } = await open(answers);
  expect(text()).toContain(notice);
  expect(text().includes(WORDS.settingsDocumentCustomerReceipt)).toBe(hasRows);
});

test("follows the drive's encryption, and says when the log folder does not open", async () => {
  const { host, text } = await open({ "app:open-logs": refuse });
  act(() => seedDiskEncryption("unknown"));
  expect(text()).toContain(WORDS.diskEncryptionUnknownHint);
  act(() => host.push("terminal:disk-encryption", "off"));
  expect(text()).toContain(WORDS.diskEncryptionOffHint);
  await press(WORDS.syncOpenLogFolder);
  expect(text()).toContain(WORDS.syncOpenLogFailed);
});
