import { act } from "react";
import { Link } from "react-router";
import { expect, onTestFinished, test, vi } from "vitest";
import type { CollectionName } from "#shared/constants/collections.ts";
import { money } from "#shared/utils/money.ts";
import { typeInto } from "#ui/components/testing.tsx";
import { BRANCH, openClock, personWith, tehran } from "#ui/db/attendance/testing.ts";
import { refuseClosing } from "#ui/db/day-closing/testing.ts";
import { readPullState, writePullState } from "#ui/db/replication/pull-state.ts";
import { REPLICATION_TABLE } from "#ui/db/store/internal-tables.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { finishFirstPull } from "#ui/db/testing/first-pull.ts";
import { hrefOfView } from "#ui/routes/asked-view.ts";
import { DayClosingScreen } from "#ui/screens/day-closing/DayClosingScreen.tsx";
import { renderScreen, WORDS } from "#ui/screens/testing.tsx";

const shownDay = () => document.querySelector("header")?.textContent;
const buttonNamed = (text: string) => [...document.querySelectorAll("button")].find((one) => one.textContent === text);

/** The day that an alert names. */
const FORGOTTEN = "2026-03-08";

async function openScreen(now: string) {
  const { database } = await openClock(now);
  const user = personWith({ id: "u", role: "store_manager" });
  const { container, remove } = renderScreen(
    <>
      <Link to="/day-closing" id="menu" />
      <Link to={hrefOfView("/day-closing", FORGOTTEN)} id="alert" />
      <DayClosingScreen />
    </>,
    { database, terminal: { deviceId: "this" }, session: { user, can: () => true } },
  );
  onTestFinished(remove);
  const finishPull = (...collections: CollectionName[]) => finishFirstPull(database, BRANCH, collections);
  return { database, container, finishPull };
}

const takenAt = (at: string) =>
  documentFor("payments", { id: at, ...BRANCH, type: "payment", amount: money(500, "IRT"), paidAt: tehran(at) });

/** Opens the screen, and waits until the branch's books have arrived and the day can be closed. */
async function openBooks(now: string, takings: readonly string[] = []) {
  const { database, container, finishPull } = await openScreen(now);
  await act(() => database.payments.bulkInsert(takings.map(takenAt)));
  await act(() => finishPull("day_closings", "payments"));
  await vi.waitFor(() => expect(buttonNamed(WORDS.dayClosingFile)?.disabled).toBe(false));
  return { database, container };
}

test("a till that is still receiving the branch's payments, or cannot read one, cannot close a day", async () => {
  const { database, container, finishPull } = await openScreen("2026-03-10 20:00");
  await act(() => finishPull("day_closings"));
  await vi.waitFor(() => expect(container.textContent).toContain(WORDS.dayClosingStillArriving));
  expect(buttonNamed(WORDS.dayClosingFile)?.disabled).toBe(true);
  await act(() => finishPull("payments"));
  await vi.waitFor(() => expect(buttonNamed(WORDS.dayClosingFile)?.disabled).toBe(false));

  const leaveOut = database.change([REPLICATION_TABLE], function* () {
    yield* writePullState({ ...(yield* readPullState(BRANCH, "payments")), refusedUnder: 1, leftOut: ["p"] });
  });
  await act(() => leaveOut);
  await vi.waitFor(() => expect(container.textContent).toContain(WORDS.dayClosingNeedsUpdate));
});

const tillNamed = (id: string) => documentFor("devices", { id, ...BRANCH, deletedAt: "" });

test("a till that is offline says that the payments of the branch's other tills may be missing", async () => {
  const { database, container, finishPull } = await openScreen("2026-03-10 20:00");
  await act(() => database.devices.insert(tillNamed("this")));
  await act(() => finishPull("day_closings", "payments"));
  await vi.waitFor(() => expect(buttonNamed(WORDS.dayClosingFile)?.disabled).toBe(false));
  expect(container.textContent).not.toContain(WORDS.dayClosingOffline);
  await act(() => database.devices.insert(tillNamed("other")));
  await vi.waitFor(() => expect(container.textContent).toContain(WORDS.dayClosingOffline));
});

