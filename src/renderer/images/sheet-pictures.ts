import type { EngineTile, TileLibrary } from "#pattern/render/tile.ts";
import { createQueue } from "#shared/utils/queue.ts";
import type { PictureAnswer, PictureJob } from "#ui/images/sheet-picture-job.ts";

/* Draws sheets in a worker, because one takes up to half a second and the user may be typing. */

export interface SheetDrawing extends Pick<PictureJob, "built" | "state"> {
  /** Only the tiles that the sheet shows, since all of them are copied to the worker. */
  readonly library: TileLibrary;
}

const inTurn = createQueue();
const tileKeys = new WeakMap<EngineTile, number>();
let lastTileKey = 0;
let worker: Worker | undefined;

/** Resolves to `undefined` when the signal was aborted before the picture's turn came. Pictures come in order. */
export const drawSheetPicture = (
  { built, state, library }: SheetDrawing,
  format: PictureJob["format"],
  signal: AbortSignal,
): Promise<Blob | undefined> =>
  inTurn(async () => (signal.aborted ? undefined : run({ built, state, format, tiles: library.tiles.map(withKey) })));

function withKey(tile: EngineTile) {
  const key = tileKeys.get(tile) ?? ++lastTileKey;
  tileKeys.set(tile, key);
  return { key, tile };
}

function run(job: PictureJob): Promise<Blob> {
  const running = (worker ??= new Worker(new URL("./sheet-picture-worker.ts", import.meta.url), { type: "module" }));
  const listening = new AbortController();
  const { signal } = listening;
  return new Promise<Blob>((resolve, reject) => {
    const settle = ({ data }: MessageEvent<PictureAnswer>) =>
      "picture" in data ? resolve(data.picture) : reject(new Error(data.failure));
    const giveUp = () => {
      running.terminate();
      worker = undefined;
      reject(new Error("The drawing worker stopped."));
    };
    running.addEventListener("message", settle, { signal });
    running.addEventListener("error", giveUp, { signal });
    running.postMessage(job, []);
  }).finally(() => listening.abort());
}
