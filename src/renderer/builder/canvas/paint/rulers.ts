/*
 * Draws the two rulers along the top and left of the canvas, with a square showing the unit where
 * they meet. ticksOf is pure arithmetic from origin, extent and scale to tick positions in pixels;
 * drawRulers runs it once per axis and paints background, lines and numbers in that order, since
 * each covers what lies beneath.
 */
import { fromUnit } from "#pattern/export/units.ts";
import type { Point } from "#pattern/geometry/point.ts";
import type { TappeUnit } from "#shared/constants/patterns.ts";
import { RULER, rulerStep } from "#ui/builder/canvas/constants.ts";
import { font, type TableColours } from "#ui/builder/canvas/paint/palette.ts";
import { addLine, type Painting, paintPath, rectPath } from "#ui/builder/canvas/paint/pen.ts";
import { isInView } from "#ui/builder/canvas/view-transform.ts";
import { trim } from "#ui/builder/units.ts";

const MIN_DIVISION_PX = 6;

interface Tick {
  /** Pixels from the canvas's edge. */
  readonly at: number;
  readonly length: number;
  readonly label?: string;
}

/** The ticks of a ruler that is `extent` pixels long and has the sheet's zero at `origin`. */
export function ticksOf(origin: number, extent: number, scale: number, unit: TappeUnit): Tick[] {
  const { major, minor } = rulerStep(scale, unit);
  const majorPx = fromUnit(major, unit) * scale;
  // Small ticks are dropped altogether when they would crowd: a major step of 80 px split by 10
  // leaves 8 px and stays, split by 20 it leaves 4 px and falls back to 1.
  const divisions = majorPx / minor >= MIN_DIVISION_PX ? minor : 1;
  const ticks: Tick[] = [];
  // Starts at the major tick at or before the ruler's corner, because its small ticks may already
  // be in view. With origin 30 and majorPx 100 the first step is -1, at -70; the filter below
  // removes what falls outside.
  for (let step = Math.floor((RULER - origin) / majorPx); origin + step * majorPx <= extent; step++) {
    const at = origin + step * majorPx;
    ticks.push({ at, length: RULER, label: at >= RULER + 2 ? trim(step * major, 4) : undefined });
    for (let division = 1; division < divisions; division++) {
      // Only an even split has a middle: of 2 divisions the first gets 9 px, while of 5 none does.
      ticks.push({ at: at + (majorPx * division) / divisions, length: 2 * division === divisions ? 9 : 5 });
    }
  }
  return ticks.filter(({ at }) => at >= RULER && at <= extent);
}

export function drawRulers({ context, view, state, scene }: Painting, colours: TableColours): void {
  const { size } = state.viewport;
  const { unit } = scene.data;
  context.save();
  Object.assign(context, { direction: "ltr", textAlign: "left", textBaseline: "alphabetic", font: font() });

  for (const axis of ["x", "y"] as const) {
    const [origin, extent] = axis === "x" ? [view.ox, size.width] : [view.oy, size.height];
    const point = (along: number, across: number): Point =>
      axis === "x" ? { x: along, y: across } : { x: across, y: along };
    // The half pixel centres a line of 1 px on one pixel column, so it stays sharp.
    const mark = (path: Path2D, at: number, length: number) =>
      addLine(path, point(Math.round(at) + 0.5, RULER), point(Math.round(at) + 0.5, RULER - length));

    const [edge, marks, pointer] = [new Path2D(), new Path2D(), new Path2D()];
    const ticks = ticksOf(origin, extent, view.s, unit);
    addLine(edge, point(0, RULER - 0.5), point(extent, RULER - 0.5));
    for (const { at, length } of ticks) mark(marks, at, length);
    if (state.cursor && isInView(state.cursor, size)) mark(pointer, state.cursor[axis], RULER);

    const corner = point(extent, RULER);
    paintPath(context, rectPath({ x: 0, y: 0, w: corner.x, h: corner.y }), { fill: colours.ruler });
    paintPath(context, edge, { edge: colours.rulerEdge });
    paintPath(context, marks, { edge: colours.tick });
    paintPath(context, pointer, { edge: colours.accent });

    context.save();
    context.fillStyle = colours.number;
    // After this quarter turn, text at (-at + 3, 11) lands at x 11, y at - 3, and reads upwards
    // from its tick.
    if (axis === "y") context.rotate(-Math.PI / 2);
    for (const { at, label } of ticks) {
      if (label) context.fillText(label, Math.round(axis === "x" ? at : -at) + 3, axis === "x" ? 12 : 11);
    }
    context.restore();
  }

  // Comes last, to cover the ends of both rulers.
  paintPath(context, rectPath({ x: 0, y: 0, w: RULER - 1, h: RULER - 1 }), { fill: colours.rulerCorner });
  Object.assign(context, { font: font(600).replace("11px", "10px"), fillStyle: colours.accent, textAlign: "center" });
  context.fillText(unit, 11, 14);
  context.restore();
}
