/*
 * Checks the header's sync texts against a real till database on a memory port. The first test
 * moves a fake clock over the thresholds for showing a waiting write and for warning about its
 * age, and the second runs on real time and follows the notice about data that was not compared.
 * Both end the first pull by hand, since the notice stays until then.
 */
import { act } from "react";
import { afterEach, expect, test, vi } from "vitest";
import type { ServerContact } from "#bridge/contract.ts";
import { seedServerContact } from "#ui/boot/server-contact.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { finishFirstPull } from "#ui/db/testing/first-pull.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";
import { SyncIndicator } from "#ui/screens/shell/SyncIndicator.tsx";
import { renderScreen, WORDS } from "#ui/screens/testing.tsx";
import { fill } from "#ui/strings/fill.ts";
import { standInForHost } from "#ui/testing/host.ts";

afterEach(() => void vi.useRealTimers());

const BRANCH = { brandId: "b", storeId: "s" };
const NOON = Date.parse("2026-03-01T12:00:00.000Z");
const reachedAt = (time: string): ServerContact => ({
  contact: { exempt: false, lastServerContactAt: `2026-03-01T${time}:00.000Z` },
});

test("says how long writes have waited, from the second full hour on", async () => {
  // Only the clock and these timers are faked. Promises and microtasks go on by themselves, which
  // the database needs.
  vi.useFakeTimers({ now: NOON, toFake: ["Date", "setTimeout", "clearTimeout", "setInterval", "clearInterval"] });
  const host = standInForHost({});
  // At noon this is 1 hour and 59 minutes ago, which counts as 1 full hour.
  seedServerContact(reachedAt("10:01"));
  const database = await openTillDatabase(new MemoryPort());
  await finishFirstPull(database, BRANCH);
  const { container } = renderScreen(<SyncIndicator />, { database });
  await act(async () => {});
  const warning = (n: number) => fill(WORDS.tlSyncUnsentFor, { n });
  expect(container.textContent).toBe(WORDS.syncOffline);

  await act(() => database.customers.insert(documentFor("customers", { id: "c", brandId: "b" })));
  // What is sent within a moment is not shown.
  await act(() => vi.advanceTimersByTimeAsync(1900));
  // 1900 ms is just short of the 2000 ms that a write has to wait before it is counted.
  expect(container.textContent).toBe(WORDS.syncOffline);
  await vi.waitFor(() => expect(container.textContent).toContain(`1 ${WORDS.syncPendingWrites}`));
  expect(container.textContent).not.toContain(warning(1));

  // Lets the minute tick run, which reads the clock anew: from 10:01 to 12:01 makes 2 full hours.
  await act(() => vi.advanceTimersByTime(60_000));
  expect(container.textContent).toContain(warning(2));

  // An exempt terminal counts 0 hours, however long ago the last contact was.
  act(() => host.push("terminal:server-contact", { contact: { exempt: true } }));
  expect(container.textContent).not.toContain(warning(2));
});

test("says that a till has not compared its data yet, as after a restore, when nothing seems to wait", async () => {
  standInForHost({});
  const database = await openTillDatabase(new MemoryPort());
  const { container } = renderScreen(<SyncIndicator />, { database });
  await vi.waitFor(() => expect(container.textContent).toContain(WORDS.syncNotComparedShort));
  await finishFirstPull(database, BRANCH);
  await vi.waitFor(() => expect(container.textContent).toBe(WORDS.syncOffline));
});
