import { type BusinessDate, businessDateInZone } from "#shared/utils/business-date.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";

export const todayIn = (zone: TradingZone): BusinessDate => businessDateInZone(new Date().toISOString(), zone);

const listeners = new Set<() => void>();
let timer: ReturnType<typeof setTimeout> | undefined;

/**
 * Tells whenever a day may have turned somewhere: at every full minute, for midnight is one of them in every zone. A
 * timer set for midnight itself would be wrong after the computer has slept or its clock was put right.
 */
export function followBusinessDate(listener: () => void): () => void {
  listeners.add(listener);
  if (listeners.size === 1) waitForMinute();
  return () => {
    listeners.delete(listener);
    if (listeners.size === 0) clearTimeout(timer);
  };
}

function waitForMinute(): void {
  timer = setTimeout(
    () => {
      waitForMinute();
      for (const listener of listeners) listener();
    },
    MINUTE_MS - (Date.now() % MINUTE_MS),
  );
}

const MINUTE_MS = 60_000;
