/*
 * Turns whatever was thrown during opening into the kind, reference and details for the start-up
 * failure screen. The error is normalised first, then the checks run in order and the first that
 * fits wins, with "other" for the rest.
 */
import { isDiskFull, toAppError } from "#shared/errors.ts";
import { SCHEMA_CODES } from "#ui/db/open/schema-refusal.ts";
import { UPGRADE_STALLED } from "#ui/db/open/upgrade-progress.ts";

export const DATABASE_NAME = "korvanest_pos";

/** What the start-up failure screen shows. */
export interface StartupFailure {
  readonly kind: "stalled" | "newer" | "schema" | "full" | "noRoom" | "unreadable" | "other";
  /** The reference to give to support. */
  readonly code: string;
  /** One name, or several joined by ", ". */
  readonly collection?: string;
  readonly message: string;
  /** How much room the drive lacks. */
  readonly missingBytes?: number;
}

export function classifyFailure(failure: unknown): StartupFailure {
  const { code, message, params } = toAppError(failure);
  if (message.startsWith(UPGRADE_STALLED)) {
    // "collections=customers,orders" becomes "customers, orders". If no name follows the equals
    // sign, nothing matches and the field is left out.
    const collections = /collections=([a-z_,]+)/.exec(message)?.[1]?.replaceAll(",", ", ");
    return { kind: "stalled", code: UPGRADE_STALLED, message, ...(collections && { collection: collections }) };
  }
  const { databaseCode, collection, missingBytes, isBrowserFailure } = params;
  const named = typeof collection === "string" ? { collection } : {};
  if (typeof missingBytes === "number") return { kind: "noRoom", code: "DISK_FULL", message, missingBytes };
  if (isDiskFull({ message })) return { kind: "full", code: "DISK_FULL", message };
  if (isBrowserFailure === true) return { kind: "unreadable", code, message };
  // `Object.hasOwn` keeps inherited names such as "toString" from passing as schema codes.
  if (typeof databaseCode !== "string" || !Object.hasOwn(SCHEMA_CODES, databaseCode)) {
    return { kind: "other", code, message, ...named };
  }
  return {
    kind: databaseCode === "DM5" ? "newer" : "schema",
    code: `${DATABASE_NAME} ${databaseCode}`,
    message,
    ...named,
  };
}
