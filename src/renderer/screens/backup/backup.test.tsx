import { IDBFactory, IDBKeyRange } from "fake-indexeddb";
import { act } from "react";
import { toast } from "sonner";
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import type { BackupInspection, BackupManifest, BackupState } from "#bridge/backup.ts";
import type { AppInfo } from "#bridge/contract.ts";
import { fieldRefusal } from "#shared/errors.ts";
import { BootContext, useBoot } from "#ui/boot/boot-value.ts";
import { typeInto } from "#ui/components/testing.tsx";
import { withoutBackups } from "#ui/db/backup/pending-backup.ts";
import { initDatabase } from "#ui/db/open/database.ts";
import { noteRestore } from "#ui/db/replication/pull-state.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { finishFirstPull } from "#ui/db/testing/first-pull.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase, type TillDatabase } from "#ui/db/till-database.ts";
import { useRestoreNotice } from "#ui/features/backup/useRestoreNotice.ts";
import { useScheduledBackups } from "#ui/features/backup/useScheduledBackups.ts";
import { BackupScreen } from "#ui/screens/backup/BackupScreen.tsx";
import { renderScreen, WORDS as t } from "#ui/screens/testing.tsx";
import { fill } from "#ui/strings/fill.ts";
import { type HostAnswers, standInForHost } from "#ui/testing/host.ts";

const ID = "0123456789abcdef";
const AT = "2026-03-10T09:00:00.000Z";
const STATE: BackupState = {
  passphraseSet: true,
  folder: "E:\\backups",
  schedule: { enabled: true, times: ["12:00", "23:15"] },
  retention: { keepCount: 30, deleteAfterDays: 90 },
  lastBackup: null,
  nextScheduledAt: null,
  backups: [{ id: ID, filename: "a.kvbak", byteSize: 1, createdAt: AT, opensWithCurrentPassphrase: true }],
  snapshots: [
    { id: "s", createdAt: AT, byteSize: 1, reason: "before_restore", appVersion: "1.0.0", holdsUnsentWork: true },
  ],
  totalByteSize: 2,
};

let database: TillDatabase;
let remove = () => {};
beforeAll(async () => {
  vi.stubGlobal("indexedDB", new IDBFactory());
  vi.stubGlobal("IDBKeyRange", IDBKeyRange);
  database = await initDatabase();
});
afterEach(() => {
  remove();
  vi.restoreAllMocks();
});
afterAll(() => void vi.unstubAllGlobals());

function ScreenInShell() {
  useScheduledBackups();
  return <BackupScreen />;
}

async function show(answers: HostAnswers = {}, can = () => true) {
  const host = standInForHost({ "backup:get-state": () => STATE, ...answers });
  ({ remove } = renderScreen(<ScreenInShell />, { database, session: { can } }));
  await shown("a.kvbak");
  return host;
}

const until = (check: () => void) =>
  vi.waitFor(async () => {
    await act(async () => {});
    check();
  });
const shown = (text: string) => until(() => expect(document.body.textContent).toContain(text));
const button = (name: string) =>
  [...document.querySelectorAll("button")].find((one) => (one.getAttribute("aria-label") ?? one.textContent) === name);
const press = (name: string) => act(async () => button(name)?.click());
function box(label: string): HTMLInputElement {
  const labelled = [...document.querySelectorAll("label")].find((one) => one.textContent.startsWith(label));
  return (labelled?.querySelector("input") ??
    document.querySelector(`input[aria-label="${label}"]`)) as HTMLInputElement;
}
const type = (label: string, text: string) => typeInto(box(label), text);

test("somebody who does not manage the terminal can back up and verify, but neither restore nor delete, nor change the passphrase", async () => {
  await show({ "backup:validate": () => ({ ok: false }) }, () => false);
  const forManagers = [t.backupRestore, `${t.backupDelete} a.kvbak`, t.backupRetentionSave, t.backupRetentionRun];
  for (const name of [...forManagers, t.snapshotRestore, t.snapshotDelete, t.passphraseChange]) {
    expect(button(name)).toBeUndefined();
  }
  expect(button(t.backupNow)?.disabled).toBe(false);
  await press(`${t.backupVerify} a.kvbak`);
  await shown(fill(t.backupVerifyBad, { file: "a.kvbak" }));
});

test("a backup whose drive is unplugged is not called damaged, and the next action clears the notice", async () => {
  await show({
    "backup:validate": () => ({ ok: false, isMissing: true }),
    "backup:choose-folder": () => STATE,
    "backup:begin": () => Promise.reject(fieldRefusal("folder", "unreachable", "In English")),
  });
  await press(`${t.backupVerify} a.kvbak`);
  const notice = fill(t.backupVerifyMissing, { file: "a.kvbak" });
  await shown(notice);
  await press(t.backupFolderChange);
  expect(document.body.textContent).not.toContain(notice);
  await press(t.backupNow);
  await shown(t.backupFolderUnreachable);
});

