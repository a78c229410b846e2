import { EventEmitter } from "node:events";
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type * as Electron from "electron";
import { expect, onTestFinished, test, vi } from "vitest";
import { createElectronShell } from "#main/shell/electron/electron-shell.ts";
import { applyInstalledIdentity } from "#main/shell/electron/installed-identity.ts";

/** An installed till on a small stand-in for Electron's module. */
function startTill() {
  const native = Object.assign(new EventEmitter(), { webContents: new EventEmitter(), isDestroyed: () => false });
  const folders = new Map([["appData", "/roaming"]]);
  const app = Object.assign(new EventEmitter(), {
    getVersion: () => "1.0.0",
    setName() {},
    getPath: (name: string) => folders.get(name),
    setPath: (name: string, path: string) => void folders.set(name, path),
    setAppLogsPath: (path: string) => void folders.set("logs", path),
    quit: vi.fn<() => void>(),
  });
  const electron = {
    app,
    BrowserWindow: vi.fn<() => EventEmitter>(function () {
      return native;
    }),
    screen: { getPrimaryDisplay: () => ({ workAreaSize: { width: 1920, height: 1080 } }) },
  };
  const shell = createElectronShell({ electron: electron as unknown as typeof Electron, programFolder: "/till" });
  const window = shell.createWindow({ width: 1440, height: 900, backgroundColor: "#000", purpose: "main" });
  return { shell, app, folders, window, native };
}

/** Returns whether a listener cancelled the event. */
function isCancelled(emitter: EventEmitter, name: string, ...details: readonly unknown[]): boolean {
  const preventDefault = vi.fn<() => void>();
  emitter.emit(name, { preventDefault }, ...details);
  return preventDefault.mock.calls.length > 0;
}

test.each([
  ["Alt alone shows the menu", { key: "Alt" }, false],
  ["Shift and Alt switch the typing language", { key: "Alt", shift: true }, true],
  ["Control and Alt type a character", { key: "Alt", control: true }, true],
  ["a capital letter is typed", { key: "A", shift: true }, false],
])("%s", (_, input, isStopped) => {
  const { native } = startTill();
  expect(isCancelled(native.webContents, "before-input-event", input)).toBe(isStopped);
});

test.each([
  ["close", true],
  // Nobody may be there to answer.
  ["query-session-end", false],
])("the till finishes its work before it ends on '%s', and the page may object: %s", async (event, isAsked) => {
  const { shell, app, native } = startTill();
  let finish = () => {};
  const mayQuit = vi.fn<() => Promise<boolean>>().mockResolvedValue(true);
  const finishWork = vi.fn<() => Promise<void>>(() => new Promise((resolve) => (finish = resolve)));
  shell.app.beforeQuit({ mayQuit, finishWork });
  expect(isCancelled(native, event)).toBe(true);
  await vi.waitFor(() => expect(finishWork).toHaveBeenCalledOnce());
  expect(mayQuit).toHaveBeenCalledTimes(isAsked ? 1 : 0);
  expect(app.quit).not.toHaveBeenCalled();
  finish();
  await vi.waitFor(() => expect(app.quit).toHaveBeenCalledOnce());
  expect(isCancelled(native, event)).toBe(false);
});

test("a window that never paints is ready two seconds after its page has loaded, and is so once", () => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const { window, native } = startTill();
  const show = vi.fn<() => void>();
  window.onceReadyToShow(show);
  native.webContents.emit("did-stop-loading");
  vi.advanceTimersByTime(1999);
  expect(show).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(show).toHaveBeenCalledOnce();
  native.emit("ready-to-show");
  expect(show).toHaveBeenCalledOnce();
});

test("on Windows nothing is kept in the profile that follows a person to other computers", () => {
  const local = mkdtempSync(join(tmpdir(), "till-local-"));
  vi.stubEnv("LOCALAPPDATA", local);
  onTestFinished(() => void vi.unstubAllEnvs());
  const { shell, folders } = startTill();
  applyInstalledIdentity(shell);
  for (const name of ["userData", "sessionData", "logs"]) expect(folders.get(name)).toContain(local);
});
