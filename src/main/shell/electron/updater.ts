import { spawn } from "node:child_process";
import type { App } from "electron";
import { logger } from "#main/log/logger.ts";
import type { ShellRelease, ShellUpdater } from "#main/shell/shell.ts";

/** The part of electron-updater's `autoUpdater` that we use. */
interface AutoUpdater {
  autoDownload: boolean;
  autoInstallOnAppQuit: boolean;
  disableWebInstaller: boolean;
  logger: { info(line: unknown): void; warn(line: unknown): void; error(line: unknown): void } | null;
  setFeedURL(feed: { provider: "generic"; url: string }): void;
  checkForUpdates(): Promise<{
    readonly isUpdateAvailable: boolean;
    readonly updateInfo: Pick<ShellRelease, "version" | "files">;
  } | null>;
  downloadUpdate(): Promise<readonly string[]>;
  on(event: "download-progress", listener: (progress: { readonly percent: number }) => void): unknown;
  off(event: "download-progress", listener: (progress: { readonly percent: number }) => void): unknown;
}

/** What electron-updater passes to an NSIS installer, to make it install silently and start the program again. */
const INSTALLER_OPTIONS = ["--updated", "/S", "--force-run"];

export function createElectronUpdater(updater: AutoUpdater, app: Pick<App, "quit">): ShellUpdater {
  // Nothing is fetched or run unless the host says so.
  updater.autoDownload = false;
  updater.autoInstallOnAppQuit = false;
  // A web installer downloads and runs a second file, which our signature does not cover.
  updater.disableWebInstaller = true;
  const debug = (line: unknown) => logger.debug("update", String(line));
  updater.logger = Object.assign(
    {
      info: debug,
      warn: (line: unknown) => logger.warn("update", String(line)),
      error: (line: unknown) => logger.error("update", String(line)),
    },
    { debug },
  );

  return {
    async check(url) {
      updater.setFeedURL({ provider: "generic", url });
      const found = await updater.checkForUpdates();
      if (!found) return null;
      const { version, files } = found.updateInfo;
      return { version, isNewer: found.isUpdateAvailable, files };
    },
    async download(onProgress) {
      const listener = ({ percent }: { readonly percent: number }) => onProgress(percent);
      updater.on("download-progress", listener);
      try {
        return await updater.downloadUpdate();
      } finally {
        updater.off("download-progress", listener);
      }
    },
    // Not by electron-updater, which quits even if Windows or an antivirus program refuses to run the installer. Nothing
    // would then start the till again.
    install: (installer) =>
      new Promise<never>((_, reject) => {
        const running = spawn(installer, INSTALLER_OPTIONS, { detached: true, stdio: "ignore" });
        running.once("error", reject);
        running.once("spawn", () => {
          running.unref();
          app.quit();
        });
      }),
  };
}
