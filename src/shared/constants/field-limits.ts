/**
 * The bounds of every stored value. Document schemas and operation inputs share them, so that no value is accepted by
 * one and refused by the other. All bounds are inclusive; lengths count characters of the stored string.
 * Changing one changes the schemas built from it, and so their versions.
 */
export const MAX_ID_LENGTH = 40;
export const MAX_SHORT_TEXT_LENGTH = 200;
export const MAX_LONG_TEXT_LENGTH = 2000;
export const MAX_REASON_LENGTH = 500;
export const MAX_TIMESTAMP_LENGTH = 30;
export const MAX_BUSINESS_DATE_LENGTH = 10;
export const MAX_URL_LENGTH = 500;
export const MAX_COUNT = 1_000_000;
/** Quantities are exact to one thousandth. */
export const MAX_QUANTITY_PRECISION = 3;
/** In minor units of the currency. */
export const MAX_MONEY_AMOUNT = 1e12;
export const MAX_STORES_PER_USER = 50;
export const MAX_PROFILE_VALUES = 200;
export const MAX_PROFILE_MEASUREMENTS = 500;
export const MAX_VERSION = 1e7;
export const MAX_PASSWORD_HASH_LENGTH = 256;
export const MIN_PASSWORD_LENGTH = 4;
export const MAX_DAY_CLOSING_AMENDMENTS = 100;
export const MAX_SALARY_CHANGES = 100;
export const MAX_HAND_RATE_EXCEPTIONS = 300;
export const MAX_PIECE_RATE_LINES = 200;
export const MAX_DELIVERABLES_PER_GARMENT = 100;
export const MAX_ASSET_BYTE_SIZE = 25 * 1024 * 1024;
/** An exact length: SHA-256 in lower-case hexadecimal. */
export const SHA256_HEX_LENGTH = 64;
