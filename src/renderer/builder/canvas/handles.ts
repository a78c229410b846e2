import type { Point } from "#pattern/geometry/point.ts";
import type { Handle, Size } from "#pattern/template/built-geometry.ts";

/** A handle on the paper's edge: for its width, its height or both. */
export interface SheetHandle {
  readonly id: "w" | "h" | "wh";
  readonly at: Point;
  readonly cursor: string;
}

export const sheetHandlesOf = ({ width, height }: Size): SheetHandle[] => [
  { id: "w", at: { x: width, y: height / 2 }, cursor: "ew-resize" },
  { id: "h", at: { x: width / 2, y: height }, cursor: "ns-resize" },
  { id: "wh", at: { x: width, y: height }, cursor: "nwse-resize" },
];

export const knobCursor = ({ axis }: Handle): string => (axis === "x" ? "ew-resize" : "ns-resize");
