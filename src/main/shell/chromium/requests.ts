import { isOurs, toBrowserHeader, toHost } from "#main/shell/chromium/addresses.ts";
import type { Protocol, Send } from "#main/shell/chromium/connection.ts";
import type { ChromiumPage } from "#main/shell/chromium/page.ts";
import { isPieceRequest } from "#main/shell/chromium/transfers.ts";

type PausedRequest = Protocol.Events["Fetch.requestPaused"];
type Header = Protocol.Fetch.HeaderEntry;

interface RequestRules {
  /** Handles a request to the application's own scheme. */
  answer(url: string, frame: string): Promise<Response>;
  /** The headers added to every response. */
  readonly headers: ReadonlyMap<string, string>;
  /** The origin of the server that serves the pages in development. */
  readonly devOrigin: string | null;
  /** Returns the page that has this top frame. */
  pageOf(frame: string): ChromiumPage | null;
}

/**
 * Intercepts every request of the browser's pages and workers. Those to our scheme are served, those to the development
 * server continue, and all others are refused.
 */
export function createRequestHandler(rules: RequestRules) {
  return async (paused: PausedRequest, send: Send): Promise<void> => {
    const { requestId } = paused;
    const refuse = (errorReason: Protocol.Network.ErrorReason) => send("Fetch.failRequest", { requestId, errorReason });
    try {
      await decide(paused, send, refuse);
    } catch {
      // Building the response failed, or the page stopped waiting for it. In the second case refusing fails too.
      await refuse("Failed").catch(() => {});
    }
  };

  async function decide(
    paused: PausedRequest,
    send: Send,
    refuse: (reason: Protocol.Network.ErrorReason) => Promise<unknown>,
  ): Promise<unknown> {
    const { requestId, request, resourceType, frameId } = paused;
    const { url } = request;
    const page = rules.pageOf(frameId);
    const isDocument = resourceType === "Document";

    if (paused.responseErrorReason) return refuse(paused.responseErrorReason);
    if (paused.responseStatusCode !== undefined) {
      const responseHeaders = withPolicy(paused.responseHeaders ?? [], isDocument);
      return send("Fetch.continueResponse", { requestId, responseCode: paused.responseStatusCode, responseHeaders });
    }
    // An aborted navigation leaves the page where it is; any other failure would put an error page in its place.
    if (isDocument && page && !page.mayNavigate(url)) return refuse("Aborted");
    if (new URL(url).origin === rules.devOrigin && !isPieceRequest(url)) {
      // Intercepting a font's response makes it fail permanently, and a font needs no policy headers.
      return send("Fetch.continueRequest", { requestId, interceptResponse: resourceType !== "Font" });
    }

    const response = isPieceRequest(url)
      ? exchangePiece(page, request)
      : isOurs(url)
        ? await rules.answer(toHost(url), frameId)
        : null;
    if (!response) return refuse(isDocument ? "Aborted" : "BlockedByClient");
    const headers = [...response.headers].map(([name, value]) => ({ name, value }));
    return send("Fetch.fulfillRequest", {
      requestId,
      responseCode: response.status,
      responseHeaders: withPolicy(headers, isDocument),
      body: Buffer.from(await response.arrayBuffer()).toString("base64"),
      ...(response.statusText ? { responsePhrase: response.statusText } : {}),
    });
  }

  function withPolicy(headers: readonly Header[], isDocument: boolean): Header[] {
    const policy = [...rules.headers].map(([name, value]) => ({ name, value: toBrowserHeader(value) }));
    const names = new Set(policy.map(({ name }) => name.toLowerCase()));
    return [
      ...headers.filter(({ name }) => !names.has(name.toLowerCase())),
      ...policy,
      ...(isDocument ? [NO_WINDOWS] : []),
    ];
  }
}

/** Stops pages from opening windows and starting other programs, and allows everything else. */
const NO_WINDOWS: Header = {
  name: "Content-Security-Policy",
  value: "sandbox allow-scripts allow-same-origin allow-forms allow-modals allow-downloads",
};

function exchangePiece(page: ChromiumPage | null, request: Protocol.Network.Request): Response | null {
  const { url, method, postDataEntries = [] } = request;
  // Drops the marker byte that `preload.ts` put first.
  const piece = Buffer.concat(postDataEntries.map(({ bytes = "" }) => Buffer.from(bytes, "base64"))).subarray(1);
  const answer = page?.transfers.exchange({ url, ...(method === "POST" ? { piece } : {}) }) ?? null;
  return answer === null ? null : new Response(answer);
}
