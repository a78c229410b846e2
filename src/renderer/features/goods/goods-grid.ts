import type { Product } from "#shared/collections/product/product.schema.ts";
import type { Direction } from "#ui/strings/language.tsx";

type Option = Pick<Product["options"][number], "values">;
export type OptionValue = Option["values"][number];

/** Rows of variant ids; `undefined` where a combination is not sold. */
type GridLayout = readonly (readonly (string | undefined)[])[];

const ARROW_KEYS = ["ArrowRight", "ArrowLeft", "ArrowDown", "ArrowUp"];

/** Every combination of the options' active values. The first option varies slowest. */
export const combinations = (options: readonly Option[]): readonly (readonly OptionValue[])[] =>
  options.reduce<readonly (readonly OptionValue[])[]>(
    (rows, { values }) => rows.flatMap((row) => values.filter(({ active }) => active).map((value) => [...row, value])),
    [[]],
  );

export const keyOf = (valueIds: readonly string[]): string => valueIds.join("|");

export const nameOfValues = (values: readonly OptionValue[]): string =>
  values
    .map(({ label }) => label)
    .filter(Boolean)
    .join(" / ");

/**
 * Returns the cell that a key moves to, the current one at an edge, and `undefined` for a key that the grid does not
 * handle.
 */
export function gridStep(layout: GridLayout, current: string, key: string, direction: Direction): string | undefined {
  const forward = direction === "rtl" ? -1 : 1;
  const steps: Readonly<Record<string, readonly [down: number, across: number]>> = {
    ArrowRight: [0, forward],
    ArrowLeft: [0, -forward],
    ArrowDown: [1, 0],
    ArrowUp: [-1, 0],
  };
  const step = steps[key];
  if (!step && key !== "Home" && key !== "End") return undefined;

  const rowAt = layout.findIndex((cells) => cells.includes(current));
  const cells = layout[rowAt];
  if (!cells) return current;
  if (!step) return key === "Home" ? cells.find(Boolean) : cells.findLast(Boolean);

  const [down, across] = step;
  for (let row = rowAt + down, column = cells.indexOf(current) + across; ; row += down, column += across) {
    const line = layout[row];
    if (!line || column < 0 || column >= line.length) return current;
    if (line[column]) return line[column];
  }
}

/**
 * Returns the cells that are in the tab order: `current`, and the first of each group of cells that the arrow keys cannot
 * reach from it, because it shares no row or column with the rest.
 */
export function tabStopsOf(layout: GridLayout, current: string | undefined): string[] {
  const stops: string[] = [];
  const reached = new Set<string>();
  for (const start of [current, ...layout.flat()]) {
    if (start === undefined || reached.has(start)) continue;
    stops.push(start);
    // A set's iterator also visits what is added meanwhile.
    const group = new Set([start]);
    for (const cell of group) {
      reached.add(cell);
      for (const key of ARROW_KEYS) group.add(gridStep(layout, cell, key, "ltr") ?? cell);
    }
  }
  return stops;
}
