import { useReplication } from "#ui/boot/replication.ts";
import type { ActingUser } from "#ui/db/acting.ts";
import { branchZone$, type ClockBoard, clockBoard$ } from "#ui/db/attendance/board.ts";
import { mayManageClockHere } from "#ui/db/attendance/permissions.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { useClockContext, usePairedBranch } from "#ui/features/attendance/contexts.ts";
import type { BranchClock } from "#ui/features/attendance/punch-texts.ts";
import { useBrand, useBusinessDateIn } from "#ui/hooks/frame.ts";
import { useStream } from "#ui/hooks/streams.ts";
import type { BrandDateSettings } from "#ui/utils/brand-dates.ts";

/** What the history panels and their corrections need. */
export interface ClockManager {
  readonly context: ActingUser;
  readonly clock: BranchClock & BrandDateSettings;
}

export interface ClockModel {
  readonly branch: Branch | undefined;
  /** `undefined` while it loads, `null` when attendance is off. */
  readonly board: ClockBoard | null | undefined;
  /** Only for a signed-in person who may manage this branch's clock. */
  readonly manager: ClockManager | undefined;
  readonly isOffline: boolean;
}

export function useClock(): ClockModel {
  const branch = usePairedBranch();
  const brand = useBrand();
  const zone = useStream(branchZone$, branch);
  const today = useBusinessDateIn(zone ?? undefined);
  const board = useStream(clockBoard$, branch && today && { ...branch, today });
  const context = useClockContext(branch);
  const clock = brand && zone && { zone, countryCode: brand.countryCode, calendarSystem: brand.calendarSystem };
  return {
    branch,
    board: zone === null ? null : board,
    manager: context && clock && mayManageClockHere(context) ? { context, clock } : undefined,
    isOffline: useReplication().connection.state !== "online",
  };
}
