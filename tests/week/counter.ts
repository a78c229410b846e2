import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { paymentMethodLabel } from "#ui/strings/labels.ts";
import type { Cashier } from "../cashier.ts";
import { findSheet } from "../preview-page.ts";
import { choose, recordReturn, startReturn } from "../returns-desk.ts";
import { stationsDesk } from "../stations-desk.ts";
import { type Goods, METHODS, sum, type Tenders, type Ticket } from "./books.ts";
import type { Branch } from "./branch.ts";

/* Each function does something at a till, writes it in the books, and keeps any paper that the customer gets. */

export interface Customer {
  readonly name: string;
  readonly phone: string;
}

export interface OrderRequest {
  readonly customer: Customer;
  readonly line: BusinessLine;
  /** The priced options of one garment, by their labels. */
  readonly garment?: Readonly<Record<string, number>>;
  readonly cloth?: readonly [Goods, length: number];
  /** The code of the pattern's first strip. */
  readonly strip?: string;
  readonly trialOn?: string;
  /** Piece by piece, as they are scanned. */
  readonly goods?: readonly Goods[];
}

export async function takeOrder(
  branch: Branch,
  cashier: Cashier,
  request: OrderRequest,
  tenders: Tenders,
): Promise<Ticket> {
  await enterOrder(branch, cashier, request);
  return checkOut(branch, cashier, request, tenders);
}

/** Enters an order, up to the open payment dialog. */
export async function enterOrder(branch: Branch, cashier: Cashier, request: OrderRequest): Promise<void> {
  await cashier.openNewOrder();
  await cashier.chooseLine(request.line);
  if (branch.customers.has(request.customer.phone)) await cashier.findCustomer(request.customer.phone);
  else await register(cashier, request.customer);
  branch.customers.add(request.customer.phone);
  if (request.garment) await describeGarment(cashier, request);
  for (const { barcode } of request.goods ?? []) await cashier.scan(barcode);
  await cashier.openPayment();
}

/** Reopens the payment dialog of a draft that was entered earlier. */
export async function resume(cashier: Cashier, { customer }: OrderRequest): Promise<void> {
  await cashier.openNewOrder();
  await cashier.press("F7");
  await cashier.use(
    cashier.page
      .getByRole("list", { name: cashier.t.orderParked })
      .getByRole("button")
      .filter({ hasText: customer.name }),
  );
  await cashier.button(cashier.t.orderChangeCustomer).waitFor();
  await cashier.openPayment();
}

export async function checkOut(
  branch: Branch,
  cashier: Cashier,
  request: OrderRequest,
  tenders: Tenders,
): Promise<Ticket> {
  const { books } = branch;
  await enterTenders(cashier, tenders);
  const number = await cashier.confirmPayment();

  const { goods = [], cloth } = request;
  const piecesOf = (article: Goods) => goods.filter((piece) => piece === article).length;
  const lines = [...new Set(goods)].map((article) => books.takeFromStock(article, piecesOf(article)));
  if (cloth) lines.push(books.takeFromStock(...cloth));
  if (request.garment) lines.push(sum(Object.values(request.garment)));
  const ticket = { number, lines };
  books.tickets.push(ticket);
  books.receive(ticket, tenders);
  await branch.papers?.keepNext(ticket);
  return ticket;
}

export async function takeAdvance(branch: Branch, cashier: Cashier, ticket: Ticket, tenders: Tenders): Promise<void> {
  await cashier.openOrder(ticket.number);
  await cashier.use(cashier.button(cashier.t.paymentTakeAction));
  await collect(branch, cashier, ticket, tenders);
}

export async function handOver(branch: Branch, cashier: Cashier, ticket: Ticket, tenders: Tenders): Promise<void> {
  const { t } = cashier;
  const stations = stationsDesk(cashier);
  await stations.actAt(t.navShelves, tagOf(ticket), t.shelvesHandOver);
  await cashier.waitForFocus(cashier.dialog.getByRole("checkbox"));
  await stations.press(t.paymentCollectTitle);
  await collect(branch, cashier, ticket, tenders);
}

