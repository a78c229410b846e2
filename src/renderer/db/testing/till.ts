import type { CountryCode } from "#shared/constants/countries.ts";
import type { Actor } from "#ui/db/audit.ts";
import { asUserId } from "#ui/db/ids.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";
import type { HostAnswers } from "#ui/testing/host.ts";

export const MARYAM: Actor = { userId: asUserId("maryam"), name: "مریم توکلی" };
export const BRAND_ID = "brand";

/** A paired till in memory, with its brand and device documents. Open several to test several counters. */
export async function openTestTill({
  deviceCode = "T1",
  countryCode = "IR",
  crmEnabled = true,
}: { readonly deviceCode?: string; readonly countryCode?: CountryCode; readonly crmEnabled?: boolean } = {}) {
  const database = await openTillDatabase(new MemoryPort());
  const context = { brandId: BRAND_ID, deviceId: deviceCode, storeId: "store", actor: MARYAM };
  await database.brands.insert(documentFor("brands", { id: BRAND_ID, countryCode, crmEnabled }));
  await database.devices.insert(
    documentFor("devices", {
      id: context.deviceId,
      brandId: BRAND_ID,
      deviceCode,
      status: "active",
      lastIssuedOrderNumber: 0,
      lastIssuedCustomerNumber: 0,
    }),
  );
  return { database, context };
}

/** Hands out numbers as the host does: per terminal code, and never one twice. */
export function issueNumbers(recorded: Record<string, number> = {}): HostAnswers {
  return {
    "terminal:reserve-number"({ counter, deviceCode, floor }) {
      const key = `${deviceCode} ${counter}`;
      const before = recorded[key] ?? 0;
      const number = Math.max(before, floor) + 1;
      recorded[key] = number;
      return { number, recorded: before };
    },
  };
}
