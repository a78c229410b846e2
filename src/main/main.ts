import { join } from "node:path";
// Checks every registry of the domain; a defect ends the process here, before anything else runs.
import "#shared/load.ts";
import { watchDrive } from "#main/backup/full-drive.ts";
import { systemClock } from "#main/clock.ts";
import { createEndpoints } from "#main/config/endpoints.ts";
import { buildModeOf, type BuildMode } from "#main/dev/build-mode.ts";
import { applyDevIdentity, type DevIdentity } from "#main/dev/identity.ts";
import { createHandlers } from "#main/ipc/handlers.ts";
import { pushToRenderer, setPushTarget } from "#main/ipc/push.ts";
import { registerIpcHandlers, unregisterIpcHandlers } from "#main/ipc/register.ts";
import { createMainWindow, loadPages } from "#main/lifecycle/main-window.ts";
import { applyApplicationMenu } from "#main/lifecycle/menu.ts";
import { configureLog, logger } from "#main/log/logger.ts";
import { registerAppProtocolHandler, registerAppScheme, WAITING_ENTRY } from "#main/scheme/app-scheme.ts";
import { trustedOrigins, type TrustedOrigins } from "#main/security/origins.ts";
import { applyContentSecurityPolicy, applyNavigationGuards, denyAllPermissions } from "#main/security/policy.ts";
import { createServices, type HostServices } from "#main/services.ts";
import type { Shell, ShellWindow } from "#main/shell/shell.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";

/** After this long a waiting page is shown, or people would keep clicking the icon. */
const QUIET_START_MS = 500;

interface HostOptions {
  /** Where a development server serves the pages; ignored in an installed build. */
  readonly devServerUrl?: string;
}

interface Host {
  readonly shell: Shell;
  readonly mode: BuildMode;
  readonly identity: DevIdentity | null;
  readonly origins: TrustedOrigins;
  readonly services: HostServices;
  mainWindow: ShellWindow | null;
}

/**
 * Start-up and shutdown, in order. Everything up to the single-instance lock must stay synchronous, to run before the
 * platform is ready.
 */
export async function runHost(shell: Shell, options: HostOptions = {}): Promise<void> {
  const mode = buildModeOf(shell, options.devServerUrl);
  const identity = applyDevIdentity(shell);
  configureLog({ folder: shell.app.folder("logs"), lowestLevel: mode.devServerUrl ? "debug" : "info" });
  const origins = trustedOrigins(mode);
  registerAppScheme(shell);
  shell.app.enableSandbox();

  if (!(await shell.app.requestSingleInstanceLock())) {
    logger.warn("app", "another instance is already running; exiting");
    giveUp(shell, "This till is already running.");
    return;
  }

  const services = createServices({ shell, mode, endpoints: createEndpoints(mode) });
  const host: Host = { shell, mode, identity, origins, services, mainWindow: null };
  shell.policy.onPageCreated((page) => applyNavigationGuards(shell, origins, page));
  shell.app.on("second-instance", () => bringForward(host.mainWindow));
  shell.app.on("window-all-closed", () => {
    if (process.platform !== "darwin") shell.app.quit();
  });
  shell.app.beforeQuit({
    mayQuit: async () => host.mainWindow === null || services.quitQuestion.mayQuit(),
    finishWork: services.finishWork,
  });
  shell.app.on("will-quit", () => shutDown(host));
  logUncaughtErrors();

  try {
    await shell.app.whenReady();
    await start(host);
  } catch (error) {
    logger.error("app", "the till could not start", { message: messageOf(error) });
    // Without a window the process would be invisible, and its lock would block every later start.
    if (!host.mainWindow) giveUp(shell, `The till could not start: ${messageOf(error)}.`);
  }
}

/** Quits, and says why in the terminal that started the till, if there is one. */
function giveUp(shell: Shell, reason: string): void {
  process.stderr.write(`${reason}\n`);
  process.exitCode = 1;
  shell.app.quit();
}

