/*
 * Builds SVG elements and draws a tile's paths as one picture, hidden from assistive technology
 * and framed by its view box.
 */
import type { EngineTile } from "#pattern/render/tile.ts";

export function svgElement<Tag extends keyof SVGElementTagNameMap>(
  tag: Tag,
  attributes: Readonly<Record<string, string | number>>,
): SVGElementTagNameMap[Tag] {
  const element = document.createElementNS("http://www.w3.org/2000/svg", tag);
  setAttributes(element, attributes);
  return element;
}

export function setAttributes(element: Element, attributes: Readonly<Record<string, string | number>>): void {
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, String(value));
}

/** `margin` is in tile units. */
export function svgOf({ widthUnits, heightUnits, paths }: EngineTile, margin: number): SVGSVGElement {
  // A 50 × 20 tile with margin 2 gives "-2 -2 54 24".
  const viewBox = [-margin, -margin, widthUnits + 2 * margin, heightUnits + 2 * margin].join(" ");
  const picture = svgElement("svg", { viewBox, "aria-hidden": "true" });
  // The outlines share one path so that even-odd filling can cut inner ones out as holes.
  picture.append(svgElement("path", { d: paths.join(" "), class: "md-ink", "fill-rule": "evenodd" }));
  return picture;
}
