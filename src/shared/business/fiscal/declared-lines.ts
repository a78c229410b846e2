import {
  type FiscalItem,
  type OrderFiscalLine,
  orderFiscalLines,
  type TaxedOrder,
} from "#shared/business/fiscal/order-lines.ts";
import { allocatePayments, fiscalLines, type FiscalShareLine, onTopShareTax } from "#shared/business/fiscal/shares.ts";
import { onFbrInvoice } from "#shared/business/tax/line-rule.ts";
import { taxSplitOf } from "#shared/business/tax/tax-arithmetic.ts";
import type { FiscalLine } from "#shared/collections/fiscal-invoice/fiscal-invoice.blocks.ts";
import type { FiscalInvoice } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { multiplyDivide, splitByWeight, sumOf } from "#shared/utils/whole-numbers.ts";

/*
 * Computes what each kind of fiscal record declares of an order's lines. Every share takes the order's earlier records
 * into account, so that a line's shares add up to its value whatever was paid, voided or refunded in between.
 */

export type PastRecord = Pick<FiscalInvoice, "id" | "kind" | "issuedAt" | "lines" | "refUsin" | "advanceUsins">;

/** In minor units. */
interface DeclaredAmounts {
  readonly total: number;
  readonly tax: number;
}

type DeclaredByKey = (key: string) => DeclaredAmounts;

/**
 * Returns the lines that each amount of a payment visit would declare. An empty list means that the amount is not
 * declared to the FBR.
 */
export function paymentFbrLines(
  visit: TaxedOrder & {
    readonly paidBefore: Money;
    readonly amounts: readonly Money[];
    /** All fiscal records of the order. */
    readonly records: readonly PastRecord[];
  },
): FiscalLine[][] {
  const { paidBefore, amounts, records } = visit;
  const { currencyCode } = paidBefore;
  const lines = orderFiscalLines({ ...visit, currencyCode });
  // Two tills may have refunded the same money. Whoever pays that back buys nothing with it.
  let paidBackTwice = Math.max(0, -paidBefore.amount);
  const bought = amounts.map(({ amount }) => {
    const ahead = Math.min(amount, paidBackTwice);
    paidBackTwice -= ahead;
    return money(amount - ahead, currencyCode);
  });
  return paymentFiscalLines(lines, money(Math.max(0, paidBefore.amount), currencyCode), bought, records);
}

/** Each row declares its share of what earlier payments and records left open of the lines. */
export function paymentFiscalLines(
  lines: readonly OrderFiscalLine[],
  paidBefore: Money,
  rows: readonly Money[],
  records: readonly PastRecord[] = [],
): FiscalLine[][] {
  // The rows are allocated too, so that this throws if they exceed the order's value.
  const [evenShares = []] = allocatePayments([paidBefore, ...rows], lines);
  const declared = netDeclared(records);
  const paid =
    records.length === 0 ? evenShares.map(({ amount }) => amount) : paidOfLines(lines, paidBefore.amount, records);

  return declareRows(
    lines.map((line, index) => {
      const before = paid[index] ?? 0;
      return openLine(line, declared(line.key), before, line.value.amount - before);
    }),
    rows,
  );
}

/**
 * Returns how much of each line is already paid. Declared money counts for the lines that it covers. Undeclared money
 * goes to other authorities' lines first, and only the rest to FBR lines (money taken before the store was integrated).
 */
function paidOfLines(lines: readonly OrderFiscalLine[], paidBefore: number, records: readonly PastRecord[]): number[] {
  let paid = [...coverageOf(lines, records).covered];
  for (const isOnInvoice of [false, true]) {
    const limits = lines.map(({ authority, value }) => (onFbrInvoice(authority) === isOnInvoice ? value.amount : 0));
    paid = fillUp(paid, limits, paidBefore - sumOf(paid));
  }
  return paid;
}

interface Coverage {
  /** How much of each line is declared. */
  readonly covered: readonly number[];
  /** By key, what was declared beyond a line's present value: it became cheaper, or was cancelled. */
  readonly excess: ReadonlyMap<string, number>;
  /** The part of `excess` that covers no other line. */
  readonly unused: ReadonlyMap<string, number>;
}

/** By line, what was declared beyond the order's present worth. */
export function unusedByLine(lines: readonly OrderFiscalLine[], records: readonly PastRecord[]) {
  const { unused } = coverageOf(lines, records);
  return (key: string): number => unused.get(key) ?? 0;
}

