import { act } from "react";
import { Route, Routes } from "react-router";
import { expect, test, vi } from "vitest";
import { seedServerContact } from "#ui/boot/server-contact.ts";
import { typeInto } from "#ui/components/testing.tsx";
import { IDLE } from "#ui/db/replication/status.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";
import { RequireKnownTime } from "#ui/screens/sign-in/RequireKnownTime.tsx";
import { renderScreen } from "#ui/screens/testing.tsx";
import { standInForHost } from "#ui/testing/host.ts";

test("nothing is shown until somebody has told a lost time, and the question survives attempts to connect", async () => {
  const confirm = vi.fn<(request: { readonly at: string }) => void>();
  const host = standInForHost({ "terminal:confirm-time": confirm });
  const database = await openTillDatabase(new MemoryPort());
  await database.brands.insert(documentFor("brands", { id: "b", countryCode: "IR", calendarSystem: "jalali" }));
  await database.stores.insert(documentFor("stores", { id: "s", brandId: "b" }));
  const contact = { contact: { exempt: false, lastServerContactAt: "2026-12-26T16:30:00.000Z" } } as const;
  // The two readings lie years apart: `time` is in December 2026, `clock` in January 2015.
  const clockReading = { time: Date.parse("2026-12-26T16:30:00Z"), clock: Date.parse("2015-01-01T00:00:00Z") };
  seedServerContact({ ...contact, clockReading, isTimeLost: true });

  const routes = (
    <Routes>
      <Route element={<RequireKnownTime />}>
        <Route path="*" element="The till" />
      </Route>
    </Routes>
  );
  // A failure code makes the guard ask at once; otherwise it would wait three seconds, longer than
  // `waitUntil` does by default.
  const connection = { ...IDLE.connection, failureCode: "NETWORK_UNAVAILABLE" } as const;
  const { container, change, remove } = renderScreen(routes, { database, status: { connection } });
  const timeBox = await vi.waitUntil(() => container.querySelector("input"));
  expect(timeBox.value).toBe("09:00");
  typeInto(timeBox, "925");
  // The failure is replaced by a new attempt while the text is half entered; the form and its
  // value must survive this.
  change({ status: { connection: { ...IDLE.connection, state: "connecting" } } });
  await act(async () => container.querySelector("form")?.requestSubmit());
  // 09:25 in Iran, at UTC+3:30, is 05:55 UTC. The day is the 27th, although the last contact fell
  // on the evening of the 26th there.
  expect(confirm.mock.lastCall?.[0]).toEqual({ at: "2026-12-27T05:55:00.000Z" });

  // This contact carries no `isTimeLost`, so the guard lets the route through.
  act(() => host.push("terminal:server-contact", contact));
  expect(container.textContent).toBe("The till");
  remove();
  await database.remove();
});
