/* oxlint-disable no-console -- The builder has no bridge to the host, and these failures are already handled. */

export const logWarning = (what: string, error: unknown): void => console.warn(`[builder] ${what}`, error);

export const logError = (what: string, error: unknown): void => console.error(`[builder] ${what}`, error);
