import { useSyncExternalStore } from "react";
import { watchedValue } from "#shared/utils/watched-value.ts";

const PREVIEW_KEY = "korvanest.print.preview";

const preview = watchedValue(readStored());

/** Whether papers open in a preview window instead of going to the printer. One switch for the whole till. */
export const usePrintPreview = (): boolean => useSyncExternalStore(preview.subscribe, preview.get);

export function setPrintPreview(change: (isOn: boolean) => boolean): void {
  const next = change(preview.get());
  if (next === preview.get()) return;
  try {
    localStorage.setItem(PREVIEW_KEY, next ? "1" : "0");
  } catch {
    // The setting still applies until the till is closed.
  }
  preview.set(next);
}

function readStored(): boolean {
  try {
    return localStorage.getItem(PREVIEW_KEY) === "1";
  } catch {
    return false;
  }
}
