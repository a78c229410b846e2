import { useCallback, useEffect, useLayoutEffect, useRef, useState } from "react";

/** How long to wait for a written value to come back from the database. Two quick writes may come back as one. */
const ECHO_LIMIT_MS = 2000;

export interface StoredValue<Value> {
  /** What the control shows. */
  readonly value: Value;
  readonly set: (value: Value) => void;
  /** The last write failed: the control shows a value that is not stored. */
  readonly hasFailed: boolean;
}

/**
 * Binds a control to a field of a stored document. A written value comes back from the database with a delay, and
 * showing it at once would lose the letters typed meanwhile. So the control shows what was typed, writes it in order
 * (skipping superseded values), and returns to the stored value once its own writes have come back. Use the document's
 * id as the control's `key`.
 */
export function useStoredValue<Value>(stored: Value, write: (value: Value) => Promise<unknown>): StoredValue<Value> {
  const [entered, setEntered] = useState<{ readonly value: Value } | null>(null);
  const [hasFailed, setFailed] = useState(false);
  const run = useRef({
    isWriting: false,
    next: null as { readonly value: Value } | null,
    awaited: [] as Value[],
    timer: 0,
  });
  const newestWrite = useRef(write);
  useLayoutEffect(() => {
    newestWrite.current = write;
  });

  const release = useCallback(() => {
    window.clearTimeout(run.current.timer);
    run.current.awaited = [];
    setEntered(null);
  }, []);

  async function writeAll(first: Value) {
    const state = run.current;
    state.isWriting = true;
    let hasFailed = false;
    for (let turn: typeof state.next = { value: first }; turn; turn = state.next) {
      state.next = null;
      state.awaited.push(turn.value);
      hasFailed = await newestWrite.current(turn.value).then(
        () => false,
        () => true,
      );
    }
    state.isWriting = false;
    setFailed(hasFailed);
    if (hasFailed) return;
    if (state.awaited.length === 0) release();
    else state.timer = window.setTimeout(release, ECHO_LIMIT_MS);
  }

  function set(value: Value) {
    window.clearTimeout(run.current.timer);
    setEntered({ value });
    if (run.current.isWriting) run.current.next = { value };
    else void writeAll(value);
  }

  useEffect(() => {
    const state = run.current;
    const echo = state.awaited.findIndex((value) => Object.is(value, stored));
    if (echo < 0) return;
    state.awaited.splice(0, echo + 1);
    if (state.awaited.length === 0 && !state.isWriting) release();
  }, [stored, release]);

  useEffect(() => () => window.clearTimeout(run.current.timer), []);

  return { value: entered ? entered.value : stored, set, hasFailed };
}
