/**
 * Everything that the host needs from a desktop platform. The host uses only this interface, and one adapter per
 * platform implements it (`electron/`, `chromium/`). One set of contract tests (`shell.contract.ts`) says what each
 * method promises.
 *
 * Addresses are always in the application's form (`app://-/orders`), even if the platform rewrites them internally.
 */
export interface Shell {
  /** The platform's name and version, for the log and the application information. */
  readonly platform: { readonly name: "electron" | "chromium"; readonly version: string };
  readonly app: ShellApp;
  readonly scheme: ShellScheme;
  readonly policy: ShellPolicy;
  readonly messages: ShellMessages;
  readonly dialogs: ShellDialogs;
  readonly printing: ShellPrinting;
  readonly secrets: ShellSecrets;
  /**
   * The platform's HTTP client, which uses the system's proxy and certificates. If absent, the global `fetch` is used.
   */
  readonly fetch?: (url: string, init?: RequestInit) => Promise<Response>;
  /** Absent where the platform cannot replace the program with a newer one. */
  readonly updater?: ShellUpdater;
  createWindow(options: WindowOptions): ShellWindow;
  windows(): readonly ShellWindow[];
  setMenu(menus: readonly MenuDefinition[]): void;
  /** Hands an address to the system's default browser. */
  openExternal(url: string): Promise<void>;
  /** Shows a folder in the system's file manager; rejects with the system's reason. */
  openFolder(folder: string): Promise<void>;
}

/** The pages' databases are in the `IndexedDB` folder under `sessionData`. */
export type FolderName = "appData" | "userData" | "sessionData" | "logs" | "documents";

export interface ShellApp {
  readonly version: string;
  /** True in an installed build, false when run from a working copy. */
  readonly isPackaged: boolean;
  /** The folder of the program's own files, including the built pages. */
  readonly programFolder: string;
  name(): string;
  /** Call it before anything reads a folder: `sessionData` and `logs` are derived from `userData`. */
  setIdentity(identity: { name: string; userData: string; appUserModelId: string }): void;
  folder(name: FolderName): string;
  /** Runs every page of the application in the platform's sandbox. */
  enableSandbox(): void;
  /** True for the first instance on this user-data folder. A later instance gets false, and the first is notified. */
  requestSingleInstanceLock(): Promise<boolean>;
  whenReady(): Promise<void>;
  /** Takes the steps of `beforeQuit`, runs `will-quit` listeners once, then ends the process, whoever asked for it. */
  quit(): void;
  /** Sets what happens first at every quit, and when the main window is closed, while the windows are still open. */
  beforeQuit(steps: QuitSteps): void;
  /** Starts the application again once this process has ended; the caller still quits. */
  relaunch(): void;
  on(event: AppEvent, listener: () => void): void;
}
/** Neither may reject. */
export interface QuitSteps {
  /** `false` keeps the till open. Not asked when the computer shuts down or the process is told to end. */
  readonly mayQuit: () => Promise<boolean>;
  readonly finishWork: () => Promise<void>;
}
/** `activate`: the user opened the application while it has no window (macOS). */
export type AppEvent = "second-instance" | "window-all-closed" | "will-quit" | "activate";

export interface ShellScheme {
  /** Must be called before the platform is ready. */
  register(scheme: string, privileges: SchemePrivileges): void;
  /** Handles every request that a page makes to the scheme, whatever host it names. */
  handle(scheme: string, answer: (request: { readonly url: string }) => Promise<Response>): void;
  /** Returns a file as a response, with the content type of its extension; 404 when it is missing. */
  fileResponse(file: string): Promise<Response>;
}
interface SchemePrivileges {
  readonly standard: boolean;
  readonly secure: boolean;
  readonly supportFetchAPI: boolean;
  readonly stream: boolean;
  readonly corsEnabled: boolean;
}

/** Restrictions on every page of the application, workers included. */
interface ShellPolicy {
  /** Sets a header on every response that a page receives, replacing one of that name. */
  setResponseHeader(name: string, value: string): void;
  /** Refuses every permission except persistent storage and, on Electron, copying. `onRequest` gets each refusal. */
  denyPermissions(onRequest: (permission: string) => void): void;
  /** Called for every page container the platform creates, before it loads anything. */
  onPageCreated(listener: (page: GuardedPage) => void): void;
}
export interface GuardedPage {
  /** The listener returns whether the navigation is allowed. */
  guardNavigation(mayNavigate: (url: string) => boolean): void;
  /** No window is ever opened; the listener may do something else with the address. */
  refuseNewWindows(onRequest: (url: string) => void): void;
  refuseEmbeddedViews(onRequest: () => void): void;
}

/** Requests, one-way messages and pushes. Values can only be plain data and byte arrays. */
export interface ShellMessages {
  handle(channel: string, handler: (event: MessageSender, request: unknown) => Promise<unknown>): void;
  removeHandler(channel: string): void;
  listen(channel: string, listener: (event: MessageSender, payload: unknown) => void): void;
  removeListeners(channel: string): void;
}
/** Who sent a message. `frameUrl` is null when the frame is gone by the time the message is handled. */
export interface MessageSender {
  readonly frameUrl: string | null;
  readonly page: ShellPage;
  readonly window: ShellWindow | null;
}

