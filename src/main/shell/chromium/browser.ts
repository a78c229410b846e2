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

export interface BrowserOptions {
  readonly program: string;
  /** The folder that the browser keeps everything in. */
  readonly profile: string;
  readonly isHeadless: boolean;
  /** What the desktop groups the windows under. */
  readonly appName: string;
  readonly debuggingPort?: number;
  /** The one host that the network is there for. */
  readonly reachableHost?: string;
  onRequest(event: Protocol.Events["Fetch.requestPaused"], send: Send): Promise<void>;
  /** The browser has ended without having been asked to, and all its pages with it. */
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
  /** Ends the browser once it has written what its pages have stored. */
  stop(): Promise<void>;
}

/** A page, as the protocol sees it. */
export interface Target {
  readonly id: string;
  readonly send: <C extends Command>(
    command: C,
    params?: Protocol.CommandParameters[C],
  ) => Promise<Protocol.CommandReturnValues[C]>;
  /** Commands to the browser about the page. */
  readonly sendToBrowser: Send;
  /** One listener, for the page's events and the browser's about it. */
  listen(listener: (event: ProtocolEvent) => void): void;
}

interface Opening {
  readonly resolve: (target: Target) => void;
  readonly reject: (error: Error) => void;
}
interface Running {
  readonly send: Send;
  readonly ended: Promise<BrowserEnd>;
  kill(): void;
}

/** How long a browser that a killed till left behind may take to let go of the profile. */
const PROFILE_WAIT_MS = 15_000;
const STOP_WAIT_MS = 5_000;

export function createBrowser(options: BrowserOptions): Browser {
  /** The windows that are on their way, by the address they open on. */
  const opening = new Map<string, Opening>();
  const listeners = new Map<string, (event: ProtocolEvent) => void>();
  const sessions = new Map<string, string>();
  let running: Promise<Running> | null = null;
  let version = "";
  let openedCount = 0;

  const start = () => (running ??= launch());

  async function launch(): Promise<Running> {
    const deadline = Date.now() + PROFILE_WAIT_MS;
    try {
      for (;;) {
        prepareProfile(options.profile);
        const browser = await launchOnce();
        if (typeof browser !== "string") return browser;
        if (Date.now() > deadline) throw new Error(`The browser does not start: ${browser}`);
        await pause(200);
      }
    } catch (error) {
      running = null;
      throw error;
    }
  }

  /** Returns the browser's output if it exited at once. */
  async function launchOnce(): Promise<Running | string> {
    const process = spawn(options.program, [...flagsOf(options), ...START_FLAGS, ...portFlag(options)], {
      stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
      env: environmentOf(options),
    });
    const [, , errors, input, output] = process.stdio as unknown as [null, null, Readable, Writable, Readable];
    let lastWords = "";
    errors.on("data", (text: Buffer) => (lastWords = `${lastWords}${text.toString()}`.slice(-500)));

    const connection = createConnection({ input, output }, (event) => hear(event, connection.send));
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
      await ended;
      return lastWords.trim() || "it ended at once";
    }
    version = answer.product;
    await Promise.all([
      send("Fetch.enable", { patterns: [{ urlPattern: "*" }] }),
      // Grants this one and refuses all others, to every page.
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
      const wasStopped = running === null;
      running = null;
      listeners.clear();
      sessions.clear();
      for (const window of opening.values()) window.reject(new Error("The browser has ended"));
      opening.clear();
      if (!wasStopped) options.onEnd(end);
    });
    return { send, ended, kill: () => void process.kill("SIGKILL") };
  }

  function hear(event: ProtocolEvent, send: Send): void {
    if (event.sessionId) {
      listeners.get(sessions.get(event.sessionId) ?? "")?.(event);
      return;
    }
    const tellPage = (target: string) => listeners.get(target)?.(event);
    const events: EventTable = {
      "Fetch.requestPaused": (request) => void options.onRequest(request, send),
      "Target.attachedToTarget": (attached) => attach(attached, send),
      "Target.targetCrashed": ({ targetId }) => tellPage(targetId),
      "Target.detachedFromTarget"({ sessionId }) {
        const target = sessions.get(sessionId) ?? "";
        tellPage(target);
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
      const { send } = await start();
      const url = `${BLANK_PAGE}?id=${++openedCount}&background=${encodeURIComponent(backgroundColor)}`;
      const target = new Promise<Target>((resolve, reject) => opening.set(url, { resolve, reject }));
      const opened = options.isHeadless
        ? send("Target.createTarget", { url, newWindow: true, width, height })
        : handOver(options, url);
      await Promise.all([target, opened]);
      return target;
    },
    async stop() {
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

/** A window without tabs and address bar can only be had from a second start, which leaves it to the first and ends. */
function handOver(options: BrowserOptions, url: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const process = spawn(options.program, [...flagsOf(options), `--app=${url}`], {
      stdio: "ignore",
      env: environmentOf(options),
    });
    process.on("error", reject);
    process.on("exit", (code) => (code === 0 ? resolve() : reject(new Error("The browser opened no window"))));
  });
}

/** Otherwise its crash reports go among those of the person's own browser. */
const environmentOf = ({ profile }: BrowserOptions) => ({ ...process.env, BREAKPAD_DUMP_LOCATION: profile });

const START_FLAGS = ["--remote-debugging-pipe", "--no-startup-window"];

const portFlag = ({ debuggingPort }: BrowserOptions) =>
  debuggingPort === undefined ? [] : [`--remote-debugging-port=${debuggingPort}`];

function flagsOf({ profile, isHeadless, appName, reachableHost }: BrowserOptions): readonly string[] {
  const isRoot = process.getuid?.() === 0;
  return [
    `--user-data-dir=${profile}`,
    `--class=${appName}`,
    // Requests of pages pass us before they get here. Sockets don't, and these two stop them.
    `--host-resolver-rules=MAP * ~NOTFOUND${reachableHost ? ` , EXCLUDE ${reachableHost}` : ""}`,
    "--webrtc-ip-handling-policy=disable_non_proxied_udp",
    "--disable-pinch",
    // The protocol compiles each of our messages as a script, and this cache would keep hundreds of megabytes of them.
    // And left to itself the heap grows to four times what it holds, which a restore fills with garbage.
    "--js-flags=--no-compilation-cache --heap-growing-percent=100",
    // A page that prints in the background must not be held back.
    "--disable-background-timer-throttling",
    "--disable-backgrounding-occluded-windows",
    "--disable-renderer-backgrounding",
    // Every window would start two processes for an address bar that nobody sees.
    "--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup",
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
