/*
 * Turns template parameters into a small canvas picture: the built sheet is scaled to fit, its
 * rings, lanes and fill areas are drawn, and strips are added on request. `paintParams` sets up
 * one coordinate system in sheet units, and its two helpers draw on the same surface, inside its
 * clip. `stripsSignature` gives callers a text to compare, so that they can tell when a picture
 * with strips is out of date.
 */
import { buildStored } from "#pattern/design/stored-template.ts";
import { polyToPath } from "#pattern/geometry/path-data.ts";
import type { Point } from "#pattern/geometry/point.ts";
import { renderSheet } from "#pattern/render/render-sheet.ts";
import type { BuiltGeometry, Size } from "#pattern/template/built-geometry.ts";
import type { ParamMap } from "#pattern/template/params.ts";
import { balochiSet } from "#pattern/template/templates.ts";
import type { Store } from "#ui/builder/store/store.ts";
import { paintSheet } from "#ui/images/paint-sheet.ts";

export interface PaintOptions extends Size {
  /** Marks the sheet as the current one. */
  readonly active?: boolean;
  /** Adds the design's strips and motifs. */
  readonly withStrips?: boolean;
}

const PADDING = 3;

const outline = (points: readonly Point[]) => new Path2D(polyToPath(points, true));

/** Returns `undefined` for values that the template cannot build. */
export function tryBuild(params: ParamMap): BuiltGeometry | undefined {
  try {
    return buildStored(balochiSet, params);
  } catch {
    return undefined;
  }
}

export const setShownSize = (canvas: HTMLCanvasElement, { width, height }: Size): void =>
  void Object.assign(canvas.style, { width: `${width}px`, height: `${height}px` });

/** Draws a small picture of the sheet that `params` build. */
export function paintParams(store: Store, params: ParamMap, canvas: HTMLCanvasElement, options: PaintOptions): void {
  const { width, height } = options;
  const dpr = devicePixelRatio || 1;
  setShownSize(canvas, options);
  // Setting a canvas's size also clears it and resets its transform, so a repaint starts blank
  // even if the build has failed. At a ratio of 1.5, a size of 100 by 60 gets 150 by 90 real
  // pixels.
  Object.assign(canvas, { width: Math.round(width * dpr), height: Math.round(height * dpr) });
  const built = tryBuild(params);
  const surface = canvas.getContext("2d");
  if (!built || !surface) return;

  const { sheet } = built;
  // The smaller ratio fits the whole sheet. For a canvas of 106 by 56 and a sheet of 1000 by 1000,
  // min(0.1, 0.05) gives 0.05, so the sheet takes up 50 by 50.
  const scale = Math.min((width - 2 * PADDING) / sheet.width, (height - 2 * PADDING) / sheet.height);
  // One shown pixel in sheet units, which keeps thin lines equally thin at every scale.
  const pixel = 1 / scale;
  surface.scale(dpr, dpr);
  surface.translate((width - sheet.width * scale) / 2, (height - sheet.height * scale) / 2);
  surface.scale(scale, scale);
  surface.save();
  surface.rect(0, 0, sheet.width, sheet.height);
  surface.clip();
  surface.fillStyle = "#fff";
  surface.fill();
  paintPlaces(surface, built, pixel);
  if (options.withStrips) paintStrips(surface, store, params, built);
  // Drops the clip and also the dash pattern that `paintPlaces` leaves set, so the frame comes out
  // solid.
  surface.restore();
  surface.lineWidth = pixel;
  surface.strokeStyle = options.active ? "#2c3fb0" : "rgba(18,22,43,.14)";
  surface.strokeRect(pixel / 2, pixel / 2, sheet.width - pixel, sheet.height - pixel);
}

function paintPlaces(surface: CanvasRenderingContext2D, { parts, lanes, fills }: BuiltGeometry, pixel: number): void {
  surface.lineWidth = 0.7 * pixel;
  surface.strokeStyle = "rgba(86,93,119,.55)";
  // Within the `flatMap` callback `outline` means a part's rings, and outside it the path helper
  // above.
  for (const ring of parts.flatMap(({ outline }) => outline)) surface.stroke(outline(ring));

  surface.strokeStyle = "rgba(44,63,176,.20)";
  for (const { path, closed, width } of lanes) {
    // A lane's width is in sheet units, so unlike the other lines it shrinks with the picture.
    surface.lineWidth = width;
    surface.stroke(new Path2D(polyToPath(path, closed)));
  }

  surface.lineWidth = 0.8 * pixel;
  surface.fillStyle = "rgba(44,63,176,.08)";
  surface.strokeStyle = "rgba(44,63,176,.6)";
  surface.setLineDash([2 * pixel, 2 * pixel]);
  for (const { area } of fills) {
    surface.fill(outline(area), "evenodd");
    surface.stroke(outline(area));
  }
}

function paintStrips(surface: CanvasRenderingContext2D, store: Store, params: ParamMap, built: BuiltGeometry): void {
  if (store.assignedSig === "") return;
  surface.fillStyle = "#12162b";
  try {
    paintSheet(surface, renderSheet(built, { ...store.state, params, includeOutlines: false }, store.lib));
  } catch {
    // The picture keeps its lanes and areas. The canvas meets the same tile, and reports it.
  }
}

/** Changes whenever the strips in a picture would. */
export function stripsSignature({ state, assignedSig }: Store): string {
  return JSON.stringify([state.groupAssignments, state.laneOverrides, state.linkMap, assignedSig]);
}