/**
 * By line, how much more can be declared on it before what was declared at its rate exceeds the worth of those lines. Lines
 * that were never declared stay out of it: a payment or the final declares them.
 */
export function missingByLine(lines: readonly OrderFiscalLine[], records: readonly PastRecord[]) {
  const rates = ratesOf(records);
  const declared = lines.filter(({ key }) => rates.has(key));
  const { covered } = coverageOf(declared, records);
  return (key: string): number =>
    sumOf(
      declared.map((line, at) => (rates.get(line.key) === rates.get(key) ? line.value.amount - (covered[at] ?? 0) : 0)),
    );
}

/** The excess covers other lines with the same rate, so that the order is not declared above its worth. */
function coverageOf(lines: readonly OrderFiscalLine[], records: readonly PastRecord[]): Coverage {
  const declared = netDeclared(records);
  // A line that is gone, such as changed cloth, is worth nothing.
  const values = new Map(lines.map(({ key, value }) => [key, value.amount]));
  const rates = ratesOf(records);
  const excess = new Map(
    [...rates.keys()].map((key) => [key, Math.max(0, declared(key).total - (values.get(key) ?? 0))]),
  );
  const unused = new Map<string, number>();

  let covered = lines.map(({ key, value }) => within(declared(key).total, value.amount));
  for (const rate of new Set(rates.values())) {
    const keys = [...rates.keys()].filter((key) => rates.get(key) === rate);
    const excesses = keys.map((key) => excess.get(key) ?? 0);
    const before = sumOf(covered);
    const limits = lines.map((line) => (rateOf(line) === rate ? line.value.amount : 0));
    covered = fillUp(covered, limits, sumOf(excesses));
    const left = splitByWeight(sumOf(excesses) - (sumOf(covered) - before), excesses);
    keys.forEach((key, index) => unused.set(key, left[index] ?? 0));
  }
  return { covered, excess, unused };
}

/** Adds an amount in proportion to what is missing up to the limits, and nothing beyond them. */
function fillUp(amounts: readonly number[], limits: readonly number[], added: number): number[] {
  const rooms = limits.map((limit, index) => Math.max(0, limit - (amounts[index] ?? 0)));
  const shares = splitByWeight(within(added, sumOf(rooms)), rooms);
  return amounts.map((amount, index) => amount + (shares[index] ?? 0));
}

const rateOf = ({ authority, ratePercent }: Pick<FiscalLine, "authority" | "ratePercent">) =>
  `${authority} ${ratePercent}`;

/** By line, the rate at which it was declared. */
const ratesOf = (records: readonly PastRecord[]): ReadonlyMap<string, string> =>
  new Map(records.flatMap(({ lines }) => lines.map((line) => [line.key, rateOf(line)])));

/** What the records left undeclared. Empty when they declared everything. */
export function finalFiscalLines(lines: readonly OrderFiscalLine[], records: readonly PastRecord[]): FiscalLine[] {
  const declared = netDeclared(records);
  const { covered } = coverageOf(lines, records);
  return fiscalLines(
    lines.map((line, index) => {
      const before = covered[index] ?? 0;
      const open = openLine(line, declared(line.key), before, line.value.amount - before);
      return shareOf(open, money(open.room, line.value.currencyCode));
    }),
  );
}

/** What was declared of lines, and paid for lines that are not declared, beyond their present value. */
export interface Surplus {
  readonly ofLine: ReadonlyMap<string, number>;
  readonly elsewhere: number;
}

/**
 * The limits up to which a credit takes money back before all else, in this order. `paid` is what the customer had paid
 * before the money was given back.
 */
export function orderSurplus(
  lines: readonly OrderFiscalLine[],
  records: readonly PastRecord[],
  paid: number,
): readonly Surplus[] {
  const { excess, unused } = coverageOf(lines, records);
  const worth = sumOf(lines.map(({ value }) => value.amount));
  const elsewhere = Math.max(0, paid - sumOf([...unused.values()]) - worth);
  // Declared money first, because each refund can credit only what its own receipt declared.
  return [
    { ofLine: unused, elsewhere: 0 },
    { ofLine: unused, elsewhere },
    { ofLine: excess, elsewhere },
  ];
}

/**
 * Returns what a refund or void credits of a record's lines. The part of the payment that went to another authority's
 * lines takes its share of the credit, which is not declared. No line is credited more than earlier credits left of it.
 */
