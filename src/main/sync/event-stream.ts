import { createParser } from "eventsource-parser";
import type { ChangeStreamEvent } from "#bridge/sync.ts";
import { logger } from "#main/log/logger.ts";
import { reasonOf } from "#main/log/reason.ts";
import type { Net } from "#main/net/fetch.ts";
import { failureFromResponse } from "#main/sync/answers.ts";
import type { Endpoint } from "#main/sync/endpoint.ts";
import { SYNC_HEARTBEAT_MS } from "#shared/constants/collections.ts";
import { AppError, appError } from "#shared/errors.ts";
import { parseJson } from "#shared/utils/unknown-values.ts";

/** Allows for two late heartbeats, or one lost one. */
const STREAM_SILENCE_LIMIT_MS = SYNC_HEARTBEAT_MS * 2 + 5000;

const STREAM_TYPE = "text/event-stream";

export interface StreamListener {
  /** Called on every event, heartbeats included. */
  onContact(): void;
  onOpen(): void;
  /** Something answered or took the request, but gave no stream. */
  onRefusal(): void;
  onChange(event: ChangeStreamEvent): void;
}

/**
 * Reads one connection of the server's change stream. Resolves when the server closes it, and otherwise rejects with an
 * `AppError`. Abort the controller to end it.
 */
export async function listenToStream(
  { netFetch, clock }: Net,
  resolveEndpoint: () => Promise<Endpoint>,
  listener: StreamListener,
  controller: AbortController,
): Promise<void> {
  let cancelSilence = () => {};
  const expectBytes = (onSilence = () => {}) => {
    cancelSilence();
    cancelSilence = clock.after(STREAM_SILENCE_LIMIT_MS, () => {
      logger.warn("sync", "change stream went silent; reconnecting", { limitMs: STREAM_SILENCE_LIMIT_MS });
      onSilence();
      controller.abort();
    });
  };
  try {
    const { origin, headers } = await resolveEndpoint();
    // The timer starts here, because a server may accept the connection and then send nothing.
    expectBytes(() => listener.onRefusal());
    const response = await netFetch(`${origin}/v1/sync/stream`, {
      headers: { ...headers, accept: STREAM_TYPE },
      signal: controller.signal,
    });
    const type = response.headers.get("content-type") ?? STREAM_TYPE;
    if (!response.ok || !type.includes(STREAM_TYPE)) {
      const text = await response.text();
      listener.onRefusal();
      if (!response.ok) throw failureFromResponse({ status: response.status, text });
      // The login page of a shop's Wi-Fi answers every address with 200.
      throw new Error(`something other than head office answered, with ${type}`);
    }
    if (!response.body) {
      throw appError("INTERNAL_ERROR", "The sync server returned a change stream with no body.");
    }
    logger.info("sync", "change stream open", { origin });
    listener.onOpen();
    expectBytes();
    await relay(response.body, listener, expectBytes);
  } catch (error) {
    throw error instanceof AppError ? error : streamFailure(error, controller.signal.aborted);
  } finally {
    cancelSilence();
  }
}

async function relay(body: AsyncIterable<Uint8Array>, listener: StreamListener, onBytes: () => void): Promise<void> {
  const decoder = new TextDecoder();
  const parser = createParser({
    onEvent: ({ data }) => {
      const event = eventOf(data);
      if (!event) return;
      listener.onContact();
      if (event.type !== "heartbeat") listener.onChange(event);
    },
  });
  for await (const bytes of body) {
    onBytes();
    parser.feed(decoder.decode(bytes, { stream: true }));
  }
}

/** A heartbeat only keeps the stream alive. */
type StreamEvent = ChangeStreamEvent | { readonly type: "heartbeat" };

function eventOf(data: string): StreamEvent | null {
  const event = parseJson(data) as StreamEvent | null | undefined;
  if (typeof event !== "object" || event === null) {
    logger.warn("sync", "discarded an unparseable stream frame", { bytes: data.length });
    return null;
  }
  if (event.type === "resync") logger.info("sync", "server asked for a resync", { reason: event.reason });
  return event;
}

const streamFailure = (error: unknown, wasAborted: boolean): AppError =>
  wasAborted
    ? appError(
        "NETWORK_UNAVAILABLE",
        "The change stream stopped delivering and was closed by this terminal; it will be reopened.",
        { reason: "silent-connection" },
      )
    : appError("NETWORK_UNAVAILABLE", "The change stream could not be opened, or was interrupted.", {
        reason: reasonOf(error),
      });
