import { useEffect, useEffectEvent, useState } from "react";

/**
 * Calls `ask` whenever `key` changes, and returns the last result with whether it is for the current key. A late result
 * for an earlier key is dropped. `ask` must not reject, and is skipped while it is `undefined`.
 */
export function useKeyedResult<T>(
  key: string,
  ask: (() => Promise<T>) | undefined,
): { readonly value: T; readonly isFresh: boolean } | undefined {
  const [last, setLast] = useState<{ readonly key: string; readonly value: T }>();
  const askNow = useEffectEvent(() => ask?.());
  const isReady = ask !== undefined;
  useEffect(() => {
    if (!isReady) return undefined;
    let isWanted = true;
    void askNow()?.then((value) => isWanted && setLast({ key, value }));
    return () => {
      isWanted = false;
    };
  }, [key, isReady]);
  return last && { value: last.value, isFresh: last.key === key };
}
