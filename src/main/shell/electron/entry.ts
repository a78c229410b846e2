import { dirname } from "node:path";
import { fileURLToPath } from "node:url";
import * as electron from "electron";
import updater from "electron-updater";
import { runHost } from "#main/main.ts";
import { createElectronShell } from "#main/shell/electron/electron-shell.ts";
import { createElectronUpdater } from "#main/shell/electron/updater.ts";

/** The till as it is installed. A development server says where it is in `TILL_SHELL`. */
const { devServerUrl } = JSON.parse(process.env["TILL_SHELL"] ?? "{}") as { devServerUrl?: string };
const shell = createElectronShell({
  electron,
  programFolder: dirname(fileURLToPath(import.meta.url)),
  updater: createElectronUpdater(updater.autoUpdater),
});
// Not awaited here: Electron gets ready only after this module has been read to its end.
runHost(shell, devServerUrl ? { devServerUrl } : {}).catch((error: unknown) => {
  process.stderr.write(`${String(error)}\n`);
  electron.app.exit(1);
});
