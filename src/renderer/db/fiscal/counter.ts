import { map, type Observable } from "rxjs";
import type { TaxStanding } from "#shared/business/tax/standing.ts";
import type { Device } from "#shared/collections/device/device.schema.ts";
import { appError } from "#shared/errors.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

const FBR_REFUSALS = { deviceNotRegistered: "fbr_device_not_registered" } as const;

/** A till that declares to the FBR. */
export interface Tier3Counter {
  readonly posId: string;
  readonly deviceId: string;
}

/** `undefined` where nothing is declared. At an integrated branch, a till without a POS id is refused. */
export async function readTier3Counter(
  database: TillDatabase,
  standing: Pick<TaxStanding, "tier">,
  deviceId: string | undefined,
): Promise<Tier3Counter | undefined> {
  if (standing.tier !== 3) return undefined;
  const posId = deviceId && posIdOf(await database.devices.get(deviceId));
  if (deviceId && posId) return { posId, deviceId };
  throw appError(
    "VALIDATION_FAILED",
    "This counter has no FBR POS ID, so it cannot take a payment at an FBR-integrated branch.",
    { field: "fbrPosId", constraint: FBR_REFUSALS.deviceNotRegistered },
  );
}

/** Whether head office has yet to enter the till's POS id. Matters at integrated branches only. */
export const lacksPosId$ = (database: TillDatabase, deviceId: string): Observable<boolean> =>
  database.devices.get$(deviceId).pipe(map((device) => !posIdOf(device)));

const posIdOf = (device: Device | undefined): string | undefined => device?.fbrPosId?.trim();
