import type { TraceKind } from "#pattern/trace/trace-picture.ts";
import { MAX_IMPORT_FILE_BYTES } from "#shared/business/tappe/library-file.ts";
import { MAX_TAPPE_TILE_TOTAL_PATH_CHARS } from "#shared/constants/patterns.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";
import { TracePool } from "#ui/images/trace-pool.ts";

interface FolderTraceOptions {
  readonly signal?: AbortSignal;
  readonly onProgress?: (done: number, total: number) => void;
  readonly force?: TraceKind;
}

export interface FolderTrace {
  /** As a library file holds it; `undefined` when no picture was traced. */
  readonly libraryText: string | undefined;
  readonly traced: number;
  readonly failures: readonly { readonly fileName: string; readonly reason: string }[];
  /** The files that are not pictures. */
  readonly skipped: number;
}

/** The largest text that can be imported, without what surrounds the tiles. */
const MAX_TILES_TEXT = MAX_IMPORT_FILE_BYTES - 100;
const TOO_MANY = "too many pictures for one import";

const TRACEABLE = /\.(jpe?g|png|webp)$/i;

const byName = new Intl.Collator("en", { numeric: true });

const codeOf = (fileName: string): string => fileName.replace(/\.[^.]*$/, "").trim();

/**
 * A picture that fails never stops the others. Tracing ends early at the signal, or when one import can take no more, and
 * what was traced until then is returned.
 */
export async function traceFolder(
  files: readonly File[],
  { signal, onProgress, force }: FolderTraceOptions = {},
): Promise<FolderTrace> {
  const pictures = files.filter(({ name }) => TRACEABLE.test(name)).sort((a, b) => byName.compare(a.name, b.name));
  const failures: FolderTrace["failures"][number][] = [];
  const pool = new TracePool();
  const cancel = () => pool.cancel();
  let done = 0;
  let room = MAX_TILES_TEXT;

  const traceOne = async (file: File, position: number) => {
    try {
      signal?.throwIfAborted();
      const text = JSON.stringify(await entryOf(pool, file, `upload-${position}`, force));
      room -= text.length + 1;
      if (room >= 0) return [text];
      // A folder of thousands would be traced for minutes, and then refused as a whole.
      pool.cancel();
      throw new Error(TOO_MANY);
    } catch (failure) {
      const reason = room < 0 ? TOO_MANY : messageOf(failure);
      if (!signal?.aborted) failures.push({ fileName: file.name, reason });
      return [];
    } finally {
      done++;
      onProgress?.(done, pictures.length);
    }
  };

  onProgress?.(0, pictures.length);
  signal?.addEventListener("abort", cancel);
  try {
    const tiles = (await Promise.all(pictures.map(traceOne))).flat();
    const libraryText = tiles.length > 0 ? `{"format":"tappe-library","tiles":[${tiles.join(",")}]}` : undefined;
    return { libraryText, traced: tiles.length, failures, skipped: files.length - pictures.length };
  } finally {
    signal?.removeEventListener("abort", cancel);
    cancel();
  }
}

async function entryOf(pool: TracePool, file: File, id: string, force: TraceKind | undefined) {
  const code = codeOf(file.name);
  const { tile, kind } = await pool.run(file, id, code, force);
  const { widthUnits, heightUnits, paths, meta } = tile;
  // No tile can hold this, and one such photograph could make the whole folder's text too large to import.
  if (paths.reduce((total, path) => total + path.length, 0) > MAX_TAPPE_TILE_TOTAL_PATH_CHARS) {
    throw new Error("too much detail");
  }
  return { id, code, name: code, kind, widthUnits, heightUnits, paths, meta };
}
