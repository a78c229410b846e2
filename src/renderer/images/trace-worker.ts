import { guessKind, tracedSize, type TraceKind, tracePicture } from "#pattern/trace/trace-picture.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";
import { declaredPixels } from "#ui/images/declared-size.ts";
import type { TraceReply, TraceRequest, TraceSuccess } from "#ui/images/trace-job.ts";

/** A gigabyte once decoded, and the most that WebP can hold. A worker that runs out of memory takes the page with it. */
const MAX_DECODED_PIXELS = 2 ** 28;
const HEADER_BYTES = 2 ** 21;
const TOO_LARGE = "picture too large";

addEventListener("message", ({ data }: MessageEvent<TraceRequest>) => {
  const answer = (reply: TraceReply) => postMessage(reply);
  traceFile(data)
    .then(answer)
    .catch((failure: unknown) => answer({ jobId: data.jobId, error: messageOf(failure) }));
});

async function traceFile({ jobId, file, id, name, force }: TraceRequest): Promise<TraceSuccess> {
  const started = performance.now();
  const { picture, ...source } = await decodeForLibrary(file, force);
  const { tile, inverted } = tracePicture(picture, source.kind);
  return { jobId, tile: { id, name, ...tile }, inverted, ms: Math.round(performance.now() - started), ...source };
}

async function decodeForLibrary(file: File, force: TraceKind | undefined) {
  if (declaredPixels(await file.slice(0, HEADER_BYTES).arrayBuffer()) > MAX_DECODED_PIXELS) throw new Error(TOO_LARGE);
  const bitmap = await createImageBitmap(file);
  try {
    const { width: origW, height: origH } = bitmap;
    const kind = force ?? guessKind(origW, origH);
    return { picture: onWhite(bitmap, tracedSize(origW, origH, kind)), kind, origW, origH };
  } finally {
    bitmap.close();
  }
}

function onWhite(bitmap: ImageBitmap, { width, height }: { width: number; height: number }): ImageData {
  const surface = new OffscreenCanvas(width, height).getContext("2d", { willReadFrequently: true });
  if (!surface) throw new Error("no 2d context");
  surface.fillStyle = "white";
  surface.fillRect(0, 0, width, height);
  surface.imageSmoothingQuality = "high";
  surface.drawImage(bitmap, 0, 0, width, height);
  const picture = surface.getImageData(0, 0, width, height);
  // A canvas beyond the browser's limits stays transparent without saying so.
  if (picture.data[3] === 0) throw new Error(TOO_LARGE);
  return picture;
}
