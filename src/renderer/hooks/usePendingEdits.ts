import { useCallback, useMemo, useState } from "react";

type Change<Value> = (value: Value) => Value;

/** Shows `change` at once, and until `write` has settled. */
type ShowUntilWritten<Value> = (change: Change<Value>, write: Promise<unknown> | void) => void;

/**
 * Returns a stored value with the pending edits applied, so that a control never lags behind what was typed. A live
 * read reflects a local write by the time it resolves, and a failed edit just disappears. A change is briefly applied
 * to a value that already has it, so it must be idempotent.
 */
export function usePendingEdits<Value>(stored: Value): readonly [Value, ShowUntilWritten<Value>] {
  const [pending, setPending] = useState<readonly { readonly change: Change<Value> }[]>([]);
  const value = useMemo(() => pending.reduce((edited, { change }) => change(edited), stored), [pending, stored]);
  const showUntilWritten = useCallback<ShowUntilWritten<Value>>((change, write) => {
    const edit = { change };
    const forget = () => setPending((edits) => edits.filter((other) => other !== edit));
    setPending((edits) => [...edits, edit]);
    Promise.resolve(write).then(forget, forget);
  }, []);
  return [value, showUntilWritten];
}
