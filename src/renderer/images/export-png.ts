import type { RenderedSheet } from "#pattern/render/sheet.ts";
import { paintSheet, type Surface } from "#ui/images/paint-sheet.ts";

export interface PngOptions {
  /** 2400 unless given, and at least 200. */
  readonly widthPx?: number;
  readonly background?: string;
  /** Printed under the picture, with the sheet's size. */
  readonly title?: string;
}

/** A picture of the sheet's ink, for sharing. It has no outlines. */
export async function exportPng(sheet: RenderedSheet, options: PngOptions = {}): Promise<Blob> {
  const { widthPx, background = "#ffffff", title } = options;
  const width = Math.max(200, Math.round(widthPx || 2400));
  const margin = 0.025 * width;
  const scale = (width - 2 * margin) / sheet.width;
  const artBottom = margin + sheet.height * scale;
  const height = Math.round(artBottom + margin + (title ? Math.max(28, 0.02 * width) * 1.8 : 0));

  const { surface, encode } = createSurface(width, height);
  if (!surface) throw new Error(`No drawing surface of ${width} x ${height} pixels`);
  surface.fillStyle = background;
  surface.fillRect(0, 0, width, height);
  surface.setTransform(scale, 0, 0, scale, margin, margin);
  surface.fillStyle = "#000";
  paintSheet(surface, sheet);
  surface.resetTransform();
  if (title) {
    const size = `${Math.round(sheet.width)} x ${Math.round(sheet.height)} mm`;
    paintCaption(surface, { title, size, margin, top: artBottom + 0.6 * margin });
  }
  return encode();
}

interface Caption {
  readonly title: string;
  readonly size: string;
  readonly margin: number;
  readonly top: number;
}

function paintCaption(surface: Surface, { title, size, margin, top }: Caption): void {
  const { width } = surface.canvas;
  surface.fillStyle = "#d6d6d6";
  surface.fillRect(margin, top, width - 2 * margin, Math.max(1, width / 1200));

  const fontSize = Math.max(20, 0.014 * width);
  surface.fillStyle = "#555";
  surface.font = `${fontSize}px Helvetica, Arial, sans-serif`;
  surface.textBaseline = "top";
  // A canvas inherits the page's direction, which would reverse the size text.
  surface.direction = "ltr";
  surface.textAlign = "left";
  surface.fillText(title, margin, top + 0.7 * fontSize);
  surface.textAlign = "right";
  surface.fillText(size, width - margin, top + 0.7 * fontSize);
}

function createSurface(width: number, height: number): { surface: Surface | null; encode: () => Promise<Blob> } {
  if (typeof OffscreenCanvas !== "undefined") {
    const canvas = new OffscreenCanvas(width, height);
    return { surface: canvas.getContext("2d"), encode: () => canvas.convertToBlob({ type: "image/png" }) };
  }
  const canvas = Object.assign(document.createElement("canvas"), { width, height });
  const encode = () =>
    new Promise<Blob>((resolve, reject) => {
      canvas.toBlob((blob) => (blob ? resolve(blob) : reject(new Error("toBlob failed"))), "image/png");
    });
  return { surface: canvas.getContext("2d"), encode };
}
