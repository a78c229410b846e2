import { useState } from "react";
import { useLocation } from "react-router";

/* A link can ask a screen for one of its views: an alert about missed trials opens the list on those. */

const VIEW_PARAM = "view";

export const hrefOfView = (path: string, view: string): string => `${path}?${VIEW_PARAM}=${view}`;

/**
 * Calls `show` while rendering, once for each link that was followed, also when the screen is open already. The view is
 * `null` if the link asks for none, as the menu's do.
 */
export function useAskedView(show: (view: string | null) => void): void {
  const { key, search } = useLocation();
  const [shownFor, setShownFor] = useState<string>();
  if (key === shownFor) return;
  setShownFor(key);
  show(new URLSearchParams(search).get(VIEW_PARAM));
}
