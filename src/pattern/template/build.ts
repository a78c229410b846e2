import { offsetClosed } from "#pattern/geometry/offsets.ts";
import { addBack } from "#pattern/template/back.ts";
import { addCuffs, addHem, addSleeves } from "#pattern/template/bands.ts";
import type { BuiltGeometry, Cut } from "#pattern/template/built-geometry.ts";
import { isOn, laneSetOf, type SheetDraft } from "#pattern/template/drafting.ts";
import { addFlanks, flankModeOf } from "#pattern/template/flanks.ts";
import { type CompleteParams, completeParams, type ParamMap, pieceIncluded } from "#pattern/template/params.ts";
import { capHeightOf, effectivePocketInset, hasSeparateTriangle } from "#pattern/template/pocket-inset.ts";
import { addPocket } from "#pattern/template/pocket.ts";
import { addTriangle } from "#pattern/template/triangle.ts";
import { addYoke, YOKE_PART_IDS } from "#pattern/template/yoke.ts";

interface Column {
  /** 0 for a column without pieces. */
  readonly width: number;
  /** One frame gap above the top margin for a column without pieces, so that what follows starts at the margin. */
  readonly bottom: number;
}

/**
 * Lays the pieces of a set out on one sheet: yoke, pocket and hem in one column; sleeves, cuffs and back in another,
 * beside or below it. Values must lie within their ranges. A piece too small for its lanes or motifs has fewer of them.
 */
export function build(given: ParamMap): BuiltGeometry {
  const params = completeParams(given);
  const { margin } = params;
  const draft: SheetDraft = { parts: [], lanes: [], stamps: [], fills: [], solids: [], frames: [] };

  const front = addFrontColumn(draft, params);
  const rest = addSecondColumn(draft, params, front);
  const content = {
    width: Math.max(margin + front.width, rest.width > 0 ? rest.left + rest.width : 0) + margin,
    height: Math.max(front.bottom, rest.bottom, margin) + margin,
  };
  const sheet = isOn(params.sheetMode) ? { width: params.sheetWidth, height: params.sheetHeight } : content;
  return { sheet, content, ...draft, cuts: front.cuts };
}

function addFrontColumn(draft: SheetDraft, params: CompleteParams): Column & { readonly cuts: Cut[] } {
  const { margin, frameGap } = params;
  const hasYoke = pieceIncluded(params, "includeJeeg");
  const hasPocket = pieceIncluded(params, "includePendul");
  const hasHem = pieceIncluded(params, "includeDaaman") && Math.round(params.hemStyle) > 0;
  // The flank strips reach out to the yoke's width even when the yoke is switched off.
  const needsYokeWidth = hasYoke || (hasPocket && flankModeOf(params) !== undefined);
  const width = Math.max(
    hasHem ? params.daamanLength : 0,
    needsYokeWidth ? params.jeegWidth : 0,
    hasPocket ? params.pendulWidth : 0,
  );
  const centreX = margin + width / 2;

  const inset = effectivePocketInset(params);
  // A cap that is higher than the whole yoke must not stick out of the sheet.
  const yokeTop = margin + (hasPocket ? Math.max(0, inset - params.jeegHeight) : 0);
  const yokeBottom = hasYoke ? yokeTop + params.jeegHeight : margin + inset;
  const cuts: Cut[] = [];
  let bottom = margin - frameGap;
  if (hasYoke) {
    addYoke(draft, params, centreX, yokeTop);
    bottom = yokeBottom;
  }
  if (hasPocket) {
    const capTop = hasYoke ? yokeBottom - inset : margin;
    const triangle = hasSeparateTriangle(params) ? addTriangle(draft, params, centreX, capTop) : undefined;
    const pocket = addPocket(draft, params, centreX, triangle ? capTop + capHeightOf(params) : capTop);
    addFlanks(draft, params, pocket, yokeBottom);
    bottom = pocket.outer.y + pocket.outer.h;

    const hole =
      hasYoke && inset > 0.01 ? offsetClosed(triangle ?? pocket.outline, -laneSetOf(params, "jeeg").gap) : null;
    if (hole) cuts.push({ partIds: YOKE_PART_IDS, hole });
  }
  if (hasHem) bottom = addHem(draft, params, centreX, bottom + frameGap);
  return { width, bottom, cuts };
}

function addSecondColumn(draft: SheetDraft, params: CompleteParams, front: Column): Column & { readonly left: number } {
  const { margin, frameGap } = params;
  const pieces = [
    { key: "includeAasteen", width: params.aasteenLength, add: addSleeves },
    { key: "includeShalwar", width: params.shalwarLength, add: addCuffs },
    { key: "includeBack", width: params.backWidth, add: addBack },
  ].filter(({ key }) => pieceIncluded(params, key));
  const width = Math.max(0, ...pieces.map((piece) => piece.width));

  const stacked = isOn(params.sheetFlow);
  const besideFront = front.width > 0 ? margin + front.width + frameGap : margin;
  const left = stacked ? margin + Math.max(0, (front.width - width) / 2) : besideFront;
  let bottom = stacked ? front.bottom : margin - frameGap;
  for (const { add } of pieces) bottom = add(draft, params, left, bottom + frameGap);
  return { left, width, bottom };
}
