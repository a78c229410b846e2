import { useSyncExternalStore } from "react";

const PREVIEW_KEY = "korvanest.print.preview";

let isOn = readStored();
const listeners = new Set<() => void>();

/** Whether papers open in a preview window instead of going to the printer. One switch for the whole till. */
export const usePrintPreview = (): boolean => useSyncExternalStore(subscribe, () => isOn);

export function setPrintPreview(change: (isOn: boolean) => boolean): void {
  const next = change(isOn);
  if (next === isOn) return;
  isOn = next;
  try {
    localStorage.setItem(PREVIEW_KEY, next ? "1" : "0");
  } catch {
    // It still holds until the till is closed.
  }
  for (const listener of listeners) listener();
}

function readStored(): boolean {
  try {
    return localStorage.getItem(PREVIEW_KEY) === "1";
  } catch {
    return false;
  }
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
