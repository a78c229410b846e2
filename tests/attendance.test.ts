/*
 * Takes a running till through a day of attendance and checks the punches and the leave mark in
 * the archive of `till.office`. Three people clock in, each in a different way, then a manager
 * corrects one time, clocks everybody out and marks leave. The steps build on each other: the
 * final count and order of the punches hold only if each earlier step made exactly its own. Waits
 * on the page show that a step took effect, and the archive is read anew for each count.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { STAFF_PASSWORD } from "#dev/head-office/start.ts";
import { fill } from "#ui/strings/fill.ts";
import { Cashier } from "./cashier.ts";
import { clockForOneDay } from "./movable-clock.ts";
import { startTill } from "./running-till.ts";

const WAIT = { timeout: 40_000 };

test("people clock in from the reminder, the clock and a staff switch; a manager corrects, clocks out and marks leave", async () => {
  const clock = clockForOneDay();
  // The shop's own history ends three days ago, so everybody is out.
  const till = await startTill({ country: "AE", clock, now: Date.now() - 3 * 86_400_000 });
  onTestFinished(() => till.stop());
  const { archive } = till.office;
  const [first, second] = archive.all("users").filter(({ role }) => role === "cashier");
  // The ids that exist before the test acts, so that `newPunches` leaves the shop's history out of
  // the counts.
  const history = new Set(archive.all("time_punches").map(({ id }) => id));
  const newPunches = () => archive.all("time_punches").filter(({ id }) => !history.has(id));
  const { name } = first!;

  const manager = await Cashier.pairAndSignIn(till, "store_manager");
  const { page, t, dialog } = manager;
  await manager.use(manager.button(t.clockButtonIn));
  await page.getByText(t.clockNudgeTitle).waitFor({ state: "hidden" });

  await manager.press("Control+U");
  await manager.use(dialog.getByRole("button", { name: second!.name }).filter({ hasText: t.switchNotClockedIn }));
  await manager.enter(dialog.getByLabel(t.switchPassword), STAFF_PASSWORD, "Enter");
  await manager.use(page.locator("[data-sonner-toast]").getByRole("button", { name: t.clockButtonIn }));
  // The two are the manager's own punch and the second cashier's. Both must be in the archive
  // before the connection is cut below.
  await vi.waitUntil(() => newPunches().length === 2, WAIT);

  // Signed out and offline.
  await manager.use(manager.button(second!.name));
  await page.getByRole("menuitem", { name: t.signOut }).press("Enter");
  till.office.setFaults([{ kind: "gone" }]);
  await manager.use(page.getByRole("link", { name: t.clockOpen }));
  await manager.use(manager.button(fill(t.clockButtonInName, { name })));
  await manager.enter(dialog.getByLabel(t.clockPassword), "not it", "Enter");
  await dialog.getByText(t.clockWrongPassword).waitFor();
  await manager.waitForFocus(dialog.getByLabel(t.clockPassword));
  // Typed without clicking the field first: after a wrong password the dialog must stay open with
  // the focus back in the field.
  await manager.type(STAFF_PASSWORD, "Enter");
  await manager.waitForFocus(manager.button(fill(t.clockButtonOutName, { name })));
  expect(await manager.button(t.clockRecent).count()).toBe(0);
  till.office.setFaults([]);

  await manager.use(page.getByRole("link", { name: t.back }));
  await Cashier.signIn(till, "store_manager");
  // The shortcut is pressed again on each poll that still finds another address.
  await vi.waitUntil(async () => page.url().endsWith("/clock") || manager.press("Control+T"), WAIT);
  const row = page.getByRole("main").getByRole("listitem").filter({ hasText: name });
  await manager.use(row.getByRole("button", { name: t.clockRecent }));
  await manager.use(row.getByRole("button").filter({ hasText: t.clockFix }).first());
  await dialog.getByLabel(t.clockFixTime).fill("00:00");
  await manager.enter(dialog.getByLabel(t.clockFixReason), "Came early");
  await manager.use(manager.button(t.clockFixSave));
  await row.getByText(fill(t.clockCorrected, { reason: "Came early" })).waitFor();

  await manager.use(page.getByRole("link", { name: t.back }));
  await manager.use(page.getByRole("link", { name: t.navDayClosing }).first());
  // Nothing was sold today, so the screen opens on an earlier day that is not closed.
  await manager.use(page.getByRole("button", { name: t.dayClosingDate, exact: true }));
  await manager.use(page.getByRole("button", { name: t.orderToday, exact: true }));
  await manager.use(manager.button(t.clockOutAll));
  await manager.use(page.getByRole("alertdialog").getByRole("button", { name: t.clockOutAll }));
  await page.getByRole("heading", { name: t.clockStillIn }).getByText("(0)").waitFor();

  await manager.use(page.getByRole("link", { name: t.navPayouts }).first());
  await manager.use(manager.button(fill(t.leaveMarkName, { name: second!.name })));
  await manager.reach(dialog.getByRole("combobox"));
  await manager.chooseLastOption();
  await manager.use(dialog.getByRole("button", { name: t.leavePaid, exact: true }), "Space");
  await manager.enter(dialog.getByLabel(t.leaveNote), "Left early", "Enter");
  await page.getByText(t.leaveDone).waitFor();
  const mark = await vi.waitUntil(() => archive.all("leave_marks").find(({ note }) => note === "Left early"), WAIT);
  expect(mark).toMatchObject({ userId: second!.id, portion: "whole", paid: true });

  // Seven is three clock-ins, one correction and three clock-outs. The clock-in made offline must
  // have arrived as well.
  await vi.waitUntil(() => newPunches().length === 7, WAIT);
  // Ordered by id, which the checks below take as the order of creation. Sorting by `at` would put
  // the correction, set to midnight, before the punch it replaces.
  const [corrected, correction, clockOut] = newPunches()
    .filter(({ userId }) => userId === first!.id)
    .sort((one, other) => (one.id < other.id ? -1 : 1));
  expect(corrected).toMatchObject({ kind: "in", createdById: first!.id, trustedAt: corrected!.at });
  // The United Arab Emirates are four hours ahead of UTC, so 00:00 typed at the till is 20:00 UTC
  // of the day before.
  expect(correction).toMatchObject({ replacesPunchId: corrected!.id, at: expect.stringContaining("T20:00:00") });
  // The clock-out has the same maker as the correction, so it was the manager who made it and not
  // the cashier.
  expect(clockOut).toMatchObject({ kind: "out", createdById: correction!.createdById });
  expect(till.pageErrors).toEqual([]);
});
