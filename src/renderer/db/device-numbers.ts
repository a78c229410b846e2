import { invoke, log } from "#bridge/page/client.ts";
import type { Device } from "#shared/collections/device/device.schema.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { DEVICE_COUNTER_SOURCES, type DeviceCounterName } from "#shared/device-counters.ts";
import { appError } from "#shared/errors.ts";
import { type Actor, patchWithAudit } from "#ui/db/audit.ts";
import { refuseOnFullDisk } from "#ui/db/store/full-disk.ts";
import { indexForFields } from "#ui/db/store/index-helpers.ts";
import type { PlainQuery } from "#ui/db/store/query.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** If this many consecutive numbers are already taken, something else is wrong and the search stops. */
const MAX_HELD_SKIPS = 10_000;

export interface DeviceNumber {
  readonly number: number;
  readonly deviceCode: string;
}

/**
 * Reserves the next number for a paper of this till. It works offline, and the number is final: together with the
 * till's code it is unique. Call it last, just before writing the document: a number is never reused, so a later
 * failure leaves a gap.
 *
 * The count continues from the highest of three sources: the device document (which head office or a restore may set
 * back), the host's own record, and the local documents.
 */
export async function reserveDeviceNumber(
  database: TillDatabase,
  deviceId: string | undefined,
  counter: DeviceCounterName,
  actor: Actor,
): Promise<DeviceNumber> {
  const { id, brandId, deviceCode, [counter]: deviceRecord = 0 } = await deviceThatMayIssue(database, deviceId);
  // The paper could not be written either, and every try would leave a gap.
  refuseOnFullDisk();
  let skippedHeld = 0;
  let { number, recorded } = await invoke("terminal:reserve-number", { counter, deviceCode, floor: deviceRecord });
  const terminalRecord = recorded;
  while (await heldLocally(database, counter, brandId, deviceCode, number)) {
    if (++skippedHeld === MAX_HELD_SKIPS) {
      throw appError(
        "INTERNAL_ERROR",
        `This terminal already holds ${MAX_HELD_SKIPS} consecutive ${counter} numbers above its own records; refusing to keep searching.`,
      );
    }
    ({ number } = await invoke("terminal:reserve-number", { counter, deviceCode, floor: number }));
  }

  const issued = number;
  await patchWithAudit(
    database.devices,
    id,
    (device) => ({ [counter]: Math.max(device[counter] ?? 0, issued) }),
    actor,
  );
  if (issued !== deviceRecord + 1) {
    log.warn("device", "the device record was behind this terminal; the number continued from the terminal", {
      counter,
      deviceCode,
      deviceRecord,
      terminalRecord,
      issued,
      skippedHeld,
    });
  }
  return { number: issued, deviceCode };
}

const canDeviceOperate = ({ status }: Pick<Device, "status">): boolean => status === "active";

async function deviceThatMayIssue(database: TillDatabase, deviceId: string | undefined): Promise<Device> {
  if (!deviceId) {
    throw appError(
      "DEVICE_NOT_REGISTERED",
      "This terminal has not been paired with a brand, so it cannot issue a number.",
      { deviceId: "(unregistered)" },
    );
  }
  const device = await database.devices.get(deviceId);
  if (!device) {
    throw appError(
      "DEVICE_NOT_REGISTERED",
      "This terminal’s registration has not reached it yet, so it cannot issue a number. It will be able to once it has synchronised.",
      { deviceId },
    );
  }
  if (!canDeviceOperate(device)) {
    throw appError(
      "DEVICE_REVOKED",
      "This terminal has been revoked and can no longer issue order or receipt numbers. Contact whoever administers the brand.",
      { deviceId },
    );
  }
  return device;
}

/** Whether a local document already has the number, which can happen after a restore. */
async function heldLocally(
  database: TillDatabase,
  counter: DeviceCounterName,
  brandId: string,
  deviceCode: string,
  number: number,
): Promise<boolean> {
  const { collection, numberField } = DEVICE_COUNTER_SOURCES[counter];
  const fields = ["brandId", "deviceCode", numberField];
  const whole = indexForFields<CollectionName>(collection, fields);
  const index = whole ?? indexForFields<CollectionName>(collection, [...fields, "deletedAt"]);
  if (!index) {
    throw appError(
      "INTERNAL_ERROR",
      `No declared index serves a ${numberField} look-up on ${collection}, so a number cannot be checked before it is issued.`,
    );
  }
  const selector = { brandId, deviceCode, [numberField]: number, ...(!whole && { deletedAt: "" }) };
  const query: PlainQuery = { selector, index };
  return (await database[collection].findOne(query as object).exec()) !== undefined;
}
