import type { PushChannel } from "#bridge/channels.ts";
import type { PushOf } from "#bridge/contract.ts";
import { logger } from "#main/log/logger.ts";
import type { ShellWindow } from "#main/shell/shell.ts";

/** The main window, the only one that receives pushes. */
let target: ShellWindow | null = null;

export function setPushTarget(window: ShellWindow | null): void {
  target = window;
}

/** Without a window a push is dropped: a later page requests the current state itself. */
export function pushToRenderer<C extends PushChannel>(channel: C, payload: PushOf<C>): void {
  if (!target || target.isDestroyed() || target.page.isDestroyed()) return;
  try {
    target.page.send(channel, payload);
  } catch (error) {
    logger.debug("ipc", "push dropped", { channel, reason: error instanceof Error ? error.message : "unknown" });
  }
}
