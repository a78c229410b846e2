import type { BuildMode } from "#main/dev/build-mode.ts";
import { logger } from "#main/log/logger.ts";
import { PRINT_ENTRY, RENDERER_ENTRY, RENDERER_ORIGIN } from "#main/scheme/app-scheme.ts";
import type { MessageSender } from "#main/shell/shell.ts";

/**
 * Returns the scheme and host of an address. `URL.origin` is "null" for every custom scheme, which would make all such
 * pages equal.
 */
export function originOf(address: string): string | null {
  try {
    const { protocol, host } = new URL(address);
    return `${protocol}//${host}`;
  } catch {
    return null;
  }
}

export type TrustedOrigins = readonly string[];

export function trustedOrigins(mode: BuildMode): TrustedOrigins {
  for (const entry of [RENDERER_ENTRY, PRINT_ENTRY]) {
    if (originOf(entry) !== RENDERER_ORIGIN) {
      throw new Error(
        `The entry ${entry} must lie on the trusted origin ${RENDERER_ORIGIN}, not on ${originOf(entry)}.`,
      );
    }
  }
  const development = mode.devServerUrl && originOf(mode.devServerUrl);
  return development ? [RENDERER_ORIGIN, development] : [RENDERER_ORIGIN];
}

export function isTrustedAddress(origins: TrustedOrigins, address: string): boolean {
  const origin = originOf(address);
  return origin !== null && origins.includes(origin);
}

/** Looks at the frame that sent the message, not at the window around it. */
export function isTrustedSender(origins: TrustedOrigins, sender: Pick<MessageSender, "frameUrl">): boolean {
  if (sender.frameUrl === null) {
    logger.warn("security", "rejected IPC from a frame that no longer exists");
    return false;
  }
  if (!isTrustedAddress(origins, sender.frameUrl)) {
    logger.warn("security", "rejected IPC from an untrusted frame", { url: sender.frameUrl });
    return false;
  }
  return true;
}
