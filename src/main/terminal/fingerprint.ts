import { createHash, randomUUID } from "node:crypto";

/** Each is null when it cannot be read, or when the maker never filled it in. */
export interface HardwareIdentifiers {
  readonly cpuId: string | null;
  readonly biosSerial: string | null;
  readonly diskSerial: string | null;
  readonly machineGuid: string | null;
}

/** Their order is part of every fingerprint. */
const KEYS = ["cpuId", "biosSerial", "diskSerial", "machineGuid"] as const satisfies (keyof HardwareIdentifiers)[];
/** Machines of one model share a processor id, so it does not distinguish them. */
const DISTINGUISHING_KEYS = ["biosSerial", "diskSerial", "machineGuid"] as const;

interface DerivedFingerprint {
  /** Eight upper-case hexadecimal characters. */
  readonly fingerprint: string;
  readonly source: "hardware" | "random";
  readonly contributingKeys: readonly (keyof HardwareIdentifiers)[];
  readonly fallbackId?: string;
}

export function deriveFingerprint(identifiers: HardwareIdentifiers): DerivedFingerprint {
  if (DISTINGUISHING_KEYS.every((key) => identifiers[key] === null)) {
    const fallbackId = randomUUID();
    return { fingerprint: digest(`fallback|${fallbackId}`), source: "random", contributingKeys: [], fallbackId };
  }
  return {
    fingerprint: digest(KEYS.map((key) => identifiers[key] ?? "").join("|")),
    source: "hardware",
    contributingKeys: KEYS.filter((key) => identifiers[key] !== null),
  };
}

/** What an unpaired terminal proposes as its code. */
export const defaultDeviceCode = (fingerprint: string): string => fingerprint.slice(0, 4).toUpperCase();

const digest = (text: string): string => createHash("sha256").update(text).digest("hex").slice(0, 8).toUpperCase();

/** What machines report in place of a serial number. */
const PLACEHOLDER_VALUES = new Set([
  "to be filled by o.e.m.",
  "to be filled by oem",
  "filled by o.e.m.",
  "filled by oem",
  "default string",
  "default",
  "system serial number",
  "system product name",
  "system manufacturer",
  "system version",
  "base board serial number",
  "baseboard serial number",
  "chassis serial number",
  "serial number",
  "serialnumber",
  "not applicable",
  "not specified",
  "not available",
  "unknown",
  "none",
  "n/a",
  "na",
  "null",
  "nil",
  "empty",
  "invalid",
  "oem",
  "o.e.m.",
  "xxxxxxx",
  "xxxxxxxx",
  "123456789",
  "0123456789",
  "-",
  ".",
  "..",
]);

export function isPlaceholderValue(value: string): boolean {
  const text = value.trim().replace(/\s+/g, " ").toLowerCase();
  if (text.length < 4 || PLACEHOLDER_VALUES.has(text)) return true;
  return /^(.)\1*$/u.test(text.replace(/[\s._-]/g, ""));
}
