import { randomUUID } from "node:crypto";
import {
  countPieces,
  joinPieces,
  PIECES_PATH,
  pieceOf,
  type ContentReference,
  type LongContent,
} from "#main/shell/chromium/wire.ts";

/** Holds the long contents being transferred between the host and one page. */
export interface Transfers {
  /** Keeps a content until the page has fetched all of it. */
  readonly offer: (content: LongContent) => ContentReference;
  /** Returns a content that the page has uploaded. */
  collect(carried: ContentReference): LongContent;
  /** Stores an uploaded piece, or returns a requested one. Returns null when there is no such piece. */
  exchange(request: PieceRequest): LongContent | null;
  /** Drops all transfers, because their document is gone. */
  forget(): void;
}
interface PieceRequest {
  readonly url: string;
  /** The piece that comes with the request; absent when the page fetches one. */
  readonly piece?: Buffer;
}

export const isPieceRequest = (url: string): boolean => new URL(url).pathname.startsWith(PIECES_PATH);

export function createTransfers(): Transfers {
  const offered = new Map<string, { readonly content: LongContent; left: number }>();
  const received = new Map<string, LongContent[]>();

  return {
    offer(content) {
      const id = randomUUID();
      const { length } = content;
      if (length > 0) offered.set(id, { content, left: countPieces(length) });
      return { id, kind: typeof content === "string" ? "text" : "bytes", length };
    },
    collect(carried) {
      const pieces = received.get(carried.id) ?? [];
      received.delete(carried.id);
      if (pieces.length !== countPieces(carried.length)) throw new Error("A part of the message did not arrive");
      return joinPieces(carried, pieces);
    },
    exchange({ url, piece }) {
      const { pathname, search } = new URL(url);
      const [id = "", index = ""] = pathname.slice(PIECES_PATH.length).split("/");
      if (piece) {
        const pieces = received.get(id) ?? [];
        // Decoded piece by piece, so that a long text does not block the host when its last piece arrives.
        pieces[Number(index)] = search === "?text" ? piece.toString() : piece;
        received.set(id, pieces);
        return "";
      }
      const offer = offered.get(id);
      if (!offer) return null;
      if (--offer.left === 0) offered.delete(id);
      return pieceOf(offer.content, Number(index));
    },
    forget() {
      offered.clear();
      received.clear();
    },
  };
}
