/*
 * Takes one reminder through its life: a restore's copy brings it up, a user without rights sees
 * it but gets no button, a manager ends it, and a second copy brings it back. The steps build on
 * each other, because `copies` changes between them and an ended reminder stays ended for the
 * shells opened later.
 */
import { act } from "react";
import { expect, test, vi } from "vitest";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";
import { SetAsideBanner } from "#ui/screens/shell/SetAsideBanner.tsx";
import { buttonNamed, pressButton, renderScreen, WORDS as t } from "#ui/screens/testing.tsx";
import { standInForHost } from "#ui/testing/host.ts";

test("work that a restore put aside is mentioned until a manager ends it, and so is that of a later restore", async () => {
  const database = await openTillDatabase(new MemoryPort());
  const copies = ["first"];
  const snapshotOf = (id: string) => ({ id, reason: "before_restore", holdsUnsentWork: true });
  const readCopies = vi.fn<() => never>(() => ({ snapshots: copies.map(snapshotOf) }) as never);
  standInForHost({ "backup:get-state": readCopies });
  /** Returns what the banner says once the copies were read. */
  async function openShell(can = true): Promise<string> {
    const terminal = { snapshotRestoredAt: "2026-03-05T08:00:00.000Z" };
    const { container } = renderScreen(<SetAsideBanner />, { database, terminal, session: { can: () => can } });
    await act(async () => vi.waitFor(() => expect(readCopies.mock.settledResults).toHaveLength(1)));
    // Without this the next shell would find two settled reads and never reach the length of 1
    // that it waits for.
    readCopies.mockClear();
    return container.textContent;
  }

  expect(await openShell(false)).toContain(t.setAsideTitle);
  expect(buttonNamed(t.stopReminding)).toBeUndefined();
  expect(await openShell()).toContain(t.setAsideTitle);
  await pressButton(t.stopReminding);
  expect(document.body.textContent).toContain(t.setAsideDoneBody);
  // The first press only showed what ending means; this one ends it.
  await pressButton(t.stopReminding);
  expect(await openShell()).toBe("");
  copies.push("second");
  expect(await openShell()).toContain(t.setAsideTitle);
});
