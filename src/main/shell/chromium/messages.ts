/*
 * Keeps two separate tables by channel name: one handler for requests that need an answer, and a
 * list of listeners for one-way messages. A request without a handler fails, while a message
 * without listeners is dropped.
 */
import type { MessageSender, ShellMessages } from "#main/shell/shell.ts";

/** Holds the host's handlers and listeners, and routes the pages' messages to them. */
export interface Messages extends ShellMessages {
  answer(channel: string, sender: MessageSender, request: unknown): Promise<unknown>;
  dispatch(channel: string, sender: MessageSender, payload: unknown): void;
}

export function createMessages(): Messages {
  const handlers = new Map<string, Parameters<ShellMessages["handle"]>[1]>();
  const listeners = new Map<string, Parameters<ShellMessages["listen"]>[1][]>();

  return {
    handle(channel, handler) {
      if (handlers.has(channel)) throw new Error(`The channel "${channel}" has a handler already`);
      handlers.set(channel, handler);
    },
    removeHandler: (channel) => void handlers.delete(channel),
    // Builds a new array instead of pushing, so a listener added during a dispatch first hears the
    // next message.
    listen: (channel, listener) => void listeners.set(channel, [...(listeners.get(channel) ?? []), listener]),
    removeListeners: (channel) => void listeners.delete(channel),
    // Being async, it turns a missing handler or a handler's synchronous throw into a rejection.
    async answer(channel, sender, request) {
      const handler = handlers.get(channel);
      if (!handler) throw new Error(`Nothing answers on the channel "${channel}"`);
      return handler(sender, request);
    },
    dispatch(channel, sender, payload) {
      for (const listener of listeners.get(channel) ?? []) listener(sender, payload);
    },
  };
}
