/*
 * Checks what an order allows and what its badge and cancel dialog show, with orders built in
 * memory. `viewOf` lays each case's fields over fixed defaults and works out the totals with
 * `orderTotals`, so a case states just what sets it apart. The offer tests pass the view to the
 * offer functions with a callback that grants or denies every capability. The dialog tests go
 * through `openDialog`, which renders `CancelConfirm` with a mocked `cancel` that reports a
 * failure, and then read the text and controls of the dialog.
 */
import { act } from "react";
import { expect, test, vi } from "vitest";
import type { CancelTarget } from "#shared/business/orders/cancelling.ts";
import { orderTotals } from "#shared/business/orders/order-totals.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { money } from "#shared/utils/money.ts";
import { renderComponent } from "#ui/components/testing.tsx";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { CancelConfirm } from "#ui/features/order-actions/CancelConfirm.tsx";
import { garmentOffers, orderOffers, trialOffers } from "#ui/features/order-actions/offers.ts";
import { PaymentStatusBadge } from "#ui/features/order-actions/order-pieces.tsx";
import type { OrderActions } from "#ui/features/order-actions/useOrderActions.ts";
import { paymentStatusLabel } from "#ui/strings/statuses.ts";
import { stringsFor } from "#ui/strings/string-table.ts";

const t = stringsFor("en");
/**
 * Stock cloth that several garments of one test share. `as const` keeps `kind` a literal, which
 * the cloth type of a garment needs.
 */
const SILK = { kind: "stock", title: "Silk", unit: "m", quantity: 2, tracked: true, saleMovementId: "sale" } as const;
/**
 * One returned piece equals the default quantity of 1, so the whole line counts as returned. The
 * cast goes through `unknown` because the entry leaves out the other fields of a return.
 */
const RETURNED = { returns: [{ quantity: 1 }] } as unknown as Partial<OrderDetail>;

/**
 * Ids and garment numbers follow the position in `lines`: the first is `g1` with number 1, the
 * second `g2` with number 2. Tests refer to garments by these ids.
 */
function viewOf(lines: readonly Partial<OrderDetail>[], fields: Partial<Omit<Order, "id">> = {}): OrderView {
  // Device `T1` and number 7 give the printed form `T1-0007`, and `T1-0007-2` for the second
  // garment. The dialog tests expect exactly that text.
  const order = documentFor("orders", {
    id: "order",
    deviceCode: "T1",
    orderNumber: 7,
    businessLine: "mens",
    ...fields,
  });
  const base = documentFor("order_details", {
    id: "g",
    status: "pending",
    quantity: 1,
    unitAmount: money(1000, "IRT"),
  });
  // `line` is spread last, so a case can override any default, even the id.
  const garments = lines.map((line, at) => ({ ...base, id: `g${at + 1}`, detailNumber: at + 1, ...line }));
  // The payment list is empty, so nothing counts as paid: two default garments come to 2000 with
  // nothing received.
  return { order, garments, payments: [], totals: orderTotals(order, garments, [], "IRT") };
}

// `toMatchObject` compares just the fields that a case names. `cancel: {}` accepts any offer
// object, while `cancel: undefined` demands that there is none.
test.each<[string, OrderView, object]>([
  ["ready", viewOf([{ status: "ready_for_delivery" }]), { amend: true, takePayment: true, handOver: true, cancel: {} }],
  ["handed over", viewOf([{ status: "delivered" }]), { takePayment: true, handOver: false, cancel: undefined }],
  [
    "cancelled",
    viewOf([{ status: "delivered" }], { cancelledAt: "2026-01-01T00:00:00.000Z" }),
    { amend: false, takePayment: false, cancel: undefined },
  ],
  [
    "a sale with a return",
    viewOf([{ status: "delivered", ...RETURNED }], { businessLine: "retail" }),
    { cancel: { refusal: "retCancelHasReturns" } },
  ],
])("the actions offered depend on the order and on capabilities: %s", (_case, view, offers) => {
  // With every capability granted, the result depends on the order alone.
  expect(orderOffers(view, () => true)).toMatchObject(offers);
  // With every capability denied, the offers of the order and of each garment are flattened into
  // one list of values. A single truthy one, even a refusal, would fail the case.
  const withoutRights = [
    orderOffers(view, () => false),
    ...view.garments.map((one) => garmentOffers(one, () => false)),
  ];
  expect(withoutRights.flatMap(Object.values).filter(Boolean)).toEqual([]);
});

// The optional last member of a case is the maximum number of trials. One recorded trial against a
// maximum of 1 leaves no further day to set, although the same outcome without a maximum does.
test.each([
  ["no trial yet", undefined, true],
  ["changes and another trial", { outcome: "changes", nextTrialDate: "2030-01-10" }, true],
  ["changes and no further trial yet", { outcome: "changes" }, true],
  ["changes after the last trial that the line allows", { outcome: "changes" }, false, 1],
  ["changes made at the counter", { outcome: "done_here" }, false],
] as const)("a garment can be given a trial day: %s", (_case, latest, expected, maxTrials?: number) => {
  const entry = { id: "t", at: "2026-01-01T00:00:00.000Z", byId: "m", byName: "Maryam", note: "Hem" };
  const { order, garments } = viewOf([{ trialDate: "2030-01-10", trials: latest ? [{ ...entry, ...latest }] : [] }]);
  // The spread leaves `maxTrials` out altogether when the case gives none, so the workflow then
  // has no limit instead of a key that holds undefined.
  const workflow = { mens: { requiresDesignerStep: true, offersTrial: true, ...(maxTrials && { maxTrials }) } };
  expect(trialOffers(garments[0]!, order, workflow, () => true).changeDate).toBe(expected);
});

