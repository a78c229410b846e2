import { act } from "react";
import { toast } from "sonner";
import { expect, onTestFinished, test, vi } from "vitest";
import { contextOf, openClock, tehran } from "#ui/db/attendance/testing.ts";
import { StillClockedIn } from "#ui/screens/day-closing/StillClockedIn.tsx";
import { renderScreen, WORDS } from "#ui/screens/testing.tsx";
import { fill } from "#ui/strings/fill.ts";
import { standInForHost } from "#ui/testing/host.ts";

test("clocking everybody out goes on past a person who fails, and names them", async () => {
  standInForHost({});
  const { database, addPeople, punch } = await openClock("2026-03-11 05:55");
  await addPeople({ id: "Ali" }, { id: "Bita" }, { id: "Cyrus" }, { id: "Dara" });
  await punch("Ali", "in 01:00 2026-03-11");
  await punch("Bita", "in 09:05 2026-03-10");
  await punch("Cyrus", "in 02:00 2026-03-11");
  const card = (
    <StillClockedIn context={contextOf("Mina", "store_manager")} today="2026-03-11" businessDate="2026-03-11" />
  );
  const { container, remove } = renderScreen(card, { database });
  onTestFinished(remove);
  const names = () => [...container.querySelectorAll("li bdi")].map(({ textContent }) => textContent);
  await vi.waitFor(() => expect(names()).toEqual(["Ali", "Bita", "Cyrus"]));

  // The night is over, so Bita forgot to clock out yesterday. The list does not show it yet.
  vi.setSystemTime(tehran("2026-03-11 06:00"));
  act(() => container.querySelector("button")?.click());
  await act(async () => document.querySelector("form")?.requestSubmit());
  await vi.waitFor(() =>
    expect(toast.getHistory()).toMatchObject([
      { type: "error", title: `Bita: ${WORDS.clockErrTurn}` },
      { type: "success", title: fill(WORDS.clockOutAllDone, { count: 2, time: "06:00" }) },
    ]),
  );
  await vi.waitFor(() => expect(names()).toEqual(["Ali", "Cyrus"]));
});

test("whoever is clocked out keeps the row, also the last one, so the next press there meets nothing else", async () => {
  standInForHost({});
  const { database, addPeople, punch } = await openClock("2026-03-11 18:00");
  await addPeople({ id: "Ali" }, { id: "Bita" });
  await punch("Ali", "in 09:00");
  await punch("Bita", "in 09:05");
  const card = (
    <StillClockedIn context={contextOf("Mina", "store_manager")} today="2026-03-11" businessDate="2026-03-11" />
  );
  const { container, remove } = renderScreen(card, { database });
  onTestFinished(remove);
  const buttonsOf = () => [...container.querySelectorAll("li")].map((row) => row.querySelectorAll("button").length);
  for (const expected of [
    [1, 1],
    [0, 1],
    [0, 0],
  ]) {
    await vi.waitFor(() => expect(buttonsOf()).toEqual(expected));
    await act(async () => container.querySelector<HTMLElement>("li button")?.click());
  }
});

test.each([
  ["2026-03-10", ["Ali"]],
  ["2026-03-11", ["Ali", "Bita"]],
])("after midnight, the close of %s lists %j, also when they leave", async (businessDate, expected) => {
  const { database, addPeople, punch } = await openClock("2026-03-11 00:30");
  await addPeople({ id: "Ali" }, { id: "Bita" });
  await punch("Ali", "in 16:00 2026-03-10");
  await punch("Bita", "in 00:10");
  const context = contextOf("Mina", "store_manager");
  const card = <StillClockedIn context={context} today="2026-03-11" businessDate={businessDate} />;
  const { container, remove } = renderScreen(card, { database });
  onTestFinished(remove);
  const names = () => [...container.querySelectorAll("li bdi")].map(({ textContent }) => textContent);
  await vi.waitFor(() => expect(names()).toEqual(expected));
  await punch("Bita", "out 00:31");
  await act(async () => container.querySelector<HTMLElement>("li button")?.click());
  await vi.waitFor(() => expect(container.querySelector("li button")).toBeNull());
  expect(names()).toEqual(expected);
});
