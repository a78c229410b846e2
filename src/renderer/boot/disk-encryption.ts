import { useSyncExternalStore } from "react";
import type { DiskEncryption } from "#bridge/contract.ts";
import { subscribe } from "#bridge/page/client.ts";

let reading: DiskEncryption = "unknown";
let unsubscribeFromHost: (() => void) | undefined;
const listeners = new Set<() => void>();

/** Whether the drive that holds the till's data is encrypted. */
export const useDiskEncryption = (): DiskEncryption => useSyncExternalStore(addListener, () => reading);

/** Also subscribes to the host, whose check ends a few seconds after start-up, long before anybody opens the settings. */
export function seedDiskEncryption(first: DiskEncryption): void {
  setReading(first);
  unsubscribeFromHost?.();
  unsubscribeFromHost = subscribe("terminal:disk-encryption", setReading);
}

function setReading(next: DiskEncryption): void {
  reading = next;
  for (const listener of listeners) listener();
}

function addListener(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
