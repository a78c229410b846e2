import type { AcceptedRequestOf } from "#bridge/contract.ts";
import type { ProbeAnswer, PullPage, PushAnswer, SyncStatus } from "#bridge/sync.ts";
import type { pushToRenderer } from "#main/ipc/push.ts";
import { logger } from "#main/log/logger.ts";
import { reasonOf } from "#main/log/reason.ts";
import { fetchWhole, queryOf, type Net } from "#main/net/fetch.ts";
import { bodyOf, failureFromResponse } from "#main/sync/answers.ts";
import type { Endpoint } from "#main/sync/endpoint.ts";
import { listenToStream, type StreamListener } from "#main/sync/event-stream.ts";
import { createConnectionStatus } from "#main/sync/status.ts";
import type { ServerContactNote } from "#main/terminal/server-contact.ts";
import { appError, toAppError, type AppError } from "#shared/errors.ts";

const REQUEST_TIMEOUT_MS = 20_000;
const RECONNECT_BASE_MS = 1000;
const RECONNECT_MAX_MS = 30_000;
/**
 * Head office has turned the terminal away. That may be a fault of its own, or a mistake that somebody corrects, so the
 * terminal asks again for ever, within this time.
 */
const REFUSED_RETRY_MS = 300_000;
/** A restarting server closes every stream at once, and the terminals must not all reconnect at once. */
const SERVER_CLOSE_SPREAD_MS = 30_000;
/**
 * How long a stream must stay open before the next trouble counts as new. Every new stream makes the page repeat all its
 * pulls, so one that is cut again and again must not be reopened at once each time.
 */
const STEADY_AFTER_MS = 30_000;
const PROBE_COLLECTION = "brands";

export interface TransportOptions extends Net {
  readonly resolveEndpoint: () => Promise<Endpoint>;
  readonly push: typeof pushToRenderer;
  /** Call it after every successful response or stream event. */
  readonly noteServerContact: ServerContactNote;
  /** From 0 to below 1. */
  readonly random?: () => number;
}

export interface ServerRequest {
  readonly method: "GET" | "POST";
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: string;
}

const GET: ServerRequest = { method: "GET" };

/** The state from one start of the sync until it stops: the current stream, or the wait for the next one. */
interface Run {
  stream: AbortController;
  /** The number of connection attempts since a stream last stayed open. */
  attempt: number;
  cancelWait: (() => void) | null;
  reopenAtOnce: boolean;
  /** The stream was reopened after a lost request, and not long ago. */
  isReopened: boolean;
}

export type SyncTransport = ReturnType<typeof createSyncTransport>;

/**
 * The terminal's connection to head office: the change stream, which stays open while replication runs, and ordinary
 * requests. Collections, checkpoints and conflicts are passed through without being interpreted.
 */
