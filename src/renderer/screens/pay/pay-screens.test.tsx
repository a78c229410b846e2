/*
 * Tests the pay screens against a real test database that is filled through an office helper, and
 * reads the results from the page as a user would see them. Each test opens an office, adds
 * people, work and payouts, renders a screen, and then waits for text or amounts to appear. Tests
 * that depend on the day fake the clock before they open the office, so that the seeded records
 * get the same time as the screens. Expected sums are written out by hand instead of being
 * computed with the code under test.
 */
import { act, type ReactNode } from "react";
import { firstValueFrom, Subject } from "rxjs";
import { afterEach, describe, expect, onTestFinished, test, vi } from "vitest";
import type { SessionInfo } from "#bridge/contract.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { Capability } from "#shared/constants/capabilities.ts";
import { typeInto } from "#ui/components/testing.tsx";
import { readPullState, writePullState } from "#ui/db/replication/pull-state.ts";
import { REPLICATION_TABLE } from "#ui/db/store/internal-tables.ts";
import { openPayOffice, toman } from "#ui/db/testing/pay-office.ts";
import { ArtisanScreen } from "#ui/screens/pay/artisan/ArtisanScreen.tsx";
import { MyPayScreen } from "#ui/screens/pay/MyPayScreen.tsx";
import { PayoutsScreen } from "#ui/screens/pay/payouts/PayoutsScreen.tsx";
import { renderScreen, WORDS } from "#ui/screens/testing.tsx";
import { fill } from "#ui/strings/fill.ts";
import { standInForHost } from "#ui/testing/host.ts";

type Office = Awaited<ReturnType<typeof openPayOffice>>;

// Runs for every test, so that a clock faked in one cannot leak into the next, even after a
// failure.
afterEach(() => void vi.useRealTimers());

/**
 * Renders as the office's own user unless another is given, with every capability except the one
 * named in the last parameter. The returned function lets a test unmount early, which it must do
 * before showing a second screen, because the helpers below search the whole document.
 */
function show(screen: ReactNode, { database, context, user: manager }: Office, user = manager, without?: Capability) {
  const { brandId, storeId, deviceId = "" } = context;
  const session = { user: { userId: user.id, name: user.name }, activeStoreId: storeId } as SessionInfo;
  const { remove } = renderScreen(screen, {
    database,
    terminal: { brandId, storeId, deviceId },
    session: { session, user, can: (capability) => capability !== without },
  });
  onTestFinished(remove);
  return remove;
}

const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
const text = () => document.body.textContent;
const shows = (wanted: string) => vi.waitFor(() => expect(text()).toContain(wanted));
/**
 * Takes the last match, so that a button in a dialog placed after the page wins over one with the
 * same name in the table. An aria-label goes before the text, and matching the start is enough.
 * The result is undefined if nothing matches.
 */
const button = (name: string) =>
  all("button").findLast((one) => (one.getAttribute("aria-label") ?? one.textContent).startsWith(name));
/**
 * Waits until the button exists before clicking, and the async act lets React handle the updates
 * that follow.
 */
const press = (name: string) => act(async () => (await vi.waitUntil(() => button(name))).click());

/** The amounts in each of the elements, as they are written on the screen. */
const amountsIn = (selector: string) =>
  all(selector).map((element) =>
    [...element.querySelectorAll("[dir=ltr].font-title")].map(({ textContent }) =>
      Number(textContent.replaceAll(",", "").replace("−", "-")),
    ),
  );
/**
 * Compares the whole nested list, so the number of elements, their order on the page and the
 * amounts in each must all agree. An element without amounts counts as an empty list.
 */
const showsAmounts = (selector: string, amounts: number[][]) =>
  vi.waitFor(() => expect(amountsIn(selector)).toEqual(amounts));

const BALANCES = "#payouts-balances tbody tr";

/**
 * Worked out by hand. Sara earns 9,000,000 and joins for the last 18 days of a month; from the next month, the last of a
 * leap year in the Persian calendar, she earns 10,000,000, less a deduction of 250,000. Reza earns 7,000,000 and moves to
 * another branch after 10 days of that month. Nima earns 8,000,001 and leaves after 15 days of it.
 */
