import { useEffect, useState } from "react";

/** A switch that outlives a restart, kept in the page's key-value storage as "1" or "0". */
export function useRememberedFlag(key: string, byDefault: boolean) {
  const [isOn, setOn] = useState(() => {
    try {
      return localStorage.getItem(key) === (byDefault ? "0" : "1") ? !byDefault : byDefault;
    } catch {
      return byDefault;
    }
  });
  useEffect(() => {
    try {
      localStorage.setItem(key, isOn ? "1" : "0");
    } catch {
      // The choice then lasts until the window closes.
    }
  }, [key, isOn]);
  return [isOn, setOn] as const;
}
