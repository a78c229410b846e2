/*
 * Writes a rendered sheet as one SVG string in which a unit of the view box is a millimetre.
 * `layoutExtras` gives the page size, the place of the artwork and the optional guides, marks and
 * information block, while `instanceSheet` gives the artwork as layers that refer to shared
 * symbols. The artwork's groups are built first, because building them collects the clip polygons
 * that the definitions then list. The helpers below return markup as plain strings.
 */
import { type InstancedItem, type InstancedLayer, instanceSheet, type SymbolUse } from "#pattern/export/instancing.ts";
import { decimals } from "#pattern/export/numbers.ts";
import {
  approxMeasure,
  type CropMarks,
  type ExportMeta,
  GUIDE_DASHES,
  type InfoBlock,
  layoutExtras,
  type Line,
  type PageText,
  STROKE_MM,
} from "#pattern/export/page-extras.ts";
import type { Polygon, Rect } from "#pattern/geometry/point.ts";
import { clipOf, type RenderedSheet } from "#pattern/render/sheet.ts";
import { currentTime } from "#shared/utils/current-time.ts";

/**
 * The `use` elements need the xlink prefix, and the layer groups the inkscape one. An undeclared
 * prefix would make the document invalid for a namespace-aware XML parser.
 */
const NAMESPACES =
  'xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" xmlns:inkscape="http://www.inkscape.org/namespaces/inkscape"';
const HAIRLINE = `stroke="#000" stroke-width="${STROKE_MM}"`;

/** The sheet as an SVG document in millimetres, with a group for each layer. `now` dates the information block. */
export function exportSvg(sheet: RenderedSheet, meta: ExportMeta = {}, now = new Date(currentTime())): string {
  const { pageW, pageH, art, guides, marks, info } = layoutExtras(sheet, meta, approxMeasure, now);
  const { layers, symbols } = instanceSheet(sheet);

  // Filled while the groups are built, so `defs` must come after `groups`. `push` returns the new
  // length, and so the first clip becomes "c0", the id that its index gives it in `defs`.
  const clips: Polygon[] = [];
  const groups = chained(
    layers.map((layer) => artLayer(layer, (clip) => `c${clips.push(clip) - 1}`)),
    "\n",
  );
  // A clip path is measured in the coordinates of the element that uses it. The layers lie inside
  // the translated group, so their sheet starts at 0, 0; the guides lie outside it and need the
  // artwork's place on the page.
  const defs = [
    ...symbols.map(({ id, d }) => `<path id="t${id}" d="${d}"/>`),
    clipPath("sheet", rect({ ...art, x: 0, y: 0 })),
    ...clips.map((clip, index) => clipPath(`c${index}`, polygon(clip))),
    ...(guides.length > 0 ? [clipPath("artboard", rect(art))] : []),
  ];
  const extras = [guides.length > 0 && guidesLayer(guides), marks && marksLayer(marks), info && infoLayer(info)];
  return [
    `<svg ${NAMESPACES} width="${mm(pageW)}mm" height="${mm(pageH)}mm" viewBox="0 0 ${mm(pageW)} ${mm(pageH)}">`,
    `<defs>${defs.join("")}</defs>`,
    art.x === 0 && art.y === 0 ? groups : `<g transform="translate(${mm(art.x)} ${mm(art.y)})">${groups}</g>`,
    extras.filter(Boolean).join("\n"),
    "</svg>",
  ].join("");
}

/** `idOfClip` registers a clip polygon for the document's definitions. */
function artLayer({ name, stroke, items }: InstancedLayer, idOfClip: (clip: Polygon) => string): string {
  if (stroke) return layerGroup(name, `clip-path="url(#sheet)" fill="none" ${HAIRLINE}`, items.map(shapesOf));
  // An item's clip goes on a group of its own inside the layer's, so that it narrows the sheet's
  // clip and does not replace it.
  const clipped = items.map((item) => {
    const clip = clipOf(item);
    return clip ? `<g clip-path="url(#${idOfClip(clip)})">${shapesOf(item)}</g>` : shapesOf(item);
  });
  return layerGroup(name, 'clip-path="url(#sheet)" fill="#000" fill-rule="evenodd"', clipped);
}

