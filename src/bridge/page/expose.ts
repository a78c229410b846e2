import { INVOKE_CHANNELS, PUSH_CHANNELS, SEND_CHANNELS } from "#bridge/channels.ts";

/** How a platform carries messages between a page and the host. */
export interface PageTransport {
  invoke(channel: string, request: unknown): Promise<unknown>;
  send(channel: string, payload: unknown): void;
  /** Returns the unsubscribe function. */
  listen(channel: string, listener: (payload: unknown) => void): () => void;
}

/** The object exposed to the pages' scripts. It gives no access to the platform and allows only the listed channels. */
export interface PageBridge {
  invoke(channel: string, request?: unknown): Promise<unknown>;
  send(channel: string, payload: unknown): void;
  on(channel: string, listener: (payload: unknown) => void): () => void;
}

export function createPageBridge(transport: PageTransport): PageBridge {
  return {
    invoke(channel, request) {
      return listed(INVOKE_CHANNELS, channel)
        ? transport.invoke(channel, request)
        : Promise.reject(new Error(`Unknown IPC channel: ${channel}`));
    },
    send(channel, payload) {
      if (listed(SEND_CHANNELS, channel)) transport.send(channel, payload);
    },
    on(channel, listener) {
      if (!listed(PUSH_CHANNELS, channel)) return () => {};
      const stop = transport.listen(channel, (payload) => listener(payload));
      return () => stop();
    },
  };
}

const listed = (channels: readonly string[], channel: unknown) => channels.some((name) => name === channel);
