/*
 * Checks that the list of unaccepted records survives restarts without a second full read. Each
 * `open` makes a new database over the same `MemoryDisk`, which stands for a restart of the till.
 */
import { firstValueFrom, skip } from "rxjs";
import { ulid } from "ulid";
import { expect, test, vi } from "vitest";
import { DAY_MS } from "#shared/constants/durations.ts";
import { unacceptedRecords$ } from "#ui/db/fiscal/unaccepted.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryDisk, MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase, type TillDatabase } from "#ui/db/till-database.ts";

const SCOPE = { brandId: "brand", storeId: "store", deviceId: "T1" };
const LAST_YEAR = Date.now() - 365 * DAY_MS;
const AT = new Date(LAST_YEAR).toISOString();
const ACCEPTED = { outcome: "accepted", channel: "ims_local", at: AT } as const;

test("an old record stays listed over every start until it is accepted, though old ones are read only once", async () => {
  const disk = new MemoryDisk();
  const open = () => openTillDatabase(new MemoryPort(disk));
  const list = async (till: TillDatabase) =>
    (await firstValueFrom(unacceptedRecords$(till, SCOPE))).map(({ id }) => id);
  const record = (id: string, attempts: readonly (typeof ACCEPTED)[]) =>
    documentFor("fiscal_invoices", { id, ...SCOPE, issuedAt: AT, updatedAt: AT, attempts });
  // The ids carry last year's time too, in line with `issuedAt`.
  const [waiting, accepted] = [ulid(LAST_YEAR), ulid(LAST_YEAR)];

  const first = await open();
  await first.fiscal_invoices.bulkInsert([record(waiting, []), record(accepted, [ACCEPTED])]);
  expect(await list(first)).toEqual([waiting]);

  const second = await open();
  // Spied on before the list is first asked for, so a renewed read of the old records would be
  // seen.
  const pages = vi.spyOn(second, "readAfterWrites");
  expect(await list(second)).toEqual([waiting]);
  expect(pages).not.toHaveBeenCalled();
  // Subscribes before the write; `skip(1)` drops the current list, so the promise resolves with
  // the one that follows acceptance.
  const next = firstValueFrom(unacceptedRecords$(second, SCOPE).pipe(skip(1)));
  await second.fiscal_invoices.modify(waiting, (one) => ({ ...one, attempts: [ACCEPTED] }));
  expect(await next).toEqual([]);

  // A third start shows that the removal was kept as well.
  expect(await list(await open())).toEqual([]);
});
