import type { Clock } from "#main/clock.ts";
import { logger } from "#main/log/logger.ts";
import type { ShellPage } from "#main/shell/shell.ts";

const MAX_RELOADS = 3;
const RELOAD_PERIOD_MS = 10 * 60_000;

/** An installed till has no Reload in its menu. A page that keeps crashing is left alone, rather than loop for ever. */
export function reloadAfterCrashes(page: Pick<ShellPage, "on" | "reload" | "isDestroyed">, clock: Clock): void {
  let recentReloads = 0;
  page.on("gone", () => {
    if (recentReloads >= MAX_RELOADS) {
      logger.error("window", "the page keeps crashing and is not loaded again", { reloads: recentReloads });
      return;
    }
    recentReloads++;
    clock.after(RELOAD_PERIOD_MS, () => recentReloads--);
    // Not from inside the notification: the platform is still clearing the dead process away.
    clock.after(0, () => {
      if (page.isDestroyed()) return;
      logger.info("window", "loading the page again after a crash");
      page.reload();
    });
  });
}
