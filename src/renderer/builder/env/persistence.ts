import type { LibraryBackend } from "#ui/builder/uploads/user-tile.ts";

/* What a host may give the builder to keep things between mounts. The till's screens give none of it. */

export interface LocalStore {
  get(key: string): unknown;
  /** Returns whether the value was stored. */
  set(key: string, value: unknown): boolean;
  remove?(key: string): void;
}

/** Records of "kv" are stored under an explicit key, those of "designs" under their `id`. */
type DocCollection = "kv" | "designs";

export interface DocStore {
  /** Resolves to whether the record was stored, and never rejects. */
  put(collection: DocCollection, record: unknown, key?: string): Promise<boolean>;
  get(collection: DocCollection, key: string): Promise<unknown>;
  all(collection: DocCollection): Promise<unknown[]>;
  delete(collection: DocCollection, id: string): Promise<void>;
}

export interface Persistence {
  readonly local?: LocalStore;
  readonly docs?: DocStore;
  readonly library?: LibraryBackend;
}

/** Returns `null` when there is no store, nothing is stored, or the store throws. */
export function lsGet(local: LocalStore | undefined, key: string): unknown {
  try {
    return local?.get(key) ?? null;
  } catch {
    return null;
  }
}

/** Returns whether the value was stored. */
export function lsSet(local: LocalStore | undefined, key: string, value: unknown): boolean {
  try {
    return local?.set(key, value) ?? false;
  } catch {
    return false;
  }
}
