import { SUPPORTED_COUNTRIES } from "#shared/constants/countries.ts";
import type { DeviceCounterName } from "#shared/device-counters.ts";
import {
  countSchema,
  enumOf,
  id,
  optionalShortTextSchema,
  plainObject,
  strictObject,
  versioned,
} from "#shared/inputs/blocks.ts";
import { z } from "#shared/inputs/zod.ts";
import { DEVICE_CODE_PATTERN, normalizeDeviceCode } from "#shared/utils/codes.ts";

const DEVICE_CODE = new RegExp(DEVICE_CODE_PATTERN);

export const deviceCodeSchema = z
  .string()
  .overwrite(normalizeDeviceCode)
  .regex(
    DEVICE_CODE,
    "A terminal code uses letters A-Z and numbers 0-9 only, up to 6 characters (e.g. 001 or POS1). Use Label for a name in Persian.",
  );

export const hardwareFingerprintSchema = z
  .string()
  .trim()
  .toUpperCase()
  .regex(/^[0-9A-F]{8}$/, "A hardware fingerprint is 8 hexadecimal characters.");

export const createDeviceSchema = plainObject({
  brandId: id("brand"),
  storeId: id("store"),
  hardwareFingerprint: hardwareFingerprintSchema,
  deviceCode: deviceCodeSchema,
  label: optionalShortTextSchema,
  /** The last numbers of a retired terminal whose code this one takes over, so that none is issued twice. */
  seedCounters: plainObject({
    lastIssuedOrderNumber: countSchema,
    lastIssuedPaymentNumber: countSchema,
    lastIssuedCustomerNumber: countSchema,
    lastIssuedDesignerPayoutNumber: countSchema,
  } satisfies Record<DeviceCounterName, typeof countSchema>).optional(),
});

/** Numbers that were issued under the old code keep it. */
export const updateDeviceSchema = plainObject({
  ...versioned("terminal"),
  deviceCode: deviceCodeSchema.optional(),
  label: optionalShortTextSchema,
});

/** A paired terminal's identity. The code comes from head office, so it is not normalised. */
export const provisionedIdentitySchema = strictObject({
  deviceId: id("terminal"),
  brandId: id("brand"),
  storeId: id("store"),
  deviceCode: z.string().regex(DEVICE_CODE),
  countryCode: enumOf(SUPPORTED_COUNTRIES),
});
