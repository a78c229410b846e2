/*
 * Carries calls, one-way messages and pushes between the page and the host. Outgoing messages go
 * as JSON through a binding function; incoming ones arrive as events on the window. Contents that
 * `pack` hands over as long travel apart from their message, as numbered pieces sent or fetched
 * over HTTP, and the message holds only references to them. A reference is therefore sent only
 * after its upload has finished. A message whose own JSON is too long takes the same route.
 */
import { BRIDGE_KEY } from "#bridge/channels.ts";
import { createPageBridge, type PageTransport } from "#bridge/page/expose.ts";
import { applySettings, installPageGuards } from "#main/shell/chromium/preload-guards.ts";
import {
  BINDING,
  EVENT,
  forEachPiece,
  joinPieces,
  pack,
  PIECES_PATH,
  pieceOf,
  MAX_INLINE_CHARS,
  unpack,
  type ContentReference,
  type WireMessage,
  type FromPage,
  type LongContent,
  type Packed,
  type ToPage,
} from "#main/shell/chromium/wire.ts";

// Runs before the page's own scripts, in the same JavaScript world. They cannot reach its local variables.
const globals = globalThis as unknown as Record<string, unknown>;
/**
 * Kept in a constant because the next line removes the global, so page scripts that run later find
 * no binding under that name.
 */
const post = globals[BINDING] as (text: string) => void;
delete globals[BINDING];
const { fetch, JSON } = globalThis;

// In an embedded frame the code ends here, with the binding already deleted and neither bridge nor
// guards set up.
if (window === window.top) {
  Object.defineProperty(window, BRIDGE_KEY, { value: Object.freeze(createPageBridge(createTransport())) });
  installPageGuards(sendToHost);
  sendToHost({ type: "started" });
}

function createTransport(): PageTransport {
  const calls = new Map<
    number,
    { readonly resolve: (value: unknown) => void; readonly reject: (error: unknown) => void }
  >();
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  let lastId = 0;
  // Handled in order, so that a short push does not overtake a long one.
  let arrivals = Promise.resolve();

  const receive = async (message: ToPage): Promise<void> => {
    switch (message.type) {
      case "answer":
      case "failure": {
        // An id without a waiting call is ignored. If unpacking an answer rejects, the call
        // rejects too.
        const call = calls.get(message.id);
        calls.delete(message.id);
        if (message.type === "failure") call?.reject(new Error(message.message));
        else call?.resolve(unpack(message.body, download));
        break;
      }
      case "push": {
        const payload = await unpack(message.body, download);
        for (const listener of listeners.get(message.channel) ?? []) listener(payload);
        break;
      }
      case "settings":
        applySettings(message);
    }
  };
  window.addEventListener(EVENT, (event) => {
    event.stopImmediatePropagation();
    const message = JSON.parse((event as CustomEvent<string>).detail) as WireMessage<ToPage>;
    // A plain answer skips the queue, since its id finds the call; whatever comes in a `long`
    // message waits its turn. The catch keeps one failed message from stopping those after it.
    if (message.type === "answer") void receive(message);
    else arrivals = arrivals.then(async () => receive(await completed(message))).catch(reportError);
  });

  return {
    async invoke(channel, request) {
      const body = await deliver(request);
      const id = ++lastId;
      return new Promise((resolve, reject) => {
        // The call is stored before the message leaves, so even an immediate answer finds it.
        calls.set(id, { resolve, reject });
        transmit({ type: "invoke", id, channel, body }).catch(reject);
      });
    },
    send(channel, payload) {
      deliver(payload)
        .then((body) => transmit({ type: "send", channel, body }))
        .catch(reportError);
    },
    listen(channel, listener) {
      const known = listeners.get(channel) ?? new Set();
      listeners.set(channel, known.add(listener));
      return () => known.delete(listener);
    },
  };
}

function sendToHost(message: FromPage): void {
  post(JSON.stringify(message));
}

async function transmit(message: FromPage): Promise<void> {
  const text = JSON.stringify(message);
  post(
    text.length <= MAX_INLINE_CHARS
      ? text
      : JSON.stringify({ type: "long", text: await upload(referenceTo(text), text) }),
  );
}

/** Packs a value, and resolves once its long contents are uploaded to the host. */
async function deliver(value: unknown): Promise<Packed> {
  // The callback has to return its reference at once, so each upload starts there and is awaited
  // afterwards.
  const uploads: Promise<ContentReference>[] = [];
  const packed = pack(value, (content) => {
    const carried = referenceTo(content);
    uploads.push(upload(carried, content));
    return carried;
  });
  await Promise.all(uploads);
  return packed;
}

const referenceTo = (content: LongContent): ContentReference => ({
  id: crypto.randomUUID(),
  kind: typeof content === "string" ? "text" : "bytes",
  length: content.length,
});

async function upload(carried: ContentReference, content: LongContent): Promise<ContentReference> {
  const suffix = carried.kind === "text" ? "?text" : "";
  await forEachPiece(carried.length, async (index) => {
    const piece = pieceOf(content, index);
    const body = marked(typeof piece === "string" ? new TextEncoder().encode(piece) : piece);
    await exchange(`${carried.id}/${index}${suffix}`, { method: "POST", body });
  });
  return carried;
}

/**
 * If a body is valid UTF-8, the browser also sends it to the host as escaped text, up to six times as long. Prefixing a
 * byte that is invalid in UTF-8 prevents that.
 */
function marked(piece: Uint8Array): Uint8Array<ArrayBuffer> {
  const body = new Uint8Array(piece.length + 1);
  // The host cuts off exactly one byte from each uploaded piece, so both sides must agree on this.
  body[0] = 0xff;
  body.set(piece, 1);
  return body;
}

async function download(carried: ContentReference): Promise<LongContent> {
  const pieces: LongContent[] = [];
  // The host counts the fetches and drops the content once they equal its number of pieces, so a
  // piece must not be fetched twice.
  await forEachPiece(carried.length, async (index) => {
    const piece = new Uint8Array(await (await exchange(`${carried.id}/${index}`)).arrayBuffer());
    // `ignoreBOM` keeps a U+FEFF at the start of a piece, which decoding would otherwise drop,
    // leaving the text shorter than announced.
    pieces[index] = carried.kind === "text" ? new TextDecoder("utf-8", { ignoreBOM: true }).decode(piece) : piece;
  });
  return joinPieces(carried, pieces);
}

async function exchange(piece: string, request?: RequestInit): Promise<Response> {
  const response = await fetch(PIECES_PATH + piece, request);
  if (!response.ok) throw new Error("A part of the message did not arrive");
  return response;
}

async function completed(message: WireMessage<ToPage>): Promise<ToPage> {
  return message.type === "long" ? (JSON.parse(String(await download(message.text))) as ToPage) : message;
}
