import { readFileSync, rmSync } from "node:fs";
import { join } from "node:path";

/** A browser whose `debuggingPort` is 0 takes a free port and writes it to this file of its profile. */
const fileIn = (profile: string) => join(profile, "DevToolsActivePort");

/** Throws until the browser has started. */
export function debuggingAddress(profile: string): string {
  const [port] = readFileSync(fileIn(profile), "utf8").split("\n");
  return `http://127.0.0.1:${port}`;
}

/** Call it before a browser starts again: its earlier port may now be another's. */
export const forgetDebuggingPort = (profile: string): void => rmSync(fileIn(profile), { force: true });