const MONTHS = [
  {
    calendarSystem: "jalali",
    month: { year: 1403, month: 12 },
    days: { joined: "2025-02-01", first: "2025-02-19", moved: "2025-03-01", left: "2025-03-05", eve: "2025-03-19" },
    // Bahman and Esfand 1403 both have 30 days.
    wages: { saraFirst: 5_400_000, sara: 15_150_000, reza: 2_333_333, rezaElsewhere: 4_766_667, nima: 4_000_001 },
    totals: [23_333_334, 21_483_334, 6_000_000, 17_333_334, 16_483_334],
  },
  {
    calendarSystem: "gregorian",
    month: { year: 2024, month: 2 },
    days: { joined: "2024-01-14", first: "2024-02-01", moved: "2024-02-11", left: "2024-02-15", eve: "2024-02-28" },
    // 18 of 31 days; then 10 and 15 of 29.
    wages: { saraFirst: 5_225_806, sara: 14_975_806, reza: 2_413_793, rezaElsewhere: 4_686_207, nima: 4_137_932 },
    totals: [23_377_531, 21_527_531, 6_000_000, 17_377_531, 16_527_531],
  },
] as const;

describe.each(MONTHS)("a month in the $calendarSystem calendar", ({ calendarSystem, month, days, wages, totals }) => {
  // Half a minute before the last day of the month begins, at an offset of +03:30.
  const beforeMidnight = Date.parse(`${days.eve}T23:59:30+03:30`);

  async function openMonth(now: number) {
    // Must come before the office is opened, since the records take their times from this clock.
    // Only these functions are faked; other timers keep running for real.
    vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"], now });
    const office = await openPayOffice({ calendarSystem });
    const { hire, add, work, paid, corrected, context } = office;
    const cancelledAt = new Date().toISOString();
    const inMonth = { ...month, calendarSystem };
    const raise = {
      ...inMonth,
      recordedAt: cancelledAt,
      recordedById: "owner",
      recordedByName: "Owner",
      reason: "Raise",
    };
    // The given fields are spread last and so override the defaults, as Sara's earlier start date
    // does.
    const salaried = (name: string, amount: number, fields: Partial<User>) =>
      hire(name, { role: "cashier", salaryAmount: toman(amount), salaryStartDate: days.first, ...fields });

    // The second raise is cancelled. If it were counted, her wage for the month would be
    // 12,000,000 instead of 10,000,000.
    const sara = await salaried("Sara", 9_000_000, {
      salaryStartDate: days.joined,
      salaryChanges: [
        { ...raise, id: "raise", salaryAmount: toman(10_000_000) },
        { ...raise, id: "withdrawn", salaryAmount: toman(12_000_000), cancelledAt },
      ],
    });
    await add("salary_adjustments", { ...inMonth, designerId: "sara", type: "deduction", amount: toman(250_000) });
    // An amount of 1 is enough to show up in an exact comparison if the cancelled bonus were
    // counted by mistake.
    await add("salary_adjustments", { ...inMonth, designerId: "sara", type: "bonus", amount: toman(1), cancelledAt });
    await paid(5_000_000, { designerId: "sara" });

    await salaried("Reza", 7_000_000, { role: "master", storeIds: ["other"] });
    // The baseline puts him at this branch from the first day and the placement moves him on after
    // 10 days, so his month is split: in the Persian month 7,000,000 × 10 / 30 = 2,333,333 here
    // and the other 4,666,667 elsewhere.
    await add("wage_places", { kind: "baseline", userId: "reza", from: days.first, placementStoreId: context.storeId });
    await add("wage_places", { kind: "placement", userId: "reza", from: days.moved, placementStoreId: "other" });
    await add("salary_adjustments", { ...inMonth, designerId: "reza", type: "bonus", amount: toman(100_000) });

    // Half of his wage for a month of 30 days is 4,000,000.5, which tests the rounding: 4,000,001
    // is expected.
    await salaried("Nima", 8_000_001, { salaryEndDate: days.left, active: false });

    // This work has no designer named and lands on Zahra. The job at the other branch, the
    // cancelled correction and the cancelled payout must all stay out of her figures here.
    const dress = await work(1_200_000);
    await work(800_000);
    await work(300_000, { storeId: "other" });
    await corrected(dress, 50_000);
    await corrected(dress, -200_000);
    await corrected(dress, 999, { cancelledAt });
    await paid(1_000_000);
    await paid(500_000, { cancelledAt });
    return { ...office, sara };
  }

  // Earned, paid and owed: 1,200,000 + 800,000 + 50,000 - 200,000 = 1,850,000, less the payout of
  // 1,000,000, leaves 850,000.
  const ZAHRA = [1_850_000, 1_000_000, 850_000];
  // Rows of people on a wage have four amounts, with the wage second, the payouts third and the
  // balance last. His employment ended before the eve, so his part is already due and does not
  // change at midnight.
  const NIMA = [0, wages.nima, 0, wages.nima];

  test("the payouts screen shows the expected amounts, and updates at the midnight that begins the last day", async () => {
    show(<PayoutsScreen />, await openMonth(beforeMidnight));
    // On the eve the running month's wage is not yet due, but the deduction already counts:
    // 5,400,000 - 250,000 = 5,150,000 in the Persian case, of which 150,000 is left after the
    // payout.
    const saraOnEve = wages.saraFirst - 250_000;
    const eve = [NIMA, ZAHRA, [0, saraOnEve, 5_000_000, saraOnEve - 5_000_000]];
    await showsAmounts(BALANCES, eve);

    // Exactly the 30 seconds to midnight. The screen has to notice the new day on its own, as
    // nothing is written or clicked here.
    await act(() => vi.advanceTimersByTimeAsync(30_000));
    // Now the full month counts for Sara, and Reza gets a row for the first time.
    const sara = [0, wages.sara, 5_000_000, wages.sara - 5_000_000];
    await showsAmounts(BALANCES, [NIMA, ZAHRA, sara, [0, wages.reza, 0, wages.reza]]);
    // In the Persian case the total of 23,333,334 is Zahra's 1,850,000 plus wages of 21,483,334.
    // Payouts of 6,000,000 leave 17,333,334, and without Zahra's 850,000 that is 16,483,334.
    expect(amountsIn("[data-slot=figures]")).toEqual([totals]);

    // The dialog names the wage from this branch, what is owed, and separately what he earned
    // elsewhere, which includes the bonus: 4,666,667 + 100,000.
    await press(fill(WORDS.staffPayName, { name: "Reza" }));
    await showsAmounts("[role=dialog] section", [[wages.reza, wages.reza, wages.rezaElsewhere]]);
  });

  test("the artisans' records and a person's own pay show the same amounts", async () => {
    // Half a minute past midnight, so the last day has begun from the start.
    const office = await openMonth(beforeMidnight + 60_000);
    let leave = show(<ArtisanScreen designerId="zahra" />, office);
    await showsAmounts("[data-slot=owed], [data-slot=figures]", [[850_000], [1_850_000]]);
    leave();
    leave = show(<ArtisanScreen designerId="reza" />, office);
    // The balance covers this branch alone, while the accrued month is the whole wage with the
    // bonus: 7,000,000 + 100,000.
    await showsAmounts("[data-slot=owed], [data-slot=accrued]", [[wages.reza], [7_100_000]]);
    expect(text()).toContain(`${month.year}-${String(month.month).padStart(2, "0")}`);
    leave();
    show(<MyPayScreen />, office, office.sara);
    // The months follow newest first: 10,000,000 - 250,000 = 9,750,000, then the 18 days of the
    // month in which she joined.
    await showsAmounts("[data-slot=figures], summary", [
      [wages.sara, 5_000_000, wages.sara - 5_000_000],
      [9_750_000],
      [wages.saraFirst],
    ]);
  });
});

