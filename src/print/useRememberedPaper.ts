import { useLayoutEffect, useState } from "react";
import { DEFAULT_PAPER, isPaperKey, PREVIEW_PAPERS, type PaperKey } from "#print/primitives/preview-papers.ts";

const PAPER_KEY = "korvanest.print.previewPaper";

/** The paper size shown in the preview. It does not affect printing, which uses the job's own paper. */
export function useRememberedPaper(configured: PaperKey | null) {
  const [paper, setPaper] = useState(() => configured ?? rememberedPaper());
  useLayoutEffect(() => {
    drawOn(paper);
    remember(paper);
  }, [paper]);
  return [paper, setPaper] as const;
}

function drawOn(paper: PaperKey): void {
  const { dataset, style } = document.body;
  dataset["previewPaper"] = paper;
  style.setProperty("--paper-width", `${PREVIEW_PAPERS[paper].width}mm`);
  style.setProperty("--paper-height", `${PREVIEW_PAPERS[paper].height}mm`);
}

function rememberedPaper(): PaperKey {
  try {
    const stored = localStorage.getItem(PAPER_KEY);
    return isPaperKey(stored) ? stored : DEFAULT_PAPER;
  } catch {
    return DEFAULT_PAPER;
  }
}

function remember(paper: PaperKey): void {
  try {
    localStorage.setItem(PAPER_KEY, paper);
  } catch {
    // The choice still applies in this window.
  }
}
