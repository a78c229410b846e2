import { maySetAttendanceOf } from "#shared/business/attendance/who-clocks.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import { type ActingUser, holdsCapability } from "#ui/db/acting.ts";

export const mayManageClockHere = (context: ActingUser): boolean => holdsCapability(context, "attendance.manage");

export const mayCorrectPunchesOf = (context: ActingUser, subject: Pick<User, "id" | "role" | "workScope">): boolean =>
  mayManageClockHere(context) && maySetAttendanceOf({ id: context.actor.userId, role: context.user.role }, subject);
