import { expect, test } from "vitest";
import type { DatabaseState } from "#bridge/backup.ts";
import { noteOpenDatabase } from "#ui/db/open/data-loss.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID, openTestTill } from "#ui/db/testing/till.ts";
import { standInForHost } from "#ui/testing/host.ts";

test("a database that lacks the last order numbered here has lost its latest writes, which is noted once", async () => {
  const noted: DatabaseState[] = [];
  standInForHost({ "backup:note-database": ({ found }) => void noted.push(found) as never });
  const { database } = await openTestTill();
  const start = (lastOrderNumber?: number) => noteOpenDatabase(database, { deviceId: "T1", lastOrderNumber });
  await start();
  // A pull has set the device document back since.
  await database.orders.insert(
    documentFor("orders", { id: "order", brandId: BRAND_ID, deviceCode: "T1", orderNumber: 1 }),
  );
  await start(1);
  expect(noted).toEqual(["whole", "whole"]);
  await start(2);
  await start(2);
  expect(noted).toEqual(["whole", "whole", "behind", "whole"]);
});
