import { join } from "node:path";
import { pathToFileURL } from "node:url";
import type * as Electron from "electron";
import { createElectronPage, guardPage } from "#main/shell/electron/page.ts";
import { createElectronPrinting } from "#main/shell/electron/printing.ts";
import { createQuitHold } from "#main/shell/electron/quit-hold.ts";
import { createElectronWindow } from "#main/shell/electron/window.ts";
import type { MessageSender, Shell, ShellPage, ShellSecrets, ShellUpdater, ShellWindow } from "#main/shell/shell.ts";

interface ElectronShellOptions {
  /** Electron's module. It exists only inside a running Electron, so it is passed in and never imported here. */
  readonly electron: typeof Electron;
  readonly programFolder: string;
  /** The bundled page-side script. By default `preload-electron.cjs` in the program's folder. */
  readonly preload?: string;
  readonly updater?: ShellUpdater;
  /** Replaces the operating system's protection of secrets. */
  readonly secrets?: ShellSecrets;
}

/**
 * Without the first, the browser may clear the pages' database when the disk is full. Without the second, a Copy button
 * cannot write to the clipboard; reading it stays refused.
 */
const GRANTED_PERMISSIONS: ReadonlySet<string> = new Set(["persistent-storage", "clipboard-sanitized-write"]);

/** Unlike Node's fetch, Electron's would keep responses in the browser's disk cache and answer from it. */
const NO_CACHE = { cache: "no-store" } as const;

