/*
 * Adds the pay of the staff after the work has been recorded. Artisans are paid from the
 * commissions of finished assignments, in round sums from the till, with the remainder carried to
 * the next payday. Salaried people get their full salary on the first day of a calendar month, for
 * the month before. Both walk the shop's days in order and stop short of the present.
 */
import { type Draft, iso, type ShopBuilder } from "#dev/shop/builder.ts";
import { DAY, HOUR } from "#dev/shop/calendar.ts";
import type { Staff } from "#dev/shop/staff.ts";
import { unicodeCalendarFor } from "#shared/utils/locale.ts";
import { money } from "#shared/utils/money.ts";

/** Artisans are paid at the counter every week, out of what they have earned by then. */
export function payArtisans(
  shop: ShopBuilder,
  { manager }: Staff,
  store: Draft<"stores">,
  till: Draft<"devices">,
): void {
  const { random, calendar, description, now, currencyCode, documents } = shop;
  const step = description.roundSum * shop.minorUnits;
  // The filter makes a new array, so sorting it leaves the order of the shop's own documents
  // alone. Sorting by end time lets one index move through the list just once.
  const finished = documents.designer_assignments
    .filter(({ commissionAmount }) => commissionAmount)
    .sort((a, b) => Date.parse(a.endedAt ?? "") - Date.parse(b.endedAt ?? ""));
  const owed = new Map<string, { readonly name: string; amount: number }>();
  let next = 0;

  for (const [index, { startsAt }] of calendar.days.entries()) {
    const payday = startsAt + (description.hours.closes - 1) * HOUR;
    // Payday is the sixth day of each seven counted from the calendar's first day, one hour before
    // closing.
    if (index % 7 !== 5 || payday > now) continue;
    // The index lives outside the day loop, so each spell is credited once, on the first payday
    // after it ended. Work that ends at or after payday waits a week.
    for (let spell = finished[next]; spell && Date.parse(spell.endedAt ?? "") < payday; spell = finished[++next]) {
      const { designerId, designerName: name, commissionAmount } = spell;
      const account = owed.get(designerId) ?? { name, amount: 0 };
      account.amount += commissionAmount?.amount ?? 0;
      owed.set(designerId, account);
      if (random.chance(0.01)) addBonus(spell, payday);
    }
    for (const [designerId, account] of owed) {
      // With a step of 1,000 and 2,350 owed, 2,000 is paid and 350 stays on the account. An
      // account below one step is left for a later week.
      const amount = Math.floor(account.amount / step) * step;
      if (amount === 0) continue;
      account.amount -= amount;
      shop.add("designer_payments", payday, manager, {
        storeId: store.id,
        clientDesignerPaymentId: random.id(payday),
        payoutNumber: ++till.lastIssuedDesignerPayoutNumber,
        deviceId: till.id,
        deviceCode: till.deviceCode,
        designerId,
        designerName: account.name,
        amount: money(amount, currencyCode),
        method: "cash",
        paidAt: iso(payday),
        paidById: manager.id,
        paidByName: manager.name,
      });
    }
  }

  // The bonus is recorded as a separate correction of one step and is not added to the account in
  // owed.
  function addBonus(spell: Draft<"designer_assignments">, at: number): void {
    const { id: designerAssignmentId, orderId, orderDetailId, designerId, designerName } = spell;
    shop.add("designer_pay_corrections", at, manager, {
      storeId: store.id,
      clientDesignerPayCorrectionId: random.id(at),
      deviceId: till.id,
      designerAssignmentId,
      orderId,
      orderDetailId,
      designerId,
      designerName,
      type: "bonus",
      amount: money(step, currencyCode),
      reason: description.words.bonus,
    });
  }
}

/** Wages are paid by head office on the first day of each month of the shop's calendar. */
export function payWages(shop: ShopBuilder, { owner, salaried }: Staff): void {
  const { random, calendar, description, now, since } = shop;
  const { calendarSystem } = description.brand;
  const format = new Intl.DateTimeFormat(`en-u-ca-${unicodeCalendarFor(calendarSystem)}-nu-latn`, {
    timeZone: "UTC",
    year: "numeric",
    month: "numeric",
    day: "numeric",
  });
  // The number parts of a date are read in the shop's own calendar, with Latin digits so that
  // parseInt can read them.
  const partsOf = (at: number) =>
    new Map(format.formatToParts(at).map(({ type, value }) => [type, Number.parseInt(value)]));
  // If the shop opened on day 12 of its calendar month, this goes back 11 days to day 1.
  const monthStart = since - ((partsOf(since).get("day") ?? 1) - 1) * DAY;
  shop.add("wage_places", since, owner, {
    kind: "brand_choice",
    from: iso(monthStart).slice(0, 10),
    choice: "head_office",
  });
  // Zero stands for no day seen yet, so no wages are paid for a month before the first one in the
  // calendar.
  let [year, month] = [0, 0];

  for (const { date, startsAt } of calendar.days) {
    const parts = partsOf(Date.parse(date));
    const paidAt = startsAt + 12 * HOUR;
    // On day 1 the year and month still hold the previous day's values, so the pay belongs to the
    // month that has just ended. Updating them before this check would book it to the new month.
    if (parts.get("day") === 1 && month > 0 && paidAt <= now) {
      for (const person of salaried) pay(person, paidAt);
    }
    [year, month] = [parts.get("year") ?? year, parts.get("month") ?? month];
  }

  // People without a salary are passed over. About one in ten gets a bonus as well, stored apart
  // from the payment, which stays at the plain salary.
  function pay({ id: designerId, name: designerName, salaryAmount }: Draft<"users">, at: number): void {
    if (!salaryAmount) return;
    if (random.chance(0.1)) {
      shop.add("salary_adjustments", at, owner, {
        designerId,
        designerName,
        type: "bonus",
        amount: shop.price(description.roundSum * 4),
        year,
        month,
        calendarSystem,
        reason: description.words.bonus,
      });
    }
    shop.add("salary_payments", at, owner, {
      designerId,
      designerName,
      amount: salaryAmount,
      method: "bank_transfer",
      paidAt: iso(at),
      paidById: owner.id,
      paidByName: owner.name,
    });
  }
}
