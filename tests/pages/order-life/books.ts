import { sumOf } from "#shared/utils/whole-numbers.ts";

/* What the test itself writes down about an order: plain sums, and none of the till's own rules. Amounts are in minor units. */

export interface Line {
  /** The price of one piece, as it was agreed. */
  price: number;
  pieces: number;
  rush: boolean;
  /** `price` is the dearest that any of it was sold at: what comes off first when it is shortened. */
  cloth?: { length: number; price: number; cost: number } | undefined;
  state: "open" | "taken" | "cancelled";
}

export interface Receipt {
  readonly method: string;
  readonly amount: number;
  /** What the cash was rounded down by. */
  readonly rounding: number;
  refunds: { readonly method: string; readonly amount: number }[];
  isVoid: boolean;
}

export class OrderBooks {
  readonly lines = new Map<string, Line>();
  readonly receipts = new Map<string, Receipt>();
  discount = 0;
  /** After the final invoice, which may then stay declared too high (see `db/fiscal/README.md`). */
  isDiscountedLate = false;

  /** Without tax on top. */
  get worth(): number {
    const live = [...this.lines.values()].filter(({ state }) => state !== "cancelled");
    const sum = sumOf(live.map(({ price, pieces, cloth }) => price * pieces + (cloth?.cost ?? 0)));
    return Math.max(0, sum - this.discount);
  }

  /** What this order has left in the drawer, or on the account, of one method; of all of them without `method`. */
  held(method?: string): number {
    const isOf = (one: { readonly method: string }) => !method || one.method === method;
    const counted = [...this.receipts.values()].filter(({ isVoid }) => !isVoid);
    const taken = sumOf(counted.filter(isOf).map(({ amount }) => amount));
    return taken - sumOf(counted.flatMap(({ refunds }) => refunds.filter(isOf).map(({ amount }) => amount)));
  }

  /** Money that was never asked for, unless the whole receipt went back. */
  get forgiven(): number {
    const kept = [...this.receipts.values()].filter(
      ({ isVoid, amount, refunds }) => !isVoid && sumOf(refunds.map((refund) => refund.amount)) < amount,
    );
    return sumOf(kept.map(({ rounding }) => rounding));
  }
}
