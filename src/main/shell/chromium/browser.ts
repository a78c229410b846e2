import { spawn } from "node:child_process";
import type { Readable, Writable } from "node:stream";
import { setTimeout as pause } from "node:timers/promises";
import { BLANK_PAGE } from "#main/shell/chromium/addresses.ts";
import {
  createConnection,
  handleEvent,
  type Command,
  type EventTable,
  type Protocol,
  type ProtocolEvent,
  type Send,
} from "#main/shell/chromium/connection.ts";
import { prepareProfile } from "#main/shell/chromium/profile.ts";
import type { WindowOptions } from "#main/shell/shell.ts";

interface BrowserOptions {
  readonly program: string;
  /** The folder that the browser keeps everything in. */
  readonly profile: string;
  readonly isHeadless: boolean;
  /** The name under which the desktop groups the windows. */
  readonly appName: string;
  readonly debuggingPort?: number;
  /** The only host that the browser may reach over the network. */
  readonly reachableHost?: string;
  onRequest(event: Protocol.Events["Fetch.requestPaused"], send: Send): Promise<void>;
  /** Called when the browser has exited unexpectedly, with all its pages. */
  onEnd(end: BrowserEnd): void;
}
export interface BrowserEnd {
  readonly exitCode: number | null;
  readonly signal: NodeJS.Signals | null;
}

export interface Browser {
  readonly isHeadless: boolean;
  version(): string;
  start(): Promise<void>;
  /** Opens a window on an empty page, which is paused until the target is told to run. */
  openWindow(window: Pick<WindowOptions, "width" | "height" | "backgroundColor">): Promise<Target>;
  /** Stops the browser after it has flushed its pages' storage. It does not start again. */
  stop(): Promise<void>;
}

/** A page, as the protocol sees it. */
export interface Target {
  readonly id: string;
  readonly send: <C extends Command>(
    command: C,
    params?: Protocol.CommandParameters[C],
  ) => Promise<Protocol.CommandReturnValues[C]>;
  /** Sends a browser-level command about this page. */
  readonly sendToBrowser: Send;
  /** Sets the one listener for the page's events and for browser-level events about it. */
  listen(listener: (event: ProtocolEvent) => void): void;
}

interface PendingWindow {
  readonly resolve: (target: Target) => void;
  readonly reject: (error: Error) => void;
}
interface RunningBrowser {
  readonly send: Send;
  readonly ended: Promise<BrowserEnd>;
  kill(): void;
}

/** How long to wait for a browser left behind by a killed till to release the profile. */
const PROFILE_WAIT_MS = 15_000;
const STOP_WAIT_MS = 5_000;

export function createBrowser(options: BrowserOptions): Browser {
  /** The windows that are being opened, keyed by their initial address. */
  const opening = new Map<string, PendingWindow>();
  const listeners = new Map<string, (event: ProtocolEvent) => void>();
  const sessions = new Map<string, string>();
  let running: Promise<RunningBrowser> | null = null;
  let isStopped = false;
  let version = "";
  let openedCount = 0;

  const start = () => (running ??= launch());

  async function launch(): Promise<RunningBrowser> {
    // Not the time of day, which head office may correct meanwhile.
    const deadline = performance.now() + PROFILE_WAIT_MS;
    const mayStart = () => !isStopped && performance.now() < deadline;
    let reason = "the till is ending";
    try {
      while (mayStart()) {
        prepareProfile(options.profile);
        const browser = await launchOnce();
        if (typeof browser !== "string") return browser;
        reason = browser;
        await pause(200);
      }
      throw new Error(reason);
    } catch (error) {
      running = null;
      throw error;
    }
  }

  /** Returns the reason if it exited at once. */
  async function launchOnce(): Promise<RunningBrowser | string> {
    const process = spawn(options.program, [...flagsOf(options), ...START_FLAGS, ...portFlag(options)], {
      stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
      env: environmentOf(options),
      // In a process group of its own. Otherwise Ctrl+C in the terminal would end it before the till has saved its work.
      detached: true,
    });
    const [, , errors, input, output] = process.stdio as unknown as [null, null, Readable, Writable, Readable];
    let lastWords = "";
    errors.on("data", (text: Buffer) => (lastWords = `${lastWords}${text.toString()}`.slice(-500)));

    const connection = createConnection({ input, output }, (event) => onProtocolEvent(event, connection.send));
    const { send } = connection;
    const ended = new Promise<BrowserEnd>((resolve, reject) => {
      process.on("error", reject);
      process.on("exit", (exitCode, signal) => resolve({ exitCode, signal }));
    });
    ended.then(
      () => connection.close("the browser has ended"),
      () => connection.close("the browser could not be started"),
    );

    const answer = await send("Browser.getVersion").catch(() => null);
    if (!answer) {
      const { exitCode } = await ended;
      // It hands over to a browser that uses the profile already, and reports success.
      if (exitCode === 0) return "an earlier window of this till is still open, and must be closed first";
      return `the browser ended at once: ${lastWords.trim()}`;
    }
    version = answer.product;
    await Promise.all([
      send("Fetch.enable", { patterns: [{ urlPattern: "*" }] }),
      // Grants this permission to every page, and denies all others.
      send("Browser.grantPermissions", { permissions: ["durableStorage"] }),
      send("Target.setDiscoverTargets", { discover: true }),
      send("Target.setAutoAttach", {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: "page" }, { exclude: true }],
      }),
    ]);
    void ended.then((end) => {
      running = null;
      listeners.clear();
      sessions.clear();
      for (const window of opening.values()) window.reject(new Error("The browser has ended"));
      opening.clear();
      if (!isStopped) options.onEnd(end);
    });
    return { send, ended, kill: () => void process.kill("SIGKILL") };
  }

  function onProtocolEvent(event: ProtocolEvent, send: Send): void {
    if (event.sessionId) {
      listeners.get(sessions.get(event.sessionId) ?? "")?.(event);
      return;
    }
    const forwardToPage = (target: string) => listeners.get(target)?.(event);
    const events: EventTable = {
      "Fetch.requestPaused": (request) => void options.onRequest(request, send),
      "Target.attachedToTarget": (attached) => attach(attached, send),
      "Target.targetCrashed": ({ targetId }) => forwardToPage(targetId),
      "Target.detachedFromTarget"({ sessionId }) {
        const target = sessions.get(sessionId) ?? "";
        forwardToPage(target);
        listeners.delete(target);
        sessions.delete(sessionId);
      },
    };
    handleEvent(events, event);
  }

  function attach({ sessionId, targetInfo }: Protocol.Events["Target.attachedToTarget"], send: Send): void {
    const { targetId: id, url } = targetInfo;
    const window = opening.get(url);
    opening.delete(url);
    if (!window) {
      // A window that the browser opened by itself, or for a page. Developer tools are the exception.
      if (url.startsWith("devtools:")) void send("Runtime.runIfWaitingForDebugger", {}, sessionId).catch(() => {});
      else void send("Target.closeTarget", { targetId: id }).catch(() => {});
      return;
    }
    sessions.set(sessionId, id);
    window.resolve({
      id,
      send: (command, params) => send(command, params, sessionId),
      sendToBrowser: send,
      listen: (listener) => listeners.set(id, listener),
    });
  }

  return {
    isHeadless: options.isHeadless,
    version: () => version,
    async start() {
      await start();
    },
    async openWindow({ width, height, backgroundColor }) {
      const { send, ended } = await start();
      const url = `${BLANK_PAGE}?id=${++openedCount}&background=${encodeURIComponent(backgroundColor)}`;
      const target = new Promise<Target>((resolve, reject) => opening.set(url, { resolve, reject }));
      const opened = options.isHeadless
        ? send("Target.createTarget", { url, newWindow: true, width, height })
        : handOver(options, url, ended);
      await Promise.all([target, opened]);
      return target;
    },
    async stop() {
      isStopped = true;
      const browser = await running?.catch(() => null);
      running = null;
      if (!browser) return;
      browser.send("Browser.close").catch(() => {});
      await Promise.race([browser.ended, pause(STOP_WAIT_MS, null, { ref: false })]);
      browser.kill();
      await browser.ended;
    },
  };
}

