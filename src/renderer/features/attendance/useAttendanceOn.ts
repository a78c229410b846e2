import { useBoot } from "#ui/boot/boot-value.ts";
import { attendanceOn$ } from "#ui/db/attendance/switch.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";

/** False until the terminal's brand has loaded. */
export const useAttendanceOn = (): boolean =>
  useTolerantStream("attendance switch", attendanceOn$, useBoot().terminal.brandId) === true;
