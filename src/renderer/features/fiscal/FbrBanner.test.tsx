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

test("lists this till's overdue records however old, shows instead that the program is down, and is hidden below tier 3", async () => {
  const { database } = await openCashDesk(1000);
  await database.stores.insert(documentFor("stores", { id: "s", brandId: "brand", deletedAt: "" }));
  const record = (id: string, deviceId: string, minutesAgo: number) =>
    documentFor("fiscal_invoices", {
      id,
      brandId: "brand",
      storeId: "s",
      deviceId,
      invoiceNumber: id,
      issuedAt: new Date(Date.now() - minutesAgo * 60_000).toISOString(),
      attempts: [],
    });
  await database.fiscal_invoices.bulkInsert([
    record("T1-0001", "T1", 1205),
    record("T1-0002", "T1", 1190),
    record("T2-0001", "T2", 1205),
    record("T0-0001", "T0", 9 * 24 * 60),
  ]);
  const terminal = { brandId: "brand", deviceId: "T1", formerDeviceIds: ["T0"] };
  const { container } = renderScreen(<FbrBanner />, { database, terminal });
  const headline = fill(WORDS.fbrNearMany, { n: 2 });
  await vi.waitFor(() => expect(container.textContent).toContain(headline));
  act(() => container.querySelector("button")?.click());
  expect([...container.querySelectorAll("li")].map((row) => row.textContent)).toEqual([
    expect.stringMatching(/T0-0001.*216.*0[01]/),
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

  refusal.mockRestore();
  await pressButton(WORDS.shelvesFinalRetry);
  await vi.waitFor(() => expect(container.textContent).toBe(""));
  expect(await records()).toMatchObject([{ kind: "final" }]);
});