export function createElectronShell(options: ElectronShellOptions): Shell {
  const { app, BrowserWindow, dialog, ipcMain, Menu, net, protocol, safeStorage, screen, session, shell } =
    options.electron;
  const preload = options.preload ?? join(options.programFolder, "preload-electron.cjs");
  const quitHold = createQuitHold(app);
  const headers = new Map<string, string>();
  const pages = new WeakMap<object, ShellPage>();
  const windows = new WeakMap<object, ShellWindow>();

  const pageOf = (contents: Electron.WebContents): ShellPage => {
    const page = pages.get(contents) ?? createElectronPage(contents);
    pages.set(contents, page);
    return page;
  };
  const senderOf = ({ sender, senderFrame }: Electron.IpcMainEvent | Electron.IpcMainInvokeEvent): MessageSender => {
    const window = BrowserWindow.fromWebContents(sender);
    return {
      frameUrl: senderFrame?.url ?? null,
      page: pageOf(sender),
      window: (window && windows.get(window)) ?? null,
    };
  };
  const nativeWindow = (window: ShellWindow | null) =>
    BrowserWindow.getAllWindows().find((known) => windows.get(known) === window);
  const openDialog = async (window: ShellWindow | null, wanted: Electron.OpenDialogOptions) => {
    const parent = nativeWindow(window);
    const { filePaths } = await (parent ? dialog.showOpenDialog(parent, wanted) : dialog.showOpenDialog(wanted));
    return filePaths[0] ?? null;
  };

  return {
    platform: { name: "electron", version: process.versions["electron"] ?? "" },
    ...(options.updater ? { updater: options.updater } : {}),
    app: {
      version: app.getVersion(),
      isPackaged: app.isPackaged,
      programFolder: options.programFolder,
      name: () => app.getName(),
      setIdentity({ name, userData, appUserModelId }) {
        app.setName(name);
        app.setPath("userData", userData);
        app.setPath("sessionData", userData);
        app.setAppLogsPath(join(userData, "logs"));
        if (process.platform === "win32") app.setAppUserModelId(appUserModelId);
      },
      folder: (name) => app.getPath(name),
      enableSandbox: () => app.enableSandbox(),
      requestSingleInstanceLock: async () => app.requestSingleInstanceLock(),
      whenReady: () => app.whenReady(),
      quit: () => app.quit(),
      beforeQuit: quitHold.beforeQuit,
      relaunch: () => app.relaunch(),
      // The event names are Electron's. The cast is needed because its overloads accept one name at a time.
      on: (event, listener) => void app.on(event as "will-quit", () => listener()),
    },
    scheme: {
      register: (scheme, privileges) => protocol.registerSchemesAsPrivileged([{ scheme, privileges }]),
      handle: (scheme, answer) =>
        protocol.handle(scheme, async ({ url }) => {
          const response = await answer({ url });
          const known = new Headers(response.headers);
          for (const [name, value] of headers) known.set(name, value);
          const { status, statusText } = response;
          return new Response(response.body, { status, statusText, headers: known });
        }),
      // Electron's fetch rejects for a missing file.
      fileResponse: (file) =>
        net.fetch(pathToFileURL(file).href).catch(() => new Response("Not Found", { status: 404 })),
    },
    policy: {
      setResponseHeader(name, value) {
        headers.set(name.toLowerCase(), value);
        session.defaultSession.webRequest.onHeadersReceived(({ responseHeaders = {} }, answer) => {
          const others = Object.entries(responseHeaders).filter(([known]) => !headers.has(known.toLowerCase()));
          answer({ responseHeaders: Object.fromEntries([...others, ...headers]) });
        });
      },
      denyPermissions(onRequest) {
        const { defaultSession } = session;
        defaultSession.setPermissionCheckHandler((_, permission) => GRANTED_PERMISSIONS.has(permission));
        defaultSession.setPermissionRequestHandler((_, permission, answer) => {
          const isGranted = GRANTED_PERMISSIONS.has(permission);
          if (!isGranted) onRequest(permission);
          answer(isGranted);
        });
      },
      onPageCreated: (listener) => void app.on("web-contents-created", (_, contents) => listener(guardPage(contents))),
    },
    messages: {
      handle: (channel, handler) =>
        ipcMain.handle(channel, (event, request: unknown) => handler(senderOf(event), request)),
      removeHandler: (channel) => ipcMain.removeHandler(channel),
      listen: (channel, listener) =>
        void ipcMain.on(channel, (event, payload: unknown) => listener(senderOf(event), payload)),
      removeListeners: (channel) => void ipcMain.removeAllListeners(channel),
    },
    dialogs: {
      chooseFolder: (window, { title, startIn, create }) =>
        openDialog(window, {
          ...(title === undefined ? {} : { title }),
          ...(startIn === undefined ? {} : { defaultPath: startIn }),
          properties: ["openDirectory", ...(create ? (["createDirectory"] as const) : [])],
        }),
      chooseFile: (window, { title, startIn, filters }) =>
        openDialog(window, {
          ...(title === undefined ? {} : { title }),
          ...(startIn === undefined ? {} : { defaultPath: startIn }),
          filters: filters.map(({ name, extensions }) => ({ name, extensions: [...extensions] })),
          properties: ["openFile"],
        }),
      async saveFile(window, { title, defaultPath, filters }) {
        const wanted: Electron.SaveDialogOptions = {
          ...(title === undefined ? {} : { title }),
          defaultPath,
          filters: filters.map(({ name, extensions }) => ({ name, extensions: [...extensions] })),
          // Windows and macOS always ask before they overwrite a file.
          properties: ["createDirectory", "showOverwriteConfirmation"],
        };
        const parent = nativeWindow(window);
        const answer = await (parent ? dialog.showSaveDialog(parent, wanted) : dialog.showSaveDialog(wanted));
        return answer.canceled ? null : answer.filePath;
      },
    },
    printing: createElectronPrinting(options.electron),
    secrets: options.secrets ?? {
      protection() {
        // On Linux the key may be a hard-coded password, and Electron does not say whether it is.
        if (process.platform === "linux") return "unknown";
        return safeStorage.isEncryptionAvailable() ? "real" : "none";
      },
      protect: (text) => safeStorage.encryptStringAsync(text),
      async reveal(bytes) {
        const { result, shouldReEncrypt } = await safeStorage.decryptStringAsync(Buffer.from(bytes));
        return { text: result, renew: shouldReEncrypt };
      },
    },
    createWindow(wanted) {
      const area = screen.getPrimaryDisplay().workAreaSize;
      const native = new BrowserWindow({
        width: Math.min(wanted.width, area.width),
        height: Math.min(wanted.height, area.height),
        ...(wanted.minWidth === undefined ? {} : { minWidth: Math.min(wanted.minWidth, area.width) }),
        ...(wanted.minHeight === undefined ? {} : { minHeight: Math.min(wanted.minHeight, area.height) }),
        ...(wanted.title === undefined ? {} : { title: wanted.title }),
        ...(wanted.icon === undefined ? {} : { icon: wanted.icon }),
        backgroundColor: wanted.backgroundColor,
        show: false,
        autoHideMenuBar: true,
        webPreferences: {
          preload,
          sandbox: true,
          contextIsolation: true,
          nodeIntegration: false,
          webSecurity: true,
          allowRunningInsecureContent: false,
          experimentalFeatures: false,
          spellcheck: false,
          // The main page replicates while it is minimised, and a print page is never shown at all.
          backgroundThrottling: false,
        },
      });
      // On macOS closing the window does not quit the application.
      if (wanted.purpose === "main" && process.platform !== "darwin") {
        native.on("close", quitHold.hold);
        // Windows is about to shut down or to sign the person out. It would end the till without any other event.
        native.on("query-session-end", quitHold.holdUnasked);
      }
      const window = createElectronWindow(native, pageOf(native.webContents));
      windows.set(native, window);
      return window;
    },
    windows: () => BrowserWindow.getAllWindows().flatMap((native) => windows.get(native) ?? []),
    setMenu(menus) {
      const template = menus.map(({ label, items, disabled = [] }) => ({
        label,
        submenu: items.map((item) =>
          item === "separator" ? { type: item } : { role: item, enabled: !disabled.includes(item) },
        ),
      }));
      Menu.setApplicationMenu(Menu.buildFromTemplate(template));
    },
    fetch: (url, init) => net.fetch(url, { ...init, ...NO_CACHE }),
    openExternal: (url) => shell.openExternal(url),
    async openFolder(folder) {
      const failure = await shell.openPath(folder);
      if (failure !== "") throw new Error(failure);
    },
  };
}
