/*
 * Implements the application side of the shell on top of a separate browser process: identity,
 * folders, the single-instance lock, start and quit. A polite quit asks first, while an end signal
 * skips the question, and both meet in one shutdown sequence that runs once. That sequence
 * finishes the work, stops the browser, frees the lock and only then starts a successor, if one
 * was requested.
 */
import { spawn } from "node:child_process";
import { EventEmitter } from "node:events";
import { join } from "node:path";
import { appDataFolder, documentsFolder } from "#main/shell/chromium/folders.ts";
import { takeInstanceLock } from "#main/shell/chromium/instance-lock.ts";
import { MAIN_PROFILE, USER_FOLDER } from "#main/shell/chromium/profile.ts";
import type { AppEvent, FolderName, QuitSteps, ShellApp } from "#main/shell/shell.ts";

interface AppOptions extends Pick<ShellApp, "version" | "isPackaged" | "programFolder"> {
  readonly name: string;
  readonly appData: string | undefined;
  /** Starts and stops the browser behind the windows. */
  start(): Promise<void>;
  stop(): Promise<void>;
  /**
   * When undefined, the same command line is started again instead.
   */
  readonly restart: (() => void) | undefined;
  exit(): void;
  hasWindow(): boolean;
}

export interface App extends ShellApp {
  emit(event: AppEvent): void;
  isQuitting(): boolean;
}

const END_SIGNALS = ["SIGINT", "SIGTERM", "SIGHUP"] as const;

export function createApp(options: AppOptions): App {
  const events = new EventEmitter();
  const appData = options.appData ?? appDataFolder();
  // Replaced as a whole by `setIdentity`. The folders are worked out from it on each call, so they
  // follow a change, but a lock already taken stays on the former folder. The identity must
  // therefore be set first.
  let identity = { name: options.name, userData: join(appData, options.name) };
  let lock: { release(): void } | null = null;
  let ready: Promise<void> | null = null;
  let startsAgain = false;
  let isAsking = false;
  let isQuitting = false;
  // Lets the till quit at once until `beforeQuit` supplies the real steps.
  let steps: QuitSteps = { mayQuit: async () => true, finishWork: async () => {} };

  const folders: Readonly<Record<FolderName, () => string>> = {
    appData: () => appData,
    userData: () => identity.userData,
    sessionData: () => join(identity.userData, MAIN_PROFILE, USER_FOLDER),
    logs: () => join(identity.userData, "logs"),
    documents: documentsFolder,
  };

  async function start(): Promise<void> {
    // Registered before the browser starts, so that a signal during a slow start also takes the
    // orderly way out.
    for (const signal of END_SIGNALS) process.on(signal, quitUnasked);
    await options.start();
  }

  async function end(): Promise<void> {
    // The browser must still be running here, because the page may have edits to hand over. The
    // lock is released only after the browser has stopped, or a successor could meet a profile
    // still in use.
    await steps.finishWork();
    events.emit("will-quit");
    await options.stop();
    for (const signal of END_SIGNALS) process.off(signal, quitUnasked);
    lock?.release();
    if (startsAgain) (options.restart ?? startProcessAgain)();
    options.exit();
  }

  /**
   * On macOS the till keeps running without a window, and a second start is the only sign that the user wants it back.
   */
  function onSecondInstance(): void {
    app.emit(process.platform === "darwin" && !options.hasWindow() ? "activate" : "second-instance");
  }

  async function quit(): Promise<void> {
    // A second request while the question is open is dropped, so the user is not asked twice.
    if (isAsking || isQuitting) return;
    isAsking = true;
    const mayQuit = await steps.mayQuit();
    isAsking = false;
    if (mayQuit) quitUnasked();
  }

  function quitUnasked(): void {
    // Does not look at `isAsking`, so a signal can end the till while the question is open. A
    // later "yes" then stops at this line.
    if (isQuitting) return;
    isQuitting = true;
    void end();
  }

  const app: App = {
    version: options.version,
    isPackaged: options.isPackaged,
    programFolder: options.programFolder,
    name: () => identity.name,
    setIdentity: (wanted) => void (identity = wanted),
    folder: (name) => folders[name](),
    // The browser enables its sandbox itself, unless it runs as root.
    enableSandbox() {},
    async requestSingleInstanceLock() {
      // A lock that is held is kept, and a failed attempt leaves null, so a later call tries
      // again.
      lock ??= await takeInstanceLock(identity.userData, onSecondInstance);
      return lock !== null;
    },
    // Callers share one promise, so the browser is started once however often this is called.
    whenReady: () => (ready ??= start()),
    quit: () => void quit(),
    beforeQuit: (wanted) => void (steps = wanted),
    // Only notes the wish; the new process starts at the end of the next quit.
    relaunch: () => void (startsAgain = true),
    on: (event, listener) => void events.on(event, listener),
    emit: (event) => void events.emit(event),
    isQuitting: () => isQuitting,
  };
  return app;
}

/** Called after the lock and the browser's profile folder are released. */
function startProcessAgain(): void {
  // `execArgv` carries the runtime's own flags, and `slice(1)` drops the program path that
  // `execPath` supplies already. Detached and unreferenced, the new process outlives this one and
  // does not hold up its exit.
  spawn(process.execPath, [...process.execArgv, ...process.argv.slice(1)], {
    detached: true,
    stdio: "inherit",
  }).unref();
}
