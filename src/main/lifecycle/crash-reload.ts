import type { Clock } from "#main/clock.ts";
import { logger } from "#main/log/logger.ts";
import type { ShellPage } from "#main/shell/shell.ts";

const MAX_RELOADS = 3;
const RELOAD_PERIOD_MS = 10 * 60_000;

/**
 * An installed till has no Reload in its menu. A page that keeps crashing is not reloaded again, to avoid an endless
 * loop.
 */
export function reloadAfterCrashes(page: Pick<ShellPage, "on" | "reload" | "isDestroyed">, clock: Clock): void {
  let recentReloads = 0;
  page.on("gone", () => {
    if (recentReloads >= MAX_RELOADS) {
      logger.error("window", "the page keeps crashing and is not loaded again", { reloads: recentReloads });
      return;
    }
    recentReloads++;
    clock.after(RELOAD_PERIOD_MS, () => recentReloads--);
    // Deferred, because the platform is still cleaning up the dead process during this event.
    clock.after(0, () => {
      if (page.isDestroyed()) return;
      logger.info("window", "loading the page again after a crash");
      page.reload();
    });
  });
}
