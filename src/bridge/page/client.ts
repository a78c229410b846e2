import { BRIDGE_KEY, type InvokeChannel, type PushChannel } from "#bridge/channels.ts";
import type { AnswerOf, IpcResult, PushOf, RequestOf } from "#bridge/contract.ts";
import type { PageBridge } from "#bridge/page/expose.ts";
import { appError, toAppError, type AppError } from "#shared/errors.ts";

/** The argument is optional for channels whose request is optional. */
type RequestArgument<C extends InvokeChannel> =
  undefined extends RequestOf<C> ? [request?: RequestOf<C>] : [request: RequestOf<C>];

export type Outcome<T> = { readonly ok: true; readonly value: T } | { readonly ok: false; readonly error: AppError };

/** Sends a request to the host. Rejects with the host's `AppError`. */
export async function invoke<C extends InvokeChannel>(
  channel: C,
  ...[request]: RequestArgument<C>
): Promise<AnswerOf<C>> {
  const answer = (await bridge().invoke(channel, request)) as IpcResult<AnswerOf<C>>;
  if (answer.ok) return answer.value;
  throw toAppError(answer.error);
}

/** Like `invoke`, but never rejects: for callers that expect a refusal. */
export async function tryInvoke<C extends InvokeChannel>(
  channel: C,
  ...request: RequestArgument<C>
): Promise<Outcome<AnswerOf<C>>> {
  try {
    return { ok: true, value: await invoke(channel, ...request) };
  } catch (error) {
    return { ok: false, error: toAppError(error) };
  }
}

/** Returns the unsubscribe function. Call it once. */
export function subscribe<C extends PushChannel>(channel: C, listener: (payload: PushOf<C>) => void): () => void {
  return bridge().on(channel, (payload) => listener(payload as PushOf<C>));
}

/** Writes to the host's log. Never throws: logging must not break a screen. */
export const log = {
  debug: (scope: string, message: string, detail?: LogDetail) => writeLog("debug", scope, message, detail),
  info: (scope: string, message: string, detail?: LogDetail) => writeLog("info", scope, message, detail),
  warn: (scope: string, message: string, detail?: LogDetail) => writeLog("warn", scope, message, detail),
  error: (scope: string, message: string, detail?: LogDetail) => writeLog("error", scope, message, detail),
};
type LogDetail = Readonly<Record<string, string | number | boolean | null | undefined>>;

function writeLog(level: keyof typeof log, scope: string, message: string, detail?: LogDetail): void {
  try {
    bridge().send("log:write", { level, scope, message, detail });
  } catch {}
}

function bridge(): PageBridge {
  const found = (globalThis as { [BRIDGE_KEY]?: PageBridge })[BRIDGE_KEY];
  if (!found) throw appError("INTERNAL_ERROR", "This page was opened outside the till: there is no host to ask.");
  return found;
}
