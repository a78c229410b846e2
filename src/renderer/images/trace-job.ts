import type { EngineTile } from "#pattern/render/tile.ts";
import type { TraceKind } from "#pattern/trace/trace-picture.ts";

export interface TraceRequest {
  readonly jobId: number;
  readonly file: File;
  readonly id: string;
  readonly name: string;
  /** Without it the kind is guessed from the picture's shape. */
  readonly force?: TraceKind;
}

export interface TraceSuccess {
  readonly jobId: number;
  readonly tile: EngineTile;
  readonly kind: TraceKind;
  readonly inverted: boolean;
  readonly ms: number;
  /** The picture's own size, before any scaling. */
  readonly origW: number;
  readonly origH: number;
}

export type TraceReply = TraceSuccess | { readonly jobId: number; readonly error: string };
