/*
 * Tests CollectDialog against an order in a till database, so that payments written there reach
 * the open dialog through orderView$. openDialog seeds the store, garment and order, renders the
 * dialog and waits until it and the fiscal standing are there. The tests then either write
 * payments past the dialog, with pay or handOverWithPayment, or drive the dialog's own inputs,
 * where a mocked collect takes the place of the order action.
 */
import { act, type ComponentProps } from "react";
import { Toaster } from "sonner";
import { expect, onTestFinished, test, vi } from "vitest";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { DEFAULT_TAX_SETTINGS, type TaxSettings } from "#shared/schema/tax-blocks.ts";
import { money } from "#shared/utils/money.ts";
import { pressKeys, typeInto, untilShown } from "#ui/components/testing.tsx";
import { findOrderRecords } from "#ui/db/fiscal/records.ts";
import { orderView$ } from "#ui/db/orders/order-view.ts";
import { voidPayment } from "#ui/db/payments/void-payment.ts";
import { handOverWithPayment } from "#ui/db/shelves/hand-over.ts";
import { INTEGRATED, openCashDesk, tender } from "#ui/db/testing/cash-desk.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { useFbrTier3 } from "#ui/features/fiscal/fiscal-hooks.ts";
import { CollectDialog } from "#ui/features/order-actions/CollectDialog.tsx";
import type { OrderActions } from "#ui/features/order-actions/useOrderActions.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { renderScreen, WORDS } from "#ui/screens/testing.tsx";
import type { SessionValue } from "#ui/session/session-value.ts";
import { fill } from "#ui/strings/fill.ts";
import { formatMoney } from "#ui/utils/amounts.ts";

/**
 * Puts the sewing of the mens line under an authority other than the FBR, the case in which the
 * fee depends on the cloth.
 */
const PROVINCIAL = { rateMode: "per_line", lineAuthorities: { mens: "pra" } } as const;
const SILK = { kind: "stock", title: "Silk", unit: "m", quantity: 2, unitPrice: money(500, "PKR") } as const;

const liveOrder$ = (database: TillDatabase, id: string) => orderView$(database, id, "PKR");

/** Follows the order, as its page does. */
function LiveDialog(props: Pick<ComponentProps<typeof CollectDialog>, "brand" | "actions">) {
  const view = useStream(liveOrder$, "order");
  return view && <CollectDialog open view={view} onClose={() => {}} {...props} />;
}

/**
 * Renders an empty marker element once useFbrTier3 gives a truthy value, so that openDialog can
 * wait for something that has no text of its own.
 */
const StandingLoaded = () => useFbrTier3() && <data />;

/** Opens the dialog for an order of one garment at 1000, at a branch that declares to the FBR. */
async function openDialog(
  taxSettings: TaxSettings,
  fields: Partial<OrderDetail>,
  paymentStatus: Order["paymentStatus"] = "unpaid",
) {
  const { database, context, pay } = await openCashDesk(1000, { ...INTEGRATED, taxSettings });
  const { brandId, storeId } = context;
  await database.stores.upsert(documentFor("stores", { id: storeId, brandId, deletedAt: "" }));
  await database.order_details.modify("garment", (garment) => ({ ...garment, ...fields }));
  // Sets the stored status without writing a payment, so a status such as partially_paid disagrees
  // with the payments in the database.
  await database.orders.modify("order", (order) => ({ ...order, paymentStatus }));
  const brand = documentFor("brands", { id: brandId, ...INTEGRATED, defaultPaymentMethod: "cash" });
  // This collect records nothing by itself. A test that needs the dialog to go on after paying
  // gives it a result first.
  const actions = { saving: false, collect: vi.fn<OrderActions["collect"]>() };
  const session = { user: { userId: "u", name: "Ali" }, activeStoreId: storeId } as SessionValue["session"];
  const { container, remove } = renderScreen(
    <>
      <LiveDialog brand={brand} actions={actions} />
      <StandingLoaded />
      <Toaster />
    </>,
    { database, terminal: { brandId, storeId }, session: { session } },
  );
  onTestFinished(remove);
  // Without the wait for the marker, a test could read the dialog before the fiscal standing is
  // known and find no fee.
  await vi.waitUntil(() => container.querySelector("data") && document.querySelector("[role=dialog]"));
  return { database, context, pay, collect: actions.collect };
}

// The last column is the expected fee, checked twice: in the dialog's text before the payment and
// in the payment that pay writes.
test.each<[string, Partial<TaxSettings>, Partial<OrderDetail>, boolean]>([
  ["sewing that is the FBR's", {}, {}, true],
  ["sewing that is the province's", PROVINCIAL, {}, false],
  ["the province's sewing on the shop's cloth", PROVINCIAL, { cloth: SILK }, true],
  ["the same with the cloth taxed apart", { ...PROVINCIAL, shopCloth: "split" }, { cloth: SILK }, true],
])("the dialog asks for the FBR fee only when the payment books it: %s", async (_case, tax, fields, hasFee) => {
  const taxSettings = { ...DEFAULT_TAX_SETTINGS, ...tax };
  const { pay } = await openDialog(taxSettings, fields);
  expect(document.body.textContent.includes(WORDS.fbrCustomerPaysNow)).toBe(hasFee);
  const { written } = await pay(tender("cash", 1000));
  expect(written.map(({ posFee }) => posFee !== undefined)).toEqual([hasFee]);
});

