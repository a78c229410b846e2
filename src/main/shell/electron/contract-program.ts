import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import * as electron from "electron";
import { createElectronShell } from "#main/shell/electron/electron-shell.ts";
import { CONTRACT, setStage } from "#main/shell/shell.contract.ts";

// Runs the contract inside Electron, and writes a line of JSON for each case. For `electron-shell.test.ts`.
async function main(): Promise<void> {
  const userData = mkdtempSync(join(tmpdir(), "till-electron-"));
  const shell = createElectronShell({ electron, programFolder: userData, preload: process.env["TILL_PRELOAD"] ?? "" });
  shell.app.setIdentity({ name: "Till", userData, appUserModelId: "test.till" });
  // Otherwise closing a case's last window would quit the program.
  shell.app.on("window-all-closed", () => {});
  const stage = await setStage(shell);
  for (const { name, run } of CONTRACT) {
    const failure = await run(stage).then(
      () => null,
      (error: unknown) => (error instanceof Error ? (error.stack ?? error.message) : String(error)),
    );
    process.stdout.write(`${JSON.stringify({ name, failure })}\n`);
    stage.clear();
  }
  shell.app.quit();
}
void main();
