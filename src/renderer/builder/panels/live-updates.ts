/** The updates that a panel runs after every change of the store that leaves its structure as it is. */
export type LiveUpdates = (() => void)[];

/** Runs an update now, and registers it for later. */
export function keepLive(live: LiveUpdates, update: () => void): void {
  live.push(update);
  update();
}
