import { startTransition, useEffect, useState } from "react";

/** Longer than the gap between a scanner's keys, and too short for a person to notice. */
const PAUSE_MS = 80;

/** Returns `first`, and then each `value` that has been unchanged for a moment. It renders at low priority. */
export function useDebounced<Value>(value: Value, first: Value): Value {
  const [shown, show] = useState(first);
  useEffect(() => {
    const timer = setTimeout(() => startTransition(() => show(value)), PAUSE_MS);
    return () => clearTimeout(timer);
  }, [value]);
  return shown;
}
