import type { Target } from "#main/shell/chromium/browser.ts";
import type { EventTable } from "#main/shell/chromium/connection.ts";
import type { Messages } from "#main/shell/chromium/messages.ts";
import { createTransfers, type Transfers } from "#main/shell/chromium/transfers.ts";
import {
  BINDING,
  EVENT,
  pack,
  MAX_INLINE_CHARS,
  unpack,
  type WireMessage,
  type FromPage,
  type Packed,
  type ToPage,
} from "#main/shell/chromium/wire.ts";
import type { MessageSender } from "#main/shell/shell.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";

export interface PageMessages {
  readonly transfers: Transfers;
  readonly events: EventTable;
  /** The message is dropped if the page has no document or no listener yet. */
  readonly send: (message: ToPage) => void;
  readonly push: (channel: string, payload: unknown) => void;
}
interface PageMessagesOptions {
  readonly messages: Messages;
  readonly target: () => Target | null;
  /** The address of a live frame. */
  addressOf(frame: string): string | null;
  sender(): Omit<MessageSender, "frameUrl">;
  /** Receives the messages that are meant for the adapter and not for the host's handlers. */
  readonly onNotice: (notice: Notice) => void;
}
export type Notice = Exclude<FromPage, { type: "invoke" | "send" }>;

/** The host's end of the bridge to one page. */
export function createPageMessages(options: PageMessagesOptions): PageMessages {
  const { messages, target, onNotice } = options;
  const transfers = createTransfers();
  /** Maps each live script context to its frame. */
  const contexts = new Map<number, string>();

  async function receive(text: string, context: number): Promise<void> {
    const crossing = JSON.parse(text) as WireMessage<FromPage>;
    const message =
      crossing.type === "long" ? (JSON.parse(String(transfers.collect(crossing.text))) as FromPage) : crossing;
    if (message.type !== "invoke" && message.type !== "send") {
      onNotice(message);
      return;
    }
    const sender = (): MessageSender => ({
      ...options.sender(),
      frameUrl: options.addressOf(contexts.get(context) ?? ""),
    });
    if (message.type === "send") {
      const payload = await read(message.body);
      messages.dispatch(message.channel, sender(), payload);
      return;
    }
    const { id, channel, body } = message;
    const answer = await read(body)
      .then((request) => messages.answer(channel, sender(), request))
      .then((value): ToPage => ({ type: "answer", id, body: write(value) }))
      .catch((error: unknown): ToPage => ({ type: "failure", id, message: messageOf(error) }));
    post(answer, context);
  }

  const read = (body: Packed) => unpack(body, async (content) => transfers.collect(content));
  const write = (value: unknown) => pack(value, transfers.offer);

  function post(message: ToPage, context: number | undefined): void {
    if (context === undefined) return;
    const text = JSON.stringify(message);
    // Offer only what the page will fetch: an offer stays in memory until then.
    const offered = (): WireMessage<ToPage> => ({ type: "long", text: transfers.offer(text) });
    const value = text.length <= MAX_INLINE_CHARS ? text : JSON.stringify(offered());
    // The document that sent the request may be gone by now.
    void target()
      ?.send("Runtime.callFunctionOn", {
        executionContextId: context,
        functionDeclaration: `(detail) => dispatchEvent(new CustomEvent("${EVENT}", { detail }))`,
        arguments: [{ value }],
        silent: true,
      })
      .catch(() => {});
  }

  const topContext = () => [...contexts].find(([, frame]) => frame === target()?.id)?.[0];

  return {
    transfers,
    events: {
      "Runtime.executionContextCreated"({ context: { id, auxData } }) {
        const { isDefault, frameId } = auxData as unknown as { isDefault: boolean; frameId: string };
        if (isDefault) contexts.set(id, frameId);
      },
      "Runtime.executionContextDestroyed"({ executionContextId }) {
        contexts.delete(executionContextId);
      },
      "Runtime.executionContextsCleared"() {
        contexts.clear();
        transfers.forget();
      },
      "Runtime.bindingCalled"({ name, payload, executionContextId }) {
        // A malformed message from a page is ignored.
        if (name === BINDING) receive(payload, executionContextId).catch(() => {});
      },
    },
    send: (message) => post(message, topContext()),
    push: (channel, payload) => post({ type: "push", channel, body: write(payload) }, topContext()),
  };
}
