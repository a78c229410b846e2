/** Like `messageOf`, shortened and with the cause: "fetch failed" alone explains nothing. */
export function reasonOf(error: unknown): string {
  if (!(error instanceof Error)) return "unknown";
  const { cause } = error;
  const code = cause instanceof Error ? ((cause as NodeJS.ErrnoException).code ?? cause.message) : "";
  const reason = code && !error.message.includes(code) ? `${error.message}: ${code}` : error.message;
  return reason.slice(0, 200) || "unknown";
}
