import { useCallback, useState, useSyncExternalStore } from "react";
import { useBoot } from "#ui/boot/boot-value.ts";
import { type LiveQuery, liveReadsOf, LOADING, type ReadState } from "#ui/hooks/live-reads.ts";

/**
 * How screens read. A live query is a function of the database and one plain input (what survives JSON):
 *
 *     const orders = useStream(orderList$, storeId && zone && { storeId, zone, term });
 *
 * While something of the input is missing nothing is read, and the answer is `undefined`. Inputs are compared by what
 * they say, so a screen may build them anew each time it draws; the function itself must be a lasting one. A query that
 * needs no input gets `true`. After a change of the input the last answer stays until the new one is there. Where the
 * two must not be confused, `useTolerantStreamState` says "loading" meanwhile.
 */
export type Maybe<I> = I | undefined | null | false | "" | 0;

/** A failing read stops the screen: its error boundary takes over. */
export function useStream<I, T>(query: LiveQuery<I, T>, input: Maybe<I>): T | undefined {
  const read = useRead(query, input);
  if (read.status === "failed") throw read.error;
  return read.value;
}

/** A failing read is logged, as `what`, and the last good answer stays. */
export const useTolerantStream = <I, T>(what: string, query: LiveQuery<I, T>, input: Maybe<I>): T | undefined =>
  useRead(query, input, what).value;

/** The same for screens that say so when there is no answer. */
export const useTolerantStreamState = <I, T>(what: string, query: LiveQuery<I, T>, input: Maybe<I>): ReadState<T> =>
  useRead(query, input, what);

function useRead<I, T>(query: LiveQuery<I, T>, input: Maybe<I>, tolerated?: string): ReadState<T> {
  const reads = liveReadsOf(useBoot().database);
  const inputText = input ? JSON.stringify(input) : undefined;
  const follow = useCallback(
    (listener: () => void) =>
      inputText === undefined ? nothingToEnd : reads.follow({ query, inputText, tolerated }, listener),
    [reads, query, inputText, tolerated],
  );
  const current = useSyncExternalStore(follow, () =>
    inputText === undefined ? LOADING : reads.stateOf({ query, inputText, tolerated }),
  );

  const [last, keep] = useState(current);
  if (inputText !== undefined && current.status === "loading") return { status: "loading", value: last.value };
  if (current !== last) keep(current);
  return current;
}

const nothingToEnd = () => {};
