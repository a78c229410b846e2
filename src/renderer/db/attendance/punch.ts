/*
 * Records clock-ins, clock-outs and corrections as new rows of `time_punches`. The live routes
 * first settle who is acting, by password, by session or by a manager's permission, and then meet
 * in one shared transaction; a correction runs its own. Both load a snapshot of the person, the
 * branch's zone and the recent punches, put it to the shared attendance rules, and insert through
 * one last step that checks the row itself. A refusal throws, while a wrong password comes back as
 * a result.
 */
import { invoke, log } from "#bridge/page/client.ts";
import {
  isAhead,
  livePunchProblem,
  openShift,
  punchCorrectionProblem,
  punchRowProblem,
  shiftAhead,
} from "#shared/business/attendance/punches.ts";
import { isAttendanceEnabled } from "#shared/business/attendance/switch.ts";
import { isOnTheClock } from "#shared/business/attendance/who-clocks.ts";
import type { TimePunch } from "#shared/collections/time-punch/time-punch.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { PunchKind } from "#shared/constants/attendance.ts";
import { createPunchCorrectionSchema, createTimePunchSchema } from "#shared/inputs/attendance.ts";
import {
  type BusinessDate,
  businessDateInZone,
  businessDateRangeInZone,
  shiftBusinessDate,
} from "#shared/utils/business-date.ts";
import { trustedNow } from "#shared/utils/instants.ts";
import { storeTradingZone, type TradingZone } from "#shared/utils/trading-zone.ts";
import type { ActingUser } from "#ui/db/acting.ts";
import { punchesQuery, workPatternsQuery } from "#ui/db/attendance/board.ts";
import { mayCorrectPunchesOf, mayManageClockHere } from "#ui/db/attendance/permissions.ts";
import { type Actor, createdBy } from "#ui/db/audit.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { checkedInput } from "#ui/db/checked-input.ts";
import { asUserId, newClientId, newId, nowAsDateString } from "#ui/db/ids.ts";
import { instantOfNewest } from "#ui/db/newest-entry.ts";
import { findCredentialForUser } from "#ui/db/readers.ts";
import { refuse } from "#ui/db/refuse.ts";
import type { ReadSteps, WriteSteps } from "#ui/db/store/collection-steps.ts";
import type { Steps } from "#ui/db/store/port.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Where a live punch is made. */
interface ClockScope extends Branch {
  /** When the till last reached head office. A clock that reads earlier than this is wrong. */
  readonly serverContactAt: string | undefined;
}

/**
 * The caller supplies `clientPunchId` for the punch it asks for. Rows that are added on the way,
 * to close or split a shift, get fresh ids instead.
 */
interface PunchInput {
  readonly clientPunchId: string;
  readonly userId: string;
  readonly kind: PunchKind;
}

/**
 * A wrong password is an expected answer, so it is returned. Refusals for other reasons, such as a
 * person who is not listed here, still throw.
 */
type OwnPunchResult =
  | { readonly ok: true; readonly punch: TimePunch }
  | { readonly ok: false; readonly reason: "credentials" };

type PasswordVerifier = (userId: string, password: string) => Promise<"ok" | "wrong">;

/** Does not change who is signed in. */
export async function clockOwnWithPassword(
  database: TillDatabase,
  { password, ...input }: PunchInput & { readonly password: string },
  scope: ClockScope,
  verify: PasswordVerifier = tillPasswordVerifier(database),
): Promise<OwnPunchResult> {
  // `storeId` is spread last, so the branch comes from the scope and not from the input.
  const punch = checkedInput(createTimePunchSchema, { ...input, storeId: scope.storeId });
  // Loading comes before the password check, so a person who does not clock in here is refused
  // without a password being verified. This read ends before the verifier is awaited, which is why
  // `punchNow` loads everything again in its own transaction.
  const { subject } = await database.read(COLLECTIONS, (collections) => load(collections, scope, punch.userId));
  if (password === "" || (await verify(subject.id, password)) === "wrong") return { ok: false, reason: "credentials" };
  // The row names the person who gave the password as its author, not whoever is signed in at the
  // till.
  const author = { userId: asUserId(subject.id), name: subject.name };
  return { ok: true, punch: await punchNow(database, punch, scope, author) };
}

/** Being signed in is the proof; no capability is needed. */
export const clockOwnFromSession = (
  database: TillDatabase,
  input: Omit<PunchInput, "userId">,
  context: ClockScope & { readonly actor: Actor },
): Promise<TimePunch> => punchNow(database, { ...input, userId: context.actor.userId }, context, context.actor);

