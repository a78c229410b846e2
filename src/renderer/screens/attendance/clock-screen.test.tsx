import { act } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { typeInto } from "#ui/components/testing.tsx";
import { openClock, personWith } from "#ui/db/attendance/testing.ts";
import { ClockScreen } from "#ui/screens/attendance/ClockScreen.tsx";
import { renderScreen, WORDS } from "#ui/screens/testing.tsx";
import { fill } from "#ui/strings/fill.ts";

const MANAGER = personWith({ id: "u", name: "Mina", role: "store_manager" });

const buttonIn = (part: Element | undefined, text: string) =>
  [...(part?.querySelectorAll("button") ?? [])].find(({ textContent }) => textContent.startsWith(text));

async function openScreen(now: string) {
  const { database, addPeople, punch } = await openClock(now);
  await addPeople({ id: "Ali" }, MANAGER);
  await punch("Ali", "in 08:58");
  const screen = renderScreen(<ClockScreen />, { database, session: { user: MANAGER } });
  onTestFinished(screen.remove);
  const rows = () => [...screen.container.querySelectorAll("li")];
  await vi.waitFor(() => expect(rows()[0]?.textContent).toContain(fill(WORDS.clockInSince, { time: "08:58" })));
  return { ...screen, rows };
}

test("a screen left open over the branch's midnight offers the clock-out until the morning", async () => {
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout", "setInterval", "clearInterval"] });
  const { rows } = await openScreen("2026-03-10 23:59");
  await act(() => vi.advanceTimersByTimeAsync(60_000));
  expect(buttonIn(rows()[0], WORDS.clockButtonOut)).toBeDefined();
  expect(rows()[0]?.textContent).toContain(fill(WORDS.clockInSinceYesterday, { time: "08:58" }));
  await act(() => vi.advanceTimersByTimeAsync(6 * 60 * 60_000));
  await vi.waitFor(() => expect(buttonIn(rows()[0], WORDS.clockButtonIn)).toBeDefined());
  act(() => buttonIn(rows()[0], `${WORDS.clockRecent}1`)?.click());
  expect(buttonIn(rows()[0], WORDS.clockAddClockOut)).toBeDefined();
});

test("only a manager sees histories, and cannot fix their own", async () => {
  const { rows, change, container } = await openScreen("2026-03-10 12:00");
  for (const row of rows()) act(() => buttonIn(row, WORDS.clockRecent)?.click());
  expect(rows().map((row) => buttonIn(row, WORDS.clockAddPunch) !== undefined)).toEqual([true, false]);
  expect(rows()[1]?.textContent).toContain(WORDS.clockFixOwn);

  for (const session of [{ user: { ...MANAGER, role: "cashier" } }, { status: "signed-out", user: null }] as const) {
    change({ session });
    expect(container.querySelectorAll("button")).toHaveLength(2);
  }
});

test("a correction takes its time in Persian digits, and refuses what is no time", async () => {
  const { rows } = await openScreen("2026-03-10 12:00");
  act(() => buttonIn(rows()[0], WORDS.clockRecent)?.click());
  act(() => buttonIn(rows()[0], WORDS.clockFix)?.click());
  const form = document.querySelector("form")!;
  typeInto(form.querySelector("textarea")!, "Came early");
  const saveWith = (time: string) => {
    typeInto(form.querySelector("input")!, time);
    return act(async () => form.requestSubmit());
  };
  await saveWith("7:75");
  expect(form.textContent).toContain(WORDS.clockFixBadTime);
  await saveWith("۷:۱۵");
  await vi.waitFor(() => expect(rows()[0]?.textContent).toContain(fill(WORDS.clockInSince, { time: "07:15" })));
  expect(rows()[0]?.querySelector("s")?.textContent).toBe(fill(WORDS.clockChipIn, { time: "08:58" }));
});
