import { expect, test } from "vitest";
import type { DatabaseState } from "#bridge/backup.ts";
import type { LastNumbers } from "#shared/device-counters.ts";
import { noteOpenDatabase } from "#ui/db/open/data-loss.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID, openTestTill } from "#ui/db/testing/till.ts";
import { standInForHost } from "#ui/testing/host.ts";

test("a database that lacks the last order or receipt numbered here has lost its latest writes", async () => {
  const noted: DatabaseState[] = [];
  standInForHost({ "backup:note-database": ({ found }) => void noted.push(found) as never });
  const { database } = await openTestTill();
  await database.devices.modify("T1", (device) => ({ ...device, lastIssuedPaymentNumber: 1 }));
  // A pull has set the device document back since.
  await database.orders.insert(documentFor("orders", { id: "1", brandId: BRAND_ID, deviceCode: "T1", orderNumber: 1 }));
  const start = (expectedNumbers: LastNumbers) => noteOpenDatabase(database, { deviceId: "T1", expectedNumbers });
  await start({});
  await start({ lastIssuedOrderNumber: 1, lastIssuedPaymentNumber: 1 });
  await start({ lastIssuedOrderNumber: 2 });
  await start({ lastIssuedPaymentNumber: 2 });
  expect(noted).toEqual(["whole", "whole", "behind", "behind"]);
});
