import { spawn } from "node:child_process";
import { statSync } from "node:fs";

/** Opens an address in the default browser, or a folder in the file manager. */
export function openOnDesktop(what: string): Promise<void> {
  const [program, ...args] = OPENERS[process.platform] ?? ["xdg-open"];
  return new Promise((resolve, reject) => {
    const child = spawn(program, [...args, what], { stdio: "ignore", detached: true });
    child.on("error", reject);
    child.on("exit", (code) => {
      if (code === 0 || process.platform === "win32") resolve();
      else reject(new Error(`${program} could not open it (${REASONS[code ?? 0] ?? `it ended with ${code}`})`));
    });
    // Some openers keep running for as long as the program they opened.
    setTimeout(resolve, 3000).unref();
    child.unref();
  });
}

export async function openFolder(folder: string): Promise<void> {
  if (!statSync(folder).isDirectory()) throw new Error(`This is not a folder: ${folder}`);
  await openOnDesktop(folder);
}

/** None of them passes the address through a shell. */
const OPENERS: Partial<Record<NodeJS.Platform, readonly [string, ...string[]]>> = {
  win32: ["rundll32", "url.dll,FileProtocolHandler"],
  darwin: ["open"],
};

/** What the exit codes of xdg-open mean. */
const REASONS: Readonly<Record<number, string>> = {
  2: "there is no such file",
  3: "no program for it is installed",
  4: "the program for it failed",
};
