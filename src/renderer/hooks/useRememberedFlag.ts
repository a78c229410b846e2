import { useState } from "react";

/** A switch that outlives a restart, kept in the page's key-value storage as "1" or "0" once somebody has used it. */
export function useRememberedFlag(key: string, byDefault: boolean) {
  const [chosen, setChosen] = useState(() => {
    try {
      return localStorage.getItem(key);
    } catch {
      return null;
    }
  });

  function choose(isOn: boolean) {
    const choice = isOn ? "1" : "0";
    setChosen(choice);
    try {
      localStorage.setItem(key, choice);
    } catch {
      // The choice then lasts until the window closes.
    }
  }
  return [chosen === null ? byDefault : chosen === "1", choose] as const;
}
