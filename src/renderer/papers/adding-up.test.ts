import * as fc from "fast-check";
import { expect, test } from "vitest";
import type { PrintDocument, PrintDocumentOf, ReceiptTotals } from "#bridge/print-job.ts";
import { previewReturnVisit } from "#shared/business/returns/return-visit.ts";
import { anyAmount, anyGarments, anyOrderDiscount } from "#shared/business/testing/any-order.ts";
import { minute, receipt, refund, returnEntry } from "#shared/business/testing/documents.ts";
import { money } from "#shared/utils/money.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import { composeDraftBundle, composeOrderBundle } from "#ui/papers/order-jobs.ts";
import { returnSlipFor } from "#ui/papers/return-slips.ts";
import { AE, contextOf, US } from "#ui/papers/testing/contexts.ts";

/* Adds up what is printed, as a customer with a pencil would. */

interface Sum {
  readonly of: string;
  readonly added: number;
  readonly printed: number;
}

const wrong = (sums: readonly Sum[]) => sums.filter(({ added, printed }) => added !== printed);

/** In minor units, as every amount is printed with all its decimals. A sign only repeats what the label says. */
const read = (text = "0"): number => Number(text.replace(/\D/g, ""));
const readAll = (texts: readonly string[]): number => sumOf(texts.map((text) => read(text)));

function sumsOfTotals(totals: ReceiptTotals, taxRow?: string): Sum[] {
  const { grossTotal, discount, payable, amountPaid, cashRounding, balanceDue } = totals;
  const paid = read(amountPaid) + read(cashRounding);
  return [
    { of: "total", added: read(grossTotal) - read(discount) + read(taxRow), printed: read(payable) },
    { of: "paid", added: paid, printed: read(totals.amountPaidIncludingRounding ?? amountPaid) },
    { of: "balance due", added: Math.max(0, read(payable) - paid), printed: read(balanceDue) },
  ];
}

function sumsOfReceipt({ lines, totals, taxSummary: onTop, salesTaxInvoice }: PrintDocumentOf<"customer_receipt">) {
  const sums = sumsOfTotals(totals, onTop?.tax);
  const check = (of: string, texts: readonly string[], printed: string) =>
    sums.push({ of, added: readAll(texts), printed: read(printed) });

  const lineTotals = lines.map(({ lineTotal }) => lineTotal);
  check("lines", lineTotals, totals.grossTotal);
  if (onTop?.excl) check("value and tax on top", [onTop.excl, onTop.tax], totals.payable);
  if (onTop?.byRate) {
    const taxes = onTop.byRate.map(({ tax }) => tax);
    check("tax by rate", taxes, onTop.tax);
  }
  if (salesTaxInvoice) {
    const { lines: rows, afterDiscount: declared = salesTaxInvoice } = salesTaxInvoice;
    for (const { excl, tax, total } of [...rows, salesTaxInvoice]) check("invoice row", [excl, tax], total);
    for (const column of ["excl", "tax", "total"] as const) {
      const cells = rows.map((row) => row[column]);
      check(`invoice column ${column}`, cells, salesTaxInvoice[column]);
    }
    if (!onTop) check("declared value and tax", [declared.excl, declared.tax], totals.payable);
  }
  return sums;
}

function sumsOf(paper: PrintDocument): Sum[] {
  if (paper.kind === "customer_receipt") return sumsOfReceipt(paper);
  if (paper.kind === "designer_ticket" && paper.orderTotals) return sumsOfTotals(paper.orderTotals);
  throw new Error(`This ${paper.kind} has no totals.`);
}

const anyBrand = fc
  .constantFrom(
    { countryCode: "IR", currencyCode: "IRT" } as const,
    { countryCode: "PK", currencyCode: "PKR" } as const,
    US,
    AE,
  )
  .map((brand) => ({ ...brand, fbrTier: 2 }) as const);
const anyBuyer = fc.constantFrom({}, { businessBuyer: { name: "Mills" } });

test("every receipt, invoice, pre-bill and work ticket adds up", () => {
  const anySale = fc.record({ brand: anyBrand, garments: anyGarments, discount: anyOrderDiscount, paid: anyAmount });
  fc.assert(
    fc.property(anySale, anyBuyer, ({ brand, garments, discount, paid }, buyer) => {
      const order = { discount: money(discount, brand.currencyCode) };
      const payments = [receipt("p", paid, { cashRounding: money(2, brand.currencyCode) })];
      const context = contextOf({ brand, order, garments, payments, ...buyer });
      const papers = [...composeOrderBundle(context).documents, ...composeDraftBundle(context).documents];
      expect(wrong(papers.flatMap(sumsOf))).toEqual([]);
    }),
  );
});

test("every return slip adds up", () => {
  fc.assert(
    fc.property(anyBrand, anyGarments, anyOrderDiscount, anyAmount, (brand, garments, discount, paid) => {
      const { currencyCode } = brand;
      const asMoney = (amount: number) => money(amount, currencyCode);
      const context = contextOf({ brand, garments, order: { discount: asMoney(discount) } });
      const entries = garments.flatMap(({ id, goodsLine, status }) => {
        if (!goodsLine || status === "cancelled") return [];
        return [{ orderDetailId: id, title: "Lawn", entry: { ...returnEntry(goodsLine.quantity), id: `of-${id}` } }];
      });
      const visit = previewReturnVisit(context.view.order, garments, [receipt("p", paid)], {
        currencyCode,
        lines: entries.map(({ orderDetailId, entry }) => ({
          orderDetailId,
          entryId: entry.id,
          quantity: entry.quantity,
        })),
        exchangeLines: [],
      });
      const refunded = visit.settlement.kind === "refund" ? visit.settlement.amount : 0;
      const inCash = Math.floor(refunded / 3);
      const record = {
        id: "visit",
        orderId: "order",
        referenceNumber: "R-0001",
        occurredAt: minute(5),
        recordedByName: "Sara",
        entries,
        exchangeLines: [],
        payments: [
          refund("a", 0, "p", { amount: asMoney(inCash), method: "cash" }),
          refund("b", 0, "p", { amount: asMoney(refunded - inCash), method: "card" }),
        ],
        settlement: { kind: "refund", amount: asMoney(refunded) },
        totals: {
          totalBefore: asMoney(visit.oldTotal),
          totalAfter: asMoney(visit.newTotal),
          amountPaidAfter: asMoney(visit.paid - refunded),
          balanceDueAfter: asMoney(Math.max(0, visit.newTotal - visit.paid + refunded)),
        },
      } as const;
      const slip = returnSlipFor({ ...context, ...context.view, record });
      const [before = 0, givenBack = 0, cash = 0, card = 0, due = 0] = slip.money.map(({ value }) => read(value));
      const owed = Math.max(0, read(slip.ticketTotal?.after) - before + givenBack);
      expect([cash + card, owed]).toEqual([givenBack, due]);
    }),
  );
});
