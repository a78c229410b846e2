import { subscribe, tryInvoke } from "#bridge/page/client.ts";

const saves = new Set<() => Promise<void>>();
export const hasLastSaves = (): boolean => saves.size > 0;
let stopListening = () => {};

/**
 * Registers `save` to run when the till is closed, which waits up to two seconds for it. The returned function also runs
 * it, delaying any quit until it is done, and then unregisters it. `save` must not reject.
 */
export function saveBeforeLeaving(save: () => Promise<void>): () => Promise<void> {
  const own = () => save();
  if (saves.size === 0) {
    stopListening = subscribe("app:quitting", () => void saveAll());
    void holdQuit(true);
  }
  saves.add(own);
  return async () => {
    await own();
    if (!saves.delete(own) || saves.size > 0) return;
    stopListening();
    await holdQuit(false);
  };
}

/** Holds the next quit too: the till stays open when an update cannot be installed. */
async function saveAll(): Promise<void> {
  await Promise.all([...saves].map((save) => save()));
  await holdQuit(false);
  if (saves.size > 0) await holdQuit(true);
}

const holdQuit = (held: boolean) => tryInvoke("app:hold-quit", { held });
