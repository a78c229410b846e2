import { keptQuantityOf } from "#shared/business/orders/order-figures.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { foldDigitsToAscii, withoutDirectionMarks } from "#shared/utils/text-folding.ts";

/** A sorted copy. */
export const sortedByNumber = <T extends Pick<OrderDetail, "detailNumber">>(garments: readonly T[]): T[] =>
  garments.toSorted((a, b) => a.detailNumber - b.detailNumber);

/** Cancelled garments keep their numbers: a number is never used twice. */
export const nextDetailNumber = (garments: readonly Pick<OrderDetail, "detailNumber">[]): number =>
  Math.max(0, ...garments.map(({ detailNumber }) => detailNumber)) + 1;

interface OrderPiece {
  /** From 1, across the whole order. */
  readonly index: number;
  readonly orderDetailId: string;
  readonly detailNumber: number;
}

/** One piece for each copy of each live garment: each gets a tag. */
export function ticketPieces(
  garments: readonly Pick<OrderDetail, "id" | "detailNumber" | "quantity" | "cancelledAt">[],
): readonly OrderPiece[] {
  return sortedByNumber(garments.filter(({ cancelledAt }) => !cancelledAt))
    .flatMap((garment) => Array.from({ length: copiesOf(garment.quantity) }, () => garment))
    .map(({ id, detailNumber }, position) => ({ index: position + 1, orderDetailId: id, detailNumber }));
}

/** Returns how many pieces `ticketPieces` would list, without creating them. */
export const pieceCountOf = (garments: readonly Pick<OrderDetail, "quantity" | "cancelledAt">[]): number =>
  garments.reduce((count, { quantity, cancelledAt }) => count + (cancelledAt ? 0 : copiesOf(quantity)), 0);

const copiesOf = (quantity: number): number => (Number.isInteger(quantity) && quantity >= 1 ? quantity : 1);

/** Counts what the customer keeps: goods by the piece, and a length of cloth as one. Pass the live garments. */
export function countPieces(garments: readonly Pick<OrderDetail, "quantity" | "goodsLine" | "returns">[]) {
  const count = { garments: 0, goods: 0 };
  for (const { quantity, goodsLine, returns } of garments) {
    if (goodsLine) {
      const kept = keptQuantityOf(goodsLine, returns);
      count.goods += goodsLine.unit === "pcs" ? kept : Number(kept > 0);
    } else count.garments += quantity;
  }
  return count;
}

type TrialPlacement =
  | { readonly kind: "none" }
  | { readonly kind: "once"; readonly date: string }
  | { readonly kind: "per_garment" };

/** Whether a paper prints one trial date for the order or one for each garment. Pass the live garments. */
export function trialDatePlacement(garments: readonly Pick<OrderDetail, "trialDate">[]): TrialPlacement {
  const [date, ...others] = new Set(garments.flatMap(({ trialDate }) => trialDate || []));
  if (date === undefined) return { kind: "none" };
  return others.length === 0 ? { kind: "once", date } : { kind: "per_garment" };
}

type Amendable = Pick<OrderDetail, "amendedByName" | "amendedAt">;

interface OrderEditor {
  readonly name: string;
  readonly at: string;
}

/** Returns who last amended the order or one of its garments. Payments and workshop moves are not amendments. */
export function resolveOrderEditor(view: {
  readonly order: Amendable;
  readonly garments: readonly Amendable[];
}): OrderEditor | undefined {
  let editor: OrderEditor | undefined;
  for (const { amendedByName: name, amendedAt: at } of [view.order, ...view.garments]) {
    if (name && at && (!editor || at > editor.at)) editor = { name, at };
  }
  return editor;
}

const MAX_ORDER_NUMBER_DIGITS = 9;

/** Reads an order number that was typed without its terminal's code. */
export function bareOrderNumber(term: string): number | undefined {
  const digits = foldDigitsToAscii(withoutDirectionMarks(term)).trim();
  if (!/^\d+$/.test(digits) || digits.length > MAX_ORDER_NUMBER_DIGITS) return undefined;
  return Number(digits) || undefined;
}
