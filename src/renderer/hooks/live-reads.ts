import type { Observable, Subscription } from "rxjs";
import { log } from "#bridge/page/client.ts";
import { toAppError } from "#shared/errors.ts";
import { shortReason } from "#shared/utils/unknown-values.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { keepUnchanged } from "#ui/hooks/keep-unchanged.ts";

/** A function from the database and one JSON input to a stream of results. Declare it in `db/`, at module level. */
export type LiveQuery<I, T> = (database: TillDatabase, input: I) => Observable<T>;

export type ReadState<T> =
  /** `value` is the result for the previous input, if there was one. */
  | { readonly status: "loading"; readonly value: T | undefined }
  | { readonly status: "ready"; readonly value: T }
  /** `value` is the last good result, if there was one. */
  | { readonly status: "failed"; readonly value: T | undefined; readonly error: unknown };

export const LOADING: ReadState<never> = { status: "loading", value: undefined };

/** A query with its input as JSON. Components that make equal requests share one subscription. */
interface ReadRequest<I, T> {
  readonly query: LiveQuery<I, T>;
  readonly inputText: string;
  /** Names the read in the log when its failure is tolerated. `undefined` when a failure stops the screen. */
  readonly tolerated: string | undefined;
}

interface Read {
  state: ReadState<unknown>;
  readonly listeners: Set<() => void>;
  subscription?: Subscription;
}

/** The live queries that components are currently subscribed to. */
class LiveReads {
  readonly #database: TillDatabase;
  readonly #reads = new Map<LiveQuery<never, unknown>, Map<string, Read>>();

  constructor(database: TillDatabase) {
    this.#database = database;
  }

  /** Works before `subscribe`, so that a result which another component already has is there on the first render. */
  stateOf<I, T>(request: ReadRequest<I, T>): ReadState<T> {
    return (this.#reads.get(request.query)?.get(keyOf(request))?.state ?? LOADING) as ReadState<T>;
  }

  /** Returns the unsubscribe function. */
  subscribe<I, T>(request: ReadRequest<I, T>, listener: () => void): () => void {
    const reads = this.#reads.get(request.query) ?? new Map<string, Read>();
    this.#reads.set(request.query, reads);
    const key = keyOf(request);
    const read = reads.get(key) ?? { state: LOADING, listeners: new Set() };
    read.listeners.add(listener);
    if (!reads.has(key)) {
      reads.set(key, read);
      this.#start(read, request);
    }
    return () => {
      read.listeners.delete(listener);
      // Deferred, because the next screen often subscribes to the same query in the same commit.
      queueMicrotask(() => {
        if (read.listeners.size > 0 || reads.get(key) !== read) return;
        reads.delete(key);
        read.subscription?.unsubscribe();
      });
    };
  }

  #start<I, T>(read: Read, { query, inputText, tolerated }: ReadRequest<I, T>): void {
    const publish = (state: ReadState<unknown>) => {
      read.state = state;
      for (const listener of read.listeners) listener();
    };
    const fail = (error: unknown) => {
      logFailure(error, tolerated);
      publish({ status: "failed", value: read.state.value, error });
    };
    try {
      read.subscription = query(this.#database, JSON.parse(inputText) as I).subscribe({
        next(result) {
          const value = keepUnchanged(read.state.value, result);
          if (read.state.status !== "ready" || value !== read.state.value) publish({ status: "ready", value });
        },
        error: fail,
      });
    } catch (error) {
      fail(error);
    }
  }
}

const keyOf = ({ inputText, tolerated = "" }: ReadRequest<never, unknown>) => `${tolerated}\n${inputText}`;

function logFailure(failure: unknown, tolerated: string | undefined): void {
  log.error("db", tolerated ? `a data stream failed and the screen carried on: ${tolerated}` : "a data stream failed", {
    code: toAppError(failure).code,
    reason: shortReason(failure),
  });
}

const readsOfDatabase = new WeakMap<TillDatabase, LiveReads>();

export function liveReadsOf(database: TillDatabase): LiveReads {
  let reads = readsOfDatabase.get(database);
  if (!reads) {
    reads = new LiveReads(database);
    readsOfDatabase.set(database, reads);
  }
  return reads;
}
