import { PAYMENT_METHODS } from "#shared/constants/payments.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";

/* What the test itself writes down about an order: plain sums, and none of the till's own rules. Amounts are in minor units. */

export const METHODS = keysOf(PAYMENT_METHODS);

export interface Line {
  /** The price of one piece, as it was agreed. */
  price: number;
  pieces: number;
  rush: boolean;
  cloth?: { length: number; price: number; discount: number } | undefined;
  state: "open" | "taken" | "cancelled";
  isSewn?: boolean;
  /** Sold over the counter; `pieces` are those that the customer has kept. */
  goods?: "belt" | "coat";
}

interface Money {
  readonly method: string;
  readonly amount: number;
  readonly day: number;
}

interface Receipt extends Money {
  /** What the cash was rounded down by. */
  readonly rounding: number;
  /** The FBR's, which is in the drawer but pays nothing of the order. */
  readonly fee: number;
  refunds: (Money & { readonly id: string })[];
  isVoid: boolean;
}

export class OrderBooks {
  readonly lines = new Map<string, Line>();
  readonly receipts = new Map<string, Receipt>();
  discount = 0;
  /** What the tailor is owed. */
  wage = 0;
  readonly damaged = { belt: 0, coat: 0 };
  day = 0;
  /** What each day had left on each method when it was closed. */
  readonly closedDays = new Map<number, readonly number[]>();

  receive(id: string, receipt: Omit<Receipt, "day" | "refunds" | "isVoid">): void {
    this.receipts.set(id, { ...receipt, day: this.day, refunds: [], isVoid: false });
  }

  refund(receiptId: string, refund: { readonly id: string; readonly method: string; readonly amount: number }): void {
    this.receipts.get(receiptId)?.refunds.push({ ...refund, day: this.day });
  }

  get refundIds(): string[] {
    return [...this.receipts.values()].flatMap(({ refunds }) => refunds.map(({ id }) => id));
  }

  void(id: string): void {
    const receipt = this.receipts.get(id);
    if (receipt) receipt.isVoid = true;
    for (const one of this.receipts.values()) one.refunds = one.refunds.filter((refund) => refund.id !== id);
  }

  cancel(lines: readonly Line[]): void {
    const value = sumOf(lines.map(valueOf));
    if (value > 0 && value < this.worthBeforeDiscount) this.dropDiscountFor(value);
    for (const line of lines) line.state = "cancelled";
  }

  /** The order's discount leaves with what is cancelled, and with goods that nothing replaces. */
  dropDiscountFor(value: number): void {
    const full = this.worthBeforeDiscount;
    const discount = Math.min(this.discount, full);
    this.discount = discount - Math.round((discount * value) / full);
  }

  closeDay(): void {
    this.closedDays.set(this.day, this.takingsOf(this.day));
  }

  takingsOf(day: number): number[] {
    return METHODS.map((method) => this.inDrawer(method, day));
  }

  /** Without tax on top. */
  get worth(): number {
    return Math.max(0, this.worthBeforeDiscount - this.discount);
  }

  get worthBeforeDiscount(): number {
    const live = [...this.lines.values()].filter(({ state }) => state !== "cancelled");
    return sumOf(live.map(valueOf));
  }

  /** What the shop has kept of the customer's money. */
  held(): number {
    return sumOf(METHODS.map((method) => this.inDrawer(method))) - sumOf(this.counted.map(({ fee }) => fee));
  }

  /** What is left in the drawer, or on the account, of one method; of one day's money where `day` is given. */
  inDrawer(method: string, day?: number): number {
    const isOf = (one: Money) => one.method === method && (day === undefined || one.day === day);
    const taken = this.counted.filter(isOf).map(({ amount, fee }) => amount + fee);
    const given = this.counted.flatMap(({ refunds }) => refunds.filter(isOf).map(({ amount }) => amount));
    return sumOf(taken) - sumOf(given);
  }

  private get counted(): Receipt[] {
    return [...this.receipts.values()].filter(({ isVoid }) => !isVoid);
  }

  /** Money that was never asked for, unless the whole receipt went back. */
  get forgiven(): number {
    const kept = this.counted.filter(({ amount, refunds }) => sumOf(refunds.map((refund) => refund.amount)) < amount);
    return sumOf(kept.map(({ rounding }) => rounding));
  }
}

const valueOf = ({ price, pieces, cloth }: Line): number =>
  price * pieces + (cloth ? cloth.price * cloth.length - cloth.discount : 0);
