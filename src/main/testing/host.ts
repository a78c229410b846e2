import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { InvokeChannel, PushChannel } from "#bridge/channels.ts";
import type { AnswerOf, IpcResult, PushOf, RequestOf } from "#bridge/contract.ts";
import { createEndpoints } from "#main/config/endpoints.ts";
import { buildModeOf } from "#main/dev/build-mode.ts";
import { createHandlers } from "#main/ipc/handlers.ts";
import { setPushTarget } from "#main/ipc/push.ts";
import { registerIpcHandlers } from "#main/ipc/register.ts";
import { RENDERER_ENTRY, RENDERER_ORIGIN } from "#main/scheme/app-scheme.ts";
import { createServices } from "#main/services.ts";
import type { MessageSender, Shell, ShellMessages } from "#main/shell/shell.ts";
import { protectingShell } from "#main/testing/shell.ts";
import { toAppError } from "#shared/errors.ts";

/** The whole host without its windows; the test plays the page. Run one at a time, because they share the pushes. */
export function startTestHost(headOffice: string, folder = mkdtempSync(join(tmpdir(), "till-host-"))) {
  const handlers = new Map<string, Parameters<ShellMessages["handle"]>[1]>();
  const { app, ...protection } = protectingShell();
  const shell = {
    ...protection,
    app: { ...app, version: "1.0.0", isPackaged: false, programFolder: folder, folder: () => folder },
    messages: {
      handle: (channel, handler) => void handlers.set(channel, handler),
      removeHandler: (channel) => void handlers.delete(channel),
      listen: () => {},
      removeListeners: () => {},
    } satisfies ShellMessages,
    dialogs: {},
  } as unknown as Shell;

  const pushes: { [C in PushChannel]: { readonly channel: C; readonly payload: PushOf<C> } }[PushChannel][] = [];
  const page = {
    isDestroyed: () => false,
    send: (channel: string, payload: unknown) => pushes.push(structuredClone({ channel, payload }) as never),
  };
  const window = { page, isDestroyed: () => false } as unknown as MessageSender["window"];
  setPushTarget(window);

  const mode = buildModeOf(shell, undefined, { KORVANEST_DEV_SERVER_ORIGIN: headOffice });
  const services = createServices({ shell, mode, endpoints: createEndpoints(mode) });
  registerIpcHandlers(shell, createHandlers(shell, services), { origins: [RENDERER_ORIGIN], includeStack: true });
  const sender = { frameUrl: RENDERER_ENTRY, page, window } as unknown as MessageSender;

  return {
    services,
    folder,
    /** In order of arrival. */
    pushes,
    async invoke<C extends InvokeChannel>(channel: C, request?: RequestOf<C>): Promise<AnswerOf<C>> {
      const answer = (await handlers.get(channel)?.(sender, structuredClone(request))) as IpcResult<AnswerOf<C>>;
      if (answer.ok) return answer.value;
      throw toAppError(answer.error);
    },
    stop(): void {
      services.sync.stopSync();
      setPushTarget(null);
    },
  };
}