test("somebody whom head office pays since their promotion still sees the wage that this till paid and settled", async () => {
  const office = await openPayOffice({ calendarSystem: "gregorian" });
  const { hire, add, paid, context } = office;
  const wage = { salaryAmount: toman(900), salaryStartDate: "2025-01-01" };
  const sara = await hire("Sara", { role: "store_manager", ...wage });
  await add("wage_places", { kind: "baseline", userId: "sara", from: "2025-01-01", placementStoreId: context.storeId });
  // This placement names no store, and from here on her wage no longer builds up at this till.
  // Only January counts: 900 earned, 900 paid, 0 owed.
  await add("wage_places", { kind: "placement", userId: "sara", from: "2025-02-01" });
  await paid(900, { designerId: "sara" });
  show(<MyPayScreen />, office, sara);
  await showsAmounts("[data-slot=figures]", [[900, 900, 0]]);
  expect(text()).toContain(WORDS.myPayHereOnly);
});

test("somebody whom this till pays from next month on still sees the wage that head office pays until then", async () => {
  vi.useFakeTimers({ toFake: ["Date"], now: Date.parse("2025-03-10T09:00:00Z") });
  const office = await openPayOffice({ calendarSystem: "gregorian" });
  const { hire, add } = office;
  const sara = await hire("Sara", { role: "cashier", salaryAmount: toman(900), salaryStartDate: "2025-01-01" });
  await add("wage_places", { kind: "brand_choice", from: "2025-01-01", choice: "head_office" });
  await add("wage_places", { kind: "brand_choice", from: "2025-04-01", choice: "till" });
  show(<MyPayScreen />, office, sara);
  await shows(WORDS.myPayHeadOffice);
  // January and February are complete on 10 March, so 2 × 900 = 1,800. The running month adds
  // nothing yet.
  expect(amountsIn("[data-slot=figures]")).toEqual([[1800]]);
});

