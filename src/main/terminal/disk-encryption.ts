import { realpath } from "node:fs/promises";
import { win32 } from "node:path";
import type { DiskEncryption } from "#bridge/contract.ts";
import type { pushToRenderer } from "#main/ipc/push.ts";
import { logger } from "#main/log/logger.ts";
import type { RunPowerShell } from "#main/terminal/powershell.ts";
import type { TerminalRecord } from "#main/terminal/record.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";

const LIMITS = { timeoutMs: 10_000, maxBytes: 4096 };
/** Only a root of this form is ever placed into the script. */
const DRIVE_ROOT = /^[A-Za-z]:\\$/;

interface DiskEncryptionOptions {
  /** A folder on the drive to check. */
  readonly folder: string;
  readonly record: TerminalRecord;
  /** The record exists once this has resolved. */
  readonly initialiseTerminal: () => Promise<unknown>;
  readonly push: typeof pushToRenderer;
  readonly run: RunPowerShell;
  readonly platform?: NodeJS.Platform;
  /** Resolves symbolic links in the folder's path. */
  readonly resolve?: (folder: string) => Promise<string>;
}

/** Asks Windows whether BitLocker protects the till's data. Information for the operator: it never blocks anything. */
export function createDiskEncryptionCheck(options: DiskEncryptionOptions) {
  const { folder, record, initialiseTerminal, push, run, platform = process.platform, resolve = realpath } = options;
  let reading: DiskEncryption | null = null;

  async function askWindows(): Promise<string> {
    if (platform !== "win32") return "not-windows";
    const root = win32.parse(await resolve(folder).catch(() => "")).root.toUpperCase();
    if (!DRIVE_ROOT.test(root)) return "no-drive-letter";
    return (await run(scriptFor(root), LIMITS)).trim().slice(0, 16);
  }

  async function checkDiskEncryption(): Promise<void> {
    await initialiseTerminal();
    const start = performance.now();
    const ms = () => Math.round(performance.now() - start);
    let raw: string;
    try {
      raw = await askWindows();
    } catch (error) {
      const reason = messageOf(error).slice(0, 300);
      logger.error("device", "could not read disk encryption — keeping the last answer", { reason, ms: ms() });
      return;
    }
    const state = toDiskEncryption(raw);
    logger.info("device", "disk encryption checked", { raw, state, ms: ms() });
    reading = state;
    push("terminal:disk-encryption", state);
    try {
      await record.mutateTerminalConfig((config) =>
        config.diskEncryption === state ? config : { ...config, diskEncryption: state },
      );
    } catch (error) {
      logger.error("device", "could not cache disk encryption", { message: messageOf(error) });
    }
  }

  return {
    checkDiskEncryption,
    /** This process's own reading, once there is one. */
    lastDiskEncryptionReading: (): DiskEncryption | null => reading,
  };
}

/** Maps the values of Windows' BitLocker property. 6 means a locked drive, which cannot be the one we run from. */
function toDiskEncryption(answer: string): DiskEncryption {
  if (answer === "1") return "on";
  return ["2", "3", "4", "5", "7", "8"].includes(answer) ? "off" : "unknown";
}

const scriptFor = (root: string): string =>
  `$n=(New-Object -ComObject Shell.Application).NameSpace('${root}');if($n -eq $null){'NONS'}else{$v=$n.Self.ExtendedProperty('System.Volume.BitLockerProtection');if($v -eq $null){'NULL'}else{[int]$v}}`;
