import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import * as electron from "electron";
import updater from "electron-updater";
import { runHost } from "#main/main.ts";
import { createElectronShell } from "#main/shell/electron/electron-shell.ts";
import { applyInstalledIdentity } from "#main/shell/electron/installed-identity.ts";
import { createElectronUpdater } from "#main/shell/electron/updater.ts";
import { createKeyFileSecrets } from "#main/shell/key-file-secrets.ts";

// The entry point of an installed till. In a working copy, `npm start -- --electron` passes options in `TILL_SHELL`.
const { app } = electron;
const { isPackaged } = app;
const { devServerUrl, appData } = JSON.parse((!isPackaged && process.env["TILL_SHELL"]) || "{}") as {
  devServerUrl?: string;
  appData?: string;
};
if (appData) app.setPath("appData", appData);
// By default a page's heap grows to four times its live size, which a backup or a restore fills with garbage.
app.commandLine.appendSwitch("js-flags", "--heap-growing-percent=50");
// Whoever can edit a shortcut could otherwise open the developer tools, which act under any role.
if (isPackaged) {
  app.commandLine.removeSwitch("remote-debugging-port");
  app.commandLine.removeSwitch("remote-debugging-pipe");
}

// On Linux Electron cannot confirm that secrets are protected, so without a key file a developer could never pair.
const needsKeyFile = !isPackaged && process.platform === "linux";
const keyFile = () => join(app.getPath("userData"), "secrets.key");

const shell = createElectronShell({
  electron,
  programFolder: dirname(fileURLToPath(import.meta.url)),
  updater: createElectronUpdater(updater.autoUpdater, app),
  ...(needsKeyFile && { secrets: createKeyFileSecrets({ isPackaged, keyFile }) }),
});

if (isPackaged) applyInstalledIdentity(shell);

// Not awaited: Electron becomes ready only after this module has finished running.
runHost(shell, devServerUrl ? { devServerUrl } : {}).catch((error: unknown) => {
  process.stderr.write(`${String(error)}\n`);
  app.exit(1);
});