test("a till that is still receiving shows no balance and offers no payout, until the last collection is in", async () => {
  const office = await openPayOffice({ stillArriving: ["designer_payments"] });
  await office.work(4_000_000);
  show(<PayoutsScreen />, office);
  await shows(WORDS.errorLedgerNotReceived);
  // The work is known already, but without the payouts the balance would read 4,000,000 while only
  // 50,000 is really owed.
  expect(text()).not.toContain("4,000,000");

  await office.paid(3_950_000);
  await office.finishPull("designer_payments");
  await showsAmounts(BALANCES, [[4_000_000, 3_950_000, 50_000]]);
});

test("the payout history never shows before the balances, which would push it down under the pointer", async () => {
  const office = await openPayOffice();
  await office.paid(100);
  // A missing history gives undefined here, which is not null and so counts as not shown. Null
  // means that the element exists and has no hidden ancestor.
  const isHistoryShown = () => document.querySelector("#payouts-history")?.closest("[hidden]") === null;
  let wasEarly = false;
  // Once true, the flag stays true, so even a brief wrong state is caught that a check at the end
  // would miss. Attributes are observed too, because showing the history may change nothing but
  // the hidden attribute.
  const observer = new MutationObserver(() => (wasEarly ||= isHistoryShown() && all(BALANCES).length === 0));
  observer.observe(document.body, { childList: true, subtree: true, attributes: true });
  onTestFinished(() => observer.disconnect());
  show(<PayoutsScreen />, office);
  await vi.waitUntil(isHistoryShown);
  expect(wasEarly).toBe(false);
});

test("a till that cannot read some of the records says that it needs an update", async () => {
  const office = await openPayOffice();
  // Keeps the rest of the stored pull state and marks only this collection as having refused
  // records.
  await office.database.change([REPLICATION_TABLE], function* () {
    yield* writePullState({ ...(yield* readPullState(office.context, "designer_payments")), refusedUnder: 1 });
  });
  show(<PayoutsScreen />, office);
  await shows(WORDS.payLedgerNeedsUpdate);
  // The two messages call for different action, waiting or updating, so the wrong one must not
  // appear as well.
  expect(text()).not.toContain(WORDS.errorLedgerNotReceived);
});

