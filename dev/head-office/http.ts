import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { setTimeout as wait } from "node:timers/promises";
import type { Faults } from "#dev/head-office/faults.ts";
import { appError, toAppError } from "#shared/errors.ts";

export interface Call {
  readonly headers: IncomingMessage["headers"];
  readonly query: URLSearchParams;
  /** The parsed JSON; undefined when nothing was sent. */
  readonly body: unknown;
  /** The route's parameters, such as `id` in `/v1/alerts/:id`. */
  readonly named: Readonly<Record<string, string>>;
  /** For a route that streams its response. */
  readonly response: ServerResponse;
}

/** Returns a value to be sent as JSON, bytes to be sent as they are, or `HANDLED` when it writes the response itself. */
type Handler = (call: Call) => unknown;
/** Handlers keyed by method and path, as in `GET /v1/alerts/:id`. */
export type Routes = Readonly<Record<string, Handler>>;

export const HANDLED = Symbol("handled");
const CUT = Symbol("cut");

type Reply =
  | typeof HANDLED
  | typeof CUT
  | { readonly status: number; readonly type: string; readonly content: string | Buffer };

/** More than the largest row that a terminal pushes. */
const MAX_BODY_BYTES = 16 * 1024 * 1024;

/** Listens on this computer only. */
export async function listen(
  routes: Routes,
  port: number,
  faults: Faults,
): Promise<{ server: Server; origin: string }> {
  const compiled = Object.entries(routes).map(([route, handler]) => {
    const [method = "", path = ""] = route.split(" ");
    return { method, segments: path.split("/"), handler };
  });
  const server = createServer((request, response) => void answer(request, response));
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(port, "127.0.0.1", resolve);
  });
  return { server, origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}` };

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    let reply: Reply;
    try {
      reply = await replyTo(request, response);
    } catch (thrown) {
      // A till that disconnects in the middle of its request is not an error, and gets no response.
      if (request.socket.destroyed) return;
      const error = toAppError(thrown);
      if (error.code === "INTERNAL_ERROR") console.error(thrown);
      reply = json(error.httpStatus, error.toPayload());
    }
    if (reply === CUT) request.socket.destroy();
    else if (reply !== HANDLED) response.writeHead(reply.status, { "content-type": reply.type }).end(reply.content);
  }

  async function replyTo(request: IncomingMessage, response: ServerResponse): Promise<Reply> {
    const { pathname: path, searchParams: query } = new URL(request.url ?? "/", "http://localhost");
    // Faults never apply to the developer commands.
    const trigger: Faults["trigger"] = (kind, place) =>
      path.startsWith("/dev/") ? undefined : faults.trigger(kind, place);
    // Node's own header ignores a test's clock, and the till would follow it.
    const wrongByMs = trigger("wrong-clock", path)?.ms ?? 0;
    response.setHeader("date", new Date(Date.now() + wrongByMs).toUTCString());
    const slow = trigger("slow", path);
    if (slow) await wait(slow.ms);
    if (trigger("gone", path)) return CUT;
    const proxyError = trigger("proxy-error", path);
    if (proxyError) return { status: proxyError.status, type: "text/html", content: "<h1>Bad gateway</h1>" };
    const refusal = trigger("refuse", path);
    if (refusal) throw appError(refusal.code, `Refused on demand with ${refusal.code}.`);

    const { handler, named } = find(request.method ?? "", path);
    const body = await readBody(request);
    const result = await handler({ headers: request.headers, query, body, named, response });
    if (result === HANDLED) return HANDLED;
    if (trigger("answer-lost", path)) return CUT;
    if (Buffer.isBuffer(result)) return { status: 200, type: "application/octet-stream", content: result };
    return json(200, result ?? {});
  }

  function find(method: string, path: string): { handler: Handler; named: Record<string, string> } {
    const parts = path.split("/");
    for (const { segments, handler, ...route } of compiled) {
      if (route.method !== method || segments.length !== parts.length) continue;
      const named: Record<string, string> = {};
      const fits = segments.every((segment, index) => {
        const part = decodeURIComponent(parts[index] ?? "");
        if (!segment.startsWith(":")) return segment === part;
        named[segment.slice(1)] = part;
        return part !== "";
      });
      if (fits) return { handler, named };
    }
    throw appError("RECORD_NOT_FOUND", `This head office has no ${method} ${path}.`);
  }
}

const json = (status: number, value: unknown): Reply => ({
  status,
  type: "application/json",
  content: JSON.stringify(value),
});

async function readBody(request: IncomingMessage): Promise<unknown> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length;
    if (size > MAX_BODY_BYTES) throw appError("VALIDATION_FAILED", "The request is too large.");
    chunks.push(chunk);
  }
  if (size === 0) return undefined;
  try {
    return JSON.parse(Buffer.concat(chunks).toString("utf8")) as unknown;
  } catch {
    throw appError("VALIDATION_FAILED", "The request is not JSON.");
  }
}
