import { type Observable, shareReplay } from "rxjs";
import type { TillDatabase } from "#ui/db/till-database.ts";

export interface Branch {
  readonly brandId: string;
  readonly storeId: string;
}

type BranchRead<T> = (database: TillDatabase, branch: Branch) => Observable<T>;

/**
 * Makes a live read of a branch outlast its subscribers: the first one starts it, and it runs until the database closes.
 * For what is too large to read again each time a screen opens. After a failure the next subscriber starts it anew.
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