test("a snapshot that holds unsent work says so, and is deleted only after a confirmation", async () => {
  const remove = vi.fn<() => BackupState>(() => STATE);
  await show({ "backup:delete-snapshot": remove });
  await shown(t.snapshotUnsent);
  await press(t.snapshotDelete);
  await shown(t.snapshotDeleteUnsent);
  expect(remove).not.toHaveBeenCalled();
  await act(async () => document.querySelector<HTMLElement>("[role=alertdialog] [type=submit]")?.click());
  await until(() => expect(remove).toHaveBeenCalledExactlyOnceWith({ id: "s" }));
});

test("restoring a snapshot tells whether the data that it replaces was sent", async () => {
  const told: (boolean | undefined)[] = [];
  standInForHost({
    "backup:get-state": () => STATE,
    "backup:restore-snapshot": ({ replacesUnsentWork }) => void told.push(replacesUnsentWork),
  });
  const till = await openTillDatabase(new MemoryPort());
  ({ remove } = renderScreen(<BackupScreen />, { database: till }));
  await shown(t.snapshotRestore);
  async function restoreAfter(change: () => Promise<unknown>): Promise<void> {
    await act(change);
    const before = told.length;
    await press(t.snapshotRestore);
    await until(() => expect(told).toHaveLength(before + 1));
    await until(() => expect(button(t.snapshotRestore)?.disabled).toBe(false));
  }
  await restoreAfter(async () => {});
  // Until a restored backup was compared with head office, nobody knows what of it was never sent.
  await restoreAfter(() => noteRestore(till, AT, "new documents"));
  await restoreAfter(() => finishFirstPull(till, { brandId: "b", storeId: "s" }));
  await restoreAfter(() => till.order_drafts.insert(documentFor("order_drafts", { id: "typed", customerId: "c" })));
  await restoreAfter(() => till.order_drafts.remove("typed"));
  await restoreAfter(() => till.customers.insert(documentFor("customers", { id: "unsent" })));
  expect(told).toEqual([false, true, false, true, false, true]);
});

test("times are sent in the order of the day; limits only when they are new, whole and in range", async () => {
  const setSchedule = vi.fn<() => BackupState>(() => STATE);
  await show({
    "backup:set-schedule": setSchedule,
    "backup:set-retention": () => Promise.reject(new Error("ENOSPC: no space left on device")),
  });
  type(t.backupScheduleAdd, "12:00");
  expect(button(t.backupScheduleAdd)?.disabled).toBe(true);
  type(t.backupScheduleAdd, "25:00");
  expect(button(t.backupScheduleAdd)?.disabled).toBe(true);
  type(t.backupScheduleAdd, "۷:۳۰");
  await press(t.backupScheduleAdd);
  expect(setSchedule).toHaveBeenCalledExactlyOnceWith({ enabled: true, times: ["07:30", "12:00", "23:15"] });

  const accepted = ["0", "366", "2.5", "", "30", "1", "۳۶۵"].filter((text) => {
    type(t.backupRetentionKeep, text);
    return !button(t.backupRetentionSave)?.disabled;
  });
  expect(accepted).toEqual(["1", "۳۶۵"]);
  act(() => void box(t.backupRetentionKeep).dispatchEvent(new FocusEvent("focusout", { bubbles: true })));
  await press(t.backupRetentionSave);
  await shown(t.errorDiskFull);
  expect(box(t.backupRetentionKeep).value).toBe("30");
});

test("a passphrase needs 15 characters, its repetition and the tick, and is sent as typed", async () => {
  const setPassphrase = vi.fn<() => BackupState>(() => STATE);
  await show({ "backup:set-passphrase": setPassphrase });
  await press(t.passphraseChange);
  function maySave(passphrase: string, repetition = passphrase) {
    type(t.passphraseNew, passphrase);
    type(t.passphraseRepeat, repetition);
    return !button(t.passphraseSave)?.disabled;
  }
  const fifteen = " needle thread ";
  expect(maySave(fifteen)).toBe(false);
  act(() => document.querySelector<HTMLElement>("[role=dialog] input[type=checkbox]")?.click());
  expect([maySave(fifteen.slice(1)), maySave(fifteen, ""), maySave(fifteen)]).toEqual([false, false, true]);
  await press(t.passphraseSave);
  expect(setPassphrase).toHaveBeenCalledExactlyOnceWith({ passphrase: fifteen });
  await until(() => expect(button(t.passphraseSave)).toBeUndefined());
});