test("a count that is begun before midnight and confirmed after it closes the day that was counted", async () => {
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"] });
  const { database } = await openBooks("2026-03-10 23:59");
  act(() => buttonNamed(WORDS.dayClosingFile)?.click());
  const dialogText = () => document.querySelector("[role=dialog]")?.textContent;
  expect(dialogText()).toContain(WORDS.dayClosingNotOver);
  await act(() => vi.advanceTimersByTimeAsync(60_000));
  expect(dialogText()).not.toContain(WORDS.dayClosingNotOver);
  const cash = { type: "payment", method: "cash", amount: money(700, "IRT"), paidAt: tehran(NIGHT) } as const;
  await act(() => database.payments.insert(documentFor("payments", { id: "night", ...BRANCH, ...cash })));
  await vi.waitFor(() => expect(dialogText()).toContain(WORDS.dayClosingCashCame.split("{amt}")[1]));
  await act(async () => document.querySelector("form")?.requestSubmit());
  await vi.waitFor(async () =>
    expect(await database.day_closings.find().exec()).toMatchObject([{ businessDate: "2026-03-10" }]),
  );
});

const EVENING = "2026-03-10 21:00";
const NIGHT = "2026-03-11 00:02";
const LONG_AGO = "2026-02-01 12:00";

test.each([
  ["2026/03/10", "2026-03-11 00:03", [LONG_AGO, EVENING], false],
  ["2026/03/10", "2026-03-11 00:03", [EVENING, NIGHT], false],
  ["2026/03/11", "2026-03-11 00:03", [LONG_AGO], false],
  ["2026/03/11", "2026-03-11 09:00", [LONG_AGO, EVENING], true],
])(
  "it opens on %s at %s after takings at %j (and says that the evening is still open: %s)",
  async (day, now, takings, warns) => {
    const { database, container } = await openBooks(now, takings);
    expect(shownDay()).toContain(day);
    await act(() => database.payments.upsert(takenAt(NIGHT)));
    await act(() => new Promise((resolve) => setTimeout(resolve, 50)));
    expect(shownDay()).toContain(day);
    const warning = WORDS.dayClosingEveningOpen.replace("{day}", "");
    expect(container.textContent?.includes(warning)).toBe(warns);
  },
);

const closedAt = (time: string) =>
  documentFor("day_closings", { id: time, ...BRANCH, businessDate: "2026-03-10", closedAt: tehran(time) });

test.each([
  ["the next evening comes", "2026-03-10 20:00", "2026-03-11 20:00", "2026/03/11"],
  ["the morning comes after a night on which it was closed", "2026-03-11 00:30", "2026-03-11 06:00", "2026/03/11"],
  ["the clock, which was ahead, is corrected", "2026-03-10 20:00", "2026-03-09 20:00", "2026/03/09"],
])("a closed day makes way when %s", async (_when, closed, later, day) => {
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"] });
  const { database } = await openBooks(closed, [EVENING]);
  await act(() => database.day_closings.restore([closedAt(closed)]));
  await shown(WORDS.dayClosingAlreadyFiled);
  expect(shownDay()).toContain("2026/03/10");
  vi.setSystemTime(tehran(later));
  await act(() => vi.advanceTimersByTimeAsync(60_000));
  expect(shownDay()).toContain(day);
  await vi.waitFor(() => expect(buttonNamed(WORDS.dayClosingFile)).toBeDefined());
});

test("a day that nobody closed makes way in the morning too, and is named", async () => {
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"] });
  await openBooks(EVENING, [EVENING]);
  expect(shownDay()).toContain("2026/03/10");
  vi.setSystemTime(tehran("2026-03-11 20:00"));
  await act(() => vi.advanceTimersByTimeAsync(60_000));
  expect(shownDay()).toContain("2026/03/11");
  await shown(WORDS.dayClosingEveningOpen.replace("{day}", ""));
});

