import type { BuildMode } from "#main/dev/build-mode.ts";
import { logger } from "#main/log/logger.ts";
import type { Shell } from "#main/shell/shell.ts";

/** Restarts the till, for work that needs the local database to be closed. */
export function relaunchTerminal(shell: Shell, mode: BuildMode): void {
  if (mode.devServerUrl) {
    logger.warn(
      "backup",
      "quitting without relaunching: the development server ends with this process, and the queued snapshot swap runs at the next development start",
    );
  } else {
    logger.info("backup", "relaunching the terminal");
    shell.app.relaunch();
  }
  shell.app.quit();
}
