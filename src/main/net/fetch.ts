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

/** A line that sends less than this, 64 kbit/s, counts as broken. */
const SLOWEST_BYTES_PER_MS = 8;

/**
 * Fails if the server is silent for `silenceMs`, or cuts its answer off. A long answer may take as long as it likes, or a
 * slow line would never bring it. How much of the request has left is not known, so a long one only gets more time.
 */
export async function fetchWhole(
  { netFetch, clock }: Net,
  url: string,
  init: Omit<RequestInit, "body"> & { readonly body?: string },
  silenceMs: number,
): Promise<WholeAnswer> {
  const controller = new AbortController();
  let cancelLimit = () => {};
  const expectBytesWithin = (ms: number) => {
    cancelLimit();
    cancelLimit = clock.after(ms, () =>
      controller.abort(new Error(`timed out: nothing came for ${Math.round(ms / 1000)} seconds`)),
    );
  };
  try {
    expectBytesWithin(silenceMs + Math.floor(Buffer.byteLength(init.body ?? "") / SLOWEST_BYTES_PER_MS));
    const { ok, status, headers, body } = await netFetch(url, { ...init, signal: controller.signal });
    expectBytesWithin(silenceMs);
    const decoder = new TextDecoder();
    let text = "";
    for await (const bytes of (body ?? []) as AsyncIterable<Uint8Array>) {
      expectBytesWithin(silenceMs);
      text += decoder.decode(bytes, { stream: true });
    }
    return { ok, status, text: text + decoder.decode(), date: headers.get("date") };
  } finally {
    cancelLimit();
  }
}

export const queryOf = (fields: Readonly<Record<string, string>>): string =>
  Object.entries(fields)
    .map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
    .join("&");
