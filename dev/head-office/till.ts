/*
 * Pairs with a head office over HTTP and then speaks the sync protocol as that device. Pairing
 * yields a token that each later request carries. Pulls and pushes go through `ask`, while the
 * event stream reads the raw response. No checkpoint is remembered between calls, so the caller
 * passes it along.
 */
import type { Checkpoint, PullPage, PushAnswer, PushRow, StreamEvent, WireDocument } from "#dev/head-office/wire.ts";
import type { CollectionName } from "#shared/constants/collections.ts";

export type TestTill = Awaited<ReturnType<typeof pairTestTill>>;

/** A minimal client of the sync protocol that stores nothing, for tests and benchmarks. */
export async function pairTestTill(origin: string, code: string, hardwareFingerprint = "0A1B2C3D") {
  const paired = await fetch(`${origin}/v1/devices/pair`, {
    method: "POST",
    headers: { "content-type": "application/json", "x-app-version": "1.0.0" },
    body: JSON.stringify({ code, hardwareFingerprint }),
  });
  if (!paired.ok) throw new Error(`Not paired: ${await paired.text()}`);
  const identity = (await paired.json()) as Readonly<
    Record<"deviceId" | "brandId" | "storeId" | "deviceCode" | "countryCode" | "pepper" | "deviceToken", string>
  >;
  const authorization = `Bearer ${identity.deviceToken}`;

  const request = (method: string, path: string, body?: unknown): Promise<Response> =>
    fetch(origin + path, {
      method,
      headers: { authorization, ...(body !== undefined && { "content-type": "application/json" }) },
      ...(body !== undefined && { body: JSON.stringify(body) }),
    });

  // The status is not checked: an error answer with a JSON body is returned as if it were a `T`.
  // Use `request` where the status matters.
  async function ask<T>(method: string, path: string, body?: unknown): Promise<T> {
    const response = await request(method, path, body);
    return (await response.json()) as T;
  }

  const pull = (collection: CollectionName, checkpoint: Checkpoint | null, limit = 50): Promise<PullPage> => {
    // Without a checkpoint the pull starts at the beginning.
    const place = checkpoint ? `&updatedAt=${encodeURIComponent(checkpoint.updatedAt)}&id=${checkpoint.id}` : "";
    return ask("GET", `/v1/sync/pull?collection=${collection}&limit=${limit}${place}`);
  };

  return {
    ...identity,
    request,
    ask,
    pull,

    // Stops at the first page shorter than `limit`: 120 documents at 50 take three requests, and
    // so do 100, the last being empty. The server must therefore honour `limit` in full. Pass the
    // returned checkpoint as `from` to continue later.
    async pullAll(collection: CollectionName, from: Checkpoint | null = null, limit = 50) {
      const documents: WireDocument[] = [];
      let checkpoint = from;
      for (;;) {
        const page = await pull(collection, checkpoint, limit);
        documents.push(...page.documents);
        checkpoint = page.checkpoint;
        if (page.documents.length < limit) return { documents, checkpoint };
      }
    },

    push: (collection: CollectionName, ...rows: readonly PushRow[]): Promise<PushAnswer> =>
      ask("POST", "/v1/sync/push", { collection, rows }),

    /** The events of the stream, until it ends or breaks. */
    async *events(): AsyncGenerator<StreamEvent> {
      // Runs only when the caller asks for the first event, as this is a generator.
      const response = await request("GET", "/v1/sync/stream");
      if (!response.ok || !response.body) throw new Error(`No stream: ${response.status} ${await response.text()}`);
      let text = "";
      const decoder = new TextDecoder();
      for await (const chunk of response.body as unknown as AsyncIterable<Uint8Array>) {
        // `stream: true` holds back a character whose bytes are split between two chunks.
        text += decoder.decode(chunk, { stream: true });
        const frames = text.split("\n\n");
        // The last piece is an unfinished frame, or empty if the chunk ended on a frame boundary;
        // it waits for the next chunk.
        text = frames.pop() ?? "";
        for (const frame of frames) yield JSON.parse(frame.replace(/^data: /, "")) as StreamEvent;
      }
    },
  };
}
