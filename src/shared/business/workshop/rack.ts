import type { Shelf } from "#shared/collections/shelf/shelf.schema.ts";
import type { Store } from "#shared/collections/store/store.schema.ts";

export type ShelfLayout = NonNullable<Store["shelfLayout"]>;

export interface BinCell {
  readonly shelf: Shelf;
  readonly label: string;
  /** The number of garments in it, of any status. */
  readonly occupancy: number;
  readonly capacity: number;
  readonly state: "retired" | "over" | "full" | "occupied" | "empty";
}

/** A grid position without a bin. */
const MISSING_CELL = { occupancy: 0, capacity: 0, state: "missing" } as const;

export type RackCell = BinCell | typeof MISSING_CELL;

export interface ShelfRack {
  readonly rowHeaders: readonly string[];
  readonly columnHeaders: readonly string[];
  /** By row, then by column. */
  readonly cells: readonly (readonly RackCell[])[];
  /** Bins outside the grid that are active or hold something. */
  readonly strays: readonly BinCell[];
  /** The bins that a garment may be put into, on the grid or not, by row and then by column. */
  readonly bins: readonly BinCell[];
  readonly layoutMissing: boolean;
  readonly occupiedBins: number;
  readonly activeBins: number;
}

export interface RackContents {
  /** In position order, the retired ones included. */
  readonly shelves: readonly Shelf[];
  readonly occupancy: ReadonlyMap<string, number>;
}

export const hasShelfSpace = (capacity: number, occupancy: number): boolean => occupancy < capacity;

export function buildRack(layout: ShelfLayout | undefined, { shelves, occupancy }: RackContents): ShelfRack {
  const all = shelves.map((shelf) => cellOf(shelf, occupancy.get(shelf.id) ?? 0));
  const bins = all.filter(({ shelf }) => shelf.active);
  const rowHeaders = layout ? shelfAxisHeaders(layout.rows) : [];
  const columnHeaders = layout ? shelfAxisHeaders(layout.columns) : [];
  const cells = rowHeaders.map(() => columnHeaders.map((): RackCell => MISSING_CELL));
  const strays: BinCell[] = [];

  for (const cell of all) {
    const { rowIndex, columnIndex, active } = cell.shelf;
    const row = cells[rowIndex];
    const placed = row?.[columnIndex];
    if (!row || !placed) {
      if (active || cell.occupancy > 0) strays.push(cell);
    } else if (placed.state === "missing" || (placed.state === "retired" && active)) {
      row[columnIndex] = cell;
    }
  }
  return {
    rowHeaders,
    columnHeaders,
    cells,
    strays,
    bins,
    layoutMissing: !layout,
    occupiedBins: all.filter((cell) => cell.occupancy > 0).length,
    activeBins: bins.length,
  };
}

const cellOf = (shelf: Shelf, occupancy: number): BinCell => ({
  shelf,
  label: shelf.label,
  occupancy,
  capacity: shelf.capacity,
  state: rackCellState(shelf, occupancy),
});

function rackCellState({ active, capacity }: Shelf, occupancy: number): BinCell["state"] {
  if (!active) return "retired";
  if (occupancy > capacity) return "over";
  if (!hasShelfSpace(capacity, occupancy)) return "full";
  return occupancy > 0 ? "occupied" : "empty";
}

const shelfAxisHeaders = ({ kind, count }: ShelfLayout["rows"]): string[] =>
  Array.from({ length: count }, (_, at) =>
    kind === "alpha" ? String.fromCharCode("A".charCodeAt(0) + at) : String(at + 1),
  );

export interface BinPlacement {
  readonly garmentId: string;
  /** The bin's state before planning. */
  readonly cell: BinCell;
  readonly reason: "with_order" | "emptiest" | "all_full";
}

/** Suggests a bin for each garment of one order, and keeps the order together while its bins have room. */
export function planBinAllocation(
  bins: readonly BinCell[],
  garmentIds: readonly string[],
  siblingBinIds: readonly string[],
): BinPlacement[] {
  if (bins.length === 0) return [];
  const slots = bins.map((cell) => ({
    cell,
    held: cell.occupancy,
    hasSibling: siblingBinIds.includes(cell.shelf.id),
  }));
  return garmentIds.map((garmentId) => {
    const { slot, reason } = chooseSlot(slots);
    slot.held++;
    slot.hasSibling = true;
    return { garmentId, cell: slot.cell, reason };
  });
}

interface Slot {
  readonly cell: BinCell;
  held: number;
  hasSibling: boolean;
}

function chooseSlot(slots: readonly Slot[]): { slot: Slot; reason: BinPlacement["reason"] } {
  const withSpace = slots.filter(({ cell, held }) => hasShelfSpace(cell.capacity, held));
  const withOrder = withSpace.find(({ hasSibling }) => hasSibling);
  if (withOrder) return { slot: withOrder, reason: "with_order" };
  if (withSpace.length > 0) return { slot: firstLowest(withSpace, ({ held }) => held), reason: "emptiest" };
  return { slot: firstLowest(slots, ({ cell, held }) => held - cell.capacity), reason: "all_full" };
}

const firstLowest = (slots: readonly Slot[], measure: (slot: Slot) => number): Slot =>
  slots.reduce((lowest, slot) => (measure(slot) < measure(lowest) ? slot : lowest));