const shapesOf = (item: InstancedItem): string => (item.kind === "inline" ? path(item.d) : item.uses.map(use).join(""));

function use({ sym, m }: SymbolUse): string {
  // The first four values multiply coordinates, so their errors grow: a factor off by 0.001 moves
  // a point at 1000 by a whole millimetre. The last two are plain shifts.
  const matrix = m.map((value, i) => decimals(value, i < 4 ? 6 : 3)).join(" ");
  return `<use xlink:href="#t${sym}" transform="matrix(${matrix})"/>`;
}

function guidesLayer(guides: readonly Rect[]): string {
  const attributes = `clip-path="url(#artboard)" fill="none" ${HAIRLINE} stroke-dasharray="${GUIDE_DASHES.join(" ")}"`;
  return layerGroup(
    "guides",
    attributes,
    guides.map((guide) => rect(guide)),
  );
}

const marksLayer = ({ lines, circles }: CropMarks): string =>
  layerGroup("marks", `fill="none" ${HAIRLINE}`, [
    ...lines.map(line),
    ...circles.map(({ cx, cy, r }) => `<circle cx="${mm(cx)}" cy="${mm(cy)}" r="${mm(r)}"/>`),
  ]);

/**
 * The bar's segments alternate from black. The group's hairline also outlines the white ones.
 */
const infoLayer = ({ texts, frameRule, barLabel, bar }: InfoBlock): string =>
  layerGroup("info", `font-family="Helvetica,Arial,sans-serif" fill="#000" ${HAIRLINE}`, [
    ...texts.map(text),
    line(frameRule),
    text(barLabel),
    ...bar.map((segment, i) => rect(segment, ` fill="${i % 2 === 0 ? "#000" : "#fff"}"`)),
  ]);

function layerGroup(name: string, attributes: string, children: readonly string[]): string {
  const id = escaped(name);
  return `<g id="${id}" inkscape:groupmode="layer" inkscape:label="${id}" ${attributes}>${chained(children, "")}</g>`;
}

/** Like `join`, which would copy megabytes of path data at every level of the document and not just once at the end. */
const chained = (texts: readonly string[], separator: string): string =>
  texts.reduce((text, next, i) => (i === 0 ? next : text + separator + next), "");

const mm = (value: number): string => decimals(value, 3);

/**
 * The ampersand must go first, or the "&lt;" made from "<" would turn into "&amp;lt;".
 */
const escaped = (value: string): string =>
  value.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll('"', "&quot;");

const clipPath = (id: string, shape: string): string => `<clipPath id="${id}">${shape}</clipPath>`;

const path = (data: string): string => `<path d="${data}"/>`;

const polygon = (points: Polygon): string => path(`M${points.map(({ x, y }) => `${mm(x)} ${mm(y)}`).join(" L")} Z`);

const line = ({ x1, y1, x2, y2 }: Line): string => path(`M${mm(x1)} ${mm(y1)} L${mm(x2)} ${mm(y2)}`);

/**
 * `attributes` follows a closing quote directly, so it must begin with a blank.
 */
const rect = ({ x, y, w, h }: Rect, attributes = ""): string =>
  `<rect x="${mm(x)}" y="${mm(y)}" width="${mm(w)}" height="${mm(h)}"${attributes}/>`;

/**
 * Without `stroke="none"` the letters would inherit the group's hairline.
 */
const text = ({ x, y, size, bold, text: content }: PageText): string =>
  `<text stroke="none" x="${mm(x)}" y="${mm(y)}" font-size="${size}"${bold ? ' font-weight="bold"' : ""}>${escaped(content)}</text>`;
