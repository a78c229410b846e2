import type { Clock } from "#main/clock.ts";

/** The host's one way to make HTTP requests. */
type NetFetch = (url: string, init?: RequestInit) => Promise<Response>;

export interface Net {
  readonly netFetch: NetFetch;
  readonly clock: Clock;
}

export interface WholeAnswer {
  readonly ok: boolean;
  readonly status: number;
  readonly text: string;
  /** The server's clock, if it told it. */
  readonly date: string | null;
}

/** The time limit covers the whole body: a response that is cut off or too slow fails. */
export async function fetchWhole(
  { netFetch, clock }: Net,
  url: string,
  init: RequestInit,
  limitMs: number,
): Promise<WholeAnswer> {
  const controller = new AbortController();
  const cancelLimit = clock.after(limitMs, () =>
    controller.abort(new Error(`timed out: no complete answer within ${limitMs / 1000} seconds`)),
  );
  try {
    const response = await netFetch(url, { ...init, signal: controller.signal });
    const { ok, status, headers } = response;
    return { ok, status, text: await response.text(), date: headers.get("date") };
  } finally {
    cancelLimit();
  }
}

export const queryOf = (fields: Readonly<Record<string, string>>): string =>
  Object.entries(fields)
    .map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
    .join("&");