export async function takeBack(branch: Branch, cashier: Cashier, ticket: Ticket, goods: Goods): Promise<void> {
  const { t } = cashier;
  await startReturn(cashier, ticket.number, goods.barcode);
  await choose(cashier.button(t.retReasonChangedMind));
  await recordReturn(cashier);
  await cashier.waitForFocus(cashier.button(t.retNextReturn));
  branch.books.takeBack(ticket, goods);
  await branch.papers?.keepNext(ticket);
}

/** The customer gets no paper for this. */
export async function cancelOrder(
  { books }: Branch,
  cashier: Cashier,
  ticket: Ticket,
  cloth: readonly [Goods, number],
): Promise<void> {
  const { page, t } = cashier;
  const refund = page.getByRole("dialog", { name: t.paymentRefundTitle });
  await cashier.openOrder(ticket.number);
  await cashier.use(cashier.button(t.orderCancelOrderAction));
  await cashier.enter(page.getByRole("alertdialog").locator("textarea"), "Not wanted", "Tab", "Tab", "Enter");
  await page.getByRole("alertdialog").waitFor({ state: "detached" });
  await cashier.waitForFocus(refund.locator("input").first());
  await cashier.use(refund.locator("textarea"), "Tab");
  await cashier.use(refund.locator("[type=submit]"));
  await page.getByText(t.paymentRefundDone).waitFor();
  await refund.waitFor({ state: "detached" });
  books.cancel(ticket, cloth);
}

/** Every tailoring order of the week has one garment. */
export const tagOf = ({ number }: Ticket): string => `${number}-1`;

async function register(cashier: Cashier, { name, phone }: Customer): Promise<void> {
  const { page, t } = cashier;
  await cashier.enter(page.getByLabel(t.orderCustomerSearch), phone);
  await cashier.use(cashier.button(t.orderNewCustomer));
  await cashier.enter(page.getByRole("textbox", { name: t.customerName, exact: true }), name, "Enter");
  await cashier.button(t.orderChangeCustomer).waitFor();
}

async function describeGarment(cashier: Cashier, { garment = {}, cloth, strip, trialOn }: OrderRequest): Promise<void> {
  const { page, t } = cashier;
  await cashier.addGarment();
  for (const name of Object.keys(garment)) {
    await page.getByRole("radio", { name }).or(page.getByRole("checkbox", { name })).press("Space");
  }
  if (cloth) await cashier.cutCloth(cloth[0].sku, String(cloth[1]));
  if (strip) {
    const { stripBox, drawnSheet } = await findSheet(cashier);
    await cashier.enter(stripBox, strip, "Tab");
    await drawnSheet.waitFor();
  }
  if (trialOn) {
    await cashier.use(cashier.button(t.trialGarmentLabel).last());
    await cashier.button(trialOn.replaceAll("-", "/")).press("Enter");
    await cashier.dialog.waitFor({ state: "detached" });
  }
}

async function collect(branch: Branch, cashier: Cashier, ticket: Ticket, tenders: Tenders): Promise<void> {
  await enterTenders(cashier, tenders);
  await cashier.press("Enter");
  await cashier.dialog.first().waitFor({ state: "detached" });
  branch.books.receive(ticket, tenders);
  await cashier.openOrder(ticket.number);
  await cashier.use(cashier.button(cashier.t.orderPrintReceipt));
  await branch.papers?.keepNext(ticket);
}

/** Leaves the focus in the last amount. */
async function enterTenders(cashier: Cashier, tenders: Tenders): Promise<void> {
  const { page, t } = cashier;
  const methods = page.getByRole("combobox", { name: t.paymentMethod });
  await methods.waitFor();
  for (const [row, method] of METHODS.filter((one) => tenders[one]).entries()) {
    const label = paymentMethodLabel(method, t);
    if (row > 0) await cashier.use(cashier.button(t.paymentAddMethod));
    if ((await methods.nth(row).innerText()).trim() !== label) {
      await cashier.reach(methods.nth(row));
      await cashier.chooseOption(label);
      await cashier.waitForFocus(methods.nth(row));
    }
    await cashier.enter(
      page.getByRole("textbox", { name: `${label} — ${t.orderAmountLabel}` }),
      String(tenders[method]),
    );
  }
}
