import { lastValueFrom, type Observable, shareReplay, take } from "rxjs";
import type { TillDatabase } from "#ui/db/till-database.ts";

export interface Branch {
  readonly brandId: string;
  readonly storeId: string;
}

type BranchRead<T> = (database: TillDatabase, branch: Branch) => Observable<T>;

/**
 * Keeps a live read running after its subscribers have left: the first one starts it, and it runs until the database
 * closes. Use it for data that is too large to read each time a screen opens. After a failure the next subscriber
 * restarts it.
 */
export function keptForSession<T>(read: BranchRead<T>): BranchRead<T> {
  const readsOfDatabase = new WeakMap<TillDatabase, Map<string, Observable<T>>>();
  return (database, { brandId, storeId }) => {
    const reads = readsOfDatabase.get(database) ?? new Map<string, Observable<T>>();
    readsOfDatabase.set(database, reads);
    const key = `${brandId} ${storeId}`;
    const kept = reads.get(key) ?? read(database, { brandId, storeId }).pipe(shareReplay(1));
    reads.set(key, kept);
    return kept;
  };
}

/**
 * Starts reads that keep running without a subscriber, so that a later subscriber need not wait. A failed read is
 * restarted by that one, which then gets the error. Resolves once every read has its first result or has failed.
 */
export async function startAhead(...reads: readonly Observable<unknown>[]): Promise<void> {
  // A subscriber that stayed would be added at every sign-in.
  await Promise.allSettled(reads.map((read) => lastValueFrom(read.pipe(take(1)))));
}