// A cancelled garment leaves no lines to count, so the badge renders nothing and the text is
// empty. A price of 0 still counts as a line, with nothing left to pay, and so reads as paid.
test.each<[string, Partial<OrderDetail>, string]>([
  ["cancelled before any payment", { status: "cancelled" }, ""],
  ["free of charge", { unitAmount: money(0, "IRT") }, paymentStatusLabel("paid", t)],
])("the payment badge is right for an order %s", (_case, garment, text) => {
  const { container } = renderComponent(<PaymentStatusBadge totals={viewOf([garment]).totals} />);
  expect(container.textContent).toBe(text);
});

/**
 * The dialog is looked up in the whole document, and the last match is the newest. `confirm` is
 * null when the dialog has no submit button, which one of the tests relies on.
 */
function openDialog(view: OrderView, target: CancelTarget = "order") {
  // Resolves to a failure, so the dialog has a message to show and `onCancelled` has no reason to
  // run.
  const cancel = vi.fn<OrderActions["cancel"]>().mockResolvedValue({ kind: "failed", message: "Not now." });
  const onCancelled = vi.fn<() => void>();
  renderComponent(
    <CancelConfirm
      view={view}
      target={target}
      actions={{ saving: false, cancel }}
      onCancelled={onCancelled}
      onClose={() => {}}
    />,
  );
  const dialog = [...document.querySelectorAll("[role=alertdialog]")].at(-1)!;
  return { dialog, cancel, onCancelled, confirm: dialog.querySelector<HTMLButtonElement>("[type=submit]") };
}

test("a cancellation needs a reason, passes on the cloth that goes back, and keeps both after a failure", async () => {
  // The first two garments are pending and the third is ready. Turning off the first switch takes
  // `g1` out, and the ready `g3` is not in the list to begin with, which leaves `["g2"]`.
  const view = viewOf([{ cloth: SILK }, { cloth: SILK }, { cloth: SILK, status: "ready_for_delivery" }]);
  const { dialog, cancel, confirm, onCancelled } = openDialog(view);
  const reason = dialog.querySelector("textarea")!;
  // React keeps track of the value that is set on the element itself and ignores an input event
  // that brings no change. The setter of the prototype bypasses that tracking, so the event
  // reaches the change handler.
  const type = (text: string) =>
    act(() => {
      Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, "value")?.set?.call(reason, text);
      reason.dispatchEvent(new InputEvent("input", { bubbles: true }));
    });
  // A reason of nothing but spaces does not count as one.
  type("  ");
  expect(confirm?.disabled).toBe(true);
  type(" Moved away ");
  act(() => dialog.querySelector<HTMLElement>("[role=switch]")?.click());
  // The async form of `act` also waits for the promise of `cancel`, so the failure message is
  // rendered before the checks.
  await act(async () => confirm?.click());
  // The reason is passed on trimmed, whereas the text box keeps the spaces as typed.
  expect(cancel).toHaveBeenCalledExactlyOnceWith(view.order.id, "order", "Moved away", ["g2"]);
  expect([dialog.textContent.includes("Not now."), reason.value, onCancelled.mock.calls]).toEqual([
    true,
    " Moved away ",
    [],
  ]);
});

// The discount of 400 lies over two garments of 1000. When one of them stays, half of the discount
// stays with it: from 400 to 200. Cancelling the whole order leaves no garment to carry a
// discount, so no change is named.
test.each<[string, Partial<OrderDetail>, (view: OrderView) => CancelTarget, boolean]>([
  ["a garment beside others", {}, ({ garments }) => garments[0]!, true],
  ["an order that was handed over in part", { status: "delivered" }, () => "order", true],
  ["a whole order", {}, () => "order", false],
])("the dialog names the discount before and after: %s", (_case, second, targetOf, isNamed) => {
  const view = viewOf([{}, second], { discount: money(400, "IRT") });
  const { dialog } = openDialog(view, targetOf(view));
  expect(/ from 400 .* to 200 /.test(dialog.textContent)).toBe(isNamed);
  // The sentence that the discount stays belongs to the cancelling of a garment, not of an order,
  // even if part of that order was handed over.
  expect(dialog.textContent.includes(t.orderCancelDiscountStays)).toBe(targetOf(view) !== "order");
});

test("the dialog shows the note of the garment, which says whose it is", () => {
  const view = viewOf([{ notes: "For Sara" }, { notes: "For Nazanin" }]);
  const { dialog } = openDialog(view, view.garments[1]);
  // `textContent` joins neighbouring elements without a space, so the number and the note run
  // together.
  expect(dialog.textContent).toContain("T1-0007-2For Nazanin");
});

test("while a designer holds a garment, the dialog names it and offers no cancellation", () => {
  // The target defaults to the order. One held garment is enough to block it, although the first
  // garment is still pending.
  const { dialog, confirm } = openDialog(viewOf([{}, { status: "with_designer" }]));
  expect(dialog.textContent).toContain(`${t.orderCancelHeldOrder} T1-0007-2`);
  expect([confirm, dialog.querySelector("textarea")]).toEqual([null, null]);
});
