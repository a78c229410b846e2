import { act } from "react";
import { expect, test, vi } from "vitest";
import { reportImsHealth } from "#ui/db/fiscal/health.ts";
import { handOverGarments } from "#ui/db/shelves/hand-over.ts";
import { openCashDesk } from "#ui/db/testing/cash-desk.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { refuseWrites } from "#ui/db/testing/refused-writes.ts";
import { personFor } from "#ui/db/testing/workshop.ts";
import { FbrBanner } from "#ui/features/fiscal/FbrBanner.tsx";
import { pressButton, renderScreen, sessionOf, WORDS } from "#ui/screens/testing.tsx";
import { fill } from "#ui/strings/fill.ts";

const DAY = 24 * 60;

test("lists this till's overdue records, shows instead that the program is down, and is hidden below tier 3", async () => {
  const { database } = await openCashDesk(1000);
  await database.stores.insert(documentFor("stores", { id: "s", brandId: "brand", deletedAt: "" }));
  const ago = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();
  const record = (id: string, deviceId: string, minutesAgo: number, rejectedDaysAgo?: number) =>
    documentFor("fiscal_invoices", {
      id,
      brandId: "brand",
      storeId: "s",
      deviceId,
      invoiceNumber: id,
      issuedAt: ago(minutesAgo),
      attempts:
        rejectedDaysAgo === undefined
          ? []
          : [{ at: ago(rejectedDaysAgo * DAY), channel: "ims_local", outcome: "rejected" }],
    });
  await database.fiscal_invoices.bulkInsert([
    record("T1-0001", "T1", 1205),
    record("T1-0002", "T1", 1190),
    record("T2-0001", "T2", 1205),
    // It can still be sent, however old it is.
    record("T0-0001", "T0", 9 * DAY),
    // Nothing more happens to a rejected one. Its last news counts, not its age.
    record("T1-0003", "T1", 9 * DAY, 8),
    record("T1-0004", "T1", 8 * DAY, 6),
  ]);
  const terminal = { brandId: "brand", deviceId: "T1", formerDeviceIds: ["T0"] };
  const { container } = renderScreen(<FbrBanner />, { database, terminal });
  const headline = fill(WORDS.fbrNearMany, { n: 3 });
  await vi.waitFor(() => expect(container.textContent).toContain(headline));
  act(() => container.querySelector("button")?.click());
  expect([...document.querySelectorAll("li")].map((row) => row.textContent)).toEqual([
    expect.stringMatching(/T0-0001.*216.*0[01]/),
    expect.stringMatching(/T1-0004.*192.*0[01]/),
    expect.stringMatching(/T1-0001.*20.*0[56]/),
  ]);

  act(() => reportImsHealth(false));
  expect(container.textContent).toContain(WORDS.fbrDown.split("{")[0]);
  expect(container.textContent).not.toContain(headline);

  await database.stores.modify("s", (store) => ({ ...store, fbrTier: 2 }));
  await vi.waitFor(() => expect(container.textContent).toBe(""));
  act(() => reportImsHealth(true));
});

test("a final that failed stays listed until it is written", async () => {
  const { database, context, records } = await openCashDesk(1000);
  const { brandId, storeId, deviceId = "" } = context;
  await database.stores.insert(documentFor("stores", { id: storeId, brandId, deletedAt: "" }));
  const refusal = refuseWrites(database, (collection) => collection === "fiscal_invoices");
  await handOverGarments(database, ["garment"], context);

  const session = sessionOf(personFor("manager", "store_manager"), storeId);
  const { container } = renderScreen(<FbrBanner />, { database, session, terminal: { brandId, deviceId } });
  await pressButton(WORDS.shelvesFinalRetry);
  await vi.waitFor(() => expect(container.textContent).toContain(WORDS.fbrFinalStillMissing));

  await act(() => database.devices.modify(deviceId, ({ fbrPosId: _fbrPosId, ...device }) => device));
  await vi.waitFor(() => expect(container.textContent).toContain(WORDS.fbrNoPosId));
  await act(() => database.devices.modify(deviceId, (device) => ({ ...device, fbrPosId: "4711" })));

  refusal.mockRestore();
  await pressButton(WORDS.shelvesFinalRetry);
  await vi.waitFor(() => expect(container.textContent).toBe(""));
  expect(await records()).toMatchObject([{ kind: "final" }]);
});
