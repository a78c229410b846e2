import { appendFileSync, mkdirSync, renameSync, statSync } from "node:fs";
import { join } from "node:path";
import { formatLine, LOG_LEVELS, type LogDetail, type LogLevel } from "#main/log/format.ts";
import { currentTime } from "#shared/utils/current-time.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";

const MAX_FILE_BYTES = 5 * 1024 * 1024;

interface LogSettings {
  readonly folder: string;
  readonly lowestLevel: LogLevel;
}

let settings: LogSettings | null = null;
let fileBytes = 0;

/** Until this has run, lines go to the console alone. */
export function configureLog(next: LogSettings): void {
  settings = next;
  // A closed console reports an error on the stream later; without a listener, it would be logged in a loop.
  process.stdout.on("error", () => {});
  try {
    mkdirSync(next.folder, { recursive: true });
    fileBytes = statSync(logFilePath(), { throwIfNoEntry: false })?.size ?? 0;
  } catch (error) {
    // A till without a log still sells.
    logger.error("app", "the log file cannot be written", { folder: next.folder, message: messageOf(error) });
  }
}

export const logDirectory = (): string => settings?.folder ?? "";
export const logFilePath = (): string => join(logDirectory(), "till.log");

export const logger = {
  debug: (scope: string, message: string, detail?: LogDetail) => write("debug", scope, message, detail),
  info: (scope: string, message: string, detail?: LogDetail) => write("info", scope, message, detail),
  warn: (scope: string, message: string, detail?: LogDetail) => write("warn", scope, message, detail),
  error: (scope: string, message: string, detail?: LogDetail) => write("error", scope, message, detail),
};

function write(level: LogLevel, scope: string, message: string, detail?: LogDetail): void {
  if (LOG_LEVELS.indexOf(level) < LOG_LEVELS.indexOf(settings?.lowestLevel ?? "info")) return;
  const line = formatLine(new Date(currentTime()), level, scope, message, detail);
  // oxlint-disable-next-line no-console -- this is the one place that may
  console.log(line);
  if (settings) appendToFile(`${line}\n`);
}

/** Written synchronously, so that the last lines before a power cut are kept. A full disk must not stop the till. */
function appendToFile(line: string): void {
  try {
    const bytes = Buffer.byteLength(line);
    if (fileBytes + bytes > MAX_FILE_BYTES) startNewFile();
    appendFileSync(logFilePath(), line);
    fileBytes += bytes;
  } catch {}
}

/** Windows cannot rename a file that somebody is reading. The log then grows to twice its size before lines are lost. */
function startNewFile(): void {
  try {
    renameSync(logFilePath(), join(logDirectory(), "till.old.log"));
    fileBytes = 0;
  } catch (error) {
    if (fileBytes > 2 * MAX_FILE_BYTES) throw error;
  }
}
