import { compareText } from "#shared/utils/compare-text.ts";

/** A sorted copy. Positions may be shared; the id then decides, so that every terminal shows the same order. */
export const sortByOrdinal = <T extends { readonly id: string; readonly ordinal: number }>(
  records: readonly T[],
): T[] => records.toSorted((a, b) => a.ordinal - b.ordinal || compareText(a.id, b.id));
