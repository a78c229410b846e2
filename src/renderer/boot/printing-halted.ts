import { useSyncExternalStore } from "react";
import { tryInvoke } from "#bridge/page/client.ts";
import { watchedValue } from "#shared/utils/watched-value.ts";

const isHalted = watchedValue(false);

/** Whether printing is switched off on this till. For the interface only: the host enforces it. */
export const usePrintingHalted = (): boolean => useSyncExternalStore(isHalted.subscribe, isHalted.get);

export function seedPrintingHalted(halted: boolean): void {
  isHalted.set(halted);
}

/** Resolves to true if the host stored the change. */
export async function setPrintingHalted(halted: boolean): Promise<boolean> {
  const { ok } = await tryInvoke("print:set-halted", { halted });
  if (ok) seedPrintingHalted(halted);
  return ok;
}
