/*
 * Pairs terminals with a store and recognises them on later requests. Pairing turns a code into a
 * device registration and a token, both kept in the archive. `forDevices` wraps routes so that the
 * token is resolved to its device before the handler runs. The device is read from the archive on
 * each request, so a revocation takes effect with the next one.
 */
import { randomBytes } from "node:crypto";
import type { Archive } from "#dev/head-office/archive.ts";
import type { Call, Routes } from "#dev/head-office/http.ts";
import { OFFICE_ID } from "#dev/head-office/own-records.ts";
import { newDevice } from "#dev/shop/premises.ts";
import { resolveFbrStanding } from "#shared/business/tax/standing.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { Device } from "#shared/collections/device/device.schema.ts";
import { APP_VERSION_HEADER } from "#shared/constants/collections.ts";
import { appError } from "#shared/errors.ts";
import { z } from "#shared/inputs/zod.ts";

export interface DeviceCall extends Call {
  /** The terminal that made the request. */
  readonly device: Device;
}
export type DeviceRoutes = Readonly<Record<string, (call: DeviceCall) => unknown>>;

/** Lets only paired terminals through. */
export const forDevices = (archive: Archive, routes: DeviceRoutes): Routes =>
  Object.fromEntries(
    Object.entries(routes).map(([route, handler]) => [
      route,
      (call: Call) => handler({ ...call, device: deviceOf(archive, call.headers.authorization) }),
    ]),
  );

/**
 * Goes from token to device in two lookups. Each pairing adds a token, so a device can have
 * several, and checking the device's own state here blocks them all at once.
 */
function deviceOf(archive: Archive, authorization = ""): Device {
  const token = archive.get("device_tokens", authorization.replace(/^Bearer /, ""));
  const device = token && archive.get("devices", token.deviceId);
  if (!device) throw appError("DEVICE_NOT_REGISTERED", "Head office does not know this terminal. Pair it again.");
  if (device.deletedAt !== "")
    throw appError("DEVICE_REMOVED", "This terminal has been removed.", { deviceId: device.id });
  if (device.status === "revoked") {
    throw appError("DEVICE_REVOKED", "This terminal has been revoked.", { deviceId: device.id });
  }
  return device;
}

/**
 * Callers rely on getting a brand, so a missing one throws instead of returning undefined.
 */
export function brandOf(archive: Archive, { brandId }: { readonly brandId: string }): Brand {
  const brand = archive.get("brands", brandId);
  if (!brand) throw new Error(`The brand ${brandId} is missing.`);
  return brand;
}

/** Returns the document with a change by head office applied. */
export const changed = <D extends { readonly version: number }>(document: D, changes: Partial<D>): D => ({
  ...document,
  ...changes,
  updatedAt: new Date().toISOString(),
  version: document.version + 1,
});

const pairingSchema = z.object({ code: z.string(), hardwareFingerprint: z.string().regex(/^[0-9A-F]{8}$/) });

/** A code stays valid, so that a developer can pair as often as needed. */
export const pairingRoutes = (archive: Archive, newId: () => string): Routes => ({
  "POST /v1/devices/pair"({ body, headers }) {
    const { code, hardwareFingerprint } = pairingSchema.parse(body);
    const office = archive.get("office", OFFICE_ID);
    const store = archive.get("stores", archive.get("pairing_codes", code)?.storeId ?? "");
    // An unknown code and a code whose store is missing end here alike, before anything is
    // written.
    if (!office || !store) {
      throw appError("INVALID_PAIRING_CODE", "This pairing code is not valid. Generate a new one in the admin panel.");
    }

    const devices = archive.all("devices");
    // Only an active registration is reused, so a revoked machine gets a new one when it pairs
    // again.
    const registered = devices.find(
      (device) => device.status === "active" && device.hardwareFingerprint === hardwareFingerprint,
    );
    // A machine has one registration. Pairing it with another branch starts a new one.
    const moved =
      registered && registered.storeId !== store.id ? changed(registered, { status: "revoked" }) : undefined;
    const now = new Date().toISOString();
    const { [APP_VERSION_HEADER]: appVersion } = headers;
    const isIntegrated = resolveFbrStanding(brandOf(archive, store), store).tier === 3;
    // Pairing again with the same branch keeps the device's id and code. The count includes
    // revoked devices, so numbers are not reused: with four rows, the next terminal is T5.
    const known = registered && !moved ? registered : register(devices.length + 1);
    const device = { ...known, lastSeenAt: now, ...(typeof appVersion === "string" && { appVersion }) };
    const deviceToken = randomBytes(24).toString("base64url");
    // A single commit stores the revocation, the registration and the token before any listener
    // hears of them. The token is its row's id, which `deviceOf` looks up.
    archive.commit([
      ...(moved ? [["devices", moved] as const] : []),
      ["devices", device],
      ["device_tokens", { id: deviceToken, deviceId: device.id }],
    ]);
    const { countryCode } = brandOf(archive, store);
    const { id: deviceId, brandId, storeId, deviceCode } = device;
    return { deviceId, brandId, storeId, deviceCode, countryCode, pepper: office.pepper, deviceToken };

    // Reads `now` and `isIntegrated`, so both must be set before the call above. TypeScript does
    // not carry the earlier check of `store` into this function, hence the fallbacks, which never
    // apply.
    function register(number: number): Device {
      const fields = newDevice(`T${number}`, { storeId: store?.id ?? "", hardwareFingerprint, label: `T${number}` });
      const { brandId } = store ?? { brandId: "" };
      // Only an integrated store's terminal gets a POS id: number 5 becomes 900005.
      const fiscal = isIntegrated && { fbrPosId: String(900_000 + number) };
      return { ...fields, ...fiscal, id: newId(), createdAt: now, updatedAt: now, version: 1, deletedAt: "", brandId };
    }
  },
});
