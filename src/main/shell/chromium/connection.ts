import type { Readable, Writable } from "node:stream";
// The package has these types and does not export them.
// oxlint-disable-next-line rooms/imports -- the package does not export these types
import type { Protocol } from "../../../../node_modules/playwright-core/types/protocol.d.ts";

export type { Protocol };
export type Command = keyof Protocol.CommandParameters;
export type ProtocolEvent = {
  [E in keyof Protocol.Events]: {
    readonly method: E;
    readonly params: Protocol.Events[E];
    /** Identifies the page that sent it. Absent for browser-level events. */
    readonly sessionId?: string;
  };
}[keyof Protocol.Events];

/** Handlers for the events of interest, by event name. */
export type EventTable<Result = void> = {
  readonly [E in keyof Protocol.Events]?: (params: Protocol.Events[E]) => Result;
};
export function handleEvent<Result>(table: EventTable<Result>, event: ProtocolEvent): Result | undefined {
  const handler = table[event.method] as ((params: ProtocolEvent["params"]) => Result) | undefined;
  return handler?.(event.params);
}

export type Send = <C extends Command>(
  command: C,
  params?: Protocol.CommandParameters[C],
  sessionId?: string,
) => Promise<Protocol.CommandReturnValues[C]>;

interface Connection {
  readonly send: Send;
  /** Rejects every pending and future command with this reason. */
  close(reason: string): void;
}

/** The browser drops the connection and exits on a message over 100 MB. */
const LONGEST_MESSAGE = 90_000_000;

/** A DevTools protocol client over the browser's pipe. Messages are JSON texts, each ended by a zero byte. */
export function createConnection(
  pipe: { readonly input: Writable; readonly output: Readable },
  onEvent: (event: ProtocolEvent) => void,
): Connection {
  const waiting = new Map<number, PendingCommand>();
  let lastId = 0;
  let closed: string | null = null;

  const receive = (text: string) => {
    const message = JSON.parse(text) as ProtocolEvent | Answer;
    if (!("id" in message)) {
      onEvent(message);
      return;
    }
    const command = waiting.get(message.id);
    waiting.delete(message.id);
    if (message.error) command?.reject(new Error(`${command.command}: ${message.error.message}`));
    else command?.resolve(message.result);
  };

  let unfinished: Buffer[] = [];
  pipe.output.on("data", (chunk: Buffer) => {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      const text = Buffer.concat([...unfinished, chunk.subarray(start, end)]).toString();
      unfinished = [];
      start = end + 1;
      receive(text);
    }
    if (start < chunk.length) unfinished.push(chunk.subarray(start));
  });
  // A dying browser breaks the pipe; the process's exit event reports that.
  pipe.input.on("error", () => {});
  pipe.output.on("error", () => {});

  return {
    send: (command, params, sessionId) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        const text = JSON.stringify({ id, method: command, params: params ?? {}, sessionId });
        if (closed !== null) reject(new Error(`${command}: ${closed}`));
        else if (text.length > LONGEST_MESSAGE) reject(new Error(`${command}: the message is too long`));
        else {
          waiting.set(id, { resolve, reject, command });
          pipe.input.write(`${text}\0`);
        }
      }),
    close(reason) {
      closed = reason;
      for (const { reject, command } of waiting.values()) reject(new Error(`${command}: ${reason}`));
      waiting.clear();
    },
  };
}

interface PendingCommand {
  readonly command: string;
  readonly resolve: (result: never) => void;
  readonly reject: (error: Error) => void;
}

interface Answer {
  readonly id: number;
  readonly result: never;
  readonly error?: { readonly message: string };
}
