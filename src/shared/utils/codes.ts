import type { SoftwareProduct } from "#shared/constants/editions.ts";
import { foldDigitsToAscii } from "#shared/utils/text-folding.ts";

/** Crockford's Base32: the digits and the capital letters without I, L, O and U. */
const CROCKFORD_BASE32 = "0123456789ABCDEFGHJKMNPQRSTVWXYZ";

// ── Pairing codes ────────────────────────────────────────────────────────────

export const PAIRING_CODE_ALPHABET = CROCKFORD_BASE32;
export const PAIRING_CODE_LENGTH = 10;
export const PAIRING_CODE_PATTERN = `^[${PAIRING_CODE_ALPHABET}]{${PAIRING_CODE_LENGTH}}$` as const;

/** The first symbol of a pairing code names the edition whose head office issued it. */
export const PAIRING_CODE_PRODUCT_PREFIX = {
  korvanest: "R",
  virno: "P",
} as const satisfies Record<SoftwareProduct, string>;

/** Normalises a typed code: people add spaces and hyphens, and type I, L and O for digits. */
export const normalizePairingCode = (value: string): string =>
  foldDigitsToAscii(value)
    .toUpperCase()
    .replace(/[\s-]+/g, "")
    .replace(/[IL]/g, "1")
    .replaceAll("O", "0");

export const isPairingCodeShape = (value: string): boolean => PAIRING_CODE_SHAPE.test(value);
const PAIRING_CODE_SHAPE = new RegExp(PAIRING_CODE_PATTERN);

// ── Tracking tokens ──────────────────────────────────────────────────────────

export const TRACKING_TOKEN_ALPHABET = CROCKFORD_BASE32;
export const TRACKING_TOKEN_LENGTH = 26;
export const TRACKING_TOKEN_PATTERN = `^[${TRACKING_TOKEN_ALPHABET}]{${TRACKING_TOKEN_LENGTH}}$` as const;

// ── Device codes ─────────────────────────────────────────────────────────────

export const MAX_DEVICE_CODE_LENGTH = 6;
/** ASCII only: the code is printed inside barcodes that cannot carry other letters. */
export const DEVICE_CODE_PATTERN = `^[A-Z0-9]{1,${MAX_DEVICE_CODE_LENGTH}}$` as const;

export const normalizeDeviceCode = (value: string): string => foldDigitsToAscii(value).trim().toUpperCase();

// ── EAN-13 barcodes ──────────────────────────────────────────────────────────

export function ean13CheckDigit(first12: string): number {
  if (!/^[0-9]{12}$/.test(first12)) {
    throw new RangeError(`An EAN-13 check digit needs exactly twelve digits; got "${first12}".`);
  }
  let sum = 0;
  for (let index = 0; index < 12; index++) {
    sum += Number(first12[index]) * (index % 2 === 0 ? 1 : 3);
  }
  return (10 - (sum % 10)) % 10;
}

export const isValidEan13 = (value: string): boolean =>
  /^[0-9]{13}$/.test(value) && ean13CheckDigit(value.slice(0, 12)) === Number(value[12]);

/** American goods carry a UPC of twelve digits: an EAN-13 without its leading zero. */
export const ean13Of = (scanned: string): string => (/^[0-9]{12}$/.test(scanned) ? `0${scanned}` : scanned);
