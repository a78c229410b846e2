import { log } from "#bridge/page/client.ts";

/*
 * Which pattern set the counter picked for each garment of a draft. It is kept in the page's storage, so that an order
 * parked overnight is still embroidered with the design that the customer chose.
 */

const STORAGE_KEY = "korvanest.orders.designChoices";
const LIMIT = 200;

/** Oldest first. Read from storage on first use. */
let loaded: Map<string, string> | undefined;
const listeners = new Set<() => void>();

export const designMemoryKey = (draftId: string, orderDetailId: string): string => `${draftId}:${orderDetailId}`;

export const readRememberedDesign = (key: string): string | undefined => choices().get(key);

/** Without a set id the key is forgotten. */
export function rememberDesign(key: string, setId?: string): void {
  const memory = choices();
  if (memory.get(key) === setId) return;
  memory.delete(key);
  if (setId !== undefined) memory.set(key, setId);
  for (const oldest of [...memory.keys()].slice(0, -LIMIT)) memory.delete(oldest);
  saveAndNotify();
}

/** For a line that was duplicated or got a new id. */
export const copyRememberedDesign = (fromKey: string, toKey: string): void =>
  rememberDesign(toKey, readRememberedDesign(fromKey));

/** For a draft that was taken or discarded. */
export function forgetDraftDesigns(draftId: string): void {
  const keys = [...choices().keys()].filter((key) => key.startsWith(designMemoryKey(draftId, "")));
  for (const key of keys) choices().delete(key);
  if (keys.length > 0) saveAndNotify();
}

/** Returns the unsubscribe function. */
export function subscribeToDesignMemory(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

const choices = () => (loaded ??= readStored());

function readStored(): Map<string, string> {
  try {
    const entries = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? "[]") as [unknown, unknown][];
    return new Map(
      entries.filter(
        (entry): entry is [string, string] => typeof entry[0] === "string" && typeof entry[1] === "string",
      ),
    );
  } catch {
    log.warn("orders", "the designs chosen for drafts could not be read");
    return new Map();
  }
}

function saveAndNotify(): void {
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify([...choices()]));
  } catch {
    log.warn("orders", "the designs chosen for drafts will not survive a restart");
  }
  for (const listener of listeners) listener();
}
