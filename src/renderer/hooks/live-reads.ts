import type { Observable, Subscription } from "rxjs";
import { log } from "#bridge/page/client.ts";
import { toAppError } from "#shared/errors.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { keepUnchanged } from "#ui/hooks/keep-unchanged.ts";

/** A live read: what is asked of the database, about one plain input. Declare it beside what it reads. */
export type LiveQuery<I, T> = (database: TillDatabase, input: I) => Observable<T>;

export type ReadState<T> =
  /** With the last answer to another input, where there was one. */
  | { readonly status: "loading"; readonly value: T | undefined }
  | { readonly status: "ready"; readonly value: T }
  /** With the last good answer, where there was one. */
  | { readonly status: "failed"; readonly value: T | undefined; readonly error: unknown };

export const LOADING: ReadState<never> = { status: "loading", value: undefined };

/** What is read, as a text: equal questions of several screens share one answer. */
export interface Question<I, T> {
  readonly query: LiveQuery<I, T>;
  readonly inputText: string;
  /** What goes wrong when the read fails, for the log. Without it a failure stops the screen. */
  readonly tolerated: string | undefined;
}

interface Read {
  state: ReadState<unknown>;
  readonly listeners: Set<() => void>;
  subscription?: Subscription;
}

/** The reads that screens of one database follow now. */
export class LiveReads {
  readonly #database: TillDatabase;
  readonly #reads = new Map<LiveQuery<never, unknown>, Map<string, Read>>();

  constructor(database: TillDatabase) {
    this.#database = database;
  }

  /** Also before anybody follows: what another screen has read is there at the first look. */
  stateOf<I, T>(question: Question<I, T>): ReadState<T> {
    return (this.#reads.get(question.query)?.get(keyOf(question))?.state ?? LOADING) as ReadState<T>;
  }

  /** Answers what ends the following. */
  follow<I, T>(question: Question<I, T>, listener: () => void): () => void {
    const reads = this.#reads.get(question.query) ?? new Map<string, Read>();
    this.#reads.set(question.query, reads);
    const key = keyOf(question);
    const read = reads.get(key) ?? { state: LOADING, listeners: new Set() };
    read.listeners.add(listener);
    if (!reads.has(key)) {
      reads.set(key, read);
      this.#start(read, question);
    }
    return () => {
      read.listeners.delete(listener);
      // The next screen often asks the same, and asks it in this very moment.
      queueMicrotask(() => {
        if (read.listeners.size > 0 || reads.get(key) !== read) return;
        reads.delete(key);
        read.subscription?.unsubscribe();
      });
    };
  }

  #start<I, T>(read: Read, { query, inputText, tolerated }: Question<I, T>): void {
    const tell = (state: ReadState<unknown>) => {
      read.state = state;
      for (const listener of read.listeners) listener();
    };
    const fail = (error: unknown) => {
      logFailure(error, tolerated);
      tell({ status: "failed", value: read.state.value, error });
    };
    try {
      read.subscription = query(this.#database, JSON.parse(inputText) as I).subscribe({
        next(answer) {
          const value = keepUnchanged(read.state.value, answer);
          if (read.state.status !== "ready" || value !== read.state.value) tell({ status: "ready", value });
        },
        error: fail,
      });
    } catch (error) {
      fail(error);
    }
  }
}

const keyOf = ({ inputText, tolerated = "" }: Question<never, unknown>) => `${tolerated}\n${inputText}`;

function logFailure(failure: unknown, tolerated: string | undefined): void {
  log.error("db", tolerated ? `a data stream failed and the screen carried on: ${tolerated}` : "a data stream failed", {
    code: toAppError(failure).code,
    reason: failure instanceof Error ? failure.message.slice(0, 120) : "unknown",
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
