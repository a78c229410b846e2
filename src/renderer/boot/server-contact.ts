import { useSyncExternalStore } from "react";
import type { ServerContact } from "#bridge/contract.ts";
import { subscribe } from "#bridge/page/client.ts";

let latest: ServerContact | undefined;
let endPushes = () => {};
const listeners = new Set<() => void>();

/** When the terminal last reached head office. `undefined` until the host has reported it. */
export const useServerContact = (): ServerContact | undefined => useSyncExternalStore(follow, () => latest);

/** The same instant outside React. `undefined` also on an unpaired terminal. */
export const serverContactAt = (): string | undefined =>
  latest?.contact.exempt === false ? latest.contact.lastServerContactAt : undefined;

/** Stores the value read at start-up, and subscribes to the host's updates. */
export function seedServerContact(first: ServerContact): void {
  endPushes();
  set(first);
  endPushes = subscribe("terminal:server-contact", set);
}

function follow(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

function set(contact: ServerContact): void {
  latest = contact;
  for (const listener of listeners) listener();
}
