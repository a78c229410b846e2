import type { FrameId } from "#pattern/template/built-geometry.ts";

export const FRAME_LABELS: Readonly<Record<FrameId | "sheet", string>> = {
  sheet: "Sheet",
  jeeg: "Chest yoke (jeeg)",
  tikon: "Triangle piece (tikon)",
  pendul: "Front pocket (pendul)",
  daaman: "Hem band (daaman)",
  aasteen: "Sleeve bands (aasteen)",
  shalwar: "Trouser cuff bands (shalwar)",
  back: "Back (pusht)",
};

/** The code field of the centre strip, the caps and every lane from the tenth on. */
export const MAIN_CODE_FIELD = "tappe-code";

/** The order questions that pick the tiles of a piece's lanes, from its edge inward. */
const CODE_FIELDS = [
  "zeh",
  "tanab",
  "tat",
  "kochkol",
  "bon1",
  "bon2",
  "redok",
  "rakabi",
  "damen",
  MAIN_CODE_FIELD,
] as const;

export const codeFieldOfLane = (laneNumber: number): string => CODE_FIELDS[laneNumber - 1] ?? MAIN_CODE_FIELD;
