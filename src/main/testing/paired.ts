import type { TerminalConfig } from "#main/terminal/config.ts";

export const PAIRED = {
  version: 1,
  hardwareFingerprint: "0A1B2C3D",
  source: "hardware",
  identity: {
    deviceId: "device",
    brandId: "brand",
    storeId: "bazaar",
    deviceCode: "A1",
    countryCode: "IR",
    provisionedAt: "2026-03-01T08:00:00.000Z",
  },
  encryptedPepper: "cGVwcGVy",
  encryptedDeviceToken: "dG9rZW4=",
} as const satisfies TerminalConfig;
