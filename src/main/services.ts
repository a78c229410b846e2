/*
 * Wires the host's services together in one place and hands them out as a single object. The
 * terminal record and the secrets come first, because pairing, sync, backups and the session all
 * share them. Network services get the same fetch and clock, and news for the page goes through
 * one push function. Shutdown is joined up here too: `finishWork` announces the quit and then
 * waits for the backup, the page's last edits and the saved time.
 */
import { join } from "node:path";
import { createArgon2, type Argon2 } from "#main/auth/argon2.ts";
import { createPasswords } from "#main/auth/passwords.ts";
import { createSession, type Session } from "#main/auth/session.ts";
import { createBackups, type Backups } from "#main/backup/backups.ts";
import { systemClock } from "#main/clock.ts";
import type { Endpoints } from "#main/config/endpoints.ts";
import { UPDATE_PUBLIC_KEY_SPKI_BASE64 } from "#main/config/release-key.ts";
import { createCouriers, type Couriers } from "#main/couriers/couriers.ts";
import { isDevBootstrapEnabled, type BuildMode } from "#main/dev/build-mode.ts";
import { createFileExport, type FileExport } from "#main/export/save-file.ts";
import { createImsClient, type ImsClient } from "#main/fiscal/ims-client.ts";
import { pushToRenderer } from "#main/ipc/push.ts";
import { createImageLibraries, type ImageLibraries } from "#main/libraries/image-libraries.ts";
import { waitBeforeQuit } from "#main/lifecycle/before-quit.ts";
import { createPageHold, type PageHold } from "#main/lifecycle/page-hold.ts";
import { createQuitQuestion, type QuitQuestion } from "#main/lifecycle/quit-question.ts";
import { relaunchTerminal } from "#main/lifecycle/relaunch.ts";
import type { Net } from "#main/net/fetch.ts";
import { createPairing, type Pairing } from "#main/pairing/pairing.ts";
import { createPrintService, type PrintService } from "#main/print/print-service.ts";
import { createPrinterSettings, type PrinterSettings } from "#main/print/printer-settings.ts";
import { setLibraryFolderLookup } from "#main/scheme/app-scheme.ts";
import { createSecrets, type Secrets } from "#main/secrets/secrets.ts";
import type { Shell } from "#main/shell/shell.ts";
import { resolveEndpoint } from "#main/sync/endpoint.ts";
import { createSyncTransport, type SyncTransport } from "#main/sync/transport.ts";
import { createIssuedNumbers, type IssuedNumbers } from "#main/terminal/issued-numbers.ts";
import { createTerminalRecord } from "#main/terminal/record.ts";
import { createTerminal, type Terminal } from "#main/terminal/terminal.ts";
import { resolveFeed } from "#main/updates/feed.ts";
import { createUpdates, type Updates } from "#main/updates/updates.ts";

/** Enough for years of orders and a slow drive. */
const BACKUP_QUIT_LIMIT_MS = 10 * 60_000;
/**
 * Short, because this wait depends on the page, which may hang or be gone.
 */
const LAST_EDITS_QUIT_LIMIT_MS = 2000;
const SAVE_TIME_LIMIT_MS = 2000;

interface ServicesOptions {
  readonly shell: Shell;
  readonly mode: BuildMode;
  readonly endpoints: Endpoints;
}

/** Creates and connects the services that the handlers call, and that start-up and shutdown control. */
export interface HostServices {
  readonly endpoints: Endpoints;
  readonly terminal: Terminal;
  readonly numbers: IssuedNumbers;
  readonly secrets: Secrets;
  /**
   * Works on the same record and secrets as pairing, so both see one state of the terminal.
   */
  readonly session: Session;
  /** Key derivation off the host's event loop. */
  readonly argon2: Argon2;
  readonly pairing: Pairing;
  readonly sync: SyncTransport;
  readonly backups: Backups;
  readonly couriers: Couriers;
  readonly updates: Updates;
  readonly libraries: ImageLibraries;
  /**
   * Lets the page delay a quit until its last edits are stored; `finishWork` waits for the
   * release.
   */
  readonly pageHold: PageHold;
  readonly quitQuestion: QuitQuestion;
  readonly fileExport: FileExport;
  readonly ims: ImsClient;
  readonly printing: PrintService;
  readonly printerSettings: PrinterSettings;
  /**
   * Takes no arguments, so that a handler can restart the till without knowing the shell or the
   * mode.
   */
  readonly relaunchTerminal: () => void;
  /** Tells the page that the till is about to quit, and waits for the work under way. Never rejects. */
  readonly finishWork: () => Promise<void>;
}

/**
 * The order of the constants matters, since most factories take services made above them. Several
 * methods are handed over detached from their object, such as `secrets.getBrandPepper`,
 * `terminal.initialiseTerminal` and `terminal.saveTime`, so those services must not rely on
 * `this`.
 */
