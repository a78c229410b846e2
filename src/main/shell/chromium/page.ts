import { EventEmitter } from "node:events";
import { BLANK_PAGE, toBrowser, toHost } from "#main/shell/chromium/addresses.ts";
import type { Target } from "#main/shell/chromium/browser.ts";
import {
  handleEvent,
  type Command,
  type EventTable,
  type Protocol,
  type ProtocolEvent,
} from "#main/shell/chromium/connection.ts";
import { CONSOLE_EVENTS } from "#main/shell/chromium/console.ts";
import type { Messages } from "#main/shell/chromium/messages.ts";
import { createPageMessages, type Notice, type PageMessages } from "#main/shell/chromium/page-messages.ts";
import { BINDING, type ToPage } from "#main/shell/chromium/wire.ts";
import type { GuardedPage, PageEvents, ShellPage, ShellWindow } from "#main/shell/shell.ts";

interface PageOptions {
  readonly id: number;
  /** The script that runs before the page's own. */
  readonly preload: string;
  readonly messages: Messages;
  window(): ShellWindow;
  settings(): Omit<Extract<ToPage, { type: "settings" }>, "type">;
  onPermission(name: string): void;
  onQuit(): void;
}

/** A page, with the extra members that its window and the request interception need. */
export interface ChromiumPage extends ShellPage, GuardedPage {
  readonly transfers: PageMessages["transfers"];
  /** Attaches the page to a paused target, and loads its last address if it had one. */
  attach(target: Target): Promise<void>;
  target(): Target | null;
  /** Whether the page may navigate to an address, given in the browser's form. */
  mayNavigate(url: string): boolean;
  isHidden(): boolean;
  sendSettings(): void;
  emitGone(detail: PageEvents["gone"]): void;
  close(): void;
  oncePainted(listener: () => void): void;
  /** The browser closed the page, or the person did. */
  onceClosed(listener: () => void): void;
}

