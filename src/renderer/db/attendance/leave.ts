import {
  type LeaveCount,
  leaveDayCount,
  leaveMarkPaid,
  leaveMarkProblem,
  type LeaveRange,
  resolveHolidays,
  sharesADay,
} from "#shared/business/attendance/leave.ts";
import { isAttendanceEnabled } from "#shared/business/attendance/switch.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { LeaveMark } from "#shared/collections/leave-mark/leave-mark.schema.ts";
import type { LeaveType } from "#shared/collections/leave-type/leave-type.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { LeavePortion } from "#shared/constants/attendance.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { createLeaveMarkSchema } from "#shared/inputs/leave.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { notOnTill, type ActingUser } from "#ui/db/acting.ts";
import { workPatternsQuery } from "#ui/db/attendance/board.ts";
import { mayCorrectPunchesOf } from "#ui/db/attendance/permissions.ts";
import { createdBy } from "#ui/db/audit.ts";
import { checkedInput } from "#ui/db/checked-input.ts";
import { refuse } from "#ui/db/refuse.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export interface LeaveContext extends ActingUser {
  readonly countryCode: CountryCode;
}

export interface LeaveMarkInput {
  readonly clientLeaveMarkId: string;
  readonly userId: string;
  readonly from: BusinessDate;
  /** Absent for a single day. */
  readonly to?: BusinessDate | undefined;
  readonly portion: LeavePortion;
  readonly leaveTypeId: string;
  /** Defaults to the leave type's setting. */
  readonly paid?: boolean | undefined;
  readonly note?: string | undefined;
}

/**
 * A till holds only its own branch's leave marks, so only head office may mark leave for a person who works at several.
 */
export const mayMarkLeaveOf = (
  brand: Pick<Brand, "attendanceEnabled"> | undefined,
  context: LeaveContext,
  subject: Pick<User, "id" | "role" | "workScope" | "active" | "storeIds">,
): boolean =>
  isAttendanceEnabled(brand) &&
  subject.active &&
  subject.storeIds.length === 1 &&
  subject.storeIds[0] === context.storeId &&
  mayCorrectPunchesOf(context, subject);

export function recordLeaveMark(
  database: TillDatabase,
  input: LeaveMarkInput,
  context: LeaveContext,
): Promise<LeaveMark> {
  const { brandId, storeId, actor } = context;
  const { userId } = input;
  return database.write(["brands", "users", "leave_types", "leave_marks"], function* (collections) {
    const brand = yield* collections.brands.get(brandId);
    const subject = markableSubject(brand, yield* collections.users.get(userId), userId, context);
    const type = yield* collections.leave_types.get(input.leaveTypeId);
    if (!type || type.brandId !== brandId || !type.active) {
      refuse("leaveTypeId", "leave_type_inactive", "That leave type is no longer in use. Choose another.");
    }
    const range = { from: input.from, to: input.to ?? input.from, portion: input.portion };
    const problem = leaveMarkProblem(range);
    if (problem) refuse("to", "leave_range", problem);
    const paid = leaveMarkPaid(type.pay, input.paid);
    if (paid === undefined) refuse("paid", "required_for_type", "Choose Paid or Unpaid for this leave.");

    const marks = yield* collections.leave_marks.find({
      selector: { brandId, userId },
      index: ["brandId", "userId", "from"],
    });
    if (marks.some((mark) => !mark.cancelledAt && sharesADay(mark, range))) {
      refuse("from", "overlaps_leave", "This person already has leave on one of these days. Cancel that mark first.");
    }
    const { clientLeaveMarkId, note } = checkedInput(createLeaveMarkSchema, { ...input, storeId, paid });
    return yield* collections.leave_marks.insert({
      ...createdBy(actor),
      ...range,
      brandId,
      storeId,
      clientLeaveMarkId,
      userId,
      userName: subject.name,
      leaveTypeId: type.id,
      leaveTypeName: type.name,
      paid,
      ...(note && { note }),
    });
  });
}

function markableSubject(brand: Brand | undefined, subject: User | undefined, id: string, context: LeaveContext): User {
  if (!isAttendanceEnabled(brand)) {
    const message = "Leave can be marked only while this brand’s attendance is switched on.";
    refuse("leaveTypeId", "attendance_not_enabled", message);
  }
  if (!subject || subject.brandId !== context.brandId || subject.deletedAt !== "") {
    throw notOnTill("That person", "users", id);
  }
  if (!mayMarkLeaveOf(brand, context, subject)) {
    refuse("userId", "attendance_not_yours", "You may not mark this person’s leave at this branch.");
  }
  return subject;
}

export async function countLeave(
  database: TillDatabase,
  mark: LeaveRange & { readonly userId: string },
  { brandId, storeId, countryCode }: Pick<LeaveContext, "brandId" | "storeId" | "countryCode">,
): Promise<LeaveCount> {
  const [patterns, holidays] = await Promise.all([
    database.work_patterns.find(workPatternsQuery(brandId, mark.userId)).exec(),
    database.holidays.find({ selector: { deletedAt: "" }, index: ["deletedAt", "kind"] }).exec(),
  ]);
  return leaveDayCount(mark, patterns, resolveHolidays(holidays, { brandId, countryCode, branches: [storeId] }));
}

export const activeLeaveTypes = (database: TillDatabase, brandId: string): Promise<readonly LeaveType[]> =>
  database.leave_types
    .find({ selector: { brandId, active: true }, index: ["brandId", "name"], sort: { name: "asc" } })
    .exec();
