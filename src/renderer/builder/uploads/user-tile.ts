import type { EngineTile } from "#pattern/render/tile.ts";
import type { TraceKind } from "#pattern/trace/trace-picture.ts";

/** A tile that the user brought. Its `kind` is what it was last traced as. */
export interface UserTile extends EngineTile {
  /** The folder that the picture came from. */
  readonly group?: string;
  /** What the tracer chose by itself. */
  readonly auto?: TraceKind;
  /** A hash of the picture's bytes. */
  readonly hash?: string;
  readonly inverted?: true;
  readonly srcName?: string;
  readonly sourcePreview?: unknown;
  readonly addedAt?: number;
}

interface Trace {
  readonly tile: EngineTile;
  readonly kind: TraceKind;
  readonly inverted: boolean;
  readonly preview?: unknown;
}

export interface TracerPool {
  /** How many pictures it traces at a time. */
  readonly size: number;
  run(file: File, id: string, name: string, force?: TraceKind): Promise<Trace>;
  /** Every job that is waiting or running fails with "cancelled". */
  cancel(): void;
}

export interface Tracer {
  createPool(): TracerPool;
}

/** Where a host keeps the user's tiles and the pictures that they were traced from. Every call may fail. */
export interface LibraryBackend {
  loadAll(): Promise<readonly UserTile[]>;
  putMany(tiles: readonly UserTile[], sources?: ReadonlyMap<string, Blob>): Promise<void>;
  removeMany(ids: readonly string[]): Promise<void>;
  getSource(id: string): Promise<Blob | undefined>;
}

export const tileOfTrace = ({ tile, kind, inverted, preview }: Trace): UserTile => ({
  ...tile,
  kind: kind === "border" ? "strip" : "motif",
  inverted: inverted || undefined,
  sourcePreview: preview,
});

export const traceKindOf = ({ kind, meta }: EngineTile): TraceKind =>
  (kind ? kind === "motif" : meta?.periodPx === 0) ? "motif" : "border";
