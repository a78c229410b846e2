import { dirname } from "node:path";
import { fileURLToPath } from "node:url";
import { runHost } from "#main/main.ts";
import { createChromiumShell, type ChromiumShellOptions } from "#main/shell/chromium/chromium-shell.ts";
// oxlint-disable-next-line rooms/imports -- the version has no other home
import { version } from "../../../../package.json";

/** The till on an installed browser: how it runs from a working copy. The tools say how in `TILL_SHELL`. */
const options = JSON.parse(process.env["TILL_SHELL"] ?? "{}") as Partial<ChromiumShellOptions>;
const shell = await createChromiumShell({
  version,
  isPackaged: false,
  programFolder: dirname(fileURLToPath(import.meta.url)),
  ...options,
});
await runHost(shell, options.devServerUrl ? { devServerUrl: options.devServerUrl } : {});
