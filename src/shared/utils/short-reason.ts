/** The start of a failure's message, for a log line. */
export const shortReason = (error: unknown): string =>
  error instanceof Error ? error.message.slice(0, 120) : "unknown";
