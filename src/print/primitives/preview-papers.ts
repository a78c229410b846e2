import { PAPER_SIZE_MM } from "#shared/constants/papers.ts";

/** In millimetres, in the picker's order. The labels are the names on the packaging, the same in every language. */
export const PREVIEW_PAPERS = {
  a4: { width: 210, height: 297, label: "A4" },
  a5: { width: 148, height: 210, label: "A5" },
  a6: { width: 105, height: 148, label: "A6" },
  label50: { ...PAPER_SIZE_MM.label50, label: "50 × 48mm" },
  tag50x25: { ...PAPER_SIZE_MM.tag50x25, label: "50 × 25mm" },
  // No document uses this size, but an operator can still preview one on it.
  label60: { width: 60, height: 60, label: "60 × 60mm" },
  letter: { width: 215.9, height: 279.4, label: "Letter" },
  // The paper is continuous. The height is only how much the preview shows.
  roll80: { width: 80, height: 120, label: "80mm" },
} as const;
export type PaperKey = keyof typeof PREVIEW_PAPERS;

export const DEFAULT_PAPER: PaperKey = "a4";

export const isPaperKey = (key: string | null): key is PaperKey => key !== null && Object.hasOwn(PREVIEW_PAPERS, key);
