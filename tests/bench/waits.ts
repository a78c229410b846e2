import { appendFileSync } from "node:fs";

/** Milliseconds with each sample shop. A wait that no shop's size can change has `any`. */
type Times = Readonly<Partial<Record<"small" | "large" | "any", number>>>;

/**
 * Adds something that a person waits for to the table that `npm run bench` prints last. Calls with the same `what` fill
 * one row. `limit` is only printed: the benchmark asserts it itself.
 */
export function recordWait(what: string, times: Times, limit?: number): void {
  const file = process.env.BENCH_WAITS_FILE;
  if (file) appendFileSync(file, `${JSON.stringify({ what, ...times, limit })}\n`);
}