test("money that is taken again after a voided payment of the hand-over is shown as declared, without a second fee", async () => {
  const { database, context, pay } = await openDialog(DEFAULT_TAX_SETTINGS, {});
  // Gives a pair: whether the badge is shown, then whether the fee is.
  const shown = () => [WORDS.fbrTier3Badge, WORDS.fbrFee].map((text) => document.body.textContent.includes(text));
  const { outcome } = await act(() =>
    handOverWithPayment(database, "order", ["garment"], [tender("cash", 1000)], context),
  );
  // Paid in full, the order has no balance left to declare, so both disappear.
  await vi.waitFor(() => expect(shown()).toEqual([false, false]));
  await act(() => voidPayment(database, outcome.written[0]?.id ?? "", "Card, not cash", context));
  // The void brings the balance back. It is shown as declared again, yet the fee stays away.
  await vi.waitFor(() => expect(shown()).toEqual([true, false]));
  const { written } = await act(() => pay(tender("card", 1000)));
  expect(written[0]?.posFee).toBeUndefined();
  const declared = (await findOrderRecords(database, context.brandId, "order")).find(
    ({ paymentId }) => paymentId === written[0]?.id,
  );
  // The new payment still has a fiscal record, whose declared fee is zero rather than absent.
  expect(declared).toMatchObject({ kind: "advance", posFeeDeclared: { amount: 0 } });
});

test("the discount comes off the subtotal, and what is left is payable", async () => {
  await openDialog(DEFAULT_TAX_SETTINGS, { discount: money(100, "PKR") });
  const rows = [...document.querySelectorAll("dl > div")].map((row) => row.textContent);
  expect(rows).toEqual(
    expect.arrayContaining([
      expect.stringMatching(`^${WORDS.orderSubtotal}.*1,000`),
      expect.stringMatching(`^${WORDS.orderDiscount}.*100`),
    ]),
  );
  // The 1000 of the garment less the discount of 100 leaves 900 to pay.
  expect(document.querySelector("dl > dt + dd")?.textContent).toContain("900");
});

test.each([
  ["partially_paid", true],
  ["unpaid", false],
] as const)("an order stored as %s, of which no payment is here, comes with a warning: %s", async (status, warns) => {
  await openDialog(DEFAULT_TAX_SETTINGS, {}, status);
  expect(document.body.textContent.includes(WORDS.paymentsArriving)).toBe(warns);
});

test("a payment that arrives from another till while the dialog is open is named", async () => {
  const { pay } = await openDialog(DEFAULT_TAX_SETTINGS, {});
  await act(() => pay(tender("card", 400)));
  // Of the 1000, 400 was paid outside the dialog, so the notice names both balances and the amount
  // input falls to the remaining 600.
  const [before, now] = [1000, 600].map((amount) => formatMoney(money(amount, "PKR"))) as [string, string];
  await untilShown(fill(WORDS.paymentDueChanged, { before, now }));
  expect(document.querySelector<HTMLInputElement>("input[inputmode]")?.value).toBe("600");
});

test("an item scanned while the dialog is open neither changes nor confirms the payment", async () => {
  const { collect } = await openDialog(DEFAULT_TAX_SETTINGS, {});
  const amount = document.querySelector("input[inputmode]") as HTMLInputElement;
  // Kept to compare with later, since the digits are sent while this very field has the focus.
  const shown = amount.value;
  act(() => amount.focus());
  pressKeys("6260000000019");
  expect(collect).not.toHaveBeenCalled();
  expect(amount.value).toBe(shown);
  pressKeys("");
  expect(collect).toHaveBeenCalledOnce();
});

test("the change can still be read once the payment is taken", async () => {
  const { collect } = await openDialog(DEFAULT_TAX_SETTINGS, {});
  // Any kind but partial or failed counts as success in the dialog, which then shows the change.
  collect.mockResolvedValue({ kind: "written" });
  // The last of the amount inputs is the one for the cash received.
  const received = [...document.querySelectorAll<HTMLInputElement>("input[inputmode]")].at(-1)!;
  typeInto(received, "1500");
  act(() => received.focus());
  pressKeys("");
  // The change is 499 and not 500: the default settings book the FBR fee, so 1001 is due out of
  // the 1500.
  await vi.waitFor(() => expect(document.querySelector("[data-sonner-toast]")?.textContent).toMatch(/499/));
});
