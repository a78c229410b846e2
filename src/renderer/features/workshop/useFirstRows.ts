import { useDeferredValue } from "react";

const NONE: readonly never[] = [];

/** About as many rows as fit on the screen under a station's filters. */
const SCREENFUL = 8;

/**
 * Returns the rows to render: a new list shows its first screenful at once, and the rest in a later render that typing
 * can interrupt. Rows that are already shown stay, so that a live change moves neither the scroll position nor the focus.
 * `rows` must keep its reference while it is unchanged.
 */
export function useFirstRows<Row extends { readonly garment: { readonly id: string } }>(
  rows: readonly Row[],
): readonly Row[] {
  const rendered = useDeferredValue(rows, NONE);
  if (rendered === rows) return rows;
  const shown = new Set(rendered.map(({ garment }) => garment.id));
  return rows.filter(({ garment }, at) => at < SCREENFUL || shown.has(garment.id));
}
