/** Whether an item is the right-hand twin of another, and so is drawn as its mirror image. */
export const isMirrored = (itemId: string): boolean => itemId.includes(".R.") || itemId.endsWith(".R");

const CORNER_FIT_CAPS = [0.08, 0.15, 0.5];
const DEFAULT_CORNER_FIT = 1;

/** By what share a repeat may be stretched so that a motif is centred on a corner. */
export function cornerFitCap(cornerFit?: number): number {
  const choice = cornerFit !== undefined && Number.isFinite(cornerFit) ? Math.round(cornerFit) : DEFAULT_CORNER_FIT;
  return CORNER_FIT_CAPS[Math.min(Math.max(choice, 0), CORNER_FIT_CAPS.length - 1)]!;
}

/** In millimetres. Thinner repeats and motifs are not drawn: nobody could see one, and there would be millions. */
export const THINNEST_REPEAT = 0.05;
