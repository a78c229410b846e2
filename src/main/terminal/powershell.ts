import { execFile } from "node:child_process";
import { promisify } from "node:util";
import { messageOf } from "#shared/utils/unknown-values.ts";

interface ProbeLimits {
  readonly timeoutMs: number;
  readonly maxBytes: number;
}
export type RunPowerShell = (script: string, limits: ProbeLimits) => Promise<string>;

/** Rejects when the program cannot start, fails, times out or prints too much. */
export const runPowerShell: RunPowerShell = async (script, { timeoutMs, maxBytes }) => {
  const args = ["-NoProfile", "-NonInteractive", "-NoLogo", "-ExecutionPolicy", "Bypass", "-Command", script];
  const options = { timeout: timeoutMs, maxBuffer: maxBytes, windowsHide: true };
  const { stdout } = await promisify(execFile)("powershell.exe", args, options).catch((error: unknown) => {
    // Node's error message repeats the whole script before the actual error.
    throw new Error(messageOf(error).replace(script, "…"));
  });
  return stdout;
};