test("a day that is closed just before midnight still says so after it, and stays in the morning while it is corrected", async () => {
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"] });
  const { database } = await openBooks("2026-03-10 23:59");
  act(() => buttonNamed(WORDS.dayClosingFile)?.click());
  await submit();
  await shown(WORDS.dayClosingDone);
  await act(() => vi.advanceTimersByTimeAsync(60_000));
  expect(document.body.textContent).toContain(WORDS.dayClosingDone);

  act(() => buttonNamed(WORDS.dayClosingAmend)?.click());
  typeInto(document.querySelector("form input") as HTMLInputElement, "500");
  typeInto(document.querySelector("form textarea") as HTMLTextAreaElement, "Recounted");
  vi.setSystemTime(tehran("2026-03-11 06:00"));
  await act(() => vi.advanceTimersByTimeAsync(60_000));
  await submit();
  await shown(WORDS.dayClosingAmendDone);
  expect(await database.day_closings.find().exec()).toMatchObject([{ amendments: [{ reason: "Recounted" }] }]);
});

test("an alert's link opens the day that it names, and the menu's entry today", async () => {
  const { finishPull } = await openScreen("2026-03-10 09:00");
  const follow = (id: string) => act(() => document.getElementById(id)?.click());
  // Before the screen is there, as from the list of alerts.
  follow("alert");
  await act(() => finishPull("day_closings", "payments"));
  await vi.waitFor(() => expect(shownDay()).toContain("2026/03/08"));
  follow("menu");
  expect(shownDay()).toContain("2026/03/10");
  follow("alert");
  expect(shownDay()).toContain("2026/03/08");
});

const shown = (text: string) => vi.waitFor(() => expect(document.body.textContent).toContain(text));
const submit = () => act(async () => document.querySelector("form")?.requestSubmit());

async function beginCounting() {
  const { database } = await openBooks("2026-03-10 20:00");
  act(() => buttonNamed(WORDS.dayClosingFile)?.click());
  const countBox = document.querySelector("form input") as HTMLInputElement;
  typeInto(countBox, "500");
  const theirs = documentFor("day_closings", {
    id: "theirs",
    ...BRANCH,
    businessDate: "2026-03-10",
    countedCash: money(1, "IRT"),
  });
  return { database, countBox, theirs, receive: () => act(() => database.day_closings.restore([theirs])) };
}

test("Enter leads past the count only once it is typed, so a double press does not put it into the next box", async () => {
  const { countBox } = await beginCounting();
  const pressEnter = () =>
    act(() => {
      countBox.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true }));
    });
  countBox.focus();
  typeInto(countBox, "");
  pressEnter();
  expect(document.activeElement).toBe(countBox);
  typeInto(countBox, "500");
  pressEnter();
  expect(document.activeElement).toBe(document.querySelectorAll("form input")[1]);
});

test("another till's close leaves the count on screen, and says that it cannot be filed", async () => {
  const { countBox, receive } = await beginCounting();
  await receive();
  await shown(WORDS.dayClosingClosedMeanwhile);
  expect([countBox.isConnected, countBox.value]).toEqual([true, "500"]);
  expect(buttonNamed(WORDS.dayClosingConfirm)?.disabled).toBe(true);
  act(() => buttonNamed(WORDS.cancel)?.click());
  await shown(WORDS.dayClosingAlreadyFiled);
});

