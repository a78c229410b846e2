import { readFile } from "node:fs/promises";
import { dirname } from "node:path";
import { fileURLToPath } from "node:url";
import { runHost } from "#main/main.ts";
import { createChromiumShell, type ChromiumShellOptions } from "#main/shell/chromium/chromium-shell.ts";
// oxlint-disable-next-line rooms/imports -- the version has no other home
import { version } from "../../../../package.json";

/** The entry point of a working copy, which runs on an installed browser. The tools pass options in `TILL_SHELL`. */
const { answerFile, restartCode, ...options } = JSON.parse(
  process.env["TILL_SHELL"] ?? "{}",
) as Partial<ChromiumShellOptions> & {
  /** For tests: every dialog returns this file's content, or is cancelled if the file does not exist. */
  readonly answerFile?: string;
  /** The parent process starts the till again when it ends with this code. */
  readonly restartCode?: number;
};
const shell = await createChromiumShell({
  version,
  isPackaged: false,
  programFolder: dirname(fileURLToPath(import.meta.url)),
  ...options,
  ...(restartCode !== undefined && { restart: () => process.exit(restartCode) }),
  ...(answerFile !== undefined && { showDialog: () => readFile(answerFile, "utf8").catch(() => null) }),
});
await runHost(shell, options.devServerUrl ? { devServerUrl: options.devServerUrl } : {});
