import type { SyncStatus } from "#bridge/sync.ts";
import type { pushToRenderer } from "#main/ipc/push.ts";
import { logger } from "#main/log/logger.ts";
import type { ErrorCode } from "#shared/errors.ts";
import { currentInstant } from "#shared/utils/current-time.ts";

/** The connection status that the whole till reads. Only changes are pushed. */
export function createConnectionStatus(push: typeof pushToRenderer) {
  let status: SyncStatus = { state: "offline", since: currentInstant() };
  /** Why the connection is down. Each attempt to reconnect that fails alike is not worth two lines in the log. */
  let outage: ErrorCode | undefined;
  return {
    current: (): SyncStatus => status,
    set(state: SyncStatus["state"], failureCode?: ErrorCode): void {
      if (status.state === state && status.failureCode === failureCode) return;
      status = { state, since: currentInstant(), ...(failureCode && { failureCode }) };
      const isRetry = outage !== undefined && (state === "connecting" || failureCode === outage);
      if (!isRetry) logger.info("sync", "connection state changed", { state, failureCode });
      if (state !== "connecting") outage = failureCode;
      push("sync:status", status);
    },
  };
}
