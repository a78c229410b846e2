import { expect, test, vi } from "vitest";
import { orderTotals } from "#shared/business/orders/order-totals.ts";
import { priceDraft } from "#shared/business/orders/price-draft.ts";
import { garment, minute, receipt, rupees } from "#shared/business/testing/documents.ts";
import { money } from "#shared/utils/money.ts";
import { setDraftCloth } from "#ui/db/orders/draft-cloth.ts";
import { addDraftGarment } from "#ui/db/orders/draft-garments.ts";
import { readDraft, updateDraftHeader } from "#ui/db/orders/drafts.ts";
import { type OrderView, orderView$, readOrderView } from "#ui/db/orders/order-view.ts";
import { readStockSources } from "#ui/db/stock/stock-sources.ts";
import { openTestCounter, SHIRT } from "#ui/db/testing/counter.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID, openTestTill } from "#ui/db/testing/till.ts";

test("the view appears when its order arrives, and follows the order, its garments and its payments", async () => {
  const { database } = await openTestTill();
  const ofOrder = { brandId: BRAND_ID, orderId: "order" };
  let view: OrderView | null | undefined;
  const subscription = orderView$(database, "order", "PKR").subscribe((latest) => (view = latest));
  const expectDue = (amount: number) =>
    vi.waitFor(() => expect(view?.totals.computedBalanceDue).toEqual(rupees(amount)), 10_000);

  await database.order_details.insert(garment(2, 700, { ...ofOrder, id: "a" }));
  await database.order_details.insert(garment(1, 300, { ...ofOrder, id: "b" }));
  await vi.waitFor(() => expect(view).toBeNull(), 10_000);
  expect(await readOrderView(database, "order", "PKR")).toBeUndefined();

  await database.orders.insert(documentFor("orders", { id: "order", brandId: BRAND_ID }));
  await expectDue(1000);
  await database.payments.insert(receipt("other", 50, { ...ofOrder, orderId: "other" }));
  await database.payments.insert(receipt("voided", 900, { ...ofOrder, cancelledAt: minute(0) }));
  await database.payments.insert(receipt("paid", 400, ofOrder));
  await expectDue(600);
  await database.orders.modify("order", (order) => ({ ...order, discount: rupees(100) }));
  await expectDue(500);

  expect([view?.garments.map(({ id }) => id), view?.payments.length]).toEqual([["b", "a"], 2]);
  expect(await readOrderView(database, "order", "PKR")).toEqual(view);
  subscription.unsubscribe();
});

test("an order taken with cloth and discounts has the total that its draft showed", async () => {
  const { database, stock: putInStock, draftFor, commitContext, take } = await openTestCounter();
  await putInStock("silk", 3);
  const id = await draftFor("mens");
  const rush = await addDraftGarment(database, id, "rush", SHIRT);
  await setDraftCloth(database, id, rush, { kind: "stock", variantId: "silk", quantity: 2.35, discountAmount: 20 });
  await addDraftGarment(database, id, "normal", SHIRT);
  await updateDraftHeader(database, id, { discountAmount: 295 });
  const { orderId, garments } = await readDraft(database, id);
  const sources = { ...(await commitContext()), brand: await database.brands.get(BRAND_ID), tax: undefined };
  const stock = await readStockSources(database, sources);
  const { lines } = priceDraft(garments, "mens", { ...sources, ...stock });
  const discounted = { businessLine: "mens", discount: money(295, "IRT") } as const;
  const shown = orderTotals(
    discounted,
    lines.map(({ row }) => row),
    [],
    "IRT",
  );
  await take(id);
  const view = await readOrderView(database, orderId, "IRT");
  expect([shown.computedTotal.amount, view?.totals.computedTotal.amount]).toEqual([2655, 2655]);
});
