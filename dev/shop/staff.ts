/*
 * Adds the users of a sample shop and then the attendance of its salaried ones, all through
 * shop.add. hireStaff turns the staff descriptions into users and sorts them into groups by role.
 * keepAttendance takes those groups, so it runs after hireStaff. It gives each salaried person a
 * weekly pattern, then walks the calendar and writes either a leave mark or clock punches per
 * person and trading day.
 */
import { type Draft, iso, type ShopBuilder } from "#dev/shop/builder.ts";
import { DAY, HOUR, MINUTE } from "#dev/shop/calendar.ts";
import type { StaffDescription } from "#dev/shop/description.ts";
import type { TimePunch } from "#shared/collections/time-punch/time-punch.schema.ts";
import { isDesignerRole } from "#shared/constants/roles.ts";
import { isoWeekdayOf } from "#shared/utils/business-date.ts";

export type Staff = ReturnType<typeof hireStaff>;

/**
 * Throws without a brand_admin or a store_manager, while the other groups may be empty. Only the
 * first of each of those two roles is returned, though everyone described is added as a user.
 */
export function hireStaff(shop: ShopBuilder, storeIds: readonly string[]) {
  const { description, since } = shop;
  // Must be set before the first call of hire: the function itself is hoisted, but payTerms reads
  // this constant.
  const hiredOn = iso(since).slice(0, 10);
  const owner = hire(description.staff.filter(({ role }) => role === "brand_admin"))[0];
  if (!owner) throw new Error("A shop needs an owner.");
  const others = hire(description.staff.filter(({ role }) => role !== "brand_admin"));
  const withRole = (...roles: readonly string[]) => others.filter(({ role }) => roles.includes(role));
  const [manager] = withRole("store_manager");
  if (!manager) throw new Error("A shop needs a manager.");
  return {
    owner,
    manager,
    cashiers: withRole("cashier"),
    cutters: withRole("master"),
    artisans: withRole("hand_designer"),
    designers: withRole("digital_designer"),
    salaried: [manager, ...withRole("cashier", "master")],
  };

  // Takes pay out of the description, so that only the fields from payTerms reach the user. With
  // stores a and b, a manager gets both, a cashier only a, and a brand_admin an empty list.
  function hire(people: readonly StaffDescription[]): Draft<"users">[] {
    return people.map(({ pay, ...person }) =>
      shop.add("users", since, undefined, {
        ...person,
        storeIds:
          person.role === "brand_admin" ? [] : person.role === "store_manager" ? storeIds : storeIds.slice(0, 1),
        languageCode: description.language,
        active: true,
        ...payTerms(person.role, pay),
      }),
    );
  }

  function payTerms(role: StaffDescription["role"], pay: StaffDescription["pay"]): Partial<Draft<"users">> {
    if ("salary" in pay) {
      // A salary of 0 means that no pay fields are written at all.
      if (pay.salary === 0) return {};
      const wage = { salaryAmount: shop.price(pay.salary), salaryStartDate: hiredOn };
      return isDesignerRole(role) ? { compensationModel: "salary", ...wage } : wage;
    }
    if ("share" in pay) return { compensationModel: "commission", commissionRate: pay.share };
    if ("agreed" in pay) return { compensationModel: "agreed" };
    return { compensationModel: "fixed", fixedRateAmount: shop.price(pay.pieceRate) };
  }
}

/** Generates attendance for the recent period only: a counter has no use for older records. */
export function keepAttendance(shop: ShopBuilder, staff: Staff, storeId: string): void {
  const { description, calendar, random, now, since } = shop;
  const { opens, closes } = description.hours;
  const clockSince = Math.max(since, now - 120 * DAY);
  const from = calendar.dayOf(clockSince).date;
  // The weekdays come from the trading days in the calendar, so a weekday without any is left out
  // of the pattern. The set keeps them in the order met, hence the sort.
  const workedDays = new Set(calendar.days.filter((day) => day.isTrading).map((day) => isoWeekdayOf(day.date)));
  const week = [...workedDays]
    .sort((a, b) => a - b)
    .map((weekday) => ({ weekday, start: timeOf(opens), end: timeOf(closes) }));

  for (const { id: userId } of staff.salaried) {
    shop.add("work_patterns", since, staff.owner, { userId, from, week, tracksAttendance: true });
  }
  const leave = (["sick", "yearly"] as const).map((kind) =>
    shop.add("leave_types", since, staff.owner, {
      name: description.words.leave[kind],
      pay: kind === "sick" ? "ask" : "paid",
      active: true,
    }),
  );

  for (const day of calendar.days) {
    if (!day.isTrading || day.startsAt < clockSince || day.startsAt > now) continue;
    for (const person of staff.salaried) {
      // The time is tested first, so a day that has not opened yet gets no leave mark and uses up
      // no random number.
      if (day.startsAt + opens * HOUR <= now && random.chance(0.03)) {
        const type = random.pick(leave);
        shop.add("leave_marks", day.startsAt + opens * HOUR, staff.manager, {
          storeId,
          clientLeaveMarkId: random.id(day.startsAt),
          userId: person.id,
          userName: person.name,
          from: day.date,
          to: day.date,
          portion: "whole",
          leaveTypeId: type.id,
          leaveTypeName: type.name,
          paid: true,
        });
        // Someone on leave has no punches that day.
        continue;
      }
      punch("in", day.startsAt + opens * HOUR + random.whole(-12, 14) * MINUTE);
      punch("out", day.startsAt + closes * HOUR + random.whole(-5, 35) * MINUTE);

      // Drops punches that lie in the future, so today can have an "in" without an "out".
      function punch(kind: TimePunch["kind"], at: number): void {
        if (at > now) return;
        shop.add("time_punches", at, person, {
          storeId,
          clientPunchId: random.id(at),
          userId: person.id,
          userName: person.name,
          kind,
          at: iso(at),
          businessDate: day.date,
          trustedAt: iso(at),
          source: "till",
        });
      }
    }
  }
}

/**
 * The fraction of the hour becomes minutes: 9.5 gives "09:30".
 */
const timeOf = (hour: number): string =>
  `${String(Math.floor(hour)).padStart(2, "0")}:${String(Math.round((hour % 1) * 60)).padStart(2, "0")}`;
