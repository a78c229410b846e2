/** One event is always one line of bounded length, whatever its fields hold. */

export const LOG_LEVELS = ["debug", "info", "warn", "error"] as const;
export type LogLevel = (typeof LOG_LEVELS)[number];
export type LogDetail = Readonly<Record<string, unknown>>;

const MAX_FIELD_LENGTH = 2000;
const MAX_DETAIL_KEYS = 24;
// oxlint-disable-next-line no-control-regex -- these are what must not reach the file
const CONTROL_CHARACTERS = /[\u0000-\u001f\u007f]/g;

export function formatLine(at: Date, level: LogLevel, scope: string, message: string, detail?: unknown): string {
  return `${at.toISOString()} ${level.toUpperCase().padEnd(5)} [${sanitize(scope)}] ${sanitize(message)}${formatDetail(detail)}`;
}

function sanitize(text: string): string {
  // Slice first, keeping one extra character, so that a huge field is not copied just to be shortened.
  const clean = text.slice(0, MAX_FIELD_LENGTH + 1).replace(CONTROL_CHARACTERS, " ");
  return clean.length > MAX_FIELD_LENGTH ? `${clean.slice(0, MAX_FIELD_LENGTH)}…[truncated]` : clean;
}

function formatDetail(detail: unknown): string {
  if (typeof detail !== "object" || detail === null || Array.isArray(detail)) return "";
  const entries = Object.entries(detail);
  const written = entries
    .slice(0, MAX_DETAIL_KEYS)
    .filter(([, value]) => value !== undefined)
    .map(([key, value]) => `${sanitize(key)}=${formatValue(value)}`);
  const overflow = entries.length - MAX_DETAIL_KEYS;
  if (overflow > 0) written.push(`__omitted=${overflow}`);
  return written.length > 0 ? ` ${written.join(" ")}` : "";
}

function formatValue(value: unknown): string {
  if (value === null || typeof value === "number" || typeof value === "boolean") return String(value);
  return JSON.stringify(sanitize(typeof value === "string" ? value : describe(value)));
}

function describe(value: unknown): string {
  try {
    return JSON.stringify(value) ?? String(value);
  } catch {
    return Object.prototype.toString.call(value);
  }
}
