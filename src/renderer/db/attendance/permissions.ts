import { canInStore } from "#shared/business/access/capability-checks.ts";
import { maySetAttendanceOf } from "#shared/business/attendance/who-clocks.ts";
import type { RoleConfig } from "#shared/collections/role-config/role-config.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { Actor } from "#ui/db/audit.ts";
import type { Branch } from "#ui/db/branch-reads.ts";

/** The signed-in person, acting on somebody's attendance at a branch. */
export interface ClockContext extends Branch {
  readonly actor: Actor;
  readonly user: Pick<User, "role" | "active" | "storeIds" | "brandId">;
  readonly roleConfigs: readonly RoleConfig[];
}

export const mayManageClockHere = ({ user, brandId, storeId, roleConfigs }: ClockContext): boolean =>
  canInStore(user, "attendance.manage", { id: storeId, brandId }, roleConfigs);

export const mayCorrectPunchesOf = (context: ClockContext, subject: Pick<User, "id" | "role" | "workScope">): boolean =>
  mayManageClockHere(context) && maySetAttendanceOf({ id: context.actor.userId, role: context.user.role }, subject);
