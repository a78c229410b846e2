/*
 * Builds the Content-Security-Policy and installs it on the shell, together with the refusal of
 * permissions and the limits on where a page may go. The policy and the permissions are set once
 * for a shell, whereas the navigation guards are attached to one page at a time. Refusals are
 * logged under "security".
 */
import { logger } from "#main/log/logger.ts";
import { LIBRARY_ORIGIN } from "#main/scheme/app-scheme.ts";
import { isTrustedAddress, originOf, type TrustedOrigins } from "#main/security/origins.ts";
import type { GuardedPage, Shell } from "#main/shell/shell.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";

/**
 * What a page may load and connect to. All server traffic goes through the host, but the sync origins are listed
 * anyway.
 */
export function contentSecurityPolicy(syncOrigins: readonly string[], devServerUrl: string | null): string {
  // Null for an address that does not parse as well as for no address, and both lead to the strict
  // script rule.
  const devOrigin = devServerUrl === null ? null : originOf(devServerUrl);
  const reachable = devOrigin ? [devOrigin, devOrigin.replace(/^http/, "ws"), ...syncOrigins] : syncOrigins;
  return [
    "default-src 'none'",
    `img-src 'self' data: blob: ${LIBRARY_ORIGIN}`,
    "font-src 'self' data:",
    "object-src 'none'",
    "frame-src 'none'",
    "worker-src 'self'",
    "base-uri 'none'",
    "form-action 'none'",
    "frame-ancestors 'none'",
    devOrigin ? "script-src 'self' 'unsafe-inline' 'unsafe-eval'" : "script-src 'self'",
    "style-src 'self' 'unsafe-inline'",
    ["connect-src 'self'", ...reachable.filter((origin) => origin !== "")].join(" "),
  ].join("; ");
}

/**
 * Held weakly, so that remembering a shell does not keep it in memory.
 */
const shellsWithPolicy = new WeakSet<Shell>();

export function applyContentSecurityPolicy(
  shell: Shell,
  syncOrigins: readonly string[],
  devServerUrl: string | null,
): void {
  // A second call fails loudly instead of touching the policy that is already in force.
  if (shellsWithPolicy.has(shell)) throw new Error("A content security policy is installed already.");
  shellsWithPolicy.add(shell);
  shell.policy.setResponseHeader("Content-Security-Policy", contentSecurityPolicy(syncOrigins, devServerUrl));
  logger.info("security", "content security policy applied", {
    dev: devServerUrl !== null,
    syncOrigins: syncOrigins.length,
  });
}

export function denyAllPermissions(shell: Shell): void {
  shell.policy.denyPermissions((permission) => logger.warn("security", "permission request denied", { permission }));
}

export function applyNavigationGuards(shell: Shell, origins: TrustedOrigins, page: GuardedPage): void {
  // The returned boolean is the decision: the page may go only to an address on one of the given
  // origins, and one that does not parse is refused.
  page.guardNavigation((url) => {
    const allowed = isTrustedAddress(origins, url);
    if (!allowed) logger.warn("security", "blocked navigation", { url });
    return allowed;
  });
  // An `https:` link leaves the till for the system browser, and other schemes are only logged.
  page.refuseNewWindows((url) => {
    if (!url.startsWith("https://")) {
      logger.warn("security", "blocked window.open", { url });
      return;
    }
    // Nobody awaits this promise, so a failure has to be caught here or it would be an unhandled
    // rejection.
    shell.openExternal(url).catch((error: unknown) => {
      logger.warn("security", "the system browser did not open", { url, reason: messageOf(error) });
    });
  });
  page.refuseEmbeddedViews(() => logger.warn("security", "blocked webview attachment"));
}
