import { useSyncExternalStore } from "react";
import type { DiskEncryption } from "#bridge/contract.ts";
import { subscribe } from "#bridge/page/client.ts";
import { watchedValue } from "#shared/utils/watched-value.ts";

const reading = watchedValue<DiskEncryption>("unknown");
let unsubscribeFromHost: (() => void) | undefined;

/** Whether the drive that holds the till's data is encrypted. */
export const useDiskEncryption = (): DiskEncryption => useSyncExternalStore(reading.subscribe, reading.get);

/** Also subscribes to the host, whose check ends a few seconds after start-up, long before anybody opens the settings. */
export function seedDiskEncryption(first: DiskEncryption): void {
  reading.set(first);
  unsubscribeFromHost?.();
  unsubscribeFromHost = subscribe("terminal:disk-encryption", reading.set);
}
