import { versionOf } from "#ui/db/merge/merge.ts";
import type { State } from "#ui/db/merge/state.ts";

/**
 * What head office has lately shown of each document, so that an older state that arrives late is recognised. The
 * version alone does not show it: after head office was restored from a backup of its own, its versions are lower than
 * the till's. But an answer can only be older than what has arrived since it was asked for.
 */
export class SeenVersions {
  readonly #seen = new Map<string, { readonly version: number; readonly at: number }>();
  #now = 0;

  /** Read it before a request. */
  get now(): number {
    return this.#now;
  }

  has(id: string): boolean {
    return this.#seen.has(id);
  }

  /** Without `askedAt`, the state may be older than anything seen so far. */
  isOutdated(state: State, askedAt = -1): boolean {
    const seen = this.#seen.get(state.id);
    return seen !== undefined && seen.at > askedAt && versionOf(state) < seen.version;
  }

  note(state: State): void {
    this.#seen.set(state.id, { version: versionOf(state), at: ++this.#now });
  }
}
