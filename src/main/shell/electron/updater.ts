import { logger } from "#main/log/logger.ts";
import type { ShellUpdater } from "#main/shell/shell.ts";

/** The part of electron-updater's `autoUpdater` that we use. */
interface AutoUpdater {
  autoDownload: boolean;
  autoInstallOnAppQuit: boolean;
  disableWebInstaller: boolean;
  logger: { info(line: unknown): void; warn(line: unknown): void; error(line: unknown): void } | null;
  setFeedURL(feed: { provider: "generic"; url: string }): void;
  checkForUpdates(): Promise<{
    readonly isUpdateAvailable: boolean;
    readonly updateInfo: { readonly version: string; readonly files: readonly { readonly url: string }[] };
  } | null>;
  downloadUpdate(): Promise<readonly string[]>;
  quitAndInstall(isSilent: boolean, isForceRunAfter: boolean): void;
  on(event: "download-progress", listener: (progress: { readonly percent: number }) => void): unknown;
  off(event: "download-progress", listener: (progress: { readonly percent: number }) => void): unknown;
  once(event: "error", listener: (error: Error) => void): unknown;
}

export function createElectronUpdater(updater: AutoUpdater): ShellUpdater {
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
      return { version, isNewer: found.isUpdateAvailable, installer: files[0]?.url ?? null };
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
    install: () =>
      new Promise<never>((_, reject) => {
        updater.once("error", reject);
        updater.quitAndInstall(true, true);
      }),
  };
}
