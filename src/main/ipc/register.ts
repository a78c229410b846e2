import type { ZodError, ZodType } from "zod";
import { INVOKE_CHANNELS, SEND_CHANNELS, type InvokeChannel } from "#bridge/channels.ts";
import type { IpcResult } from "#bridge/contract.ts";
import { REQUEST_SCHEMAS } from "#bridge/requests.ts";
import type { Handlers } from "#main/ipc/handler.ts";
import { LOG_LEVELS, type LogDetail, type LogLevel } from "#main/log/format.ts";
import { logger } from "#main/log/logger.ts";
import { isTrustedSender, type TrustedOrigins } from "#main/security/origins.ts";
import type { MessageSender, Shell } from "#main/shell/shell.ts";
import { appError, toAppError, type AppError } from "#shared/errors.ts";

interface IpcOptions {
  readonly origins: TrustedOrigins;
  /** Sends the stack of a handler's error to the page. Never true in an installed build. */
  readonly includeStack: boolean;
}

export function registerIpcHandlers(shell: Shell, handlers: Handlers, options: IpcOptions): void {
  for (const channel of INVOKE_CHANNELS) {
    const handler = handlers[channel] as AnyHandler;
    shell.messages.handle(channel, wrapHandler(channel, handler, options));
  }
  shell.messages.listen("log:write", (sender, payload) => {
    if (isTrustedSender(options.origins, sender)) writeRendererLine(payload);
  });
  logger.info("ipc", "handlers registered", { invoke: INVOKE_CHANNELS.length, send: SEND_CHANNELS.length });
}

export function unregisterIpcHandlers(shell: Shell): void {
  for (const channel of INVOKE_CHANNELS) shell.messages.removeHandler(channel);
  for (const channel of SEND_CHANNELS) shell.messages.removeListeners(channel);
}

type AnyHandler = (request: unknown, sender: MessageSender) => unknown;

/** Checks the sender, then the request's schema, before calling the handler. The first failed check is the response. */
export function wrapHandler(
  channel: InvokeChannel,
  handler: AnyHandler,
  options: IpcOptions,
  schemas: Partial<Record<InvokeChannel, ZodType>> = REQUEST_SCHEMAS,
) {
  return async (sender: MessageSender, request: unknown): Promise<IpcResult> => {
    if (!isTrustedSender(options.origins, sender)) {
      return failure(
        appError("INTERNAL_ERROR", `IPC channel '${channel}' was called from an untrusted frame and was refused.`),
      );
    }
    const schema = schemas[channel];
    if (!schema) {
      logger.error("ipc", "no request schema is registered for this channel", { channel });
      return failure(
        appError(
          "INTERNAL_ERROR",
          `IPC channel '${channel}' has no request schema. This build is inconsistent — if the development server is running, restart it.`,
        ),
      );
    }
    try {
      const parsed = schema.safeParse(request);
      if (!parsed.success) return failure(malformed(channel, parsed.error));
      return { ok: true, value: await handler(parsed.data, sender) };
    } catch (thrown) {
      const error = toAppError(thrown);
      logger.error("ipc", `handler '${channel}' failed`, { code: error.code, message: error.message });
      return failure(error, options.includeStack);
    }
  };
}

const failure = (error: AppError, includeStack = false): IpcResult => ({
  ok: false,
  error: error.toPayload({ includeStack }),
});

function malformed(channel: InvokeChannel, error: ZodError): AppError {
  const detail = error.issues.map((issue) => `${issue.path.join(".") || "(root)"}: ${issue.message}`).join("; ");
  const first = error.issues[0];
  const field = first?.path.join(".") || "(request)";
  logger.warn("ipc", `rejected a malformed request on '${channel}'`, { field, detail });
  return appError("VALIDATION_FAILED", `The request sent to '${channel}' was not the expected shape. ${detail}`, {
    field,
    constraint: first?.message ?? "invalid",
  });
}

interface RendererLine {
  readonly level: LogLevel;
  readonly scope: string | number;
  readonly message: string | number;
  readonly detail: LogDetail;
}

/** Each message from a page becomes at most one log line. */
function writeRendererLine(payload: unknown): void {
  const { level, scope, message, detail } = (payload ?? {}) as Partial<RendererLine>;
  if (!level || !LOG_LEVELS.includes(level)) return;
  logger[level](`renderer:${scope ?? "unknown"}`, String(message ?? ""), detail);
}
