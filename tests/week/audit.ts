import { expect, vi } from "vitest";
import type { Cashier } from "../cashier.ts";
import { figuresInRow, FLOAT, takingsShown } from "./back-office.ts";
import { figureIn, METHODS, sum, type Ticket, type Visit } from "./books.ts";
import { type Branch, LONG_WAIT } from "./branch.ts";
import { after, type Paper } from "./papers.ts";

/* Compares the tills, head office, the fiscal program and the papers with the test's own books. */

export async function auditTill({ books }: Branch, cashier: Cashier, days: readonly string[]): Promise<void> {
  const { page, t } = cashier;
  // A row that would be 0 may be left out.
  const figure = async (term: string) =>
    sum((await page.locator(`dt:has-text("${term}") + dd`).allInnerTexts()).map(figureIn));

  for (const ticket of books.tickets) {
    await cashier.openOrder(ticket.number);
    const { total, tax, paid, balance } = books.figuresOf(ticket);
    const shown = () =>
      Promise.all([t.orderPayable, t.orderTaxIncludes, t.orderAmountPaid, t.orderBalanceDue].map(figure));
    await expect.poll(shown, { ...LONG_WAIT, message: ticket.number }).toEqual([total, tax, paid, balance]);
  }

  await cashier.openNewOrder();
  await cashier.chooseLine("retail");
  for (const [{ sku }, left] of books.stock()) {
    const row = page.getByRole("region", { name: t.goodsModeGoods }).getByRole("listitem").filter({ hasText: sku });
    const shown = async () => Number.parseFloat(/[\d.]+(?=\D*$)/.exec(await row.innerText())?.[0] ?? "");
    await expect.poll(shown, { ...LONG_WAIT, message: sku }).toBe(left);
  }

  await cashier.openScreen(t.navPayouts);
  for (const [name, { earned, paid }] of books.pay) {
    const row = page.locator("#payouts-balances tbody tr").filter({ hasText: name });
    const noWage = Number.NaN;
    const shown = async () => (await figuresInRow(row)).slice(0, 4);
    await expect.poll(shown, { ...LONG_WAIT, message: name }).toEqual([earned, noWage, paid, earned - paid]);
  }

  await cashier.openScreen(t.navDayClosing);
  const closings = page.locator("#closing-history tbody tr");
  await expect.poll(() => closings.filter({ hasText: t.dayClosingExact }).count(), LONG_WAIT).toBe(days.length);
  for (const day of days) {
    await cashier.use(closings.filter({ hasText: day.replaceAll("-", "/") }).getByRole("button"));
    await expect.poll(() => takingsShown(cashier), { ...LONG_WAIT, message: day }).toEqual(books.takingsOn(day));
  }
}

export function auditHeadOffice(branch: Branch, days: readonly string[]): void {
  const { books, office, storeId } = branch;
  const { archive } = office;
  const here = <Row extends { readonly storeId: string }>(rows: readonly Row[]) =>
    rows.filter((row) => row.storeId === storeId);

  expect(here(archive.all("orders"))).toHaveLength(books.tickets.length);
  for (const ticket of books.tickets) {
    const order = orderOf(branch, ticket);
    const { total, balance } = books.figuresOf(ticket);
    const values = archive
      .all("order_details")
      .filter(({ orderId, status }) => orderId === order?.id && status !== "cancelled")
      .map(({ unitAmount, quantity, goodsLine, returns = [], cloth }) => {
        const returned = sum(returns.map((entry) => entry.quantity)) * (goodsLine?.unitPrice.amount ?? 0);
        return unitAmount.amount * quantity - returned + (cloth?.unitPrice?.amount ?? 0) * (cloth?.quantity ?? 0);
      });
    expectOf(ticket.number, [sum(values), order?.paymentStatus], [total, balance === 0 ? "paid" : "partially_paid"]);

    const payments = archive.all("payments").filter(({ orderId }) => orderId === order?.id);
    expect(
      payments
        .map(
          ({ paidAt, method, type, amount }) =>
            `${dayOf(paidAt)} ${method} ${type === "refund" ? -amount.amount : amount.amount}`,
        )
        .sort(),
    ).toEqual(
      visitsOf(branch, ticket)
        .flatMap(({ day, tenders }) => Object.entries(tenders).map(([method, amount]) => `${day} ${method} ${amount}`))
        .sort(),
    );
    expect(sum(payments.map(({ posFee }) => posFee?.amount ?? 0))).toBe(
      sum(visitsOf(branch, ticket).map(({ fee }) => fee)),
    );
  }

  for (const [{ sku }, left] of books.stock()) {
    const variant = archive.all("product_variants").find((one) => one.sku === sku);
    const movements = here(archive.all("stock_movements")).filter(({ variantId }) => variantId === variant?.id);
    expectOf(sku, sum(movements.map(({ reason, quantity = 0 }) => (reason === "sale" ? -quantity : quantity))), left);
  }

  for (const [name, account] of books.pay) {
    const isTheirs = ({ designerName }: { readonly designerName: string }) => designerName === name;
    const earned = archive
      .all("designer_assignments")
      .filter(isTheirs)
      .map(({ commissionAmount }) => commissionAmount?.amount ?? 0);
    const paid = archive
      .all("designer_payments")
      .filter(isTheirs)
      .map(({ amount }) => amount.amount);
    expectOf(name, { earned: sum(earned), paid: sum(paid) }, account);
  }

  expect(
    here(archive.all("day_closings")).map(({ businessDate, lines, countedCash }) => ({
      day: businessDate,
      takings: METHODS.map((method) => lines.find((line) => line.method === method)).map((line) => [
        line?.receiptsAmount.amount,
        line?.refundsAmount.amount,
      ]),
      counted: countedCash?.amount,
    })),
  ).toEqual(days.map((day) => ({ day, takings: books.takingsOn(day), counted: FLOAT + books.cashOn(day) })));
}

