import { isOurs, toBrowserHeader, toHost } from "#main/shell/chromium/addresses.ts";
import type { Protocol, Send } from "#main/shell/chromium/connection.ts";
import type { ChromiumPage } from "#main/shell/chromium/page.ts";
import { isPieceRequest } from "#main/shell/chromium/transfers.ts";

type Paused = Protocol.Events["Fetch.requestPaused"];
type Header = Protocol.Fetch.HeaderEntry;

export interface RequestRules {
  /** Handles a request to the application's own scheme. */
  answer(url: string, frame: string): Promise<Response>;
  /** The headers added to every response. */
  readonly headers: ReadonlyMap<string, string>;
  /** The origin of the server that serves the pages in development. */
  readonly devOrigin: string | null;
  /** The page whose top frame this is. */
  pageOf(frame: string): ChromiumPage | null;
}

/**
 * Decides about every request of the browser's pages, their workers included: ours are answered, those to the
 * development server go on, and everything else is refused.
 */
export function createRequestHandler(rules: RequestRules) {
  return async (paused: Paused, send: Send): Promise<void> => {
    const { requestId } = paused;
    const refuse = (errorReason: Protocol.Network.ErrorReason) => send("Fetch.failRequest", { requestId, errorReason });
    try {
      await decide(paused, send, refuse);
    } catch {
      // The answer could not be made, or the page has stopped waiting for it; then this fails as well.
      await refuse("Failed").catch(() => {});
    }
  };

  async function decide(
    paused: Paused,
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
      // A font whose answer is held up fails for good; no policy is read off one.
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

/** Keeps pages from opening windows and starting other programs. It allows all that a page can otherwise do. */
const NO_WINDOWS: Header = {
  name: "Content-Security-Policy",
  value: "sandbox allow-scripts allow-same-origin allow-forms allow-modals allow-downloads",
};

function exchangePiece(page: ChromiumPage | null, request: Protocol.Network.Request): Response | null {
  const { url, method, postDataEntries = [] } = request;
  // Less the mark that the page has put before it.
  const piece = Buffer.concat(postDataEntries.map(({ bytes = "" }) => Buffer.from(bytes, "base64"))).subarray(1);
  const answer = page?.transfers.exchange({ url, ...(method === "POST" ? { piece } : {}) }) ?? null;
  return answer === null ? null : new Response(answer);
}
