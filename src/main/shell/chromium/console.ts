import { toHost } from "#main/shell/chromium/addresses.ts";
import type { EventTable, Protocol } from "#main/shell/chromium/connection.ts";
import type { PageEvents } from "#main/shell/shell.ts";

type Entry = PageEvents["console"];

/** Turns a page's console output, its uncaught errors and the browser's warnings about it into log entries. */
export const CONSOLE_EVENTS: EventTable<Entry | null> = {
  "Runtime.consoleAPICalled"({ type, args, stackTrace }) {
    const place = stackTrace?.callFrames[0];
    return entry(LEVELS[type] ?? "info", args.map(textOf).join(" "), place?.url, place?.lineNumber);
  },
  "Runtime.exceptionThrown"({ exceptionDetails: { text, exception, url, lineNumber } }) {
    return entry("error", exception ? `${text} ${textOf(exception)}` : text, url, lineNumber);
  },
  "Log.entryAdded"({ entry: { level, text, url, lineNumber } }) {
    return EXPECTED_WARNINGS.test(text) ? null : entry(LEVELS[level] ?? "info", text, url, lineNumber);
  },
};

/**
 * Expected browser warnings caused by the policy that `requests.ts` adds: one for every page, one for each blocked
 * window.
 */
const EXPECTED_WARNINGS = /^(An iframe which has both allow-scripts and allow-same-origin|Blocked opening )/;

const LEVELS: Partial<Record<string, Entry["level"]>> = {
  error: "error",
  assert: "error",
  warning: "warning",
  debug: "debug",
  verbose: "debug",
};

/** The protocol counts lines from 0, people from 1. */
const entry = (level: Entry["level"], message: string, url = "", line = -1): Entry => ({
  level,
  message,
  source: toHost(url),
  line: line + 1,
});

const textOf = ({ value, description, unserializableValue }: Protocol.Runtime.RemoteObject): string =>
  typeof value === "string" ? value : (description ?? unserializableValue ?? JSON.stringify(value) ?? "undefined");
