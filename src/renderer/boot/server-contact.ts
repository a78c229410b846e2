import { useSyncExternalStore } from "react";
import type { ServerContact } from "#bridge/contract.ts";
import { subscribe } from "#bridge/page/client.ts";
import { countFrom } from "#shared/utils/current-time.ts";
import { watchedValue } from "#shared/utils/watched-value.ts";

const latest = watchedValue<ServerContact | undefined>(undefined);
let endPushes = () => {};

/** When the terminal last reached head office. `undefined` until the host has reported it. */
export const useServerContact = (): ServerContact | undefined => useSyncExternalStore(latest.subscribe, latest.get);

/** True while nobody knows what day it is. */
export const useIsTimeLost = (): boolean =>
  useSyncExternalStore(latest.subscribe, () => latest.get()?.isTimeLost === true);

/** The instant of the contact, outside React. `undefined` also on an unpaired terminal. */
export function serverContactAt(): string | undefined {
  const contact = latest.get()?.contact;
  return contact?.exempt === false ? contact.lastServerContactAt : undefined;
}

/** Stores the value read at start-up, and subscribes to the host's updates. */
export function seedServerContact(first: ServerContact): void {
  endPushes();
  note(first);
  endPushes = subscribe("terminal:server-contact", note);
}

function note(contact: ServerContact): void {
  if (contact.clockReading) countFrom(contact.clockReading);
  latest.set(contact);
}