/** A manager may clock out anybody on the branch's clock, themselves included. */
export async function clockOutFor(
  database: TillDatabase,
  input: Omit<PunchInput, "kind">,
  context: ClockScope & ActingUser,
): Promise<TimePunch> {
  // This looks at the manager's rights at the branch alone. Whether `userId` belongs to the branch
  // is settled later, by `load`.
  if (!mayManageClockHere(context)) {
    refuse("userId", "attendance_not_yours", "You may not clock people out at this branch.");
  }
  // The kind is fixed here, so this route cannot clock anybody in.
  return punchNow(database, { ...input, kind: "out" }, context, context.actor);
}

interface CorrectionInput extends PunchInput {
  readonly at: string;
  readonly reason: string;
  /** Absent when the correction adds a missed punch. */
  readonly replacesPunchId?: string | undefined;
}

/**
 * Loading, judging and inserting share one transaction, so the punches that the rule saw are still
 * the current ones when the row is written.
 */
export async function correctPunch(
  database: TillDatabase,
  input: CorrectionInput,
  context: ActingUser,
): Promise<TimePunch> {
  const correction = checkedInput(createPunchCorrectionSchema, { ...input, storeId: context.storeId });
  const { clientPunchId, userId, kind, reason, replacesPunchId } = correction;
  // Brings the time to one UTC form: "2026-03-10T08:00:00+03:30" becomes
  // "2026-03-10T04:30:00.000Z". A text that is no date would throw a RangeError here.
  const at = new Date(correction.at).toISOString();
  return database.write(COLLECTIONS, function* (collections) {
    // With `at` given, the row is filed under the business date of the corrected time, not under
    // today, and the punches are read from the day before that date.
    const day = yield* load(collections, context, userId, at);
    // The permission depends on who the subject is, so it can be checked only after loading.
    if (!mayCorrectPunchesOf(context, day.subject)) {
      const message =
        userId === context.actor.userId
          ? "Nobody corrects their own punches. Ask your manager."
          : `${day.subject.name}'s punches are corrected by head office.`;
      refuse("userId", "attendance_not_yours", message);
    }
    const fields = { clientPunchId, kind, at, reason, replacesPunchId };
    // The rule wants a punch with an id and a date. This id serves the check alone; the stored row
    // gets its own from `createdBy`.
    const corrected = { id: newId(), ...fields, businessDate: day.date };
    const problem = punchCorrectionProblem(day.punches, corrected, nowAsDateString());
    if (problem) refuse("at", "punch_correction", problem);
    return yield* write(collections.time_punches, day, context, context.actor, fields);
  });
}

/**
 * Looks up the stored hash in the till's database and has it compared on the other side of the
 * bridge.
 */
const tillPasswordVerifier =
  (database: TillDatabase): PasswordVerifier =>
  async (userId, password) => {
    const credential = await findCredentialForUser(database, userId);
    // The caller gets the same answer as for a wrong password; the difference shows in the log
    // alone.
    if (!credential) {
      log.warn("attendance", "clock-in password refused", { reason: "no credential" });
      return "wrong";
    }
    const { ok } = await invoke("auth:verify-approver", { password, passwordHash: credential.passwordHash });
    return ok ? "ok" : "wrong";
  };

/** Checks that in and out alternate, and writes in the same transaction, so that two presses cannot both pass. */
async function punchNow(database: TillDatabase, input: PunchInput, scope: ClockScope, author: Actor) {
  const { storeId, serverContactAt } = scope;
  const { clientPunchId, userId, kind } = checkedInput(createTimePunchSchema, { ...input, storeId });
  return database.write(COLLECTIONS, function* (collections) {
    // One reading of the clock picks the business day, feeds the rules and decides which punches
    // lie ahead.
    const now = nowAsDateString();
    const day = yield* load(collections, scope, userId, now);
    const time = { today: day.date, now, zone: day.zone };
    // Judged on the punches as loaded, before any closing rows are added. `day.punches` is a
    // snapshot and does not take in the inserts below.
    const problem = livePunchProblem(day.punches, kind, time);
    if (problem) refuse("kind", "punch_turn", problem);
    const shift = openShift(day.punches, time);
    // For example, somebody in since 22:00 on the 9th presses out at 02:00 on the 10th. This adds
    // an out at the end of the 9th and an in at the start of the 10th, and the pressed out
    // follows.
    if (shift && shift.businessDate < day.date) yield* splitAtMidnight(collections.time_punches, day, scope, author);
    const unwanted = kind === "out" && shiftAhead(day.punches, now);
    if (unwanted) yield* endAtOnce(collections.time_punches, day, scope, author, unwanted);
    // Punches ahead of the clock are left out, so that they have no say in the time of this one.
    const at = instantOfNewest(day.punches.filter((punch) => !isAhead(punch, now)).map((punch) => punch.at));
    // Without any contact with head office there is nothing to measure the clock against, so the
    // field stays undefined.
    const trustedAt = serverContactAt === undefined ? undefined : trustedNow(at, serverContactAt);
    return yield* write(collections.time_punches, day, scope, author, { clientPunchId, kind, at, trustedAt });
  });
}