test("a person whose record only a newer till can read is listed without a figure", async () => {
  const office = await openPayOffice();
  await office.work(500);
  await office.leaveOut("zahra");
  const remove = show(<PayoutsScreen />, office);
  await shows(WORDS.payLedgerLacksPeople);
  // One row without a single amount: the person is listed, but no figure is guessed.
  await showsAmounts(BALANCES, [[]]);
  expect(all(BALANCES)[0]?.textContent).toContain("Zahra");
  expect(all(BALANCES)[0]?.textContent).toContain(WORDS.payPersonNeedsUpdate);
  remove();

  show(<MyPayScreen />, office, (await office.database.users.get("zahra")) ?? office.user);
  await shows(WORDS.payPersonNeedsUpdate);
});

test("the record offers no correction while earlier ones may still be on their way", async () => {
  const office = await openPayOffice({ stillArriving: ["designer_pay_corrections"] });
  await office.work(500);
  show(<ArtisanScreen designerId="zahra" />, office);
  await shows(WORDS.errorLedgerNotReceived);
  // Waiting for the empty payouts notice makes sure that the rest of the record has loaded, so the
  // missing figures below are not just a check made too early.
  await shows(WORDS.designArtisanPayoutsNone);
  // Both areas are on the page, each without amounts.
  expect(amountsIn("[data-slot=figures], [data-slot=spells]")).toEqual([[], []]);

  await office.finishPull("designer_pay_corrections");
  await vi.waitUntil(() => button(WORDS.designCorrectPay));
});

test("the pay dialog blocks an amount above the balance, also once another till has paid meanwhile", async () => {
  const office = await openPayOffice();
  await office.work(500);
  // Shown without the right to void, which the last line of this test relies on.
  show(<PayoutsScreen />, office, office.user, "designer_payment.void");
  await press(fill(WORDS.staffPayName, { name: "Zahra" }));
  const box = await vi.waitUntil(() => document.querySelector<HTMLInputElement>("#payout-amount"));
  typeInto(box, "501");
  expect(text()).toContain(WORDS.payoutDialogTooMuch);
  expect(button(WORDS.payoutDialogConfirm)).toHaveProperty("disabled", true);

  // Not 200, whatever the person meant.
  typeInto(box, "-200");
  act(() => box.blur());
  expect(text()).toContain(WORDS.moneyRefusedNegative);
  expect(button(WORDS.payoutDialogConfirm)).toHaveProperty("disabled", true);

  typeInto(box, "500");
  expect(text()).not.toContain(WORDS.payoutDialogTooMuch);
  // Stands for another till's payout while the dialog is open. The balance drops from 500 to 400,
  // so the 500 already typed becomes too much without any further input.
  await office.paid(100);
  await shows(WORDS.payoutDialogTooMuch);
  typeInto(box, "400");
  await press(WORDS.payoutDialogConfirm);
  await shows(fill(WORDS.payoutDialogDone, { name: "Zahra" }));
  // Both payouts together, 100 + 400, settle the 500.
  await showsAmounts(BALANCES, [[500, 500, 0]]);
  expect(button(`${WORDS.payoutVoid} `)).toBeUndefined();
});

test("whoever is paid keeps the row until the filters change, also where the account is closed", async () => {
  const office = await openPayOffice();
  const from = { role: "cashier", salaryStartDate: "2025-01-01" } as const;
  await office.hire("Nima", { ...from, salaryAmount: toman(9_000_000), active: false });
  await office.hire("Reza", { ...from, salaryAmount: toman(8_000_000) });
  show(<PayoutsScreen />, office);
  await press(WORDS.payoutsOwedOnly);
  // Takes the capitalised word at the start of each row, so the comparison covers who is listed
  // and in what order.
  const names = () => all(BALANCES).map(({ textContent }) => /^[A-Z][a-z]+/.exec(textContent)?.[0]);
  await vi.waitFor(() => expect(names()).toEqual(["Nima", "Reza"]));
  await press(fill(WORDS.staffPayName, { name: "Nima" }));
  await press(WORDS.payoutDialogConfirm);
  // The filter shows only people who are owed something, yet the row stays and reads as settled.
  // Otherwise the rows would move up right after a payment.
  await vi.waitFor(() => expect(all(BALANCES)[0]?.textContent).toContain(WORDS.payoutsSettled));
  expect(names()).toEqual(["Nima", "Reza"]);
  // Switching the filter off applies it afresh: Nima, settled and with a closed account, goes, and
  // Zahra, who is owed nothing, appears.
  await press(WORDS.payoutsOwedOnly);
  expect(names()).toEqual(["Reza", "Zahra"]);
});

