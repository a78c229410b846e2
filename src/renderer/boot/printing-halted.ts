import { useSyncExternalStore } from "react";
import { tryInvoke } from "#bridge/page/client.ts";

let isHalted = false;
const listeners = new Set<() => void>();

/** Whether printing is switched off on this till. It only spares a refusal: the host checks for itself. */
export const usePrintingHalted = (): boolean => useSyncExternalStore(subscribe, () => isHalted);

export function seedPrintingHalted(halted: boolean): void {
  isHalted = halted;
  for (const listener of listeners) listener();
}

/** Resolves to whether the host stored the change, whichever way it went. */
export async function setPrintingHalted(halted: boolean): Promise<boolean> {
  const { ok } = await tryInvoke("print:set-halted", { halted });
  if (ok) seedPrintingHalted(halted);
  return ok;
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