export function creditFiscalLines(
  corrected: readonly FiscalLine[],
  paymentAmount: Money,
  creditAmount: Money,
  onTopKeys: ReadonlySet<string>,
  corrections: readonly PastRecord[],
  surplus: readonly Surplus[],
): FiscalLine[] {
  if (corrected.length === 0) return [];
  const { currencyCode } = paymentAmount;
  const declaredSince = netDeclared(corrections);
  const credited = (key: string): DeclaredAmounts => {
    const { total, tax } = declaredSince(key);
    return { total: -total, tax: -tax };
  };
  const open = corrected.map(({ excl: _excl, tax, total, ...item }) => {
    const line = { ...item, value: total, ...(onTopKeys.has(item.key) && { onTopTax: tax }) };
    const before = within(credited(item.key).total, total.amount);
    return openLine(line, credited(item.key), before, total.amount - before);
  });

  const elsewhere = Math.max(0, paymentAmount.amount - sumOf(corrected.map(({ total }) => total.amount)));
  const values = [...corrected.map(({ total }) => total.amount), elsewhere];
  const limitsOf = ({ ofLine, elsewhere: most }: Surplus) => [
    ...open.map(({ item, room }) => Math.min(room, ofLine.get(item.key) ?? 0)),
    most,
  ];
  const first = surplus.reduce(
    (taken, next) => fillUp(taken, limitsOf(next), creditAmount.amount - sumOf(taken)),
    values.map(() => 0),
  );
  const [rest = []] = allocatePayments(
    [money(creditAmount.amount - sumOf(first), currencyCode)],
    values.map((value, index) => ({ value: money(Math.max(0, value - (first[index] ?? 0)), currencyCode) })),
  );
  const wanted = corrected.map((_, index) => (first[index] ?? 0) + (rest[index]?.amount ?? 0));
  const fits = open.every(({ room }, index) => (wanted[index] ?? 0) <= room);
  const shares = fits ? wanted : spreadOver(open, sumOf(wanted));
  return fiscalLines(open.map((line, index) => shareOf(line, money(shares[index] ?? 0, currencyCode))));
}

/** All that corrected a record since, directly or not: its credits, and what voided refunds declared again. */
export const correctionsOf = <Record extends PastRecord>(
  corrected: Pick<PastRecord, "id">,
  records: readonly Record[],
): Record[] =>
  records
    .filter(({ refUsin }) => refUsin === corrected.id)
    .flatMap((record) => [record, ...correctionsOf(record, records)]);

/**
 * How much more can be declared before it exceeds the order's worth and what the customer is owed back. Below 0 if it does
 * already. What was declared of a line stays right if the brand's settings move it to another authority later.
 */
export function undeclared(lines: readonly OrderFiscalLine[], records: readonly PastRecord[], paid: number): number {
  const worthOf = (some: readonly OrderFiscalLine[]) => sumOf(some.map(({ value }) => value.amount));
  const everDeclared = new Set(records.flatMap((record) => record.lines.map(({ key }) => key)));
  const owed = lines.filter(({ authority, key }) => onFbrInvoice(authority) || everDeclared.has(key));
  const declared = sumOf(records.map((record) => (record.kind === "credit" ? -1 : 1) * totalOf(record.lines)));
  const overpaid = Math.max(0, paid - worthOf(lines));
  return worthOf(owed) + overpaid - declared;
}

const totalOf = (lines: readonly FiscalLine[]) => sumOf(lines.map(({ total }) => total.amount));

/**
 * Takes an amount from what these records still say, the first ones first, and of each line no more than its limit.
 * Returns the lines to reverse, with the record that holds them.
 */
export function reversedLines<Record extends PastRecord>(
  reversed: readonly Record[],
  amount: number,
  records: readonly PastRecord[],
  limitOf: (key: string) => number = () => Infinity,
): { readonly record: Record; readonly lines: FiscalLine[] }[] {
  const standing = reversed.map((record) => ({ record, lines: standingLines(record, records) }));
  const all = standing.flatMap(({ lines }) => lines);
  const keys = [...new Set(all.map(({ key }) => key))];
  const most = keys.map((key) => Math.min(sumsByKey(all)(key).total, limitOf(key)));
  const shares = splitByWeight(within(amount, sumOf(most)), most);
  const left = new Map(keys.map((key, index) => [key, shares[index] ?? 0]));
  return standing.flatMap(({ record, lines }) => {
    const { held } = splitByDeclared(lines, (key) => ({ total: left.get(key) ?? 0, tax: 0 }));
    for (const { key, total } of held) left.set(key, (left.get(key) ?? 0) - total.amount);
    return held.length > 0 ? [{ record, lines: held }] : [];
  });
}

