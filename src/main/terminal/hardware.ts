/*
 * Asks Windows for four hardware identifiers and turns the answer into strings or nulls. One
 * PowerShell run executes a script that prints compressed JSON, the output is parsed, and each
 * field is then judged on its own. A missing or placeholder value becomes null for that field
 * alone, while a failed run or unreadable output makes all four null. Callers get the same shape
 * on every path.
 */
import { logger } from "#main/log/logger.ts";
import { isPlaceholderValue, type HardwareIdentifiers } from "#main/terminal/fingerprint.ts";
import type { RunPowerShell } from "#main/terminal/powershell.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";

const LIMITS = { timeoutMs: 15_000, maxBytes: 65_536 };

/** Each query has its own error handling, so that a failure loses only that value. */
const SCRIPT = String.raw`$ErrorActionPreference = 'Stop'
function Try-Get([scriptblock]$fn) { try { & $fn } catch { $null } }
$cpu  = Try-Get { (Get-CimInstance Win32_Processor | Sort-Object DeviceID | Select-Object -First 1).ProcessorId }
$bios = Try-Get { (Get-CimInstance Win32_BIOS | Select-Object -First 1).SerialNumber }
$disk = Try-Get { (Get-CimInstance Win32_DiskDrive | Sort-Object Index | Select-Object -First 1).SerialNumber }
$guid = Try-Get { (Get-ItemProperty 'HKLM:\SOFTWARE\Microsoft\Cryptography' -Name MachineGuid).MachineGuid }
[pscustomobject]@{ cpu = $cpu; bios = $bios; disk = $disk; guid = $guid } | ConvertTo-Json -Compress`;

/**
 * Both the other platforms and a failed probe return this same object, so a caller must not modify
 * it.
 */
const NOTHING: HardwareIdentifiers = { cpuId: null, biosSerial: null, diskSerial: null, machineGuid: null };

/** Never fails, and never logs a value. */
export async function readHardwareIdentifiers(
  run: RunPowerShell,
  platform: NodeJS.Platform = process.platform,
): Promise<HardwareIdentifiers> {
  if (platform !== "win32") {
    logger.info("device", "hardware identifiers are only probed on Windows", { platform });
    return NOTHING;
  }
  const start = performance.now();
  const ms = () => Math.round(performance.now() - start);
  try {
    // Parsing happens inside the try as well, so unreadable output ends in the same catch as a run
    // that timed out.
    const found = parseHardwareIdentifiers(await run(SCRIPT, LIMITS));
    logger.info("device", "read hardware identifiers", {
      cpu: found.cpuId !== null,
      bios: found.biosSerial !== null,
      disk: found.diskSerial !== null,
      machineGuid: found.machineGuid !== null,
      ms: ms(),
    });
    return found;
  } catch (error) {
    const reason = messageOf(error).slice(0, 300);
    logger.error("device", "could not read hardware identifiers", { reason, ms: ms() });
    return NOTHING;
  }
}

export function parseHardwareIdentifiers(output: string): HardwareIdentifiers {
  let answer: unknown;
  try {
    answer = JSON.parse(output.trim());
  } catch {
    // The parser's own message quotes the identifiers.
  }
  // A failed parse leaves the answer undefined, which is refused here along with bare strings,
  // numbers and null. Null needs its own test because its typeof is "object".
  if (typeof answer !== "object" || answer === null) throw new Error("the probe did not answer with a JSON object");
  const { cpu, bios, disk, guid } = answer as Record<string, unknown>;
  return { cpuId: accept(cpu), biosSerial: accept(bios), diskSerial: accept(disk), machineGuid: accept(guid) };
}

/**
 * A query that failed in the script arrives as null and stays null. The placeholder test sees the
 * untrimmed text; only an accepted value is trimmed.
 */
const accept = (value: unknown): string | null =>
  typeof value !== "string" || isPlaceholderValue(value) ? null : value.trim();
