/* The expected figures. They are added up from the week's events, in whole rupees, without any code of the till. */

export type Method = "cash" | "card" | "bank_transfer";
export type Tenders = Partial<Record<Method, number>>;
export const METHODS: readonly Method[] = ["cash", "card", "bank_transfer"];

/** The FBR's fee on each visit at which the customer pays. */
const FEE = 1;
const TAX_PERCENT = 18;

export interface Goods {
  readonly sku: string;
  readonly barcode: string;
  readonly price: number;
  readonly openingStock: number;
}

export interface Ticket {
  readonly number: string;
  /** The prices of its lines, tax included. */
  readonly lines: number[];
}

/** A customer pays, or with negative tenders is paid back. */
export interface Visit {
  readonly day: string;
  readonly ticket: string;
  readonly tenders: Tenders;
  readonly amount: number;
  readonly fee: number;
}

export class Books {
  today = "";
  readonly tickets: Ticket[] = [];
  readonly visits: Visit[] = [];
  /** By the artisan's name. */
  readonly pay = new Map<string, { earned: number; paid: number }>();
  readonly #sold = new Map<Goods, number>();

  takeFromStock(goods: Goods, quantity: number): number {
    this.#sold.set(goods, (this.#sold.get(goods) ?? 0) + quantity);
    return goods.price * quantity;
  }

  receive(ticket: Ticket, tenders: Tenders): void {
    const amount = sum(Object.values(tenders));
    this.visits.push({ day: this.today, ticket: ticket.number, tenders, amount, fee: amount > 0 ? FEE : 0 });
  }

  /** One piece of the ticket's first line goes back on the shelf, for cash. */
  takeBack(ticket: Ticket, goods: Goods): void {
    ticket.lines[0] = (ticket.lines[0] ?? 0) + this.takeFromStock(goods, -1);
    this.receive(ticket, { cash: -goods.price });
  }

  /** The cloth goes back on the shelf, and all that was paid is given back in cash. */
  cancel(ticket: Ticket, [cloth, length]: readonly [Goods, number]): void {
    this.takeFromStock(cloth, -length);
    ticket.lines.length = 0;
    this.receive(ticket, { cash: -this.figuresOf(ticket).paid });
  }

  payOf(name: string) {
    const account = this.pay.get(name) ?? { earned: 0, paid: 0 };
    this.pay.set(name, account);
    return account;
  }

  figuresOf({ number, lines }: Ticket) {
    const total = sum(lines);
    const paid = sum(this.visits.filter(({ ticket }) => ticket === number).map(({ amount }) => amount));
    const tax = sum(lines.map((price) => Math.round((price * TAX_PERCENT) / (100 + TAX_PERCENT))));
    return { total, tax, paid, balance: total - paid };
  }

  /** For each method, what came in and what went out. The fee is paid with a visit's first tender. */
  takingsOn(day: string): (readonly [takenIn: number, paidBack: number])[] {
    const visits = this.visits.filter((visit) => visit.day === day);
    return METHODS.map((method) => {
      const moved = visits.map(
        ({ tenders, fee }) => (tenders[method] ?? 0) + (Object.keys(tenders)[0] === method ? fee : 0),
      );
      return [sum(moved.filter((amount) => amount > 0)), sum(moved.filter((amount) => amount < 0).map(Math.abs))];
    });
  }

  cashOn(day: string): number {
    const [takenIn, paidBack] = this.takingsOn(day)[0] ?? [0, 0];
    return takenIn - paidBack;
  }

  /** What is left of each article that was touched. */
  stock(): (readonly [Goods, number])[] {
    return [...this.#sold].map(([goods, sold]) => [goods, goods.openingStock - sold]);
  }
}

export const sum = (numbers: readonly number[]): number => numbers.reduce((total, number) => total + number, 0);

/** The whole number in a text such as "6,400 Rs"; `NaN` when there is none. */
export const figureIn = (text = ""): number => Number(/\d[\d,]*/.exec(text)?.[0].replaceAll(",", ""));