async function start(host: Host): Promise<void> {
  const { shell, mode, services } = host;
  const { terminal, libraries, backups, updates } = services;
  const isDevServer = mode.devServerUrl !== null;
  applyContentSecurityPolicy(shell, services.endpoints.allSyncOrigins(), mode.devServerUrl);
  denyAllPermissions(shell);
  registerAppProtocolHandler(shell, join(shell.app.programFolder, "pages"));
  registerIpcHandlers(shell, createHandlers(shell, services), {
    origins: host.origins,
    includeStack: !mode.isPackaged,
  });
  applyApplicationMenu(shell, mode, services.session);

  await logFailure(terminal.resumeTime(), "device", "could not read the last known time");
  void logFailure(libraries.initialiseImageLibraries(), "libraries", "could not load image library folders");
  void logFailure(terminal.initialiseTerminal(), "device", "could not establish terminal identity");
  void logFailure(terminal.checkDiskEncryption(), "device", "the disk encryption check failed");

  // A snapshot queued for restore replaces the folder of the local database, which the page locks once it opens.
  const snapshots = logFailure(backups.runStartupTasks(), "backup", "the startup snapshot check failed");
  const window = await openMainWindowAfter(host, snapshots);
  if (window.isDestroyed()) return;

  loadPages(window.page, mode);
  backups.scheduler.startBackupScheduler();
  updates.startUpdateChecker();
  watchDrive(shell.app.folder("sessionData"), { clock: systemClock, push: pushToRenderer });
  services.printing.warmUpSoon();
  shell.app.on("activate", () => {
    if (shell.windows().length === 0) loadPages(openMainWindow(host).page, mode);
  });
  logger.info("app", "ready", {
    version: shell.app.version,
    [shell.platform.name]: shell.platform.version,
    packaged: mode.isPackaged,
    dev: isDevServer,
    devIdentity: host.identity?.name ?? null,
    userData: shell.app.folder("userData"),
    sessionData: shell.app.folder("sessionData"),
    logs: shell.app.folder("logs"),
  });
}

/** Opens the window after the work. If the work takes long, opens it early on a waiting page. */
async function openMainWindowAfter(host: Host, work: Promise<void>): Promise<ShellWindow> {
  let early: ShellWindow | undefined;
  const cancel = systemClock.after(QUIET_START_MS, () => {
    early = openMainWindow(host);
    void early.page.load(WAITING_ENTRY);
  });
  await work;
  cancel();
  return early ?? openMainWindow(host);
}

function openMainWindow(host: Host): ShellWindow {
  const window = createMainWindow(host.shell, host.mode, host.identity);
  host.mainWindow = window;
  setPushTarget(window);
  const { backups, printing } = host.services;
  window.onClosed(() => {
    host.mainWindow = null;
    setPushTarget(null);
    printing.destroyAllPrintWindows();
    backups.abandonTransfers();
  });
  window.page.on("gone", () => backups.abandonTransfers());
  return window;
}

function bringForward(window: ShellWindow | null): void {
  if (!window) return;
  if (window.isMinimized()) window.restore();
  // A window whose page never painted is still hidden. Unseen, it could not be closed, and would block every later start.
  window.show();
  window.focus();
}

/** Every step runs even if the one before it failed, so that everything is released. */
function shutDown({ shell, services }: Host): void {
  const steps: readonly (() => void)[] = [
    () => services.sync.stopSync(),
    () => services.backups.scheduler.stopBackupScheduler(),
    () => services.updates.stopUpdateChecker(),
    () => services.printing.destroyAllPrintWindows(),
    () => unregisterIpcHandlers(shell),
  ];
  for (const step of steps) {
    try {
      step();
    } catch (error) {
      logger.error("app", "a shutdown step failed", { message: messageOf(error) });
    }
  }
  logger.info("app", "shutting down");
}

function logUncaughtErrors(): void {
  process.on("uncaughtException", (error) => {
    logger.error("app", "uncaught exception in the main process", {
      message: messageOf(error),
      stack: error instanceof Error ? (error.stack ?? null) : null,
    });
  });
  process.on("unhandledRejection", (reason) => {
    logger.error("app", "unhandled promise rejection in the main process", { reason: String(reason) });
  });
}

const logFailure = (task: Promise<unknown>, scope: string, message: string): Promise<void> =>
  task.then(
    () => {},
    (error: unknown) => logger.error(scope, message, { message: messageOf(error) }),
  );
