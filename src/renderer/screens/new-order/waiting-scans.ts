import { useSyncExternalStore } from "react";
import { watchedValue } from "#shared/utils/watched-value.ts";

const NONE: readonly string[] = [];

/** By draft. Kept outside React, so that they are still there when somebody leaves the order and comes back to it. */
const waiting = watchedValue<ReadonlyMap<string, readonly string[]>>(new Map());

/** What was scanned for the draft and is not on it yet, in the order of the scans. */
export const waitingScansOf = (draftId: string): readonly string[] => waiting.get().get(draftId) ?? NONE;

export const useWaitingScans = (draftId: string): readonly string[] =>
  useSyncExternalStore(waiting.subscribe, () => waitingScansOf(draftId));

export function setWaitingScans(draftId: string, codes: readonly string[]): void {
  const others = new Map(waiting.get());
  others.delete(draftId);
  waiting.set(codes.length > 0 ? others.set(draftId, codes) : others);
}
