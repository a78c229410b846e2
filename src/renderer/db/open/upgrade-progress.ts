import { log } from "#bridge/page/client.ts";
import { appError, toAppError } from "#shared/errors.ts";
import { watchedValue } from "#shared/utils/watched-value.ts";

interface UpgradeProgress {
  readonly collection: string;
  readonly status: "RUNNING" | "DONE";
  /** How many of `total` documents have been rewritten. */
  readonly handled: number;
  readonly total: number;
  /** The browser is building its indexes. It reports no progress of that, and no document moves meanwhile. */
  readonly isIndexing?: boolean;
}

export const UPGRADE_STALLED = "UPGRADE_STALLED";
const POLL_EVERY_MS = 5000;
const STALL_AFTER_MS = 60_000;
/** One index over three years of garments has taken two minutes, and a till may be ten times slower. */
const INDEXING_STALL_AFTER_MS = 3_600_000;

const NONE: readonly UpgradeProgress[] = [];
let entries: ReadonlyMap<string, UpgradeProgress> = new Map();
const running = watchedValue(NONE);
/** Grows with each step of the opening. */
let steps = 0;

/** For the start-up screen. Returns the unsubscribe function. */
export const subscribeUpgradeProgress = running.subscribe;

/**
 * All upgrades of this start while any of them runs, so that their sum only ever grows. The reference is stable until one
 * of them changes.
 */
export const upgradeProgressSnapshot = (): readonly UpgradeProgress[] => running.get();

export const readUpgradeProgress = (): readonly UpgradeProgress[] => [...entries.values()];

/** Call it after a step that moves no document, such as reading through a table. */
export function noteStep(): void {
  steps++;
}

export function reportUpgrade(progress: UpgradeProgress): void {
  noteStep();
  entries = new Map(entries).set(progress.collection, progress);
  running.set(readUpgradeProgress().some(isRunning) ? readUpgradeProgress() : NONE);
}

const isRunning = ({ status }: UpgradeProgress): boolean => status === "RUNNING";

export function finishUpgrade(collection: string): void {
  const entry = entries.get(collection);
  if (entry) reportUpgrade({ ...entry, status: "DONE" });
}

/**
 * Settles like `pending`, or rejects when the upgrade has made no progress for a minute. The upgrade itself continues.
 * It is one transaction, so the next start finds it either complete or not begun.
 */
export function watchUpgrades<T>(pending: Promise<T>): Promise<T> {
  entries = new Map();
  return new Promise((resolve, reject) => {
    let lastSteps = steps;
    // Count polls instead of reading the clock: a till's clock is often corrected during start-up.
    let quietReadings = 0;
    const timer = setInterval(() => {
      const limitMs = running.get().some(({ isIndexing }) => isIndexing) ? INDEXING_STALL_AFTER_MS : STALL_AFTER_MS;
      if (steps !== lastSteps) {
        lastSteps = steps;
        quietReadings = 0;
      } else if (++quietReadings * POLL_EVERY_MS >= limitMs) {
        const failure = stalled(limitMs);
        end();
        reject(failure);
      }
    }, POLL_EVERY_MS);
    const end = () => {
      clearInterval(timer);
      running.set(NONE);
    };
    pending.then(
      (value) => {
        end();
        resolve(value);
      },
      (error: unknown) => {
        end();
        reject(toAppError(error));
      },
    );
  });
}

function stalled(afterMs: number) {
  const seconds = afterMs / 1000;
  log.error("db", "database upgrade stopped making progress", {
    seconds,
    upgrades: readUpgradeProgress()
      .map(({ collection, status, handled, total }) => `${collection} ${status} ${handled}/${total}`)
      .join("; "),
  });
  const names = running
    .get()
    .filter(isRunning)
    .map(({ collection }) => collection)
    .join(",");
  return appError("INTERNAL_ERROR", `${UPGRADE_STALLED} collections=${names} — no document moved in ${seconds} s.`);
}