test("a close that head office refused as a duplicate no longer reads as filed", async () => {
  const { database, receive } = await beginCounting();
  await submit();
  await shown(WORDS.dayClosingDone);
  expect(document.body.textContent).not.toContain(WORDS.dayClosingAlreadyFiled);
  const [own] = await database.day_closings.find().exec();
  await act(() => refuseClosing(database, { id: own?.id ?? "" }, "DUPLICATE"));
  await shown(WORDS.dayClosingDuplicate);
  expect(document.body.textContent).not.toContain(WORDS.dayClosingDone);
  expect(buttonNamed(WORDS.dayClosingAmend)?.disabled).toBe(true);
  await receive();
  await shown(WORDS.dayClosingKeptElsewhere);
  expect(document.body.textContent).not.toContain(WORDS.dayClosingDone);
});

test("a closed day says that a later payment is in no close, and a recount expects its cash", async () => {
  const { database, receive } = await beginCounting();
  act(() => buttonNamed(WORDS.cancel)?.click());
  await receive();
  await shown(WORDS.dayClosingAlreadyFiled);
  expect(document.body.textContent).not.toContain(WORDS.dayClosingMissingTakings);
  const late = documentFor("payments", {
    id: "late",
    ...BRANCH,
    type: "payment",
    method: "cash",
    amount: money(500, "IRT"),
    paidAt: new Date().toISOString(),
  });
  await act(() => database.payments.insert(late));
  await shown(WORDS.dayClosingMissingTakings);
  await shown(WORDS.dayClosingExpectedNow);
  await vi.waitFor(() =>
    expect(document.querySelector("#closing-history tbody")?.textContent).toContain(
      WORDS.dayClosingDifferenceNow.replace("{difference}", WORDS.dayClosingShort),
    ),
  );
  act(() => buttonNamed(WORDS.dayClosingAmend)?.click());
  // The sample close holds 1 already.
  typeInto(document.querySelector("form input") as HTMLInputElement, "499");
  const dialog = document.querySelector("form");
  await vi.waitFor(() => expect(dialog?.textContent).toContain(WORDS.dayClosingExact));
  expect(dialog?.textContent).toContain(WORDS.dayClosingExpectedNow);
});

test.each([
  ["the day on which it was taken", "2026-03-10 20:00", WORDS.dayClosingInDrawerOnly],
  ["the day that it bears", "2026-03-11 20:00", WORDS.dayClosingInFiguresOnly],
])("money that was taken while the clock was a day ahead is named on %s", async (_day, now, text) => {
  const { database, container, finishPull } = await openScreen(now);
  const takeAt = (paymentNumber: number, at: string, amount: number) =>
    documentFor("payments", {
      id: at,
      ...BRANCH,
      deviceCode: "T1",
      paymentNumber,
      type: "payment",
      method: "cash",
      amount: money(amount, "IRT"),
      paidAt: tehran(at),
    });
  // Monday is still open, but today has begun.
  const taken = [takeAt(1, "2026-03-09 12:00", 500), takeAt(2, "2026-03-11 08:40", 777)];
  if (now > "2026-03-11") taken.push(takeAt(3, "2026-03-10 17:00", 300));
  await act(() => database.payments.bulkInsert(taken));
  await act(() => finishPull("day_closings", "payments"));
  await shown(text);
  expect(container.querySelector("header")?.textContent).toContain(now.slice(0, 10).replaceAll("-", "/"));
  expect(container.querySelector("[data-slot=day] table")?.textContent).toContain("777");
  expect(container.textContent).not.toContain("500");
});

test("the history marks a count whose correction head office refused", async () => {
  const { database, theirs, receive } = await beginCounting();
  await receive();
  const amendment = {
    countedCash: money(500, "IRT"),
    amendedAt: theirs.closedAt,
    amendedById: "u",
    amendedByName: "Ali",
    reason: "Recounted",
  };
  await act(() => database.day_closings.modify(theirs.id, (closing) => ({ ...closing, amendments: [amendment] })));
  await act(() => refuseClosing(database, theirs, "CAPABILITY_REQUIRED"));
  const row = () => document.querySelector("[id*=closing-history] tbody tr");
  await vi.waitFor(() => expect(row()?.textContent).toContain(WORDS.dayClosingCorrectionRefusedBadge));
});
