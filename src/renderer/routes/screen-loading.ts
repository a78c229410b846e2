import { type ComponentType, createElement, lazy, useState } from "react";
import { type PlaceKey, type Place, PLACES } from "#ui/routes/places.ts";

/** A screen whose file the window could not read: unlike a screen that fails, it stays away until the window reloads. */
export class ScreenChunkError extends Error {
  override readonly name = "ScreenChunkError";
  readonly screen: string;

  constructor(screen: string, cause: unknown) {
    super(`the chunk for the ${screen} screen could not be loaded`, { cause });
    this.screen = screen;
  }
}

interface LoadedPlace extends Place {
  readonly key: PlaceKey;
  readonly Screen: ReturnType<typeof screen<Record<string, string>>>;
}

/** The places whose screen is a file of its own, fetched when it is first shown. */
export const LOADED_PLACES: readonly LoadedPlace[] = (Object.entries(PLACES) as [PlaceKey, Place][]).flatMap(
  ([key, place]) => (place.load ? [{ ...place, key, Screen: screen(key, place.load) }] : []),
);

/**
 * Shows a screen at once if its file was fetched before. React's own `lazy` alone would say "loading" even then, and hold
 * back for 300 ms what follows that.
 */
export function screen<P extends object>(key: string, load: () => Promise<ComponentType<P>>) {
  let fetched: ComponentType<P> | undefined;
  const fetch = async () => {
    try {
      fetched = await load();
      return { default: fetched };
    } catch (error) {
      throw new ScreenChunkError(key, error);
    }
  };
  const Late = lazy(fetch);
  function Screen(props: P) {
    const [Shown] = useState(() => fetched ?? Late);
    return createElement(Shown as ComponentType<P>, props);
  }
  return Object.assign(Screen, { fetch });
}

/** Fetches every screen at the next idle moment, so that going to one doesn't wait. */
export function prefetchScreens(): void {
  // What cannot be fetched is told when somebody goes there.
  const fetchAll = () => {
    for (const { Screen } of LOADED_PLACES) Screen.fetch().catch(() => {});
  };
  if (typeof requestIdleCallback === "function") requestIdleCallback(fetchAll, { timeout: 2000 });
  else setTimeout(fetchAll, 500);
}
