import { subscribe, tryInvoke } from "#bridge/page/client.ts";

let holders = 0;

/**
 * Registers `save` to run when the till is closed, which waits up to two seconds for it. The returned function
 * unregisters it and also runs it, delaying any quit until it is done. `save` must not reject.
 */
export function saveBeforeLeaving(save: () => Promise<void>): () => Promise<void> {
  let isHolding = true;
  if (holders++ === 0) void tryInvoke("app:hold-quit", { held: true });

  async function finish(): Promise<void> {
    await save();
    if (!isHolding) return;
    isHolding = false;
    if (--holders === 0) await tryInvoke("app:hold-quit", { held: false });
  }

  const unsubscribe = subscribe("app:quitting", () => void finish());
  return () => {
    unsubscribe();
    return finish();
  };
}