/**
 * The only way to get a window without tabs and address bar is to start the browser again with `--app`. That process
 * passes the request to the running browser and exits. If that one has ended meanwhile, it would become a browser of its
 * own, with a window that nobody drives.
 */
function handOver(options: BrowserOptions, url: string, ended: RunningBrowser["ended"]): Promise<void> {
  return new Promise((resolve, reject) => {
    const process = spawn(options.program, [...flagsOf(options), `--app=${url}`], {
      stdio: "ignore",
      env: environmentOf(options),
    });
    void ended.then(() => process.kill("SIGKILL"));
    process.on("error", reject);
    process.on("exit", (code) => (code === 0 ? resolve() : reject(new Error("The browser opened no window"))));
  });
}

/** Keeps crash reports out of the user's own browser profile. */
const environmentOf = ({ profile }: BrowserOptions) => ({ ...process.env, BREAKPAD_DUMP_LOCATION: profile });

const START_FLAGS = ["--remote-debugging-pipe", "--no-startup-window"];

const portFlag = ({ debuggingPort }: BrowserOptions) =>
  debuggingPort === undefined ? [] : [`--remote-debugging-port=${debuggingPort}`];

function flagsOf({ profile, isHeadless, appName, reachableHost }: BrowserOptions): readonly string[] {
  const isRoot = process.getuid?.() === 0;
  return [
    `--user-data-dir=${profile}`,
    `--class=${appName}`,
    // We intercept the pages' requests, but not their sockets. These two flags block sockets.
    `--host-resolver-rules=MAP * ~NOTFOUND${reachableHost ? ` , EXCLUDE ${reachableHost}` : ""}`,
    "--webrtc-ip-handling-policy=disable_non_proxied_udp",
    "--disable-pinch",
    // The protocol compiles each of our messages as a script, and the compilation cache would keep hundreds of
    // megabytes of them. By default the heap also grows to four times its live size, which a backup or a restore
    // fills with garbage. And while the protocol listens, the first `Error` made in a file parses that file again to
    // find its line numbers, unless they are kept from the start.
    "--js-flags=--no-compilation-cache --heap-growing-percent=50 --no-enable-lazy-source-positions",
    // A page that prints in the background must not be throttled.
    "--disable-background-timer-throttling",
    "--disable-backgrounding-occluded-windows",
    "--disable-renderer-backgrounding",
    // Otherwise every window starts two processes for an address bar that is never shown, and a finger that moves to
    // the right goes back to the screen before.
    "--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup,OverscrollHistoryNavigation",
    "--disable-background-networking",
    "--disable-component-update",
    "--disable-extensions",
    "--disable-sync",
    "--hide-crash-restore-bubble",
    "--no-default-browser-check",
    "--no-first-run",
    "--password-store=basic",
    ...(isHeadless ? ["--headless=new"] : []),
    // The browser's sandbox cannot be set up by root.
    ...(isRoot ? ["--no-sandbox", "--test-type"] : []),
  ];
}
