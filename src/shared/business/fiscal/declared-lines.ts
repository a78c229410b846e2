import {
  type FiscalItem,
  type OrderFiscalLine,
  orderFiscalLines,
  type TaxedOrder,
} from "#shared/business/fiscal/order-lines.ts";
import { allocatePayments, fiscalLines, type FiscalShareLine, onTopShareTax } from "#shared/business/fiscal/shares.ts";
import { onFbrInvoice } from "#shared/business/tax/line-rule.ts";
import type { FiscalLine } from "#shared/collections/fiscal-invoice/fiscal-invoice.blocks.ts";
import type { FiscalInvoice } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import { isAtOrAfter } from "#shared/utils/instants.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { splitByWeight, sumOf } from "#shared/utils/whole-numbers.ts";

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
  const lines = orderFiscalLines({ ...visit, currencyCode: paidBefore.currencyCode });
  const final = records.find(({ kind }) => kind === "final");
  return final
    ? linesAfterFinal(lines, amounts, records, final)
    : paymentFiscalLines(lines, paidBefore, amounts, records);
}

/** Before the final invoice, each row declares its share of what earlier payments left unpaid. */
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
    records.length === 0 ? evenShares.map(({ amount }) => amount) : paidOfLines(lines, paidBefore.amount, declared);

  return declareRows(
    lines.map((line, index) => {
      const before = paid[index] ?? 0;
      return openLine(line, declared(line.key), before, line.value.amount - before);
    }),
    rows,
  );
}

/**
 * Returns how much of each line is already paid. Declared money counts for the line it was declared on. Undeclared
 * money goes to other authorities' lines first, and only the rest to FBR lines (money taken before the store was
 * integrated, or for a garment cancelled since).
 */
function paidOfLines(lines: readonly OrderFiscalLine[], paidBefore: number, declared: DeclaredByKey): number[] {
  let paid = lines.map(({ key, value }) => within(declared(key).total, value.amount));
  for (const isOnInvoice of [false, true]) {
    const rooms = lines.map(({ authority, value }, index) =>
      onFbrInvoice(authority) === isOnInvoice ? value.amount - (paid[index] ?? 0) : 0,
    );
    const shares = splitByWeight(within(paidBefore - sumOf(paid), sumOf(rooms)), rooms);
    paid = paid.map((amount, index) => amount + (shares[index] ?? 0));
  }
  return paid;
}

/** The final declared everything, so a later payment declares only what credits have taken back since. */
function linesAfterFinal(
  lines: readonly OrderFiscalLine[],
  rows: readonly Money[],
  records: readonly PastRecord[],
  final: PastRecord,
): FiscalLine[][] {
  const isCompleted = (recordId: string | undefined) => final.advanceUsins?.some((id) => id === recordId);
  // Terminals' clocks differ, so times are compared only where the references between records do not give the order.
  const isLater = ({ id, kind, refUsin, issuedAt }: PastRecord) =>
    kind === "credit"
      ? !isCompleted(refUsin) || isAtOrAfter(issuedAt, final.issuedAt)
      : kind !== "final" && !isCompleted(id);
  const declared = netDeclared(records);
  const sinceFinal = netDeclared(records.filter(isLater));

  return declareRows(
    lines.map((line) => {
      const before = within(declared(line.key).total, line.value.amount);
      const takenBack = -sinceFinal(line.key).total;
      return openLine(line, declared(line.key), before, within(takenBack, line.value.amount - before));
    }),
    rows,
  );
}

/** What the advances, less their credits, left undeclared. Empty when they declared everything. */
export function finalFiscalLines(lines: readonly OrderFiscalLine[], records: readonly PastRecord[]): FiscalLine[] {
  const advances = records.filter(({ kind }) => kind === "advance");
  const declared = netDeclared([...advances, ...advances.flatMap((advance) => creditsOf(advance, records))]);
  return fiscalLines(
    lines.map((line) => {
      const before = within(declared(line.key).total, line.value.amount);
      const open = openLine(line, declared(line.key), before, line.value.amount - before);
      return shareOf(open, money(open.room, line.value.currencyCode));
    }),
  );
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
  earlierCredits: readonly Pick<PastRecord, "lines">[] = [],
): FiscalLine[] {
  if (corrected.length === 0) return [];
  const { currencyCode } = paymentAmount;
  const elsewhere = Math.max(0, paymentAmount.amount - sumOf(corrected.map(({ total }) => total.amount)));
  const values = [...corrected.map(({ total }) => total), money(elsewhere, currencyCode)].map((value) => ({ value }));
  const [allocated = []] = allocatePayments([creditAmount], values);
  const wanted = corrected.map((_, index) => allocated[index]?.amount ?? 0);

  const credited = sumsByKey(earlierCredits.flatMap(({ lines }) => lines));
  const open = corrected.map(({ excl: _excl, tax, total, ...item }) => {
    const line = { ...item, value: total, ...(onTopKeys.has(item.key) && { onTopTax: tax }) };
    const before = within(credited(item.key).total, total.amount);
    return openLine(line, credited(item.key), before, total.amount - before);
  });
  const fits = open.every(({ room }, index) => (wanted[index] ?? 0) <= room);
  const shares = fits ? wanted : spreadOver(open, sumOf(wanted));
  return fiscalLines(open.map((line, index) => shareOf(line, money(shares[index] ?? 0, currencyCode))));
}

export const creditsOf = <Record extends PastRecord>(corrected: Pick<PastRecord, "id">, records: readonly Record[]) =>
  records.filter(({ kind, refUsin }) => kind === "credit" && refUsin === corrected.id);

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
function netDeclared(records: readonly PastRecord[]): DeclaredByKey {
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
