import { MINUTE_MS } from "#shared/constants/durations.ts";
import { currentTime } from "#shared/utils/current-time.ts";

const listeners = new Set<() => void>();
let timer: ReturnType<typeof setTimeout> | undefined;

/**
 * Calls the listener at every full minute, which includes midnight in every time zone. A single timer set for midnight
 * would be wrong after the computer sleeps or its clock is changed. Returns the unsubscribe function.
 */
export function subscribeToBusinessDate(listener: () => void): () => void {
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
    MINUTE_MS - (currentTime() % MINUTE_MS),
  );
}