/** Checks that the fiscal program has each visit once, and that head office knows the number that it gave to each. */
export async function auditFiscalProgram(branch: Branch): Promise<void> {
  const { books, fiscalProgram, office } = branch;
  const numbersAtHeadOffice = () =>
    office.archive
      .all("fiscal_invoices")
      .flatMap(({ attempts }) => attempts.flatMap(({ fbrInvoiceNumber }) => fbrInvoiceNumber ?? []));
  await vi.waitFor(() => expect(numbersAtHeadOffice()).toHaveLength(books.visits.length), LONG_WAIT);
  expect(numbersAtHeadOffice().sort()).toEqual(fiscalProgram.accepted.map(({ fbrNumber }) => fbrNumber).sort());
  expect(fiscalProgram.postedUsins).toHaveLength(books.visits.length);

  for (const ticket of books.tickets) {
    const invoices = invoicesOf(branch, ticket);
    expect(
      invoices.map(({ DateTime, TotalBillAmount, POSServiceFee, sign }) => [
        DateTime.slice(0, 10),
        sign * TotalBillAmount,
        POSServiceFee,
      ]),
    ).toEqual(visitsOf(branch, ticket).map(({ day, amount, fee }) => [day, amount + fee, fee]));
    const { tax, balance } = books.figuresOf(ticket);
    const declaredTax = sum(invoices.map(({ TotalTaxCharged, sign }) => sign * TotalTaxCharged));
    // Advances declare only their share of the tax.
    if (balance === 0) expectOf(ticket.number, declaredTax, tax);
  }
}

export function auditPapers(branch: Branch, papers: readonly Paper[]): void {
  const { books } = branch;
  const cancelled = books.tickets
    .filter(({ lines }) => lines.length === 0)
    .map((ticket) => visitsOf(branch, ticket).at(-1));
  expect(papers.map(({ visit }) => visit)).toEqual(books.visits.filter((visit) => !cancelled.includes(visit)));
  for (const paper of papers) {
    const { text, visit, figures } = paper;
    const printed = (...labels: string[]) => labels.map((label) => figureIn(after(label, paper)));
    expect(text).toContain(visit.ticket);
    const ticket = { number: visit.ticket };
    const invoice = invoicesOf(branch, ticket)[visitsOf(branch, ticket).indexOf(visit)];
    if (visit.amount < 0) {
      const newTotal = figureIn(after("Order total", paper)?.split("→")[1]);
      expectOf(
        text,
        [newTotal, ...printed("Refunded", "Sales tax reversed")],
        [figures.total, -visit.amount, invoice?.TotalTaxCharged],
      );
      continue;
    }
    const { total, tax, paid, balance } = figures;
    expectOf(text, printed("Total", "Includes sales tax 18%", "Paid", "Balance due", "Paid today, with the fee"), [
      total,
      tax,
      paid,
      balance,
      visit.amount + visit.fee,
    ]);

    // A receipt does not wait long for the FBR's number. Without it, it names the invoice by its own id.
    expect(text).toContain(text.includes("Issued offline") ? invoice?.USIN : invoice?.fbrNumber);
  }
}

/** Compares figures, and names their subject in a failure. */
function expectOf(subject: string, figures: unknown, expected: unknown): void {
  expect({ subject, figures }).toEqual({ subject, figures: expected });
}

type Numbered = Pick<Ticket, "number">;

const orderOf = ({ office }: Branch, { number }: Numbered) =>
  office.archive
    .all("orders")
    .find(({ deviceCode, orderNumber }) => `${deviceCode}-${String(orderNumber).padStart(4, "0")}` === number);

const visitsOf = ({ books }: Branch, { number }: Numbered): Visit[] =>
  books.visits.filter(({ ticket }) => ticket === number);

const CREDIT_NOTE = 3;

function invoicesOf(branch: Branch, ticket: Numbered) {
  const { fiscalProgram, office } = branch;
  return fiscalProgram.accepted
    .filter(({ USIN }) => office.archive.get("fiscal_invoices", USIN)?.orderId === orderOf(branch, ticket)?.id)
    .map((invoice) => ({ ...invoice, sign: invoice.InvoiceType === CREDIT_NOTE ? -1 : 1 }))
    .sort((a, b) => a.DateTime.localeCompare(b.DateTime));
}

const dayOf = (instant: string) => new Date(instant).toLocaleDateString("sv", { timeZone: "Asia/Karachi" });
