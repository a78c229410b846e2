import { patternInForce } from "#shared/business/attendance/work-pattern.ts";
import { earnsPerGarment, worksBrandWide } from "#shared/business/pay/artisan-pay.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { WorkPattern } from "#shared/collections/work-pattern/work-pattern.schema.ts";
import { DEFAULT_DAY_OFF_BY_COUNTRY } from "#shared/constants/calendars.ts";
import { hasBrandWideStoreAccess } from "#shared/constants/roles.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";

type AttendanceSettings = NonNullable<Brand["attendanceSettings"]>;
type AttendingBrand = Pick<Brand, "countryCode" | "attendanceSettings">;
type Person = Pick<User, "active" | "storeIds" | "role" | "compensationModel">;
type Pattern = Pick<WorkPattern, "id" | "from" | "tracksAttendance" | "cancelledAt">;

/** `patterns` are the person's work patterns. */
export const isOnTheClock = (
  person: Person,
  storeId: string,
  patterns: readonly Pattern[],
  brand: AttendingBrand,
  day: BusinessDate,
): boolean =>
  listedForClockInAt(person, storeId) && tracksAttendanceOn(patterns, day, person, resolveAttendanceSettings(brand));

/** Store managers and people who work for the whole brand are left to head office. */
export function maySetAttendanceOf(
  actor: Pick<User, "id" | "role">,
  subject: Pick<User, "id" | "role" | "workScope">,
): boolean {
  if (actor.id === subject.id) return false;
  const { role, workScope } = subject;
  const isLeftToHeadOffice =
    role === "store_manager" || hasBrandWideStoreAccess(role) || worksBrandWide(workScope, role);
  return !isLeftToHeadOffice || hasBrandWideStoreAccess(actor.role);
}

const resolveAttendanceSettings = (brand: AttendingBrand): AttendanceSettings =>
  brand.attendanceSettings ?? {
    tracksSalaried: true,
    tracksPerPiece: false,
    defaultDayOff: DEFAULT_DAY_OFF_BY_COUNTRY[brand.countryCode],
  };

const listedForClockInAt = (person: Person, storeId: string): boolean =>
  person.active && person.storeIds.includes(storeId);

/** Days off are ignored: a person who comes in on one can still clock in. */
const tracksAttendanceOn = (
  patterns: readonly Pattern[],
  day: BusinessDate,
  person: Person,
  settings: AttendanceSettings,
): boolean =>
  patternInForce(patterns, day)?.tracksAttendance ??
  (earnsPerGarment(person.compensationModel, person.role) ? settings.tracksPerPiece : settings.tracksSalaried);
