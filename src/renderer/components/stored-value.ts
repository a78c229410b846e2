import { useCallback, useEffect, useLayoutEffect, useRef, useState } from "react";

/** How long the echo of a write is waited for. Two writes in quick succession may come back as one. */
const ECHO_LIMIT_MS = 2000;

export interface StoredValue<Value> {
  /** What the control shows. */
  readonly value: Value;
  readonly set: (value: Value) => void;
  /** The last write was refused: what the person entered still stands in the control, but nowhere else. */
  readonly hasFailed: boolean;
}

/**
 * A control bound to a field of a stored document. A stored value comes back from the database some time after it was
 * written; a box that showed it at once would lose the letters typed meanwhile and throw the caret about. So the control
 * shows what was entered, writes it in order (leaving out what was overtaken while another write ran), and goes back to
 * the stored value once its own writes have come back. Give the control the document's id as its `key`.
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
