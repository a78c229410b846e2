import { useDeferredValue, useEffect, useEffectEvent, useState } from "react";
import { log } from "#bridge/page/client.ts";
import type { PictureJob } from "#ui/images/sheet-picture-job.ts";
import { drawSheetPicture, type SheetDrawing } from "#ui/images/sheet-pictures.ts";

/** A picture's address, with the size in millimetres of the sheet that it shows. */
export interface SheetPicture {
  readonly url: string;
  readonly width: number;
  readonly height: number;
}

interface DrawnPicture {
  readonly renderKey: string;
  /** `undefined` when drawing failed. */
  readonly blob: Blob | undefined;
  readonly width: number;
  readonly height: number;
}

/** Draws again only for a new `renderKey`, and returns the previous picture meanwhile. */
export function useSheetPicture(drawing: SheetDrawing & { readonly renderKey: string }, format: PictureJob["format"]) {
  const [drawn, setDrawn] = useState<DrawnPicture>();
  // Deferred, so that a keystroke shows in the form first. Only the picture lags: an export needs the latest answers.
  const deferred = useDeferredValue(drawing);
  const { renderKey } = deferred;
  const currentDrawing = useEffectEvent(() => deferred);
  useEffect(() => {
    const wanted = new AbortController();
    const sheet = currentDrawing();
    const about = { renderKey, ...sheet.built.sheet };
    drawSheetPicture(sheet, format, wanted.signal).then(
      // Show even an outdated picture, or nothing would appear while a slider moves.
      (blob) => blob && setDrawn({ ...about, blob }),
      (failure: unknown) => {
        log.warn("tappe", "a sheet could not be drawn", { reason: String(failure).slice(0, 200) });
        setDrawn({ ...about, blob: undefined });
      },
    );
    return () => wanted.abort();
  }, [renderKey, format]);

  return {
    picture: usePictureUrl(drawn),
    isCurrent: drawn?.renderKey === drawing.renderKey,
    failed: drawn !== undefined && !drawn.blob,
  };
}

/** The address is released when the source changes or the view goes. */
export function usePictureUrl(
  source: Pick<DrawnPicture, "blob" | "width" | "height"> | undefined,
): SheetPicture | undefined {
  const [picture, setPicture] = useState<SheetPicture>();
  useEffect(() => {
    if (!source?.blob) return undefined;
    const url = URL.createObjectURL(source.blob);
    // oxlint-disable-next-line react/set-state-in-effect -- an address made during render could never be released
    setPicture({ url, width: source.width, height: source.height });
    return () => {
      URL.revokeObjectURL(url);
      setPicture(undefined);
    };
  }, [source]);
  return source?.blob && picture;
}
