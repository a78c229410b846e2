import { run } from "#pattern/geometry/placement.ts";
import type { Point } from "#pattern/geometry/point.ts";
import { isOn, point, type SheetDraft } from "#pattern/template/drafting.ts";
import { MAIN_CODE_FIELD } from "#pattern/template/labels.ts";
import type { CompleteParams } from "#pattern/template/params.ts";
import { CAP_VARIANT } from "#shared/constants/patterns.ts";

/** The top edge of a band, on which teeth stand. */
interface Baseline {
  readonly x: number;
  readonly y: number;
  readonly length: number;
}

interface TeethNames {
  readonly partId: string;
  readonly idPrefix: string;
  readonly capsLabel: string;
  readonly peaksLabel: string;
}

/** Appends a row of motif caps or of solid peaks, whichever the design asks for, and returns its height. */
export function addTeeth(draft: SheetDraft, params: CompleteParams, base: Baseline, names: TeethNames): number {
  const { partId, idPrefix } = names;
  if (isOn(params.hemCapArt)) {
    draft.stamps.push({
      id: `${idPrefix}.caps`,
      partId,
      label: names.capsLabel,
      at: capRow(params, base),
      size: params.hemPeakSize,
      linkGroup: "cap",
      codeField: MAIN_CODE_FIELD,
      variant: CAP_VARIANT,
    });
    return params.hemPeakSize;
  }
  draft.solids.push({
    id: `${idPrefix}.peaks`,
    partId,
    label: names.peaksLabel,
    polys: peakRow(base, params.hemPeakSize),
  });
  return peakHeight(base.length, params.hemPeakSize);
}

export const peakHeight = (length: number, toothWidth: number): number =>
  (length / peakCount(length, toothWidth)) * 0.85;

const peakCount = (length: number, toothWidth: number) => Math.max(1, Math.round(length / toothWidth));

function peakRow({ x, y, length }: Baseline, toothWidth: number): Point[][] {
  const count = peakCount(length, toothWidth);
  const pitch = length / count;
  return Array.from({ length: count }, (_, index) => {
    const centre = x + pitch * (index + 0.5);
    return [point(centre - 0.41 * pitch, y), point(centre, y - 0.85 * pitch), point(centre + 0.41 * pitch, y)];
  });
}

function capRow(params: CompleteParams, { x, y, length }: Baseline): Point[] {
  const size = params.hemPeakSize;
  const pitch = Math.max(size + params.hemCapGap, size / 2);
  const fitting = Math.max(1, Math.floor((length - size) / pitch + 1e-9) + 1);
  const wantsOdd = Math.round(params.hemCapMiddle) === 0;
  const count = fitting > 1 && (fitting % 2 === 1) !== wantsOdd ? fitting - 1 : fitting;
  return run(x + length / 2, count, pitch).map((centre) => point(centre, y - size / 2));
}