test("a person is found whatever keyboard wrote the name", async () => {
  const office = await openPayOffice();
  const salaried = { role: "cashier", salaryAmount: toman(9_000_000), salaryStartDate: "2025-01-01" } as const;
  await office.hire("علي كاظمي", salaried);
  await office.hire("Nima", salaried);
  show(<PayoutsScreen />, office);
  await vi.waitFor(() => expect(text()).toContain("Nima"));
  // The stored name has the Arabic forms of yeh and kaf, and the search is typed with the Persian
  // ones. They look alike but are different characters, so a plain comparison would find nothing.
  typeInto(await vi.waitUntil(() => document.querySelector<HTMLInputElement>("[type=search]")), "علی کاظمی");
  expect(all(BALANCES).map(({ textContent }) => textContent.includes("كاظمي"))).toEqual([true]);
});

test("only a user who may open an artisan's record is given links to it", async () => {
  const office = await openPayOffice();
  await office.work(500);
  // The second case withholds an unrelated capability, which shows that the links depend on the
  // first one and not on having every right.
  for (const [without, links] of [
    ["work.assign", 0],
    ["designer_payment.void", 1],
  ] as const) {
    const remove = show(<PayoutsScreen />, office, office.user, without);
    await press(fill(WORDS.staffPayName, { name: "Zahra" }));
    await shows(WORDS.payoutDialogConfirm);
    expect(all(`${BALANCES} a`)).toHaveLength(links);
    expect(text().includes(WORDS.payoutDialogSeeWork)).toBe(links > 0);
    remove();
  }
});

test("a payout that is confirmed after midnight is dated by the new day", async () => {
  // 20:30 UTC is midnight at +03:30, so the clock starts 30 seconds before the day changes.
  const midnight = "2026-03-10T20:30:00.000Z";
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"], now: Date.parse(midnight) - 30_000 });
  const office = await openPayOffice();
  await office.work(500);
  show(<PayoutsScreen />, office);
  await press(fill(WORDS.staffPayName, { name: "Zahra" }));
  await vi.waitUntil(() => button(WORDS.payoutDialogConfirm));
  // The day changes while the dialog is open, so a date fixed at opening would be the wrong one.
  await act(() => vi.advanceTimersByTimeAsync(30_000));
  await press(WORDS.payoutDialogConfirm);
  await shows(fill(WORDS.payoutDialogDone, { name: "Zahra" }));
  const [payout] = await office.database.designer_payments.find().exec();
  // Compared as text, which puts ISO times in UTC of the same format in order of time.
  expect(payout && payout.paidAt >= midnight).toBe(true);
});

test("nobody is offered to void a payout to themselves", async () => {
  const office = await openPayOffice();
  await office.paid(100);
  await office.paid(200, { designerId: office.user.id });
  show(<PayoutsScreen />, office);
  await vi.waitFor(() => expect(all("#payouts-history tbody tr")).toHaveLength(2));
  // Both payouts are listed, but only the row of 100, which went to somebody else, contains a
  // button.
  expect(amountsIn("#payouts-history tbody tr:has(button)")).toEqual([[100]]);
});

