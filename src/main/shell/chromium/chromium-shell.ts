import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { BLANK_PAGE, toHost } from "#main/shell/chromium/addresses.ts";
import { createApp } from "#main/shell/chromium/app.ts";
import { createBrowser, type Browser, type BrowserEnd } from "#main/shell/chromium/browser.ts";
import { openFolder, openOnDesktop } from "#main/shell/chromium/desktop.ts";
import {
  refuseDialog,
  showWithZenity,
  createDialogs,
  type ShowDialog,
  type DialogOptions,
} from "#main/shell/chromium/dialogs.ts";
import { findBrowser, hasScreen } from "#main/shell/chromium/find-browser.ts";
import { createMessages } from "#main/shell/chromium/messages.ts";
import { createPage } from "#main/shell/chromium/page.ts";
import { createPrinting } from "#main/shell/chromium/printing.ts";
import { MAIN_PROFILE } from "#main/shell/chromium/profile.ts";
import { createRequestHandler } from "#main/shell/chromium/requests.ts";
import { createScheme } from "#main/shell/chromium/scheme.ts";
import { createWindow, type ChromiumWindow } from "#main/shell/chromium/window.ts";
import { BINDING } from "#main/shell/chromium/wire.ts";
import { createKeyFileSecrets } from "#main/shell/key-file-secrets.ts";
import type { GuardedPage, Shell } from "#main/shell/shell.ts";
import { currentTime } from "#shared/utils/current-time.ts";

export interface ChromiumShellOptions {
  readonly version: string;
  readonly isPackaged: boolean;
  readonly programFolder: string;
  /** The application's name until `setIdentity` gives it another. */
  readonly name?: string;
  /** The browser's executable. By default the usual locations are searched. */
  readonly browser?: string;
  /** By default true when there is no screen. */
  readonly headless?: boolean;
  readonly appData?: string;
  /** Lets tests connect to the browser's protocol alongside the host. */
  readonly debuggingPort?: number;
  readonly devServerUrl?: string;
  /** The bundled page-side script. By default `preload-chromium.js` in the program's folder. */
  readonly preload?: string;
  /** Replaces the user in dialogs, for tests. */
  readonly showDialog?: ShowDialog;
  /** Has the program started again when this process ends. By default the process starts it. */
  readonly restart?: () => void;
  /** Ends the process. */
  readonly exit?: () => void;
}

/** A browser that crashes this often within this time is not restarted again. */
const [MOST_ENDS, ENDS_WITHIN_MS] = [3, 60_000];

