import { map, type Observable } from "rxjs";
import { isAttendanceEnabled } from "#shared/business/attendance/switch.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Apart from the clock board, which the sign-in screen should not have to load. */
export const attendanceOn$ = (database: TillDatabase, brandId: string): Observable<boolean> =>
  database.brands.get$(brandId).pipe(map(isAttendanceEnabled));
