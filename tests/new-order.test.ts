import { setTimeout as pause } from "node:timers/promises";
import { expect, onTestFinished, test, vi } from "vitest";
import { STAFF_PASSWORD } from "#dev/head-office/start.ts";
import { orderTotals } from "#shared/business/orders/order-totals.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { Cashier, personWith } from "./cashier.ts";
import { startTill } from "./running-till.ts";

const LONG = 180_000;
const SYNCED = { timeout: 60_000, interval: 100 };

async function openShop(country: CountryCode) {
  const till = await startTill({ country });
  onTestFinished(() => till.stop());
  const cashier = await Cashier.pairAndSignIn(till);
  const { archive } = till.office;
  const [brand] = archive.all("brands");
  if (!brand) throw new Error("The sample shop has no brand.");

  /** What head office holds of the order. */
  function booked(order: Order) {
    const garments = archive.all("order_details").filter(({ orderId }) => orderId === order.id);
    const payments = archive.all("payments").filter(({ orderId }) => orderId === order.id);
    return { garments, payments, totals: orderTotals(order, garments, payments, brand?.currencyCode ?? "IRT") };
  }
  return { till, cashier, t: cashier.t, archive, brand, booked };
}

test.each(["IR", "PK", "US", "AE"] as const)(
  "a cashier in %s takes an order of every business line by keyboard, and head office holds it paid",
  async (country) => {
    const { till, cashier, t, brand, booked } = await openShop(country);
    for (const line of brand.enabledBusinessLines) {
      const order = await cashier.takeOrder(line);
      expect(order).toMatchObject({ businessLine: line, customerId: cashier.customers()[0]?.id });
      await vi.waitFor(() => expect(booked(order).totals.computedPaymentStatus).toBe("paid"), SYNCED);
      expect(booked(order).totals.computedOverpaidAmount.amount).toBe(0);
    }

    await cashier.enter(till.page.getByLabel(t.orderCustomerSearch), "0");
    await cashier.use(till.page.locator("summary", { hasText: t.orderDetailsSection }));
    for (const mustShow of [till.page.locator("[data-slot=payable]"), cashier.button(t.orderTake)]) {
      const box = await mustShow.boundingBox();
      expect(box && box.y > 0 && box.y + box.height <= 768).toBe(true);
    }
    expect(till.complaints).toEqual([]);
  },
  LONG,
);

test(
  "without a network: saved measurements, cloth, parking, twenty scans, an approved over-sale, cash and card",
  async () => {
    const { till, cashier, t, archive, booked } = await openShop("IR");
    const { page, office } = till;
    const profile = archive.all("customer_profiles").find((one) => one.businessLine === "mens" && one.deletedAt === "");
    const customer = archive.get("customers", profile?.customerId ?? "");
    const cloth = archive
      .all("product_variants")
      .find(({ productId, active }) => active && archive.get("products", productId)?.unit === "m");
    const piece = cashier.piecesForSale().findLast(({ product }) => !product.sellWhenOutOfStock);
    if (!profile || !customer || !cloth || !piece) throw new Error("The sample shop lacks what this sale needs.");
    expect(piece.onHand).toBeLessThan(20);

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
    for (let scans = 1; scans < 20; scans++) await cashier.type(piece.barcode, "Enter");
    await cashier.press("F10");
    await cashier.waitForFocus(page.locator("li[data-state=blocked]"));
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
    await cashier.type("100000");
    await cashier.use(cashier.button(t.paymentAddMethod));
    const saleNumber = await cashier.confirmPayment();
    await cashier.waitForFocus(cashier.scanBox);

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
      { goodsLine: { variantId: piece.variant.id, quantity: 20, overrideApprovedById: manager.id } },
    ]);
    const tenders = booked(sale).payments;
    expect(tenders.map(({ method }) => method).sort()).toEqual(["card", "cash"]);
    expect(tenders.map(({ amount }) => amount.amount)).toContain(100_000);
    expect(booked(tailoring).garments).toMatchObject([
      { sourceProfileId: expect.any(String), cloth: { variantId: cloth.id, quantity: 2.5 } },
    ]);
  },
  LONG,
);

test(
  "a till that is killed between the payment and the next order has the whole order or its draft",
  async () => {
    const { till, cashier, t, archive, booked } = await openShop("IR");
    const before = new Set(archive.all("orders").map(({ id }) => id));
    const barcode = cashier.piecesForSale()[0]?.barcode ?? "";
    const lives = [0, 30, 80, 200].map((shortest) => shortest + Math.round(Math.random() * 60));
    await cashier.openNewOrder();

    // Each order is known by its quantity.
    for (const [at, life] of lives.entries()) {
      await cashier.openNewOrder();
      await cashier.chooseLine("retail");
      await cashier.findCustomer(cashier.customers()[0]?.phone ?? "");
      for (let scans = 0; scans <= at; scans++) await cashier.scan(barcode);
      await cashier.openPayment();
      await cashier.press("Enter");
      await pause(life);
      await till.crash();
      await till.start();
      await cashier.waitForShell();
    }

    await cashier.openNewOrder();
    const parked = till.page
      .getByRole("list", { name: t.orderParked })
      .getByRole("button")
      .filter({ hasText: `1 ${t.orderGarmentsWord}` });
    await cashier.findCustomer(cashier.customers()[0]?.phone ?? "");
    for (await cashier.press("F7"); (await parked.count()) > 0; await cashier.press("F7")) {
      await cashier.use(parked.first());
      await cashier.openPayment();
      await cashier.confirmPayment();
    }

    await vi.waitFor(() => {
      const orders = archive.all("orders").filter(({ id }) => !before.has(id));
      const quantities = orders.map((order) =>
        booked(order)
          .garments.map(({ goodsLine }) => goodsLine?.quantity)
          .join(),
      );
      expect({ lives, quantities: quantities.sort() }).toEqual({ lives, quantities: ["1", "2", "3", "4"] });
      expect(new Set(orders.map(({ orderNumber }) => orderNumber)).size).toBe(4);
      for (const order of orders) {
        const { payments, totals } = booked(order);
        expect(order.paymentStatus).toBe(payments.length === 1 ? "paid" : "unpaid");
        expect(totals.computedPaymentStatus).toBe(order.paymentStatus);
      }
    }, SYNCED);
  },
  LONG,
);
