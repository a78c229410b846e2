import { act, type ReactNode } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { orderTotals } from "#shared/business/orders/order-totals.ts";
import { garment, goodsLine, goodsRow, minute, receipt, rupees } from "#shared/business/testing/documents.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { typeInto } from "#ui/components/testing.tsx";
import type { PartialSave, RefundRow } from "#ui/db/payments/outcome.ts";
import { openCashDesk } from "#ui/db/testing/cash-desk.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID as brandId } from "#ui/db/testing/till.ts";
import { OrderSummaryScreen } from "#ui/screens/orders/OrderSummaryScreen.tsx";
import { RefundDialog } from "#ui/screens/orders/RefundDialog.tsx";
import { attributeBreakdown } from "#ui/screens/orders/work-breakdown.ts";
import { PERSON, renderScreen, WORDS as t } from "#ui/screens/testing.tsx";
import type { SessionValue } from "#ui/session/session-value.ts";

const shop = { countryCode: "PK", currencyCode: "PKR" } as const;

async function show(screen: ReactNode) {
  const { database } = await openCashDesk(1000, shop);
  const session = {
    session: { user: { userId: "u", name: "Ali" }, activeStoreId: "store" } as SessionValue["session"],
    user: { ...PERSON, brandId, role: "store_manager", storeIds: ["store"] },
  } as Partial<SessionValue>;
  const { remove } = renderScreen(screen, { database, terminal: { brandId, deviceId: "T1" }, session });
  onTestFinished(() => remove());
  return database;
}

const pageText = () => document.body.textContent;
const button = (text: string) =>
  [...document.querySelectorAll("button")].findLast((one) => one.textContent.startsWith(text));
const fields = () => [...document.querySelectorAll<HTMLInputElement>("[role=dialog] input[inputmode]")];
const press = async (text: string) => {
  const found = await vi.waitUntil(() => button(text));
  await act(async () => found.click());
};

function write(text: string) {
  const box = document.querySelector("textarea");
  act(() => {
    Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, "value")?.set?.call(box, text);
    box?.dispatchEvent(new InputEvent("input", { bubbles: true }));
  });
}

test("saving a note keeps a discount that another till gave while the dialog was open", async () => {
  const database = await show(<OrderSummaryScreen orderId="order" />);
  await press(t.orderEditTerms);
  await database.orders.modify("order", (order) => ({ ...order, discount: rupees(300) }));
  await vi.waitFor(() => expect(document.querySelector("[role=dialog]")?.textContent).toContain("700"));
  write(" Call first ");
  await press(t.orderSaveChanges);
  await vi.waitFor(() => expect(pageText()).toContain(t.orderTermsSaved));
  expect(await database.orders.get("order")).toMatchObject({ discount: rupees(300), notes: "Call first" });
});

test("an order with a return cannot be cancelled, nor the return's money voided", async () => {
  const database = await show(<OrderSummaryScreen orderId="order" />);
  const back = { id: "r", returnedAt: minute(5), quantity: 2.5, reason: "too_small", disposition: "restock" } as const;
  const returns = [{ ...back, storeId: "store", recordedById: "u", recordedByName: "Ali" }];
  await database.order_details.insert(goodsRow(2, goodsLine(100, 2.5), { orderId: "order", returns }));
  await database.payments.insert(receipt("p", 100, { brandId, paidAt: minute(5) }));
  await vi.waitFor(() => {
    for (const text of [t.retTicketAllReturned, t.retReasonTooSmall, t.retPaymentFromReturn])
      expect(pageText()).toContain(text);
  });
  expect(button(t.orderCancelOrderAction)?.disabled).toBe(true);
  expect(button(t.paymentVoidAction)).toBeUndefined();
});

test("a refund is spread oldest first, and after a partial save only the rest is sent again, under the same id", async () => {
  const order = documentFor("orders", { id: "order", businessLine: "mens" });
  const garments = [garment(1, 80)];
  const payments: Payment[] = [receipt("old", 30, { paidAt: minute(1) }), receipt("new", 50, { paidAt: minute(2) })];
  const sent: (readonly RefundRow[])[] = [];
  async function onConfirm(rows: readonly RefundRow[]): Promise<PartialSave> {
    sent.push(rows);
    return { saved: rows.slice(0, 1).map((row) => ({ ...row, receipt: "T1-0009" })), notSaved: ["cash"] };
  }
  const view = { order, garments, payments, totals: orderTotals(order, garments, payments, "PKR") };
  const brand = documentFor("brands", { id: brandId, ...shop });
  await show(<RefundDialog {...{ view, brand, onConfirm }} saving={false} error={undefined} onClose={() => {}} />);
  const total = await vi.waitUntil(() => fields()[0]);
  const shown = () => fields().map(({ value }) => value);

  write("Late");
  typeInto(total, "81");
  expect(pageText()).toContain(t.paymentRefundTooMuch);
  expect(button(t.paymentRefundConfirm)?.disabled).toBe(true);
  typeInto(total, "60");
  expect(shown()).toEqual(["60", "30", "30"]);
  expect(pageText()).toContain(t.paymentRefundGoodwill);

  await press(t.paymentRefundConfirm);
  expect(shown()).toEqual(["30", "", "30"]);
  await press(t.paymentRefundConfirm);
  expect(sent[1]).toEqual(sent[0]?.slice(1));
});

test("the breakdown counts garments and pieces by option, the most pieces first", () => {
  const withCollar = (label: string, quantity: number) => {
    const collar = { groupId: "collar", groupLabel: "Collar", fields: [{ selectedOptions: [{ label }] }] };
    return garment(1, 100, { quantity, appliedAttributes: [collar] as unknown as OrderDetail["appliedAttributes"] });
  };
  const [group] = attributeBreakdown([withCollar("Band", 2), withCollar("Round", 1), withCollar("Round", 3)]);
  expect(group?.entries).toEqual([
    { label: "Round", garments: 2, pieces: 4 },
    { label: "Band", garments: 1, pieces: 2 },
  ]);
});
