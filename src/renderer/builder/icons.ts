/**
 * Draws the builder's icons as inline SVG. The small functions choose path data and a box size,
 * and `svgIcon` makes the element.
 */
const SVG = "http://www.w3.org/2000/svg";

/** Path data in a box of 20 by 20. */
export const ICONS = {
  star: "M10 1.5l2.6 5.6 6 .7-4.4 4.2 1.2 6-5.4-3-5.4 3 1.2-6L1.4 7.8l6-.7z",
  lock: "M6.5 9V6.5a3.5 3.5 0 0 1 7 0V9M4 9h12v8H4z",
  more: "M4 10h.01M10 10h.01M16 10h.01",
  grid: "M3 3h6v6H3zM11 3h6v6h-6zM3 11h6v6H3zM11 11h6v6h-6z",
  plus: "M10 4v12M4 10h12",
  search: "M14 8.5a5.5 5.5 0 1 1-11 0 5.5 5.5 0 0 1 11 0zM12.5 12.5L17 17",
} as const;

/** One stroked path in the text's colour, in a square box of `size` units, hidden from assistive technology. */
export function svgIcon(pathData: string, size: number, className = "ic"): SVGSVGElement {
  // The namespace is required: `createElement("svg")` would make an HTML element that draws
  // nothing.
  const icon = document.createElementNS(SVG, "svg");
  icon.setAttribute("viewBox", `0 0 ${size} ${size}`);
  icon.setAttribute("class", className);
  icon.setAttribute("aria-hidden", "true");
  icon.appendChild(document.createElementNS(SVG, "path")).setAttribute("d", pathData);
  return icon;
}

export const ico = (pathData: string, className = "ic"): SVGSVGElement => svgIcon(pathData, 20, className);

/**
 * Shut, the shackle's arc ends at 10.8,5 and drops 2.5 to meet the body at 7.5. Open, it stops at
 * 10.6,4 and hangs free.
 */
export const lockIcon = (open: boolean): SVGSVGElement =>
  svgIcon(`M3 7.5h10V14H3zM5.2 7.5V5a2.8 2.8 0 0 1 ${open ? "5.4-1" : "5.6 0v2.5"}`, 16, "ic ic-small");

const EYE = "M1 8s2.6-4.8 7-4.8S15 8 15 8s-2.6 4.8-7 4.8S1 8 1 8zM10 8a2 2 0 1 1-4 0 2 2 0 0 1 4 0z";

/**
 * The shut eye is the same drawing with a diagonal stroke added.
 */
export const eyeIcon = (shut: boolean): SVGSVGElement =>
  svgIcon(shut ? `${EYE}M2.5 13.5l11-11` : EYE, 16, "ic ic-small");
