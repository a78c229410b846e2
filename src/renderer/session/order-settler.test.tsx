/*
 * Runs OrderSettler twice over one database: first signed out, while 5001 writes leave the outbox,
 * then signed in after a restart. Only the ids noted in local storage link the two runs, so the
 * corrected order at the end shows that they were kept and settled.
 */
import { act } from "react";
import { afterEach, expect, test, vi } from "vitest";
import type { SyncState } from "#shared/collections/sync-state/sync-state.schema.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { putRow } from "#ui/db/outbox/outbox-hook.ts";
import { openCashDesk } from "#ui/db/testing/cash-desk.ts";
import { renderScreen } from "#ui/screens/testing.tsx";
import { OrderSettler } from "#ui/session/OrderSettler.tsx";

afterEach(() => void vi.useRealTimers());

test("what was sent before somebody signed in, and before a restart, also corrects the payment status, even days of work", async () => {
  const { database, context } = await openCashDesk(500);
  // Another till took the price of one garment; here one was added meanwhile.
  await database.orders.modify("order", (order) => ({ ...order, paymentStatus: "paid" }));
  const { brandId, storeId, user } = context;
  const atRest = { connection: { state: "online", since: "2026-03-01T12:00:00.000Z" } } as const;
  const screen = { database, terminal: { brandId, storeId }, status: atRest };
  const signedOut = { session: null, user: null, authorizationReady: false, can: () => false };
  const beforeRestart = renderScreen(<OrderSettler />, { ...screen, session: signedOut });
  // Lets the writes that are already queued reach the component. It notes a write as sent only if
  // it has first seen it waiting.
  await act(async () => {});
  const garment = await database.sync_state.get("order_details|garment");
  if (!garment) throw new Error("The garment was not to be sent.");
  const laterWork = Array.from({ length: 5000 }, (_, at): SyncState => {
    const documentId = `later-${at}`;
    return {
      ...garment,
      id: `payments|${documentId}`,
      collectionName: "payments",
      documentId,
      updatedAt: nowAsDateString(),
    };
  });
  const changeOutbox = (rows: readonly SyncState[], step: "queue" | "send") =>
    act(() =>
      database.change(["sync_state"], function* (scope) {
        for (const row of rows)
          yield* step === "queue" ? putRow(scope, undefined, row, undefined) : putRow(scope, row, undefined, undefined);
      }),
    );
  await changeOutbox(laterWork, "queue");
  // One garment and 5000 payments make 5001 ids, which is below the limit of 20,000 and is settled
  // in eleven batches: ten of 500 and one of 1.
  await changeOutbox([garment, ...laterWork], "send");
  beforeRestart.remove();
  // A write that never goes out, as after pairing with another branch, does not hold up the others.
  expect(await database.sync_state.get("orders|order")).toBeDefined();

  // Only these two are replaced, so other scheduling goes on in real time. The 3000 ms below are
  // exactly the component's quiet time.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const { remove } = renderScreen(<OrderSettler />, {
    ...screen,
    session: { user: { ...user, id: "u" } as never },
  });
  await act(() => vi.advanceTimersByTimeAsync(3000));
  await vi.waitFor(async () => expect((await database.orders.get("order"))?.paymentStatus).toBe("unpaid"));
  await vi.waitFor(() => expect(localStorage.getItem("korvanest.orders.unsettled")).toBe(""));
  remove();
});