/** The sizes shrink to fit a smaller screen. */
export interface WindowOptions {
  readonly width: number;
  readonly height: number;
  readonly minWidth?: number;
  readonly minHeight?: number;
  readonly backgroundColor: string;
  readonly title?: string;
  readonly icon?: string;
  /** A window that prints or renders in the background is never shown. */
  readonly purpose: "main" | "print" | "preview";
}

/** Created hidden. The page-side end of the bridge runs in it before the page's own scripts. */
export interface ShellWindow {
  readonly page: ShellPage;
  show(): void;
  /** Shows the window without taking the focus. */
  showInactive(): void;
  focus(): void;
  isMinimized(): boolean;
  restore(): void;
  /** Moves the window by an offset, so that it does not hide behind another. */
  moveBy(right: number, down: number): void;
  isDestroyed(): boolean;
  /** Ends the window at once, without asking its page. */
  destroy(): void;
  /** Sets a title that the page cannot change. */
  pinTitle(title: string): void;
  onceReadyToShow(listener: () => void): void;
  onClosed(listener: () => void): void;
}

export interface ShellPage {
  readonly id: number;
  isDestroyed(): boolean;
  /**
   * Resolves when the page has loaded. A failure emits `load-failed` and does not reject. The user cannot go back to the
   * page before: a mouse's back button would lead from the till to the waiting page.
   */
  load(url: string): Promise<void>;
  /** Reloads the page, ignoring the cache. */
  reload(): void;
  send(channel: string, payload: unknown): void;
  /** Pins the page at 100 %: no pinch, no zoom keys. */
  lockZoom(): void;
  openDevTools(): void;
  closeDevTools(): void;
  on<E extends keyof PageEvents>(event: E, listener: (detail: PageEvents[E]) => void): void;
}
export interface PageEvents {
  gone: { readonly reason: string; readonly exitCode: number };
  "load-failed": { readonly errorCode: number; readonly errorDescription: string; readonly url: string };
  "bridge-failed": { readonly path: string; readonly message: string };
  console: {
    readonly level: "debug" | "info" | "warning" | "error";
    readonly message: string;
    readonly source: string;
    readonly line: number;
  };
}

type MenuRole =
  | "quit"
  | "undo"
  | "redo"
  | "cut"
  | "copy"
  | "paste"
  | "selectAll"
  | "reload"
  | "forceReload"
  | "toggleDevTools";
export interface MenuDefinition {
  readonly label: string;
  readonly items: readonly (MenuRole | "separator")[];
  /** These items stay in the menu, but neither a click nor their shortcut does anything. */
  readonly disabled?: readonly MenuRole[];
}

/** Each dialog is modal to the given window, and resolves to null when the user cancels it. */
export interface ShellDialogs {
  chooseFolder(
    window: ShellWindow | null,
    options: { title?: string; startIn?: string; create?: boolean },
  ): Promise<string | null>;
  chooseFile(
    window: ShellWindow | null,
    options: { title?: string; startIn?: string; filters: readonly FileFilter[] },
  ): Promise<string | null>;
  saveFile(
    window: ShellWindow | null,
    options: { title?: string; defaultPath: string; filters: readonly FileFilter[] },
  ): Promise<string | null>;
}
export interface FileFilter {
  readonly name: string;
  readonly extensions: readonly string[];
}

export interface ShellPrinting {
  list(window: ShellWindow): Promise<readonly { readonly name: string; readonly displayName: string }[]>;
  /** Resolves once the spooler has taken the job; false when the person cancelled the system's dialog. */
  print(page: ShellPage, options: PrintOptions): Promise<boolean>;
  /** Starts whatever the first print would wait for, without printing. Absent if the platform needs no warm-up. */
  readonly warmUp?: (page: ShellPage) => Promise<void>;
}
type PageSizeName = "A4" | "A5" | "A6" | "Letter";
export interface PrintOptions {
  /** Without a dialog, on the named printer or the system's default one. */
  readonly silent: boolean;
  readonly printer?: string;
  readonly copies?: number;
  /** A name, or a size in micrometres. If absent, the printer driver's default is used. */
  readonly pageSize?: PageSizeName | { readonly width: number; readonly height: number };
}

/**
 * Protection of small texts for the current user of the operating system.
 * `real`: nobody else can read them; `unknown`: the platform cannot tell; `none`: there is no protection.
 */
export interface ShellSecrets {
  protection(): "real" | "unknown" | "none";
  protect(text: string): Promise<Uint8Array>;
  /** `renew` is true when the text should be protected again with a newer key. */
  reveal(bytes: Uint8Array): Promise<{ readonly text: string; readonly renew: boolean }>;
}

/** Downloads and runs newer versions of the program. It verifies no installer: the host does that first. */
export interface ShellUpdater {
  /** Checks the feed at this address, which ends in "/". Resolves to null when the platform skips the check. */
  check(feedUrl: string): Promise<ShellRelease | null>;
  /** Downloads the release that the last check found, and returns the paths of its files. */
  download(onProgress: (percent: number) => void): Promise<readonly string[]>;
  /**
   * Runs the downloaded installer without questions, and ends the application, which the installer starts again. So it
   * never resolves; it rejects, and the application goes on, when the installer could not be started. The installer does
   * not wait for `beforeQuit`.
   */
  install(installer: string): Promise<never>;
}
export interface ShellRelease {
  readonly version: string;
  readonly isNewer: boolean;
  /** The installers of a release may differ by processor. `sha512` is the digest in base64. */
  readonly files: readonly { readonly url: string; readonly sha512: string }[];
}