test("a payout that is being written can be neither dismissed nor sent again, and a slow one says so", async () => {
  const office = await openPayOffice();
  await office.work(500);
  // Holds back the host's answer, so the test decides how long the payout stays in progress.
  const hostAnswers = new Subject<{ number: number; recorded: number }>();
  standInForHost({ "terminal:reserve-number": () => firstValueFrom(hostAnswers) });
  show(<PayoutsScreen />, office);
  await press(fill(WORDS.staffPayName, { name: "Zahra" }));
  const confirm = await vi.waitUntil(() => button(WORDS.payoutDialogConfirm));
  // All three clicks fall into one act, before React has to render the disabled buttons. The guard
  // against a second payout or an early close must therefore not depend on that rendering.
  act(() => {
    confirm.click();
    confirm.click();
    button(WORDS.cancel)?.click();
  });
  await shows(WORDS.paymentWorking);
  expect(button(WORDS.cancel)).toHaveProperty("disabled", true);

  // A Subject does not replay values, so an answer sent before the code subscribes would be lost
  // and the payout would hang.
  await vi.waitUntil(() => hostAnswers.observed);
  hostAnswers.next({ number: 1, recorded: 0 });
  await shows(fill(WORDS.payoutDialogDone, { name: "Zahra" }));
  // Paid is 500 and not 1,000, so the second click wrote nothing.
  await showsAmounts(BALANCES, [[500, 500, 0]]);
  expect(all("[role=dialog]")).toEqual([]);
});

test("a step that somebody else redid is undecided until it is deducted from or kept", async () => {
  const office = await openPayOffice();
  const step = await office.work(500);
  const redo = { orderDetailId: step.orderDetailId, redoOfAssignmentId: step.id, redoReason: "left" } as const;
  // A redo that was cancelled decides nothing about the first person's pay, so its name must not
  // show up.
  await office.work(0, { ...redo, designerId: "mina", designerName: "Mina", outcome: "cancelled" });
  const { id: redoAssignmentId } = await office.work(400, { ...redo, designerId: "leila", designerName: "Leila" });
  show(<ArtisanScreen designerId="zahra" />, office);
  await shows(fill(WORDS.faultRedoneUndecided, { name: "Leila" }));
  expect(text()).not.toContain("Mina");

  await press(fill(WORDS.faultActionDeduct, { name: "Zahra" }));
  await press(WORDS.designCorrectConfirm);
  await showsAmounts("[data-slot=owed]", [[0]]);
  const [deduction] = await office.database.designer_pay_corrections.find().exec();
  // The whole pay of the step is taken off, 500 and not the 400 paid for the redo, and the
  // deduction is linked to that redo.
  expect(deduction).toMatchObject({ type: "deduction", amount: toman(500), redoAssignmentId });

  // Cancelling the deduction directly in the database makes the step undecided again, so the other
  // choice can be tested on the same data.
  await office.database.designer_pay_corrections.modify(deduction?.id ?? "", (row) => ({
    ...row,
    cancelledAt: row.createdAt,
  }));
  // Unlike the deduction, keeping has no dialog to confirm. The balance returns to 500.
  await press(fill(WORDS.faultActionKeep, { name: "Zahra" }));
  await shows(fill(WORDS.faultRedoneKept, { name: "Leila" }));
  await showsAmounts("[data-slot=owed]", [[500]]);
});

test.each([
  ["faultActionDeduct", 500],
  ["faultActionKeep", 1000],
] as const)(
  "work that two tills each finished is shown before paying, until a manager decides: %s",
  async (action, owed) => {
    const office = await openPayOffice();
    const sewing = { orderDetailId: "suit", designerRole: "hand_designer" } as const;
    const step = await office.work(500, sewing);
    // Neither this work in another role nor the next one, which is marked as a redo, may count as
    // the same step finished twice.
    await office.work(100, { ...sewing, designerId: "cutter", designerRole: "master" });
    await office.work(400, { ...sewing, designerId: "leila", redoOfAssignmentId: step.id, redoReason: "left" });
    show(<PayoutsScreen />, office);
    await showsAmounts(BALANCES, [[500, 0, 500]]);
    // The same person, order and role again without a link to a redo. This is what raises the
    // alert with both amounts.
    await office.work(500, sewing);
    await shows(WORDS.payTwiceTitle);
    expect(amountsIn("[role=alert] li")).toEqual([[500], [500]]);

    await press(fill(WORDS[action], { name: "Zahra" }));
    if (action === "faultActionDeduct") await press(WORDS.designCorrectConfirm);
    await vi.waitFor(() => expect(text()).not.toContain(WORDS.payTwiceTitle));
    // Deducting leaves 1,000 - 500 = 500, and keeping leaves the full 1,000.
    await showsAmounts(BALANCES, [[owed, 0, owed]]);
  },
);

