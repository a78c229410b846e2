import { folderBytes, freeBytesOn, roomToRewrite } from "#main/backup/disk.ts";
import type { Clock } from "#main/clock.ts";
import type { pushToRenderer } from "#main/ipc/push.ts";
import { logger } from "#main/log/logger.ts";

/** More than the page's database can write between two looks. */
const FULL_BELOW_BYTES = 100 * 1024 * 1024;
const LOOK_MS = 2000;

export const isDriveFull = async (folder: string, freeBytes = freeBytesOn): Promise<boolean> =>
  (await freeBytes(folder)) < FULL_BELOW_BYTES;

/** How many bytes the drive lacks for writing this share of the database anew; 0 if it has the room. */
export async function missingForUpgrade(databaseFolder: string, share: number): Promise<number> {
  const needed = roomToRewrite(share * (await folderBytes(databaseFolder))) + FULL_BELOW_BYTES;
  return Math.max(0, Math.ceil(needed - (await freeBytesOn(databaseFolder))));
}

/**
 * Tells the page when the drive of its database becomes full, and when there is room again. A write that finds no room
 * can damage the database, and the browser deletes a damaged database at the next start, with all that was not sent.
 */
export function watchDrive(
  folder: string,
  {
    clock,
    push,
    isFull = isDriveFull,
  }: {
    readonly clock: Clock;
    readonly push: typeof pushToRenderer;
    readonly isFull?: typeof isDriveFull;
  },
): void {
  let wasFull = false;
  async function look(): Promise<void> {
    const isFullNow = await isFull(folder).catch(() => wasFull);
    if (isFullNow !== wasFull) {
      logger.warn("disk", isFullNow ? "the disk is full: the page writes nothing" : "the disk has room again");
      push("app:disk-full", isFullNow);
    }
    wasFull = isFullNow;
    clock.after(LOOK_MS, () => void look());
  }
  void look();
}
