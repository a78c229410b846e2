import { act } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { BRANCH, openClock, personWith } from "#ui/db/attendance/testing.ts";
import { readPullState, writePullState } from "#ui/db/replication/pull-state.ts";
import { REPLICATION_TABLE } from "#ui/db/store/internal-tables.ts";
import { DayClosingScreen } from "#ui/screens/day-closing/DayClosingScreen.tsx";
import { renderScreen, WORDS } from "#ui/screens/testing.tsx";

const buttonNamed = (text: string) => [...document.querySelectorAll("button")].find((one) => one.textContent === text);

async function openScreen(now: string) {
  const { database } = await openClock(now);
  const user = personWith({ id: "u", role: "store_manager" });
  const { container, remove } = renderScreen(<DayClosingScreen />, { database, session: { user } });
  onTestFinished(remove);
  const finishPull = (collection: "payments" | "day_closings") =>
    database.change([REPLICATION_TABLE], function* () {
      yield* writePullState({ ...(yield* readPullState(BRANCH, collection)), completedAt: new Date().toISOString() });
    });
  return { database, container, finishPull };
}

test("a till that is still receiving the branch's payments cannot close a day", async () => {
  const { container, finishPull } = await openScreen("2026-03-10 20:00");
  await act(() => finishPull("day_closings"));
  await vi.waitFor(() => expect(container.textContent).toContain(WORDS.dayClosingStillArriving));
  expect(buttonNamed(WORDS.dayClosingFile)?.disabled).toBe(true);
  await act(() => finishPull("payments"));
  await vi.waitFor(() => expect(buttonNamed(WORDS.dayClosingFile)?.disabled).toBe(false));
});

test("a count that is begun before midnight and confirmed after it closes the day that was counted", async () => {
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"] });
  const { database, finishPull } = await openScreen("2026-03-10 23:59");
  await act(() => Promise.all([finishPull("day_closings"), finishPull("payments")]));
  await vi.waitFor(() => expect(buttonNamed(WORDS.dayClosingFile)?.disabled).toBe(false));
  act(() => buttonNamed(WORDS.dayClosingFile)?.click());
  await act(() => vi.advanceTimersByTimeAsync(60_000));
  await act(async () => document.querySelector("form")?.requestSubmit());
  await vi.waitFor(async () =>
    expect(await database.day_closings.find().exec()).toMatchObject([{ businessDate: "2026-03-10" }]),
  );
});
