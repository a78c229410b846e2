const UNSEEN_MS = 600;

/**
 * When a notice comes or goes beside `area`, what is in it moves. A press in the first moments was meant for what stood
 * there before, and is not taken. Returns what ends this.
 */
export function ignorePressesAfterMoves(area: HTMLElement): () => void {
  let height = area.clientHeight;
  const sizes = new ResizeObserver(() => {
    if (area.clientHeight === height) return;
    height = area.clientHeight;
    area.animate({ pointerEvents: ["none", "none"] }, UNSEEN_MS);
  });
  sizes.observe(area);
  return () => sizes.disconnect();
}
