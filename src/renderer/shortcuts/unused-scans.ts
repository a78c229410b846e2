import { useEffect, useEffectEvent } from "react";

type Say = (code: string) => void;

/** Newest last. */
const speakers: Say[] = [];

/** `say` is called with what is scanned where nothing uses it, unless a component that was mounted later says it. */
export function useUnusedScans(say: Say, isWanted = true): void {
  const sayNow = useEffectEvent(say);
  useEffect(() => {
    if (!isWanted) return undefined;
    const speaker: Say = (code) => sayNow(code);
    speakers.push(speaker);
    return () => void speakers.splice(speakers.indexOf(speaker), 1);
  }, [isWanted]);
}

export const sayUnused = (code: string): void => speakers.at(-1)?.(code);
