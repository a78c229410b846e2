import { useEffect, useState } from "react";
import type { ServerContact } from "#bridge/contract.ts";
import type { SyncStatus } from "#bridge/sync.ts";
import { HOUR_MS } from "#shared/constants/durations.ts";
import { currentTime } from "#shared/utils/current-time.ts";
import { useReplication } from "#ui/boot/replication.ts";
import { useServerContact } from "#ui/boot/server-contact.ts";
import { useIsCompared } from "#ui/hooks/useIsCompared.ts";
import { usePendingWrites } from "#ui/hooks/usePendingWrites.ts";

interface SyncIndicatorModel {
  readonly connection: SyncStatus;
  /** 0 until something has waited for a moment: what is sent at once would only push the header about. */
  readonly waiting: number;
  readonly refused: number;
  /** While this is false, `waiting` may lack the unsent writes of a restored backup. */
  readonly isCompared: boolean | undefined;
  /** Full hours since the terminal last reached head office, while something waits for it. */
  readonly unsentHours: number;
}

export function useSyncIndicator(): SyncIndicatorModel {
  const { connection } = useReplication();
  const { waiting, refused } = usePendingWrites();
  const isCompared = useIsCompared();
  const contact = useServerContact();
  const now = useMinute();
  const isWaiting = useHasLasted(waiting.length > 0, 2000);
  return {
    connection,
    waiting: isWaiting ? waiting.length : 0,
    refused: refused.length,
    isCompared,
    unsentHours: waiting.length > 0 ? hoursSince(contact, now) : 0,
  };
}

function hoursSince(reading: ServerContact | undefined, now: number): number {
  if (!reading || reading.contact.exempt) return 0;
  return Math.max(0, Math.floor((now - Date.parse(reading.contact.lastServerContactAt)) / HOUR_MS));
}

/** Whether `isOn` has been true for so long. */
function useHasLasted(isOn: boolean, ms: number): boolean {
  const [hasLasted, setHasLasted] = useState(false);
  useEffect(() => {
    if (!isOn) return undefined;
    const timer = setTimeout(() => setHasLasted(true), ms);
    return () => {
      clearTimeout(timer);
      setHasLasted(false);
    };
  }, [isOn, ms]);
  return hasLasted;
}

const TICK_MS = 60_000;

function useMinute(): number {
  const [now, setNow] = useState(currentTime);
  useEffect(() => {
    const timer = setInterval(() => setNow(currentTime()), TICK_MS);
    return () => clearInterval(timer);
  }, []);
  return now;
}
