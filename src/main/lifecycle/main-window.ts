import { join } from "node:path";
import { systemClock } from "#main/clock.ts";
import type { BuildMode } from "#main/dev/build-mode.ts";
import type { DevIdentity } from "#main/dev/identity.ts";
import { reloadAfterCrashes } from "#main/lifecycle/crash-reload.ts";
import { logger } from "#main/log/logger.ts";
import { RENDERER_ENTRY } from "#main/scheme/app-scheme.ts";
import type { PageEvents, Shell, ShellPage, ShellWindow } from "#main/shell/shell.ts";

const DEFAULT_WIDTH = 1440;
const DEFAULT_HEIGHT = 900;
const MIN_WIDTH = 1024;
const MIN_HEIGHT = 720;
const BACKGROUND = "#0b0b0c";

/** Creates the till's one window, hidden until its page has something to show. */
export function createMainWindow(shell: Shell, mode: BuildMode, identity: DevIdentity | null): ShellWindow {
  const createdAt = performance.now();
  const window = shell.createWindow({
    width: DEFAULT_WIDTH,
    height: DEFAULT_HEIGHT,
    minWidth: MIN_WIDTH,
    minHeight: MIN_HEIGHT,
    backgroundColor: BACKGROUND,
    purpose: "main",
    // An installed program shows its own icon.
    ...(mode.isPackaged
      ? {}
      : { icon: join(shell.app.programFolder, "..", "resources", "brand", "ir", "icon-256.png") }),
  });
  window.page.lockZoom();
  if (identity) window.pinTitle(identity.name);
  window.onceReadyToShow(() => {
    window.show();
    logger.info("window", "main window shown", {
      windowMs: Math.round(performance.now() - createdAt),
      launchMs: Math.round(process.uptime() * 1000),
    });
  });
  logPageEvents(window.page);
  reloadAfterCrashes(window.page, systemClock);
  return window;
}

export function loadPages(page: ShellPage, mode: BuildMode): void {
  const url = mode.devServerUrl ?? RENDERER_ENTRY;
  if (mode.devServerUrl) page.openDevTools();
  logger.info("window", `loading renderer from the ${mode.devServerUrl ? "dev server" : "app protocol"}`, { url });
  // A load failure is reported by the page's event, and the window stays open.
  void page.load(url);
}

const CONSOLE_LEVELS = { error: "error", warning: "warn", info: "debug", debug: "debug" } as const;

function logPageEvents(page: ShellPage): void {
  page.on("gone", ({ reason, exitCode }) => logger.error("window", "renderer process gone", { reason, exitCode }));
  page.on("load-failed", ({ errorCode, errorDescription, url }) =>
    logger.error("window", "renderer failed to load", { errorCode, errorDescription, url }),
  );
  page.on("bridge-failed", ({ path, message }) =>
    logger.error("window", "preload script threw", { preloadPath: path, message }),
  );
  page.on("console", (entry) => logConsole("renderer:console", entry));
}

export function logConsole(scope: string, { level, message, source, line }: PageEvents["console"]): void {
  logger[CONSOLE_LEVELS[level]](scope, message, { source: source || null, line: line || null });
}
