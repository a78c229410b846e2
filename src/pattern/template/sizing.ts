import { clampParam, type ParamMap, PARAMS } from "#pattern/template/params.ts";

export const WAJAB_MIN = 2.5;
export const WAJAB_MAX = 7;
export const WAJAB_STEP = 0.25;

/** The size at which every parameter has its default. */
export const ADULT_WAJAB = 5;

export const wajabOf = (params: ParamMap): number => params.wajab ?? ADULT_WAJAB;

/** Returns every size that follows the size of the whole set, and `wajab` itself. */
export function sizedParams(wajab: number): ParamMap {
  const size = Math.min(WAJAB_MAX, Math.max(WAJAB_MIN, wajab));
  const sized: Record<string, number> = sizedRaw(size / ADULT_WAJAB);
  for (const param of PARAMS) {
    const value = sized[param.key];
    if (value !== undefined) sized[param.key] = clampParam(param, value);
  }
  return { ...sized, wajab: size };
}

export const PRESETS: Readonly<Record<string, ParamMap>> = {
  "Child (3 wajab)": sizedParams(3),
  "Girl (3.5 wajab)": sizedParams(3.5),
  "4 wajab": sizedParams(4),
  "Adult (5 wajab)": sizedParams(5),
  "Large (5.5 wajab)": sizedParams(5.5),
};

function sizedRaw(scale: number) {
  const scaled = (adultSize: number, floor = 0) => Math.max(floor, Math.round(adultSize * scale));
  // Strips shrink more slowly than the pieces, so that a child's dress can still be stitched.
  const lane = Math.max(8, Math.round(28 * scale ** 0.6) / 2);
  return {
    jeegWidth: scaled(560),
    jeegHeight: scaled(470),
    neckWidth: scaled(160),
    neckDepth: scaled(130),
    centreWidth: scaled(26, 14),
    yokeCornerSize: scaled(40, 24),
    pendulWidth: scaled(270),
    pendulLength: scaled(580),
    pocketCap: scaled(90),
    pocketMotif: scaled(120),
    pocketGap: scaled(12, 8),
    daamanLength: scaled(560),
    hemPeakSize: scaled(34, 22),
    aasteenLength: scaled(520),
    shalwarLength: scaled(520),
    butiSize: scaled(40, 24),
    butiSpacing: scaled(150, 80),
    backWidth: scaled(560),
    backLength: scaled(840),
    backNeckWidth: scaled(180),
    backNeckDepth: scaled(50, 14),
    backButiSpacing: scaled(130, 60),
    backSideInset: scaled(60),
    backButiGapY: scaled(130, 60),
    jeegLaneWidth: lane,
    pendulLaneWidth: lane,
    daamanLaneWidth: lane,
    aasteenLaneWidth: lane,
    shalwarLaneWidth: lane,
    backLaneWidth: lane,
  };
}