test("a restore needs a fitting file and this terminal's code, names the unsent work, and survives a failure", async () => {
  await database.customers.insert(documentFor("customers", { id: "unsent" }));
  const manifest = { createdAt: AT, deviceCode: "B2", documentCounts: {} } as BackupManifest;
  let verdict: BackupInspection["verdict"] = "ok";
  const host = await show({
    "backup:choose-file": () => ({ id: ID }),
    "backup:inspect": () => ({ manifest, verdict, changedCollections: [] }),
    "backup:read": () => ({ transferId: ID }),
    "backup:read-piece": () => Promise.reject(new Error("This backup file is truncated.")),
  });
  const mayRestore = (code: string) => {
    type(t.restoreTypeCode, code);
    return !button(t.restoreGo)?.disabled;
  };
  await press(t.backupRestore);
  await press(t.restoreChoose);
  type(t.restorePassphrase, "x");
  await press(t.backupVerify);
  await shown(fill(t.restoreUnsent, { n: 1 }));
  expect(["B2", "t1", " T1 ", "T۱"].map(mayRestore)).toEqual([false, false, true, true]);

  act(() => host.push("backup:progress", { phase: "decrypting", done: 1, total: 1 }));
  await press(t.restoreGo);
  await shown("This backup file is truncated.");
  expect(button(t.backupNow)).toBeDefined();
  expect(await database.customers.get("unsent")).toBeDefined();

  verdict = "wrong_terminal";
  type(t.restorePassphrase, "xy");
  await press(t.backupVerify);
  await shown(t.restoreWrongTerminal);
  expect(button(t.restoreGo)?.disabled).toBe(true);
});

test("a restore whose screen is left stops, so that the work done afterwards is kept", async () => {
  const manifest = { createdAt: AT, deviceCode: "T1", documentCounts: {} } as BackupManifest;
  const pieces = [new TextEncoder().encode('{"collections":[]}')];
  let deliver = () => {};
  const delivery = new Promise<void>((resolve) => (deliver = resolve));
  const endings: string[] = [];
  await show({
    "backup:choose-file": () => ({ id: ID }),
    "backup:inspect": () => ({ manifest, verdict: "ok", changedCollections: [] }),
    "backup:read": () => ({ transferId: ID }),
    "backup:read-piece": () => delivery.then(() => pieces.shift() ?? null),
    "backup:cancel": () => void endings.push("stopped"),
    "backup:reload": () => void endings.push("replaced"),
  });
  await press(t.backupRestore);
  await press(t.restoreChoose);
  type(t.restorePassphrase, "x");
  await press(t.backupVerify);
  await shown(t.restoreTypeCode);
  type(t.restoreTypeCode, "T1");
  await press(t.restoreGo);

  remove();
  await database.customers.insert(documentFor("customers", { id: "afterwards" }));
  deliver();
  await until(() => expect(endings).toEqual(["stopped"]));
  expect(await database.customers.get("afterwards")).toBeDefined();
});

test("a failing scheduled backup is retried at growing intervals, and not at all during a restore", async () => {
  let minute = 0;
  const tries: number[] = [];
  const write = vi.fn<() => BackupState>(() => STATE);
  const getState = vi.fn<() => BackupState>(() => STATE);
  const host = await show({
    "backup:get-state": getState,
    "backup:begin": () => (tries.push(minute) <= 6 ? Promise.reject(new Error("Disk full")) : { transferId: ID }),
    "backup:append": () => {},
    "backup:write": write,
  });
  vi.spyOn(performance, "now").mockImplementation(() => minute * 60_000);
  /** The screen reads the state again once the push has been dealt with. */
  const offer = () =>
    act(async () => {
      const reread = new Promise<void>((resolve) => getState.mockImplementationOnce(() => (resolve(), STATE)));
      host.push("backup:due", { slot: "12:00" });
      await reread;
    });

  await withoutBackups(offer);
  for (; write.mock.calls.length === 0; minute += 5) await offer();
  expect(tries).toEqual([0, 5, 15, 35, 75, 135, 195]);
  expect(write).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ slot: "12:00" }));
});

test("a folder that cannot be read is announced, and not shown as empty", async () => {
  standInForHost({ "backup:get-state": () => ({ ...STATE, folderUnreadable: true, backups: [] }) });
  ({ remove } = renderScreen(<BackupScreen />, { database }));
  await shown(t.backupFolderUnreachable);
  await shown(t.backupListUnreadable);
  await shown(`${t.backupCountTitle}—`);
  expect(document.body.textContent).not.toContain(t.backupListEmpty);
});

function Shell() {
  useRestoreNotice();
  return null;
}

function StartedShell({ snapshotRestored }: Pick<AppInfo, "snapshotRestored">) {
  const boot = useBoot();
  return (
    <BootContext
      value={{ ...boot, appInfo: { ...boot.appInfo, ...(snapshotRestored !== undefined && { snapshotRestored }) } }}
    >
      <Shell />
    </BootContext>
  );
}

test.each([
  ["error", false, t.snapshotRestoreFailed],
  ["success", true, t.restoreDone],
] as const)("whether a snapshot could be restored is reported at the first sign-in only: %s", (kind, outcome, text) => {
  sessionStorage.clear();
  const report = vi.spyOn(toast, kind);
  const signIn = (snapshotRestored?: boolean) =>
    renderScreen(<StartedShell {...(snapshotRestored !== undefined && { snapshotRestored })} />, { database }).remove();
  signIn();
  expect(report).not.toHaveBeenCalled();
  signIn(outcome);
  signIn(outcome);
  expect(report.mock.calls.map(([shown]) => shown)).toEqual([text]);
});
