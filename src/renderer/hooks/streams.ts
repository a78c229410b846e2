import { useCallback, useState, useSyncExternalStore } from "react";
import { useBoot } from "#ui/boot/boot-value.ts";
import { type LiveQuery, liveReadsOf, LOADING, type ReadState } from "#ui/hooks/live-reads.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import type { Strings } from "#ui/strings/string-table.ts";

/**
 * Screens read the database through the hooks below. Each takes a live query and its input, which must be plain JSON:
 *
 *     const orders = useStream(orderList$, storeId && zone && { storeId, zone, term });
 *
 * - A falsy input means "not ready": nothing is read, and the result is `undefined`. Pass `true` for no input.
 * - Inputs are compared by value, so they may be built during render. The query must be a stable reference.
 * - When the input changes, the previous result is returned until the new one arrives. Where that would mislead, give the
 *   component a `key`, or use `useFreshStream` or `useTolerantStreamState`.
 */
type Maybe<I> = I | undefined | null | false | "" | 0;

/** Throws when the query fails, so that the screen's error boundary takes over. */
export function useStream<I, T>(query: LiveQuery<I, T>, input: Maybe<I>): T | undefined {
  const read = useRead(query, input);
  if (read.status === "failed") throw read.error;
  return read.value;
}

/** Like `useStream`, but returns `undefined` until the current input has a result, never the previous input's. */
export function useFreshStream<I, T>(query: LiveQuery<I, T>, input: Maybe<I>): T | undefined {
  const read = useRead(query, input);
  if (read.status === "failed") throw read.error;
  return read.status === "ready" ? read.value : undefined;
}

/**
 * When the query fails, logs it under the name `what` and keeps the last good value. Only for what a screen can do
 * without: a failed first read looks like one that is still loading. Elsewhere use `useTolerantStreamState`.
 */
export const useTolerantStream = <I, T>(what: string, query: LiveQuery<I, T>, input: Maybe<I>): T | undefined =>
  useRead(query, input, what).value;

/** Like `useTolerantStream`, but also returns the status, for screens that show "loading" or an error. */
export const useTolerantStreamState = <I, T>(what: string, query: LiveQuery<I, T>, input: Maybe<I>): ReadState<T> =>
  useRead(query, input, what);

/** What to show in place of "loading" when a tolerated read failed and there is no earlier result to keep. */
export const firstFailureText = (read: ReadState<unknown>, t: Strings): string | undefined =>
  read.status === "failed" && read.value === undefined ? errorText(renderError(read.error, t)) : undefined;

function useRead<I, T>(query: LiveQuery<I, T>, input: Maybe<I>, tolerated?: string): ReadState<T> {
  const reads = liveReadsOf(useBoot().database);
  const inputText = input ? JSON.stringify(input) : undefined;
  const subscribe = useCallback(
    (listener: () => void) =>
      inputText === undefined ? noop : reads.subscribe({ query, inputText, tolerated }, listener),
    [reads, query, inputText, tolerated],
  );
  const current = useSyncExternalStore(subscribe, () =>
    inputText === undefined ? LOADING : reads.stateOf({ query, inputText, tolerated }),
  );

  const [last, keep] = useState(current);
  if (inputText !== undefined && current.status === "loading") return { status: "loading", value: last.value };
  if (current !== last) keep(current);
  return current;
}

const noop = () => {};
