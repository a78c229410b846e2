import { useEffect, useState } from "react";

const NAV_COLLAPSED_KEY = "korvanest.nav.collapsed";

/** Whether the navigation is collapsed to icons. Stored per terminal, not per user. */
export function useNavCollapsed() {
  const [isCollapsed, setCollapsed] = useState(readCollapsed);
  useEffect(() => {
    try {
      localStorage.setItem(NAV_COLLAPSED_KEY, isCollapsed ? "1" : "0");
    } catch {
      // The choice then lasts until the window closes.
    }
  }, [isCollapsed]);
  return [isCollapsed, setCollapsed] as const;
}

function readCollapsed(): boolean {
  try {
    return localStorage.getItem(NAV_COLLAPSED_KEY) === "1";
  } catch {
    return false;
  }
}