test("the record pages its work, and starts again when an outcome is chosen", async () => {
  const office = await openPayOffice();
  // Thirty rows are more than two pages of 14, so both the first page and one unfolding can be
  // told from the full list.
  for (let count = 0; count < 30; count++) await office.work(10);
  show(<ArtisanScreen designerId="zahra" />, office, office.user, "designer_payment.record");
  const hasRows = (count: number) => vi.waitFor(() => expect(all("[data-slot=spells] tbody tr")).toHaveLength(count));
  await hasRows(14);
  await press(WORDS.customerShowMore);
  await hasRows(28);
  await press(WORDS.designOutcomeReleased);
  await shows(WORDS.designArtisanNoMatch);
  await press(WORDS.designOutcomeCompleted);
  // Back to 14 and not 28: the changed filter has reset the paging.
  await hasRows(14);
  // The user lacks the right to record payments, so the balance is left out altogether.
  expect(all("[data-slot=owed]")).toEqual([]);
});

test("a period with more work than can be read shows none of it", { timeout: 60_000 }, async () => {
  const office = await openPayOffice();
  const spell = { storeId: office.context.storeId, designerId: "zahra", endedAt: new Date().toISOString() };
  // Exactly as much as can still be read: 5,000 spells at 1 toman give earnings of 5,000. One more
  // tips it over.
  await office.addMany("designer_assignments", 5000, { ...spell, outcome: "completed", commissionAmount: toman(1) });
  show(<ArtisanScreen designerId="zahra" />, office);
  await vi.waitFor(() => expect(amountsIn("[data-slot=figures]")).toEqual([[5000]]), 50_000);
  await office.work(1);
  await shows(WORDS.designArtisanTooMany);
  // No partial sum remains, neither in the figures nor in the table.
  expect(amountsIn("[data-slot=figures], [data-slot=spells]")).toEqual([[], []]);
});

test("leave is offered once attendance is on, and only for others who work at this branch alone", async () => {
  const office = await openPayOffice();
  const { database, context, hire } = office;
  const wage = { salaryAmount: toman(9), salaryStartDate: "2025-01-01" };
  await hire("Sara", { role: "cashier", ...wage });
  await hire("Mina", { role: "cashier", storeIds: [context.storeId, "other"], ...wage });
  await hire("Omid", { role: "store_manager", ...wage });
  await hire("Leila", { role: "hand_designer", active: false });
  await office.work(1, { designerId: "leila" });
  show(<PayoutsScreen />, office);
  // Waits for all five rows first, since an empty list of offers would prove nothing on a page
  // that is still loading.
  await vi.waitFor(() => expect(all(BALANCES)).toHaveLength(5));
  const offered = () =>
    ["Leila", "Mina", "Omid", "Sara", "Zahra"].filter((name) => button(fill(WORDS.leaveMarkName, { name })));
  expect(offered()).toEqual([]);

  await database.brands.modify(context.brandId, (brand) => ({ ...brand, attendanceEnabled: true }));
  // Mina belongs to two branches and Leila's account is not active, so neither is offered leave
  // even with attendance on.
  await vi.waitFor(() => expect(offered()).toEqual(["Sara", "Zahra"]));
  await press(fill(WORDS.leaveMarkName, { name: "Sara" }));
  // No types of leave were set up, and the dialog says so instead of offering an empty choice.
  await shows(WORDS.leaveNoTypes);
});
