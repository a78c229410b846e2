import { expect, vi } from "vitest";
import { STAFF_PASSWORD } from "#dev/head-office/start.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { type Cashier, personWith } from "../cashier.ts";
import { openShop, type Shop, SYNCED } from "./shop.ts";

/** All by keyboard, on one till. Each country has a test file of its own, so that they run side by side. */
export async function workTheCounter(country: CountryCode) {
  const shop = await openShop(country);
  const { till, cashier, t } = shop;
  await sellEveryLine(shop);
  await sellWithoutNetwork(shop);

  // What a search finds lies over the page, and moves nothing there.
  const lineBelow = till.page.locator("#order-business-line");
  const before = await lineBelow.boundingBox();
  const { phone = "" } = cashier.customers()[0] ?? {};
  await cashier.enter(till.page.getByLabel(t.orderCustomerSearch), phone);
  await till.page.getByRole("button").filter({ hasText: phone }).waitFor();
  expect(await lineBelow.boundingBox()).toEqual(before);
  // The rail's foot is tallest with the details open.
  await cashier.use(till.page.locator("summary", { hasText: t.orderDetailsSection }));
  await expectTotalInSight(cashier);
  return { language: await till.page.locator("html").getAttribute("lang"), pageErrors: till.pageErrors };
}

async function sellEveryLine({ cashier, brand, booked }: Shop) {
  for (const line of brand.enabledBusinessLines) {
    const order = await cashier.takeOrder(line);
    expect(order).toMatchObject({ businessLine: line, customerId: cashier.customers()[0]?.id });
    await vi.waitFor(() => expect(booked(order).totals.computedPaymentStatus).toBe("paid"), SYNCED);
    expect(booked(order).totals.computedOverpaidAmount.amount).toBe(0);
  }
}

/** Saved measurements, cloth, parking, twenty scans or more, an approved over-sale, cash and card. */
async function sellWithoutNetwork({ till, cashier, t, archive, brand, booked }: Shop) {
  const { page, office } = till;
  const profile = archive.all("customer_profiles").find((one) => one.businessLine === "mens" && one.deletedAt === "");
  const customer = archive.get("customers", profile?.customerId ?? "");
  const cloth = archive
    .all("product_variants")
    .find(({ productId, active }) => active && archive.get("products", productId)?.unit === "m");
  const piece = cashier.piecesForSale().findLast(({ product }) => !product.sellWhenOutOfStock);
  if (!profile || !customer || !cloth || !piece) throw new Error("The sample shop lacks what this sale needs.");
  // On some days the shop has more than twenty of each.
  const quantity = Math.max(20, piece.onHand + 1);

  await cashier.openNewOrder();
  office.setFaults([{ kind: "gone" }]);

  await cashier.findCustomer(customer.phone);
  await cashier.chooseLine("mens");
  await cashier.use(cashier.button(t.orderAddGarment));
  const picker = page.getByRole("dialog", { name: t.profileUseTitle });
  await cashier.button(t.profileUse).first().waitFor();
  if (!(await picker.isVisible())) await cashier.use(cashier.button(t.profileUse));
  await cashier.use(picker.getByRole("button", { name: t.profileUse }).first());
  await picker.waitFor({ state: "detached" });
  await cashier.use(page.getByRole("button", { name: t.clothModeStock, exact: true }), "Space");
  await cashier.enter(page.getByPlaceholder(t.clothFindLabel), cloth.sku);
  await page.getByRole("button").filter({ hasText: cloth.sku }).first().waitFor();
  await cashier.press("Enter");
  await page.locator("input[inputmode=decimal]:focus").waitFor();
  await cashier.type("2.5", "F8");

  await cashier.button(t.orderTake).waitFor({ state: "detached" });
  await cashier.openNewOrder();
  await cashier.chooseLine("retail");
  await cashier.scan(piece.barcode);
  for (let scans = 1; scans < quantity; scans++) await cashier.type(piece.barcode, "Enter");
  await cashier.press("F10");
  await cashier.waitForFocus(page.locator("li[data-state=blocked]"));
  await expectTotalInSight(cashier);
  await cashier.use(cashier.button(t.goodsNeedsManager));
  const manager = personWith(till, "store_manager");
  await cashier.waitForFocus(page.getByLabel(t.username));
  await cashier.type(manager.username, "Tab");
  await cashier.type("wrong", "Tab", "Space", "Tab", "Enter");
  await cashier.dialog.getByText(t.approvalBadCredentials).waitFor();
  await cashier.waitForFocus(page.getByLabel(t.password));
  await cashier.type(STAFF_PASSWORD, "Enter");
  await cashier.waitForFocus(cashier.scanBox);

  await cashier.press("F10");
  await cashier.waitForFocus(page.getByLabel(t.orderCustomerSearch));
  await cashier.type(customer.phone, "Enter");
  await cashier.button(t.orderChangeCustomer).waitFor();
  await cashier.openPayment();
  await cashier.press("Control+A");
  await cashier.type("10");
  await cashier.use(cashier.button(t.paymentAddMethod));
  const scanBoxTop = () => page.evaluate<number>(SCAN_BOX_TOP);
  const top = await scanBoxTop();
  const saleNumber = await cashier.confirmPayment();
  await cashier.waitForFocus(cashier.scanBox);
  // Two presses on one product would otherwise sell two products.
  expect(await scanBoxTop()).toBe(top);

  await cashier.press("F7");
  await cashier.waitForFocus(page.getByRole("button").filter({ hasText: customer.name }));
  await cashier.press("Enter");
  await cashier.openPayment();
  const tailoringNumber = await cashier.confirmPayment();

  office.setFaults([]);
  const sale = await cashier.orderAtHeadOffice(saleNumber);
  const tailoring = await cashier.orderAtHeadOffice(tailoringNumber);
  await vi.waitFor(() => {
    expect([sale, tailoring].map((order) => booked(order).totals.computedPaymentStatus)).toEqual(["paid", "paid"]);
  }, SYNCED);
  expect(booked(sale).garments).toMatchObject([
    { goodsLine: { variantId: piece.variant.id, quantity, overrideApprovedById: manager.id } },
  ]);
  const tenders = booked(sale).payments;
  expect(tenders.map(({ method }) => method).sort()).toEqual(["card", "cash"]);
  expect(tenders.map(({ amount }) => amount.amount)).toContain(
    10 * 10 ** SUPPORTED_CURRENCIES[brand.currencyCode].decimalPlaces,
  );
  expect(booked(tailoring).garments).toMatchObject([
    { sourceProfileId: expect.any(String), cloth: { variantId: cloth.id, quantity: 2.5 } },
  ]);
}

const SCAN_BOX_TOP = `document.querySelector("#goods-scan-box").getBoundingClientRect().top`;

async function expectTotalInSight(cashier: Cashier) {
  for (const mustShow of [cashier.page.locator("[data-slot=payable]"), cashier.button(cashier.t.orderTake)]) {
    const box = await mustShow.boundingBox();
    expect(box && box.y > 0 && box.y + box.height <= 768).toBe(true);
  }
}
