import { expect, it } from "vitest";
import { reserveDeviceNumber } from "#ui/db/device-numbers.ts";
import { watchDisk } from "#ui/db/store/full-disk.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID, issueNumbers, MARYAM, openTestTill } from "#ui/db/testing/till.ts";
import { standInForHost } from "#ui/testing/host.ts";

const COUNTER = "lastIssuedOrderNumber";

it("continues from the highest known number, and logs when the device record was behind", async () => {
  const { logged } = standInForHost(issueNumbers({ [`T1 ${COUNTER}`]: 45 }));
  const { database } = await openTestTill();
  await database.devices.modify("T1", (device) => ({ ...device, [COUNTER]: 41 }));
  for (const orderNumber of [46, 47]) {
    const order = { id: `order ${orderNumber}`, brandId: BRAND_ID, deviceCode: "T1", orderNumber };
    await database.orders.insert(documentFor("orders", order));
  }
  // The device record says 41 and the host 45, so the host offers 46. Local orders hold 46 and 47,
  // which leaves 48.
  expect(await reserveDeviceNumber(database, "T1", COUNTER, MARYAM)).toEqual({ number: 48, deviceCode: "T1" });
  expect((await database.devices.get("T1"))?.[COUNTER]).toBe(48);
  expect(logged).toHaveLength(1);
  // The device record now stands at 48, so 49 is the expected successor and no second warning is
  // logged.
  expect((await reserveDeviceNumber(database, "T1", COUNTER, MARYAM)).number).toBe(49);
  expect(logged).toHaveLength(1);
});

it("gives concurrent callers different numbers, and never lowers a pulled counter", async () => {
  standInForHost(issueNumbers());
  const { database } = await openTestTill();
  const reserved = [1, 2, 3].map(() => reserveDeviceNumber(database, "T1", COUNTER, MARYAM));
  // The reservations are deliberately not awaited yet, so this change lands while they are under
  // way. Writing back a plain issued number such as 1 would undo the 60.
  await database.devices.modify("T1", (device) => ({ ...device, [COUNTER]: 60 }));
  expect(new Set((await Promise.all(reserved)).map(({ number }) => number)).size).toBe(3);
  expect((await database.devices.get("T1"))?.[COUNTER]).toBeGreaterThanOrEqual(60);
});

it("refuses on an unpaired or revoked till", async () => {
  standInForHost({});
  const { database } = await openTestTill();
  // Only the status changes, so the device is still found and gets a different code from an
  // unknown one.
  await database.devices.modify("T1", (device) => ({ ...device, status: "revoked" as const }));
  const refusal = (deviceId: string | undefined) =>
    reserveDeviceNumber(database, deviceId, COUNTER, MARYAM).catch(({ code }: { code: string }) => code);
  expect(await refusal(undefined)).toBe("DEVICE_NOT_REGISTERED");
  expect(await refusal("another")).toBe("DEVICE_NOT_REGISTERED");
  expect(await refusal("T1")).toBe("DEVICE_REVOKED");
});

it("uses up no number on a full disk", async () => {
  const host = standInForHost({ ...issueNumbers(), "app:is-disk-full": () => false });
  // Watching must start before the push below, or the full disk would go unnoticed.
  await watchDisk();
  const { database } = await openTestTill();
  host.push("app:disk-full", true);
  await expect(reserveDeviceNumber(database, "T1", COUNTER, MARYAM)).rejects.toThrow("ENOSPC");
  host.push("app:disk-full", false);
  // Getting 1 shows that the failed try stopped before the host was asked, so it left no gap.
  expect((await reserveDeviceNumber(database, "T1", COUNTER, MARYAM)).number).toBe(1);
});
