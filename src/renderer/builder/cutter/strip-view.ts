/*
 * Draws a strip as an SVG and turns pointer drags over it into rectangles. A press records the
 * start and clears the former box, each move reports the box spanned so far, and release ends the
 * drag but leaves the outline until `hideBox` or the next press.
 */
import type { Rect } from "#pattern/geometry/point.ts";
import type { EngineTile } from "#pattern/render/tile.ts";
import { clamp } from "#ui/builder/canvas/view-transform.ts";
import { setAttributes, svgElement, svgOf } from "#ui/builder/cutter/tile-picture.ts";

const VIEW_HEIGHT_PX = 220;
const PX_PER_UNIT = { min: 0.5, max: 3 };

export interface StripView {
  readonly element: SVGSVGElement;
  readonly hideBox: () => void;
}

/** A strip over which boxes are dragged. `onBox` gets each in tile units, and `undefined` when a new one begins. */
export function createStripView(strip: EngineTile, onBox: (box: Rect | undefined) => void): StripView {
  const { widthUnits, heightUnits } = strip;
  // A strip 100 units high gets 2.2 px per unit and becomes 220 px high; one of 40 units would
  // need 5.5, is held at 3 and becomes 120 px high.
  const scale = clamp(VIEW_HEIGHT_PX / heightUnits, PX_PER_UNIT.min, PX_PER_UNIT.max);
  const element = svgOf(strip, 0);
  setAttributes(element, { width: widthUnits * scale, height: heightUnits * scale });
  const outline = element.appendChild(svgElement("rect", { class: "md-box", visibility: "hidden" }));
  const hideBox = () => outline.setAttribute("visibility", "hidden");

  function pointOf({ clientX, clientY }: PointerEvent) {
    const { left, top, width, height } = element.getBoundingClientRect();
    return {
      x: clamp((clientX - left) / width, 0, 1) * widthUnits,
      y: clamp((clientY - top) / height, 0, 1) * heightUnits,
    };
  }

  let start: ReturnType<typeof pointOf> | undefined;
  element.addEventListener("pointerdown", (event) => {
    start = pointOf(event);
    // With the capture, moves keep arriving when the pointer leaves the strip; `pointOf` clamps
    // them to its edges.
    element.setPointerCapture(event.pointerId);
    hideBox();
    onBox(undefined);
  });
  element.addEventListener("pointermove", (event) => {
    if (!start) return;
    const { x, y } = pointOf(event);
    // Dragging up or left works too: from (50, 40) to (20, 10) gives x 20, y 10, w 30, h 30.
    const box = {
      x: Math.min(x, start.x),
      y: Math.min(y, start.y),
      w: Math.abs(x - start.x),
      h: Math.abs(y - start.y),
    };
    setAttributes(outline, { x: box.x, y: box.y, width: box.w, height: box.h, visibility: "visible" });
    onBox(box);
  });
  for (const end of ["pointerup", "pointercancel"]) element.addEventListener(end, () => (start = undefined));
  return { element, hideBox };
}
