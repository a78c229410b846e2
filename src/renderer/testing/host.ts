/*
 * Puts a fake bridge on `globalThis` under `BRIDGE_KEY`, where a test supplies the host's side.
 * Requests run through `answers`, sent entries collect in `logged`, and `push` plays the host by
 * calling the listeners that `on` registered. Each call installs a new bridge with its own
 * listeners and log, so listeners of an earlier one no longer hear a `push`.
 */
import { BRIDGE_KEY, type InvokeChannel, type PushChannel } from "#bridge/channels.ts";
import type { AnswerOf, PushOf, RequestOf } from "#bridge/contract.ts";
import type { PageBridge } from "#bridge/page/expose.ts";
import { appError, toAppError } from "#shared/errors.ts";

export type HostAnswers = {
  readonly [C in InvokeChannel]?: (request: RequestOf<C>) => AnswerOf<C> | Promise<AnswerOf<C>>;
};

/** Fakes the host behind the bridge. A request without an entry in `answers` fails. */
export function standInForHost(answers: HostAnswers) {
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  const logged: { readonly level: string; readonly message: string }[] = [];
  const bridge: PageBridge = {
    async invoke(channel, request) {
      const answer = answers[channel as InvokeChannel] as ((request: unknown) => unknown) | undefined;
      try {
        // Thrown inside the `try`, so a missing answer reaches the caller as `ok: false` and not
        // as a rejected promise.
        if (!answer) throw appError("INTERNAL_ERROR", `The test has no answer to ${channel}.`);
        // Without `await` here, the rejection of an asynchronous answer would escape the `catch`.
        return { ok: true, value: await answer(request) };
      } catch (error) {
        return { ok: false, error: toAppError(error).toPayload() };
      }
    },
    send: (_channel, entry) => void logged.push(entry as (typeof logged)[number]),
    on(channel, listener) {
      const known = listeners.get(channel) ?? new Set();
      // `add` returns the set itself, so the set in the map is the one that the returned function
      // deletes from.
      listeners.set(channel, known.add(listener));
      return () => known.delete(listener);
    },
  };
  Object.assign(globalThis, { [BRIDGE_KEY]: bridge });
  return {
    logged,
    push<C extends PushChannel>(channel: C, payload: PushOf<C>): void {
      for (const listener of listeners.get(channel) ?? []) listener(payload);
    },
  };
}
