/*
 * Records a made-up pairing, with fixed brand and store identifiers and two random secrets, for a
 * terminal that has a record but no pairing.
 */
import { randomBytes } from "node:crypto";
import { logger } from "#main/log/logger.ts";
import type { Secrets } from "#main/secrets/secrets.ts";
import type { TerminalRecord } from "#main/terminal/record.ts";
import { currentInstant } from "#shared/utils/current-time.ts";

const DEVICE_CODE = "DEV1";

/** Pairs an unpaired development terminal with throwaway identifiers and secrets. Returns whether it did. */
export async function provisionForDevelopment(record: TerminalRecord, secrets: Secrets): Promise<boolean> {
  const config = await record.readTerminalConfig();
  // The device id is built from the fingerprint in this record, so there must be one.
  if (!config) {
    logger.warn("dev", "cannot provision before the terminal identity exists");
    return false;
  }
  // A later start stops here, which keeps the existing pairing and its secrets.
  if (config.identity) return false;
  // Both secrets are stored while the arguments are evaluated, so the pairing is recorded only if
  // storing them succeeded.
  await record.recordProvisioning(
    {
      deviceId: `dev-device-${config.hardwareFingerprint}`,
      brandId: "dev-brand",
      storeId: "dev-store",
      deviceCode: DEVICE_CODE,
      countryCode: "IR",
      provisionedAt: currentInstant(),
    },
    await secrets.storeBrandPepper(randomBytes(32).toString("base64")),
    await secrets.storeDeviceToken(randomBytes(32).toString("base64url")),
  );
  logger.warn("dev", "\u26a0\ufe0f TERMINAL PROVISIONED WITH THROWAWAY DEVELOPMENT IDENTIFIERS", {
    reason: "KORVANEST_DEV_PROVISION=1 on an unpackaged build",
    deviceCode: DEVICE_CODE,
  });
  return true;
}