export function createSyncTransport(options: TransportOptions) {
  const { clock, resolveEndpoint, push, noteServerContact, random = Math.random } = options;
  const status = createConnectionStatus(push);
  let run: Run | null = null;
  /** Head office's refusal of this terminal, until it opens a stream again. Requests fail with it without being sent. */
  let refusal: AppError | null = null;
  /** The failures logged since the connection was last steady, so that hours of them leave their cause in the log. */
  const logged = new Set<string>();

  function warnOnce(message: string, detail: Readonly<Record<string, unknown>> & { readonly reason: string }): void {
    const failure = `${message} ${detail.reason}`;
    if (!logged.has(failure)) logger.warn("sync", message, detail);
    logged.add(failure);
  }

  // ── The change stream ──────────────────────────────────────────────────────

  async function holdStream(mine: Run): Promise<void> {
    mine.stream = new AbortController();
    mine.cancelWait = null;
    mine.isReopened = mine.reopenAtOnce;
    mine.reopenAtOnce = false;
    // A refused terminal stays shown as refused while it asks again.
    if (!refusal) status.set("connecting");
    let cancelSteady = () => {};
    let isRefused = false;
    const listener: StreamListener = {
      onOpen: () => {
        cancelSteady = clock.after(STEADY_AFTER_MS, () => {
          mine.attempt = 0;
          mine.isReopened = false;
          logged.clear();
        });
        refusal = null;
        status.set("online");
      },
      onRefusal: () => (isRefused = true),
      onContact: noteServerContact,
      onChange: (event) => push("sync:event", event),
    };
    const failure = await listenToStream(options, resolveEndpoint, listener, mine.stream).then(() => null, toAppError);
    cancelSteady();
    // Stopped or restarted meanwhile: this run must no longer set the status.
    if (run !== mine) return;
    mine.isReopened = false;

    if (!failure) {
      logger.info("sync", "change stream closed by the server");
      status.set("connecting");
      scheduleReconnect(mine, SERVER_CLOSE_SPREAD_MS);
      return;
    }
    const { code, message, params } = failure;
    refusal = failure.retryability === "permanent" ? failure : null;
    // Some proxies refuse only streams, or hold them back. While the status is "connecting", requests are sent all the same.
    const isOnlyStream = isRefused && !refusal && (await answersRequests(mine));
    if (run !== mine) return;
    if (isOnlyStream) status.set("connecting");
    else status.set("offline", code);
    const reason = String(params["reason"] ?? message);
    warnOnce("change stream failed; will retry", { code, attempt: mine.attempt, reason });
    if (refusal) scheduleReconnect(mine, REFUSED_RETRY_MS);
    else if (mine.reopenAtOnce) scheduleReconnect(mine, 0);
    else scheduleReconnect(mine, Math.min(RECONNECT_BASE_MS * 2 ** mine.attempt, RECONNECT_MAX_MS));
  }

  /** Reconnects after a random delay of up to `withinMs`. */
  function scheduleReconnect(mine: Run, withinMs: number): void {
    mine.attempt += 1;
    mine.cancelWait = clock.after(Math.floor(random() * (withinMs + 1)), () => void holdStream(mine));
  }

  function startSync(): SyncStatus {
    if (!run) {
      run = { stream: new AbortController(), attempt: 0, cancelWait: null, reopenAtOnce: false, isReopened: false };
      refusal = null;
      logger.info("sync", "starting");
      void holdStream(run);
    }
    return status.current();
  }

  function stopSync(): void {
    if (!run) return;
    const { stream, cancelWait } = run;
    run = null;
    cancelWait?.();
    stream.abort();
    status.set("offline");
    logger.info("sync", "stopped");
  }

  function reconnectNow(): void {
    if (!run?.cancelWait) return;
    run.cancelWait();
    scheduleReconnect(run, 0);
  }

  // ── Requests ───────────────────────────────────────────────────────────────

  function assertReachable(): void {
    if (refusal) throw refusal;
    if (status.current().state === "offline") {
      throw appError("NETWORK_UNAVAILABLE", "The terminal cannot reach the sync server, so this request was not sent.");
    }
  }

  /**
   * Every request to the server except pairing goes through here. Returns the JSON of a successful response, which must
   * have the given member.
   */
  async function authorizedFetch(path: string, request: ServerRequest, member?: string): Promise<unknown> {
    const { origin, headers } = await resolveEndpoint();
    const init = { ...request, headers: { ...request.headers, ...headers } };
    const answer = await fetchWhole(options, `${origin}${path}`, init, REQUEST_TIMEOUT_MS).catch((error: unknown) => {
      throw lostServer(reasonOf(error));
    });
    if (!answer.ok) throw failureFromResponse(answer);
    const body = bodyOf(answer.text, member);
    noteServerContact(answer.date);
    return body;
  }

  /**
   * If a request cannot reach the server, the stream is broken too, though it may not have noticed yet. But a request
   * that fails again right after the stream was reopened has a fault of its own. Reopening the stream each time would
   * repeat all requests in an endless loop, because every new stream makes the page catch up.
   */
  function lostServer(reason: string): AppError {
    warnOnce("request could not reach the server", { reason });
    if (!run?.isReopened) {
      // A terminal that head office has refused stays shown as refused.
      if (!refusal) status.set("offline", "NETWORK_UNAVAILABLE");
      if (run && !run.cancelWait) {
        run.reopenAtOnce = true;
        run.stream.abort();
      }
    }
    return appError(
      "NETWORK_UNAVAILABLE",
      "Could not reach the sync server. The terminal will keep working and try again.",
      { reason },
    );
  }

  /** For requests that need a connection: rejects without sending while offline. Returns the server's JSON. */
  async function askServer(path: string, request: ServerRequest = GET, member?: string): Promise<unknown> {
    assertReachable();
    return authorizedFetch(path, request, member);
  }

  async function syncPull({ collection, checkpoint, limit }: AcceptedRequestOf<"sync:pull">): Promise<PullPage> {
    const query = queryOf({ collection, limit: String(limit), ...checkpoint });
    return (await askServer(`/v1/sync/pull?${query}`, GET, "documents")) as PullPage;
  }

  async function syncPush({ collection, rows }: AcceptedRequestOf<"sync:push">): Promise<PushAnswer> {
    return (await askServer("/v1/sync/push", postOf({ collection, rows }), "conflicts")) as PushAnswer;
  }

  /** The smallest request. */
  const pullOne = () =>
    authorizedFetch(`/v1/sync/pull?${queryOf({ collection: PROBE_COLLECTION, limit: "1" })}`, GET, "documents");

  /** For after a stream that was refused. */
  async function answersRequests(mine: Run): Promise<boolean> {
    const isAnswered = await pullOne().then(
      () => true,
      () => false,
    );
    // No stream is open that a lost request could have broken, so the next one waits its time.
    mine.reopenAtOnce = false;
    return isAnswered;
  }

  /** Sent even while offline: it lets the user test the connection, and reopens the stream early if it succeeds. */
  async function syncProbe(): Promise<ProbeAnswer> {
    const startedAt = performance.now();
    try {
      await pullOne();
    } catch (error) {
      const { code: failureCode } = toAppError(error);
      logger.warn("sync", "probe failed", { code: failureCode });
      return { reachable: false, failureCode };
    }
    const roundTripMs = Math.floor(performance.now() - startedAt);
    logger.info("sync", "probe reached the server", { roundTripMs });
    if (status.current().state === "offline") {
      logger.info("sync", "probe succeeded while offline; reconnecting the stream now");
      reconnectNow();
    }
    return { reachable: true, roundTripMs };
  }

  return { startSync, stopSync, syncPull, syncPush, syncProbe, askServer };
}

export const postOf = (body: unknown): ServerRequest => ({
  method: "POST",
  headers: { "content-type": "application/json" },
  body: JSON.stringify(body),
});
