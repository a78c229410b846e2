import { subscribe, tryInvoke } from "#bridge/page/client.ts";
import { appError } from "#shared/errors.ts";
import { watchedValue } from "#shared/utils/watched-value.ts";

export const diskFull = watchedValue(false);
let endPushes = () => {};

/**
 * Learns from the host whether the disk is full, now and later. Call it before the database is opened, which already
 * writes.
 */
export async function watchDisk(): Promise<void> {
  endPushes();
  endPushes = subscribe("app:disk-full", diskFull.set);
  const answer = await tryInvoke("app:is-disk-full");
  diskFull.set(answer.ok && answer.value);
  refuseOnFullDisk();
}

/** A write that finds no room can damage the whole database, so none is tried. */
export function refuseOnFullDisk(): void {
  if (diskFull.get()) throw appError("STORAGE_UNAVAILABLE", "ENOSPC: the disk is full.");
}
