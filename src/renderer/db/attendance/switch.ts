import { map, type Observable } from "rxjs";
import { isAttendanceEnabled } from "#shared/business/attendance/switch.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** In its own file, so that the sign-in screen does not load the clock board. */
export const attendanceOn$ = (database: TillDatabase, brandId: string): Observable<boolean> =>
  database.brands.get$(brandId).pipe(map(isAttendanceEnabled));