export function createPage(options: PageOptions): ChromiumPage {
  const notices = new EventEmitter();
  const lifecycle = new EventEmitter<{ painted: []; closed: []; settled: [] }>();
  const navigationGuards: ((url: string) => boolean)[] = [];
  const windowListeners: ((url: string) => void)[] = [];
  /** The addresses of the live frames, in the browser's form. */
  const frames = new Map<string, string>();
  let target: Target | null = null;
  /** The current or pending address, in the host's form. It is loaded again after a browser restart. */
  let address: string | null = null;
  /** The navigation that the host itself requested. */
  let expected: string | null = null;
  /** The window's initial blank document. The page cannot navigate until that has loaded. */
  let blankDocument: string | null = null;
  let isHidden = false;
  let isClosed = false;

  const emit = <E extends keyof PageEvents>(event: E, detail: PageEvents[E]) => notices.emit(event, detail);
  const isTop = (frame: string) => frame === target?.id;

  function sendAndForget<C extends Command>(command: C, params?: Protocol.CommandParameters[C]): void {
    // A closed page needs no message.
    target?.send(command, params).catch(() => {});
  }

  async function navigate(url: string): Promise<void> {
    expected = withoutFragment(toBrowser(url));
    // There is no response if the page is gone. Closing or reopening it then settles the load.
    const answer = await target?.send("Page.navigate", { url: toBrowser(url) }).catch(() => null);
    if (answer?.errorText) emitLoadFailure(answer.errorText.replace("net::", ""), url);
  }

  function emitLoadFailure(errorDescription: string, url: string): void {
    emit("load-failed", { errorCode: ERROR_CODES[errorDescription] ?? -2, errorDescription, url });
    lifecycle.emit("settled");
  }

  const messages = createPageMessages({
    messages: options.messages,
    target: () => target,
    addressOf: (frame) => toHost(frames.get(frame) ?? "") || null,
    sender: () => ({ page, window: options.window() }),
    onNotice,
  });

  function onNotice(notice: Notice): void {
    switch (notice.type) {
      case "started":
        isHidden = false;
        page.sendSettings();
        break;
      case "failed":
        emit("bridge-failed", { path: notice.path, message: notice.message });
        break;
      case "hidden":
        isHidden = notice.isHidden;
        break;
      case "refused-navigation":
        page.mayNavigate(notice.url);
        break;
      case "refused-window":
        refuseWindow(notice.url);
        break;
      case "permission":
        options.onPermission(notice.name);
        break;
      case "quit":
        options.onQuit();
    }
  }

  const refuseWindow = (url: string) => windowListeners.forEach((listener) => listener(toHost(url)));

  const events: EventTable = {
    "Page.frameNavigated"({ frame: { id, url, urlFragment = "", unreachableUrl } }) {
      if (!unreachableUrl) remember(id, url + urlFragment);
    },
    "Page.navigatedWithinDocument": ({ frameId, url }) => remember(frameId, url),
    "Page.frameDetached": ({ frameId }) => void frames.delete(frameId),
    "Page.javascriptDialogOpening"({ type }) {
      if (type !== "beforeunload") return;
      // A page with typed work objects to being closed. A document that the host replaces itself has no say.
      const isReplaced = expected !== null;
      sendAndForget("Page.handleJavaScriptDialog", { accept: isReplaced });
      if (!isReplaced) options.onQuit();
    },
    "Page.windowOpen": ({ url }) => refuseWindow(url),
    "Page.lifecycleEvent"(step) {
      if (isTop(step.frameId)) follow(step);
    },
    "Target.targetCrashed"({ status, errorCode }) {
      emit("gone", { reason: status, exitCode: errorCode });
      lifecycle.emit("settled");
    },
    "Target.detachedFromTarget": () => void lifecycle.emit("closed"),
  };

  function onProtocolEvent(event: ProtocolEvent): void {
    handleEvent(messages.events, event);
    handleEvent(events, event);
    const entry = handleEvent(CONSOLE_EVENTS, event);
    if (entry === undefined) return;
    // The browser keeps what an entry mentions until it is released, such as each password form that it warns about.
    sendAndForget("Runtime.releaseObjectGroup", { objectGroup: "console" });
    if (entry) emit("console", entry);
  }

  function remember(frame: string, url: string): void {
    frames.set(frame, url);
    if (isTop(frame) && !url.startsWith(BLANK_PAGE)) address = toHost(url);
  }

  /** The window opens before we listen, but the browser replays lifecycle events to a late listener. */
  function follow({ name, loaderId }: Protocol.Events["Page.lifecycleEvent"]): void {
    if (blankDocument === null) {
      if (name !== "load") return;
      blankDocument = loaderId;
      if (address !== null) void navigate(address);
    } else if (loaderId !== blankDocument) {
      if (name === "firstPaint") lifecycle.emit("painted");
      if (name === "load") {
        // The browser refuses this before the page has loaded.
        sendAndForget("Page.resetNavigationHistory");
        lifecycle.emit("settled");
      }
    }
  }

  const page: ChromiumPage = {
    id: options.id,
    transfers: messages.transfers,
    target: () => target,
    async attach(next) {
      target = next;
      blankDocument = null;
      frames.clear();
      next.listen(onProtocolEvent);
      await Promise.all([
        next.send("Page.enable"),
        next.send("Page.setLifecycleEventsEnabled", { enabled: true }),
        next.send("Runtime.enable"),
        next.send("Log.enable"),
        next.send("Runtime.addBinding", { name: BINDING }),
        next.send("Page.addScriptToEvaluateOnNewDocument", { source: options.preload }),
      ]);
      await next.send("Runtime.runIfWaitingForDebugger");
    },

    async load(url) {
      address = url;
      const settled = new Promise<void>((resolve) => lifecycle.once("settled", resolve));
      if (blankDocument !== null) void navigate(url);
      if (!isClosed) await settled;
    },
    reload() {
      expected = withoutFragment(toBrowser(address ?? ""));
      sendAndForget("Page.reload", { ignoreCache: true });
    },
    send: (channel, payload) => messages.push(channel, payload),
    // Nothing to do: the browser has no pinch zoom, and the page's guards block zooming by wheel and keys.
    lockZoom() {},
    openDevTools() {
      if (target) target.sendToBrowser("Target.openDevTools", { targetId: target.id }).catch(() => {});
    },
    closeDevTools() {
      if (target) closeDevToolsWindows(target).catch(() => {});
    },
    on: (event, listener) => void notices.on(event, listener),
    isDestroyed: () => isClosed,

    guardNavigation: (mayNavigate) => void navigationGuards.push(mayNavigate),
    refuseNewWindows: (onRequest) => void windowListeners.push(onRequest),
    // A browser page has no `<webview>` element.
    refuseEmbeddedViews() {},
    mayNavigate(url) {
      const isExpected = url === expected || url.startsWith(BLANK_PAGE);
      expected = null;
      return isExpected || navigationGuards.every((guard) => guard(toHost(url)));
    },

    isHidden: () => isHidden,
    sendSettings: () => messages.send({ type: "settings", ...options.settings() }),
    emitGone: (detail) => void emit("gone", detail),
    close() {
      isClosed = true;
      lifecycle.emit("settled");
    },
    oncePainted: (listener) => void lifecycle.once("painted", listener),
    onceClosed: (listener) => void lifecycle.once("closed", listener),
  };
  return page;
}

/** Closes all of them: the browser does not say which page a tools window inspects. */
async function closeDevToolsWindows(target: Target): Promise<void> {
  const { targetInfos } = await target.sendToBrowser("Target.getTargets", {});
  for (const { url, targetId } of targetInfos) {
    if (url.startsWith("devtools:")) await target.sendToBrowser("Target.closeTarget", { targetId });
  }
}

const withoutFragment = (url: string) => (URL.canParse(url) ? new URL(url).href.replace(/#.*/, "") : url);

/** The browser reports only the names. */
const ERROR_CODES: Readonly<Record<string, number>> = {
  ERR_FAILED: -2,
  ERR_ABORTED: -3,
  ERR_BLOCKED_BY_CLIENT: -20,
  ERR_CONNECTION_RESET: -101,
  ERR_CONNECTION_REFUSED: -102,
  ERR_NAME_NOT_RESOLVED: -105,
  ERR_INVALID_URL: -300,
};