/** What a record still says, after all that corrected it. */
export const standingLines = (record: PastRecord, records: readonly PastRecord[]): readonly FiscalLine[] =>
  withoutLines(
    record.lines,
    records.filter(({ refUsin }) => refUsin === record.id).flatMap((correction) => standingLines(correction, records)),
  );

export const withoutLines = (lines: readonly FiscalLine[], taken: readonly FiscalLine[]): FiscalLine[] =>
  splitByDeclared(lines, sumsByKey(taken)).rest;

/** Splits lines into what is declared of them, and the rest. */
export function splitByDeclared(lines: readonly FiscalLine[], declared: DeclaredByKey) {
  const parts = lines.map((line) => {
    const { currencyCode, amount } = line.total;
    const total = within(declared(line.key).total, amount);
    const tax = multiplyDivide(total, line.tax.amount, amount);
    const partOf = (part: number, taxOfPart: number) => ({
      ...line,
      ...taxSplitOf(part - taxOfPart, taxOfPart, currencyCode),
    });
    return { held: partOf(total, tax), rest: partOf(amount - total, line.tax.amount - tax) };
  });
  const withMoney = (some: readonly FiscalLine[]) => some.filter(({ total }) => total.amount > 0);
  return { held: withMoney(parts.map(({ held }) => held)), rest: withMoney(parts.map(({ rest }) => rest)) };
}

/** `room` is how much of the line may still be declared. */
interface OpenLine {
  readonly item: FiscalItem;
  readonly room: number;
  readonly onTop?: NonNullable<FiscalShareLine["onTop"]>;
}

function openLine(line: OrderFiscalLine, declared: DeclaredAmounts, before: number, room: number): OpenLine {
  const { value, onTopTax, ...item } = line;
  if (!onTopTax) return { item, room };
  const taxAhead = declared.tax - onTopShareTax(declared.total, 0, value.amount, onTopTax.amount);
  return { item, room, onTop: { lineValue: value.amount, lineTax: onTopTax.amount, before, taxAhead } };
}

const shareOf = ({ item, onTop }: OpenLine, share: Money): FiscalShareLine => ({
  ...item,
  share,
  ...(onTop && { onTop }),
});

function spreadOver(lines: readonly OpenLine[], amount: number): number[] {
  const rooms = lines.map(({ room }) => room);
  return splitByWeight(Math.min(amount, sumOf(rooms)), rooms);
}

function declareRows(lines: readonly OpenLine[], rows: readonly Money[]): FiscalLine[][] {
  let open = lines;
  return rows.map(({ amount, currencyCode }) => {
    const shares = spreadOver(open, amount);
    const stored = fiscalLines(open.map((line, index) => shareOf(line, money(shares[index] ?? 0, currencyCode))));
    open = open.map((line, index) => afterShare(line, shares[index] ?? 0));
    return stored;
  });
}

function afterShare(line: OpenLine, share: number): OpenLine {
  if (share === 0) return line;
  const { item, room, onTop } = line;
  return { item, room: room - share, ...(onTop && { onTop: { ...onTop, before: onTop.before + share, taxAhead: 0 } }) };
}

/** Returns the net amount declared for each line after these records. */
export function netDeclared(records: readonly PastRecord[]): DeclaredByKey {
  const given = sumsByKey(records.flatMap(({ kind, lines }) => (kind === "credit" ? [] : lines)));
  const taken = sumsByKey(records.flatMap(({ kind, lines }) => (kind === "credit" ? lines : [])));
  return (key) => ({ total: given(key).total - taken(key).total, tax: given(key).tax - taken(key).tax });
}

const sumsByKey =
  (lines: readonly FiscalLine[]): DeclaredByKey =>
  (key) => {
    const pieces = lines.filter((line) => line.key === key);
    return { total: sumOf(pieces.map(({ total }) => total.amount)), tax: sumOf(pieces.map(({ tax }) => tax.amount)) };
  };

const within = (amount: number, most: number): number => Math.min(Math.max(0, amount), most);
