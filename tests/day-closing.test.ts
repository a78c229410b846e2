/*
 * Runs a till and its head office through the closing of yesterday's business day: a manager
 * counts offline, has the closing refused, files it again, amends it and then browses the history.
 * Writes committed straight to the head office archive supply the takings, and the same archive is
 * read back to see what was filed. The steps share one till and one date, so their order matters:
 * the amendment needs a filed count, and the late refund at the end needs a closing that lacks it.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { Write } from "#dev/head-office/archive.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { businessDateInZone, businessDateRangeInZone, shiftBusinessDate } from "#shared/utils/business-date.ts";
import { money } from "#shared/utils/money.ts";
import { tradingZoneFor } from "#shared/utils/trading-zone.ts";
import { Cashier } from "./cashier.ts";
import { clockForOneDay } from "./movable-clock.ts";
import { type RunningTill, SCALED_WINDOW, startTill } from "./running-till.ts";

const WAIT = { timeout: 40_000 };
const ZONE = tradingZoneFor("AE");
const dirham = (fils: number) => money(fils, "AED");

test("a manager closes a day of two tills offline, files it again after a refusal, and corrects the count", async () => {
  const clock = clockForOneDay();
  const till = await startTill({ country: "AE", clock, now: Date.now() - 4 * 86_400_000 });
  onTestFinished(() => till.stop());
  const { archive } = till.office;
  const businessDate = shiftBusinessDate(businessDateInZone(new Date().toISOString(), ZONE), -1);
  archive.commit(dayOfTrade(till, businessDate));
  const atHeadOffice = () => archive.all("day_closings").find((closing) => closing.businessDate === businessDate);

  const manager = await Cashier.pairAndSignIn(till, "store_manager");
  const { page, t, dialog } = manager;
  const day = page.locator("[data-slot=day]");
  await manager.use(page.getByRole("link", { name: t.navDayClosing }).first());
  const missed = page.locator("#missed-days-body").getByRole("button");
  // getByText looks for one unbroken piece of text, so cutting out the placeholder works as long
  // as it stands at the start or the end of the sentence.
  const warning = page.getByText(t.dayClosingEveningOpen.replace("{day}", "").trim());
  await warning.waitFor();
  const place = await missed.last().boundingBox();
  await manager.use(missed.first());
  await warning.waitFor({ state: "detached" });
  // The last button must end up where it was while the warning showed, so that nothing moves under
  // the manager's pointer. It is polled because the layout may settle after the text has gone.
  await expect.poll(() => missed.last().boundingBox()).toEqual(place);
  await manager.use(missed.last());
  // Cash in: 200.00 + 575.25. Cash out: 25.00 on a ticket and 3.00 without.
  await day.getByText("747.25").waitFor();
  // The refund without a ticket is the one row with this reference that counts here. Had the other
  // branch's 3.00 been taken in as well, the total above would be 744.25.
  expect(await day.innerText()).toContain("U-0001");

  await till.resize(SCALED_WINDOW);
  // Asks the browser what lies at the centre of each input. A box that is covered or scrolled out
  // of view gives another element or null. With no inputs the answer is true, so call it while the
  // form is open.
  const areBoxesInSight = () =>
    page.evaluate(`[...document.querySelectorAll("[role=dialog] input")].every((box) => {
      const { x, y, width, height } = box.getBoundingClientRect();
      return document.elementFromPoint(x + width / 2, y + height / 2) === box;
    })`);

  // The count goes in before the float, so 847.00 first stands against 747.25 and raises the
  // variance warning. A float of 100.00 lifts the expected cash to 847.25, which leaves 0.25
  // short. Offline the 3.00 refund without a ticket is not in the sum, so 850.25 is expected and
  // 3.25 is short.
  async function countAndClose(expectedDifference: string) {
    await manager.use(manager.button(t.dayClosingFile));
    await dialog.locator("input:focus").waitFor();
    const buttonTop = async () => (await dialog.locator("[type=submit]").boundingBox())?.y;
    const top = await buttonTop();
    await manager.type("847.00");
    await dialog.getByText(t.dayClosingVarianceWarning).waitFor();
    expect(await areBoxesInSight()).toBe(true);
    await manager.press("Enter");
    await manager.type("100.00", "Enter");
    await dialog.getByText(`${t.dayClosingShort} ${expectedDifference}`).waitFor();
    // Warning and difference have both appeared by now, and neither may push the submit button
    // away from its first position.
    expect(await buttonTop()).toBe(top);
    await manager.type("A coin is missing", "Enter");
    await manager.waitForFocus(dialog.getByRole("button", { name: t.dayClosingConfirm }));
    await manager.press("Enter");
  }

  till.office.setFaults([{ kind: "gone" }]);
  await day.getByText(t.dcUnlinkedOffline).waitFor();
  await countAndClose("3.25");
  await page.getByText(`${t.dayClosingDone} ${t.dcUnlinkedOffline}`).waitFor();

  // The new list replaces the earlier fault, so the waiting closing now reaches head office and is
  // turned down once. The second filing then goes through.
  till.office.setFaults([{ kind: "refuse-row", code: "CAPABILITY_REQUIRED", collection: "day_closings", times: 1 }]);
  await day.getByText(t.dayClosingWasRefused).waitFor();
  expect(await page.getByText(t.dayClosingDone).count()).toBe(0);
  await countAndClose("0.25");
  await page.getByText(t.dayClosingDone).waitFor();
  // Nothing is found under this date until the second filing arrives. The cancelled transfer of
  // 70.00 leaves its line at zero, and the rounding of 0.15 is not added to the cash receipts.
  expect(await vi.waitUntil(atHeadOffice, WAIT)).toMatchObject({
    lines: [
      { method: "cash", receiptsAmount: dirham(77_525), refundsAmount: dirham(2_800) },
      { method: "card", receiptsAmount: dirham(30_000), refundsAmount: dirham(0) },
      { method: "bank_transfer", receiptsAmount: dirham(0), refundsAmount: dirham(0) },
    ],
    openingFloat: dirham(10_000),
    countedCash: dirham(84_700),
    notes: "A coin is missing",
  });

  await manager.use(manager.button(t.dayClosingAmend));
  const places = () =>
    Promise.all([dialog.locator("textarea"), dialog.locator("[type=submit]")].map((one) => one.boundingBox()));
  const before = await places();
  // A payment made now belongs to today, not to the day being amended. It must show up in the open
  // dialog without moving the fields, and 847.25 must still come out exact afterwards.
  archive.commit([
    [
      "payments",
      {
        ...archive.all("payments").find(({ id }) => id === "CLOSED-0")!,
        id: "TODAY",
        clientPaymentId: "TODAY",
        paymentNumber: 9100,
        paidAt: new Date().toISOString(),
        amount: dirham(12_345),
      },
    ],
  ]);
  await dialog.getByText("123.45").waitFor();
  expect(await places()).toEqual(before);
  await manager.enter(dialog.locator("input"), "847.25", "Enter");
  await manager.type("It was under the tray");
  await manager.use(manager.button(t.dayClosingAmendConfirm));
  await day.getByText(t.dayClosingExact).waitFor();
  expect(await vi.waitUntil(() => atHeadOffice()?.amendments, WAIT)).toMatchObject([{ countedCash: dirham(84_725) }]);

  const rows = page.locator("#closing-history tbody tr");
  await expect.poll(() => rows.count()).toBe(14);
  await manager.use(manager.button(t.customerShowMore));
  // Index 20 is the 21st row, which is beyond the first 14 and so exists only after more have been
  // loaded. That day has no amendments, so the log must disappear.
  await manager.use(rows.nth(20).getByRole("button"));
  await day.getByText(t.dayClosingAmendmentLog).waitFor({ state: "detached" });
  await day.getByText(t.dayClosingAlreadyFiled).waitFor();
  await expect.poll(async () => (await day.boundingBox())?.y).toBeGreaterThan(0);
  await manager.reach(page.getByRole("button", { name: t.dayClosingShort, exact: true }));
  await manager.press("ArrowRight", "ArrowRight", "Space");
  await vi.waitFor(async () => expect(await rows.count()).toBe(14), WAIT);

  // This refund reaches head office after the day was filed, so the closing lacks its 3.00 and the
  // day has to say so.
  archive.commit([withoutTicket(till, "since", businessDate)]);
  await manager.use(page.getByRole("button", { name: t.filterClear, exact: true }));
  await manager.use(rows.first().getByRole("button"));
  await day.getByText(t.dayClosingMissingTakings).waitFor();
  expect(till.pageErrors).toEqual([]);
});

/**
 * Builds the writes for one day at two tills. Cash in is 200.00 + 575.25 and cash out 25.00 +
 * 3.00; the cancelled transfer and the other branch's refund are there to be left out.
 */