export async function createChromiumShell(options: ChromiumShellOptions): Promise<Shell> {
  const preload = await readPreload(options.preload ?? join(options.programFolder, "preload-chromium.js"));
  const isHeadless = options.headless ?? !hasScreen();
  const person: DialogOptions = {
    ask: options.showDialog ?? (isHeadless ? refuseDialog : showWithZenity),
    targetOf: (page) => [...windows].find((window) => window.page === page)?.page.target() ?? null,
  };
  const devServer = options.devServerUrl && !options.isPackaged ? new URL(options.devServerUrl) : null;

  const windows = new Set<ChromiumWindow>();
  const headers = new Map<string, string>();
  const pageListeners: ((page: GuardedPage) => void)[] = [];
  const permissionListeners: ((permission: string) => void)[] = [];
  const ends: number[] = [];
  let shortcuts: readonly string[] = [];
  let lastPage = 0;

  const scheme = createScheme();
  const messages = createMessages();
  const app = createApp({
    ...options,
    name: options.name ?? "Korvanest POS",
    appData: options.appData,
    start: () => mainBrowser().start(),
    async stop() {
      await Promise.all([...browsers.values()].map((browser) => browser.stop()));
    },
    restart: options.restart,
    exit: options.exit ?? (() => process.exit()),
    hasWindow: () => windows.size > 0,
  });

  const onRequest = createRequestHandler({
    headers,
    devOrigin: devServer?.origin ?? null,
    pageOf: (frame) => windowOf(frame)?.page ?? null,
    answer,
  });
  const windowOf = (frame: string) => [...windows].find(({ page }) => page.target()?.id === frame);

  async function answer(url: string, frame: string): Promise<Response> {
    if (url.startsWith(toHost(BLANK_PAGE))) {
      return blankPage(app.name(), new URL(url).searchParams.get("background") ?? "");
    }
    // The browser requests this for every page that declares no icon, and uses it as the window's icon.
    if (url.endsWith("//-/favicon.ico")) {
      const icon = windowOf(frame)?.options.icon;
      const file = icon ? await scheme.fileResponse(icon) : undefined;
      // A 404 would be logged as an error of the page, which never asked for it.
      return file?.ok ? file : new Response(null, { status: 204 });
    }
    return scheme.answer(url);
  }

  // Only a headless browser can lay out a page invisibly for printing. So when the main browser is on a screen, a
  // second, headless one starts with the first print window.
  const browsers = new Map<string, Browser>();
  const mainBrowser = () => browserOf(MAIN_PROFILE, isHeadless);
  const printBrowser = () => (isHeadless ? mainBrowser() : browserOf("printing", true));

  function browserOf(folder: string, isHeadless: boolean): Browser {
    const known = browsers.get(folder);
    if (known) return known;
    const program = options.browser ?? findBrowser();
    if (!program) throw new Error("The till needs Chromium, Chrome or Edge, and none of them is installed");
    const browser = createBrowser({
      program,
      profile: join(app.folder("userData"), folder),
      isHeadless,
      appName: app.name(),
      ...(options.debuggingPort === undefined || folder !== MAIN_PROFILE
        ? {}
        : { debuggingPort: options.debuggingPort }),
      ...(devServer ? { reachableHost: devServer.hostname } : {}),
      onRequest,
      onEnd: (end) => restart(browser, end),
    });
    browsers.set(folder, browser);
    return browser;
  }

  function restart(browser: Browser, end: BrowserEnd): void {
    const now = currentTime();
    ends.push(now);
    const keepsCrashing = ends.filter((time) => now - time < ENDS_WITHIN_MS).length > MOST_ENDS;
    for (const window of [...windows].filter((window) => window.browser === browser)) {
      // The user or the system closed the browser.
      if (end.exitCode === 0) window.close();
      else window.lose(end, !keepsCrashing);
    }
  }

  return {
    platform: {
      name: "chromium",
      get version() {
        return browsers.get(MAIN_PROFILE)?.version() ?? "";
      },
    },
    app,
    scheme,
    policy: {
      setResponseHeader: (name, value) => void headers.set(name.toLowerCase(), value),
      // The browser denies them from the start; see `browser.ts`.
      denyPermissions: (onRequest) => void permissionListeners.push(onRequest),
      onPageCreated: (listener) => void pageListeners.push(listener),
    },
    messages,
    dialogs: createDialogs(person),
    printing: createPrinting(person),
    secrets: createKeyFileSecrets({ ...options, keyFile: () => join(app.folder("userData"), "secrets.key") }),
    createWindow(wanted) {
      const page = createPage({
        id: ++lastPage,
        preload,
        messages,
        window: () => window,
        settings: () => ({ title: window.title(), shortcuts }),
        onPermission: (name) => permissionListeners.forEach((listener) => listener(name)),
        onQuit: () => app.quit(),
      });
      for (const listener of pageListeners) listener(page);
      const window = createWindow(wanted, wanted.purpose === "print" ? printBrowser() : mainBrowser(), page);
      windows.add(window);
      window.onClosed(() => {
        windows.delete(window);
        if (windows.size === 0 && !app.isQuitting()) app.emit("window-all-closed");
      });
      return window;
    },
    windows: () => [...windows],
    setMenu(menus) {
      shortcuts = menus.flatMap(({ items, disabled = [] }) =>
        items.filter((item) => !disabled.some((role) => role === item)),
      );
      for (const { page } of windows) page.sendSettings();
    },
    openExternal: openOnDesktop,
    openFolder,
  };
}

/** Returns the script, wrapped so that it notifies the host if it throws. */
async function readPreload(path: string): Promise<string> {
  const text = await readFile(path, "utf8");
  const failure = `{ type: "failed", path: ${JSON.stringify(path)}, message: String(error) }`;
  return `{ const tell = globalThis.${BINDING}; try { ${text}\n } catch (error) { tell(JSON.stringify(${failure})); } }`;
}

const blankPage = (title: string, background: string) =>
  new Response(`<!doctype html><title>${title}</title><body bgcolor="${background}">`, {
    headers: { "Content-Type": "text/html; charset=utf-8" },
  });
