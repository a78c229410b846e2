/*
 * Checks a proposed grid of bins and returns what is wrong with it as readable messages. The
 * checks do not stop at the first problem, so one call can report several at once, and an empty
 * array means that the layout passed. Nothing is thrown and the layout is not changed.
 */
import { MAX_ALPHA_AXIS_COUNT, MAX_SHELF_GRID_POSITIONS, type ShelfAxisKind } from "#shared/constants/catalogue.ts";

interface ShelfAxis {
  readonly kind: ShelfAxisKind;
  readonly count: number;
}

/** Returns every problem with a shelf grid. An empty separator counts as none. */
export function validateShelfLayout(layout: {
  readonly rows: ShelfAxis;
  readonly columns: ShelfAxis;
  readonly separator?: string;
}): string[] {
  const { rows, columns, separator } = layout;
  const messages: string[] = [];
  if (rows.count < 1) messages.push("Row count must be at least 1.");
  if (columns.count < 1) messages.push("Column count must be at least 1.");
  for (const [axis, name] of [
    [rows, "rows"],
    [columns, "columns"],
  ] as const) {
    if (axis.kind === "alpha" && axis.count > MAX_ALPHA_AXIS_COUNT) {
      messages.push(
        `A lettered axis cannot exceed ${MAX_ALPHA_AXIS_COUNT} positions (A–Z). Use numbers for the ${name} instead.`,
      );
    }
  }
  // Without a separator, two numbered axes give the same label to different bins: row 1, column 11
  // and row 11, column 1 both read 111.
  if (rows.kind === columns.kind && !separator) {
    messages.push(
      `Both axes are ${rows.kind}, so a separator is required to keep labels unambiguous (e.g. "A-B" rather than "AB").`,
    );
  }
  if (separator && separator !== "-") {
    messages.push("Separator should be a hyphen — other punctuation is discouraged in bin codes.");
  }
  const positions = rows.count * columns.count;
  if (positions > MAX_SHELF_GRID_POSITIONS) {
    messages.push(
      `A grid cannot exceed ${MAX_SHELF_GRID_POSITIONS} bins, and this one describes ${positions}. Use fewer rows or columns.`,
    );
  }
  return messages;
}
