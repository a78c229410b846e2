import type { ParamMap } from "#pattern/template/params.ts";

export interface StarterStyle {
  readonly id: string;
  readonly label: string;
  readonly description: string;
  /** Every style sets the same keys, so one fully replaces another. None of them is a size. */
  readonly params: ParamMap;
}

const CLASSIC = {
  pocketInset: 260,
  yokeCorner: 0,
  yokeField: 1,
  jeegLanes: 3,
  pendulLanes: 3,
  pocketShape: 0,
  separateTriangle: 0,
  pocketFill: 0,
  pocketCount: 3,
  pocketStem: 0,
  flankMotifs: 0,
  hemStyle: 1,
  butiOnSleeves: 0,
  butiOnShalwar: 0,
  shalwarPeaks: 0,
  aasteenLanes: 3,
  shalwarLanes: 2,
};

export const STYLES: readonly StarterStyle[] = [
  {
    id: "classic",
    label: "Classic",
    description:
      "Most common: squared yoke, pointed pocket with a column of 3 medallions, 3-lane frames, no flank motifs.",
    params: CLASSIC,
  },
  {
    id: "flanked",
    label: "Flanked",
    description: "Classic plus staggered diamonds beside the pocket and a peaked hem (peaks repeated on the shalwar).",
    params: { ...CLASSIC, flankMotifs: 2, hemStyle: 3, shalwarPeaks: 1 },
  },
  {
    id: "flanked-buti",
    label: "Flanked, spot motifs",
    description:
      "Staggered diamonds beside the pocket, a plain hem with no peaks, and spot motifs on the sleeves and the shalwar.",
    params: { ...CLASSIC, flankMotifs: 2, butiOnSleeves: 1, butiOnShalwar: 1 },
  },
  {
    id: "lattice",
    label: "Lattice (Quetta)",
    description: "Grid inside the pocket and a grid in the yoke field.",
    params: { ...CLASSIC, yokeField: 2, pocketFill: 2, pocketCount: 0 },
  },
  {
    id: "kit-triangle",
    label: "Kit with triangle",
    description: "Iranian kit: separate triangle piece over a plain rectangular pocket, stepped yoke corners.",
    params: {
      ...CLASSIC,
      yokeCorner: 1,
      pocketShape: 1,
      separateTriangle: 1,
      pocketStem: 1,
      hemStyle: 2,
      aasteenLanes: 4,
      shalwarLanes: 3,
    },
  },
  {
    id: "minimal",
    label: "Minimal",
    description: "One-lane frames, a single medallion in the pocket, empty yoke field, no hem.",
    params: {
      ...CLASSIC,
      yokeField: 0,
      jeegLanes: 1,
      pendulLanes: 1,
      pocketFill: 1,
      pocketCount: 1,
      hemStyle: 0,
      aasteenLanes: 1,
      shalwarLanes: 1,
    },
  },
];
