/**
 * What travels between a page and the host. Both ends link this file, so it uses nothing that only one of them has.
 *
 * Messages are JSON. A long byte array or a long text in them is taken out and carried by itself, in pieces, over requests
 * that never leave the computer: JSON that long would hold up the page and the host alike.
 */

export const BINDING = "__shell";
export const EVENT = "shell:message";
export const PIECES_PATH = "/.shell/pieces/";
/** Below this many characters a message travels as it is. */
export const SHORT = 1 << 16;
/** Up to this many bytes travel in the message, as base64. That is three times as fast as a request for them. */
const FEW_BYTES = 48_000;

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

/** A message as it crosses, or the place where it can be fetched when it is long itself. */
export type Crossing<M> = M | { readonly type: "long"; readonly text: Carried };

export type Long = Uint8Array | string;
/** A long content that is carried by itself. */
export interface Carried {
  readonly id: string;
  readonly kind: "bytes" | "text";
  readonly length: number;
}
export interface Packed {
  readonly value: unknown;
  /** Where in the value the long contents belong, and the short byte arrays, which stand here as base64. */
  readonly long: readonly { readonly path: Path; readonly content: Carried | string }[];
}
type Path = readonly (string | number)[];

/** Copies plain data, with its long contents given to `carry`. */
export function pack(value: unknown, carry: (content: Long) => Carried): Packed {
  const long: { path: Path; content: Carried | string }[] = [];
  const path: (string | number)[] = [];

  const copy = (value: unknown): unknown => {
    if (value instanceof Uint8Array || (typeof value === "string" && value.length > SHORT && isSound(value))) {
      const isFew = value instanceof Uint8Array && value.length <= FEW_BYTES;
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
export async function unpack(packed: Packed, receive: (content: Carried) => Promise<Long>): Promise<unknown> {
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

/** The second way is for Node and older browsers, and takes many times as long. */
function toBase64(bytes: Uint8Array & { toBase64?: () => string }): string {
  return bytes.toBase64?.() ?? btoa(String.fromCharCode.apply(null, bytes as unknown as number[]));
}

function fromBase64(text: string): Uint8Array {
  const characters = atob(text);
  const bytes = new Uint8Array(characters.length);
  for (let at = 0; at < bytes.length; at++) bytes[at] = characters.charCodeAt(at);
  return bytes;
}

/** The path comes from the other end: it must not lead out of the message. */
function ownEntry(holder: Record<string, unknown>, key: string): unknown {
  if (!Object.hasOwn(holder, key)) throw new Error(`The message has no place "${key}"`);
  return holder[key];
}

/** Half characters would not survive the way; such a text stays in the JSON, which keeps them. */
const isSound = (text: string) => (text as string & { isWellFormed(): boolean }).isWellFormed();

/** Larger pieces go half as fast: neither end can use the same memory again for them. */
const PIECE = 1 << 15;
const AT_ONCE = 8;

export const countPieces = (length: number): number => Math.ceil(length / PIECE);

export function pieceOf(content: Long, index: number): Long {
  const [from, to] = [index * PIECE, (index + 1) * PIECE];
  return typeof content === "string"
    ? content.slice(characterStart(content, from), characterStart(content, to))
    : content.subarray(from, to);
}

const characterStart = (text: string, at: number) => (/^[\uDC00-\uDFFF]/.test(text.charAt(at)) ? at + 1 : at);

/** Carries the pieces of a content, a few at a time. */
export async function forEachPiece(length: number, carry: (index: number) => Promise<void>): Promise<void> {
  let next = 0;
  const lane = async () => {
    while (next < countPieces(length)) await carry(next++);
  };
  await Promise.all(Array.from({ length: AT_ONCE }, lane));
}

/** Joins pieces in order. */
export function joinPieces({ kind, length }: Carried, pieces: readonly Long[]): Long {
  if (kind === "text") return pieces.reduce<string>((text, piece) => text + String(piece), "");
  const bytes = new Uint8Array(length);
  pieces.forEach((piece, index) => bytes.set(piece as Uint8Array, index * PIECE));
  return bytes;
}
