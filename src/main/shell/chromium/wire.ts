/**
 * The message format between a page and the host. Both import this file, so it must work in Node and in a browser.
 *
 * Messages are JSON. Long byte arrays and texts are taken out and transferred separately, in pieces, over local
 * requests, because JSON that long would block both the page and the host.
 */

export const BINDING = "__shell";
export const EVENT = "shell:message";
export const PIECES_PATH = "/.shell/pieces/";
/** A message shorter than this many characters is sent inline. */
export const MAX_INLINE_CHARS = 1 << 16;
/** Byte arrays up to this size are sent inline as base64, which is three times as fast as a separate request. */
const MAX_INLINE_BYTES = 48_000;

export type FromPage =
  | { readonly type: "invoke"; readonly id: number; readonly channel: string; readonly body: Packed }
  | { readonly type: "send"; readonly channel: string; readonly body: Packed }
  | { readonly type: "started" }
  | { readonly type: "failed"; readonly path: string; readonly message: string }
  | { readonly type: "hidden"; readonly isHidden: boolean }
  | { readonly type: "refused-navigation" | "refused-window"; readonly url: string }
  | { readonly type: "permission"; readonly name: string }
  | { readonly type: "quit" };

export type ToPage =
  | { readonly type: "answer"; readonly id: number; readonly body: Packed }
  | { readonly type: "failure"; readonly id: number; readonly message: string }
  | { readonly type: "push"; readonly channel: string; readonly body: Packed }
  | { readonly type: "settings"; readonly title: string | null; readonly shortcuts: readonly string[] };

/** A message, or a reference by which to fetch it when the message itself is long. */
export type WireMessage<M> = M | { readonly type: "long"; readonly text: ContentReference };

export type LongContent = Uint8Array | string;
/** A reference to a long content that is transferred separately. */
export interface ContentReference {
  readonly id: string;
  readonly kind: "bytes" | "text";
  readonly length: number;
}
export interface Packed {
  readonly value: unknown;
  /** The paths in the value that hold long contents or short byte arrays (inline, as base64). */
  readonly long: readonly { readonly path: Path; readonly content: ContentReference | string }[];
}
type Path = readonly (string | number)[];

/** Copies plain data, passing each long content to `carry`. */
export function pack(value: unknown, carry: (content: LongContent) => ContentReference): Packed {
  const long: { path: Path; content: ContentReference | string }[] = [];
  const path: (string | number)[] = [];

  const copy = (value: unknown): unknown => {
    if (
      value instanceof Uint8Array ||
      (typeof value === "string" && value.length > MAX_INLINE_CHARS && isWellFormedText(value))
    ) {
      const isFew = value instanceof Uint8Array && value.length <= MAX_INLINE_BYTES;
      long.push({ path: [...path], content: isFew ? toBase64(value) : carry(value) });
      return null;
    }
    if (typeof value === "function" || typeof value === "symbol" || typeof value === "bigint") {
      throw new TypeError(`A ${typeof value} cannot cross the bridge (at "${path.join(".")}")`);
    }
    if (typeof value !== "object" || value === null) return value;
    const copied: unknown[] | Record<string, unknown> = Array.isArray(value) ? [] : {};
    for (const [key, entry] of Object.entries(value)) {
      path.push(key);
      (copied as Record<string, unknown>)[key] = copy(entry);
      path.pop();
    }
    return copied;
  };
  return { value: copy(value), long };
}

/** Puts the long contents back, once they have arrived. */
export async function unpack(
  packed: Packed,
  receive: (content: ContentReference) => Promise<LongContent>,
): Promise<unknown> {
  const root = { value: packed.value };
  const contents = await Promise.all(
    packed.long.map(async ({ content }) => (typeof content === "string" ? fromBase64(content) : receive(content))),
  );
  packed.long.forEach(({ path }, index) => {
    let holder = root as Record<string, unknown>;
    let key = "value";
    for (const next of path) {
      holder = ownEntry(holder, key) as Record<string, unknown>;
      key = String(next);
    }
    ownEntry(holder, key);
    holder[key] = contents[index];
  });
  return root.value;
}

/** The fallback is for Node and older browsers, and is much slower. */
function toBase64(bytes: Uint8Array & { toBase64?: () => string }): string {
  return bytes.toBase64?.() ?? btoa(String.fromCharCode.apply(null, bytes as unknown as number[]));
}

function fromBase64(text: string): Uint8Array {
  const characters = atob(text);
  const bytes = new Uint8Array(characters.length);
  for (let at = 0; at < bytes.length; at++) bytes[at] = characters.charCodeAt(at);
  return bytes;
}

/** The path is untrusted, and must not reach a prototype or anything else outside the message. */
function ownEntry(holder: Record<string, unknown>, key: string): unknown {
  if (!Object.hasOwn(holder, key)) throw new Error(`The message has no place "${key}"`);
  return holder[key];
}

/** Lone surrogates would be lost in UTF-8, so a text that has any stays in the JSON, which preserves them. */
const isWellFormedText = (text: string) => (text as string & { isWellFormed(): boolean }).isWellFormed();

/** Larger pieces are half as fast, because neither end can reuse their memory. */
const PIECE_SIZE = 1 << 15;
const PIECES_AT_ONCE = 8;

export const countPieces = (length: number): number => Math.ceil(length / PIECE_SIZE);

export function pieceOf(content: LongContent, index: number): LongContent {
  const [from, to] = [index * PIECE_SIZE, (index + 1) * PIECE_SIZE];
  return typeof content === "string"
    ? content.slice(characterStart(content, from), characterStart(content, to))
    : content.subarray(from, to);
}

const characterStart = (text: string, at: number) => (/^[\uDC00-\uDFFF]/.test(text.charAt(at)) ? at + 1 : at);

/** Transfers the pieces of a content, a few at a time. */
export async function forEachPiece(length: number, carry: (index: number) => Promise<void>): Promise<void> {
  let next = 0;
  const lane = async () => {
    while (next < countPieces(length)) await carry(next++);
  };
  await Promise.all(Array.from({ length: PIECES_AT_ONCE }, lane));
}

/** Joins pieces in order. */
export function joinPieces({ kind, length }: ContentReference, pieces: readonly LongContent[]): LongContent {
  if (kind === "text") return pieces.reduce<string>((text, piece) => text + String(piece), "");
  const bytes = new Uint8Array(length);
  pieces.forEach((piece, index) => bytes.set(piece as Uint8Array, index * PIECE_SIZE));
  return bytes;
}
