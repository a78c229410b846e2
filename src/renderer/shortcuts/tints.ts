/** Each quick action has the same colour wherever it appears. */
export const TINTS = {
  newOrder: "bg-(--tint-order)/8 text-(--tint-order) hover:bg-(--tint-order)/16",
  findOrder: "bg-(--tint-find)/8 text-(--tint-find) hover:bg-(--tint-find)/16",
  shelves: "bg-(--tint-shelves)/8 text-(--tint-shelves) hover:bg-(--tint-shelves)/16",
} as const;

export const PRINT_TINT = TINTS.newOrder;