/** Each day's punches run from a clock-in to a clock-out, so a shift past midnight ends one day and begins the next. */
function* splitAtMidnight(
  punches: WriteSteps<"time_punches">,
  day: PunchDay,
  branch: Branch,
  author: Actor,
): Steps<void> {
  const midnight = businessDateRangeInZone(day.date, day.zone).from;
  // `write` files a row under the date of the day it is given, so the closing punch needs a copy
  // with the earlier date.
  const yesterday = { ...day, date: shiftBusinessDate(day.date, -1) };
  // One millisecond before the new day starts is still the old business date.
  const lastInstant = new Date(Date.parse(midnight) - 1).toISOString();
  yield* write(punches, yesterday, branch, author, { clientPunchId: newClientId(), kind: "out", at: lastInstant });
  yield* write(punches, day, branch, author, { clientPunchId: newClientId(), kind: "in", at: midnight });
}

/** Nobody worked this shift, which a clock that was ahead has begun. */
function* endAtOnce(
  punches: WriteSteps<"time_punches">,
  day: PunchDay,
  branch: Branch,
  author: Actor,
  { at, businessDate }: TimePunch,
): Steps<void> {
  // The end lies one millisecond after the start, so the two punches keep their order: a start at
  // 09:00:00.000 ends at 09:00:00.001.
  const end = new Date(Date.parse(at) + 1).toISOString();
  const fields = { clientPunchId: newClientId(), kind: "out", at: end } as const;
  yield* write(punches, { ...day, date: businessDate }, branch, author, fields);
}

/**
 * Reads and writes open the same set, so `load` works in both. The type below follows from this
 * list.
 */
const COLLECTIONS = ["brands", "stores", "users", "work_patterns", "time_punches"] as const;
type Collections = { readonly [Name in (typeof COLLECTIONS)[number]]: ReadSteps<Name> };

interface PunchDay {
  readonly subject: User;
  readonly zone: TradingZone;
  readonly date: BusinessDate;
  /** The subject's punches at this branch from the day before on. */
  readonly punches: readonly TimePunch[];
}

/** Reads the day of `at`, else today. The subject must be on the clock today, also for a correction of an earlier day. */
function* load(collections: Collections, branch: Branch, userId: string, at?: string): Steps<PunchDay> {
  const brand = yield* collections.brands.get(branch.brandId);
  if (!brand || !isAttendanceEnabled(brand)) {
    const message = "Clocking in is recorded only while this brand’s attendance is switched on.";
    refuse("kind", "attendance_not_enabled", message);
  }
  const store = yield* collections.stores.get(branch.storeId);
  const subject = yield* collections.users.get(userId);
  // A missing store, an unknown person and one from another brand all get the same refusal.
  if (!store || !subject || subject.brandId !== brand.id || subject.deletedAt !== "") refuseUnlisted();

  const zone = storeTradingZone(brand, store);
  const today = businessDateInZone(nowAsDateString(), zone);
  const patterns = yield* collections.work_patterns.find(workPatternsQuery(brand.id, userId));
  if (!isOnTheClock(subject, store.id, patterns, brand, today)) refuseUnlisted();

  const date = at === undefined ? today : businessDateInZone(at, zone);
  // Starts a day early, so that a shift left open over midnight is found. The query covers the
  // branch; the filter below narrows it to the person.
  const punches = yield* collections.time_punches.find(punchesQuery(branch, shiftBusinessDate(date, -1)));
  return { subject, zone, date, punches: punches.filter((punch) => punch.userId === userId) };
}

/**
 * The `never` return type lets the compiler treat `store` and `subject` as present after the
 * checks in `load`.
 */
function refuseUnlisted(): never {
  refuse("userId", "not_listed_at_branch", "This person does not clock in at this branch.");
}

function* write(
  punches: WriteSteps<"time_punches">,
  { subject, zone, date }: PunchDay,
  { brandId, storeId }: Branch,
  author: Actor,
  fields: Pick<TimePunch, "clientPunchId" | "kind" | "at" | "trustedAt" | "reason" | "replacesPunchId">,
): Steps<TimePunch> {
  const punch: TimePunch = {
    ...createdBy(author),
    ...fields,
    brandId,
    storeId,
    userId: subject.id,
    userName: subject.name,
    businessDate: date,
    source: "till",
  };
  // A refusal here throws inside the transaction, so closing rows inserted just before are rolled
  // back with it.
  const problem = punchRowProblem(punch, zone);
  if (problem) refuse("kind", "punch_shape", problem);
  return yield* punches.insert(punch);
}
