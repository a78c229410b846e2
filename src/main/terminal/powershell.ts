import { execFile } from "node:child_process";
import { promisify } from "node:util";

export interface ProbeLimits {
  readonly timeoutMs: number;
  readonly maxBytes: number;
}
export type RunPowerShell = (script: string, limits: ProbeLimits) => Promise<string>;

/** Rejects when the program cannot start, fails, takes too long or says too much. */
export const runPowerShell: RunPowerShell = async (script, { timeoutMs, maxBytes }) => {
  const args = ["-NoProfile", "-NonInteractive", "-NoLogo", "-ExecutionPolicy", "Bypass", "-Command", script];
  const { stdout } = await promisify(execFile)("powershell.exe", args, {
    timeout: timeoutMs,
    maxBuffer: maxBytes,
    windowsHide: true,
  });
  return stdout;
};
