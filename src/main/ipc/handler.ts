import type { InvokeChannel } from "#bridge/channels.ts";
import type { AcceptedRequestOf, AnswerOf } from "#bridge/contract.ts";
import type { MessageSender } from "#main/shell/shell.ts";

type Handler<C extends InvokeChannel> = (
  request: AcceptedRequestOf<C>,
  sender: MessageSender,
) => AnswerOf<C> | Promise<AnswerOf<C>>;
export type Handlers = { readonly [C in InvokeChannel]: Handler<C> };

/** The handlers of all channels with one prefix. A subject's folder exports these, and `createHandlers` spreads them. */
export type HandlersOf<Prefix extends string> = Pick<Handlers, Extract<InvokeChannel, `${Prefix}:${string}`>>;
