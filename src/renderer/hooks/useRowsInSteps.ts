import { useEffect, useMemo, useState } from "react";

/** About a screenful. */
const NEW_ROWS_PER_FRAME = 12;

/**
 * Returns the first rows of a list, and more on each frame until it is complete, because laying out fifty new table
 * rows at once would delay the keyboard. Rows already shown are kept, also behind many new ones, because one of them may
 * have the focus. `idOf` must be a stable reference, and the row component should be memoised.
 */
export function useRowsInSteps<Row>(
  rows: readonly Row[],
  idOf: (row: Row) => string,
  perFrame = NEW_ROWS_PER_FRAME,
): readonly Row[] {
  const [painted, setPainted] = useState<ReadonlySet<string>>(new Set());
  const shown = useMemo(() => {
    const next = new Set(rows.filter((row) => !painted.has(idOf(row))).slice(0, perFrame));
    return rows.filter((row) => next.has(row) || painted.has(idOf(row)));
  }, [rows, idOf, painted, perFrame]);

  useEffect(() => {
    const ids = shown.map(idOf);
    if (ids.length === painted.size && ids.every((id) => painted.has(id))) return undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    // The timer fires once the frame has been painted.
    const frame = requestAnimationFrame(() => (timer = setTimeout(() => setPainted(new Set(ids)))));
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
  }, [shown, idOf, painted]);

  return shown;
}

/**
 * Returns for each column the row with the longest text. A table that shows them from the start, collapsed until it is
 * their turn, keeps its columns in place while the other rows arrive. `textsOf` names the columns that differ in width.
 */
export function widestRows<Row>(rows: readonly Row[], textsOf: (row: Row) => readonly string[]): ReadonlySet<Row> {
  const widest: { readonly row: Row; readonly length: number }[] = [];
  for (const row of rows) {
    for (const [column, { length }] of textsOf(row).entries()) {
      if (length > (widest[column]?.length ?? -1)) widest[column] = { row, length };
    }
  }
  return new Set(widest.map(({ row }) => row));
}