export function createServices({ shell, mode, endpoints }: ServicesOptions): HostServices {
  const folder = shell.app.folder("userData");
  const record = createTerminalRecord({ folder });
  const secrets = createSecrets({ shell, record });
  const terminal = createTerminal({ folder, mode, endpoints, record, secrets, push: pushToRenderer });
  // The worker is a file of its own beside the program, so the build has to put it there under
  // this name.
  const workerFile = join(shell.app.programFolder, "argon2-worker.cjs");
  const argon2 = createArgon2({ workerFile });
  const session = createSession({
    folder,
    passwords: createPasswords({ argon2, getBrandPepper: secrets.getBrandPepper }),
    record,
    secrets,
    initialiseTerminal: terminal.initialiseTerminal,
    isDevBootstrapEnabled: isDevBootstrapEnabled(mode),
  });

  const appVersion = shell.app.version;
  // The choice between the shell's `fetch` and the global one is made at each request, not once at
  // start-up.
  const net: Net = { netFetch: (url, init) => (shell.fetch ?? fetch)(url, init), clock: systemClock };
  // Shared with pairing and sync, so that the terminal hears about the server from both.
  const { invalidateTerminalStatus, noteServerContact } = terminal;
  const pairing = createPairing({
    ...net,
    record,
    secrets,
    endpoints,
    appVersion,
    invalidateTerminalStatus,
    noteServerContact,
  });
  const sync = createSyncTransport({
    ...net,
    // A function rather than a value: the terminal may be paired after this point, and a result
    // worked out now would then be out of date.
    resolveEndpoint: () => resolveEndpoint({ record, secrets, endpoints, appVersion }),
    push: pushToRenderer,
    noteServerContact,
  });
  // Without an updater when the till is not installed. `finishWork` is a hoisted function that
  // reads `backups` and `pageHold`, which are assigned further down, so `createUpdates` may keep
  // it but must not call it while it is being created.
  const updates = createUpdates({
    ...net,
    updater: mode.isPackaged ? shell.updater : undefined,
    // Looked up on demand, like the sync endpoint, because the feed depends on the terminal
    // record.
    resolveFeed: () => resolveFeed(record, endpoints, UPDATE_PUBLIC_KEY_SPKI_BASE64),
    publicKeySpkiBase64: UPDATE_PUBLIC_KEY_SPKI_BASE64,
    appVersion,
    finishWork,
    push: pushToRenderer,
  });
  // One instance serves both the print service and the handlers, so a changed setting reaches the
  // next print.
  const printerSettings = createPrinterSettings(record);
  const printing = createPrintService({
    shell,
    mode,
    settings: printerSettings,
    clock: systemClock,
    push: pushToRenderer,
  });
  const { dialogs } = shell;
  // `setLookup` connects the libraries to the `app:` scheme, which needs to find a library's
  // folder when a page asks for an image.
  const libraries = createImageLibraries({ record, dialogs, setLookup: setLibraryFolderLookup });
  // Receives the browser's storage folder besides the user data, as the two are different places
  // on disk.
  const backups = createBackups({
    userData: folder,
    sessionData: shell.app.folder("sessionData"),
    appVersion,
    record,
    secrets,
    dialogs,
    // Its own thread, so that a sign-in never waits for a backup's key derivation.
    argon2: createArgon2({ workerFile }),
    clock: systemClock,
    push: pushToRenderer,
  });
  const pageHold = createPageHold();

  /** List here any work that quitting must not interrupt. */
  function finishWork(): Promise<void> {
    // Sent before the wait begins, since the page must learn of the quit to save its last edits
    // and release its hold.
    pushToRenderer("app:quitting", null);
    // Each entry has its own limit, so a long backup gets ten minutes while the page and the clock
    // get two seconds. New work belongs in this list with a limit that fits it.
    return waitBeforeQuit(
      [
        { name: "a backup", limitMs: BACKUP_QUIT_LIMIT_MS, until: backups.writer.whenIdle },
        { name: "the last edits", limitMs: LAST_EDITS_QUIT_LIMIT_MS, until: pageHold.whenReleased },
        { name: "the time", limitMs: SAVE_TIME_LIMIT_MS, until: terminal.saveTime },
      ],
      systemClock,
    );
  }

  // Services that nothing above depends on are created right here.
  return {
    endpoints,
    terminal,
    numbers: createIssuedNumbers(record),
    secrets,
    session,
    argon2,
    pairing,
    sync,
    backups,
    couriers: createCouriers(sync),
    updates,
    libraries,
    pageHold,
    quitQuestion: createQuitQuestion({ clock: systemClock, push: pushToRenderer, quit: () => shell.app.quit() }),
    fileExport: createFileExport({ dialogs, documentsFolder: () => shell.app.folder("documents") }),
    printing,
    printerSettings,
    ims: createImsClient({ origin: mode.devVariable("KORVANEST_DEV_FBR_ORIGIN") ?? undefined }),
    // Binds the shell and the mode; the imported function of the same name does the work.
    relaunchTerminal: () => relaunchTerminal(shell, mode),
    finishWork,
  };
}