function dayOfTrade(till: RunningTill, businessDate: string): Write[] {
  const storeId = storeOf(till);
  // The sample lends its fields to each payment below, so it must be neither cancelled nor
  // rounded: those values would otherwise spread into rows that don't set them. The archive must
  // hold such a payment for this store.
  const sample = till.office.archive
    .all("payments")
    .find((one) => one.storeId === storeId && one.type === "payment" && !one.cancelledAt && !one.cashRounding)!;
  const paidAt = businessDateRangeInZone(businessDate, ZONE).from;
  const secondTill = { deviceId: "second", deviceCode: "T9" };
  const payments: Partial<Payment>[] = [
    { method: "cash", amount: dirham(20_000) },
    { method: "card", amount: dirham(30_000) },
    { method: "bank_transfer", amount: dirham(7_000), cancelledAt: paidAt },
    { ...secondTill, method: "cash", amount: dirham(57_525), cashRounding: dirham(15) },
    { ...secondTill, method: "cash", amount: dirham(2_500), type: "refund" },
  ];
  return [
    ...payments.map((payment, index): Write => {
      const id = `CLOSED-${index}`;
      // The payment is spread last so that its own fields win over the sample's.
      return ["payments", { ...sample, id, clientPaymentId: id, paymentNumber: 9000 + index, paidAt, ...payment }];
    }),
    withoutTicket(till, "before", businessDate),
    withoutTicket(till, "elsewhere", businessDate, "another-branch"),
  ];
}

const storeOf = ({ office }: RunningTill) => office.archive.all("pairing_codes")[0]?.storeId ?? "";

const withoutTicket = (till: RunningTill, id: string, businessDate: string, storeId = storeOf(till)): Write => [
  "unlinked_refunds",
  {
    id,
    storeId,
    businessDate,
    record: { referenceNumber: "U-0001", approverName: "Mariam", method: "cash", amount: dirham(300) },
  },
];
