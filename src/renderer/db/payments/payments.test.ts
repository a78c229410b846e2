import { firstValueFrom } from "rxjs";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { proposeRefundSplit, splitFits } from "#shared/business/payments/refund-split.ts";
import { appError } from "#shared/errors.ts";
import { money } from "#shared/utils/money.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import { finalsNeedUpdate$, recordFinalInvoice } from "#ui/db/fiscal/final-invoice.ts";
import { newId } from "#ui/db/ids.ts";
import { partialSaveOf, type PaymentOutcome } from "#ui/db/payments/outcome.ts";
import { syncPaymentStatus } from "#ui/db/payments/payment-status.ts";
import { recordPayments } from "#ui/db/payments/record-payments.ts";
import { recordRefunds } from "#ui/db/payments/refunds.ts";
import { voidPayment } from "#ui/db/payments/void-payment.ts";
import { SeenVersions } from "#ui/db/replication/seen-versions.ts";
import { takeDocuments } from "#ui/db/replication/take-documents.ts";
import { handOverGarments, handOverWithPayment } from "#ui/db/shelves/hand-over.ts";
import { INTEGRATED, openCashDesk, tender } from "#ui/db/testing/cash-desk.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { finishFirstPull } from "#ui/db/testing/first-pull.ts";

type Desk = Awaited<ReturnType<typeof openCashDesk>>;

const ROUNDING = { countryCode: "US", currencyCode: "USD", cashRounding: "down_to_5" } as const;

const refused = (constraint: string) => ({ code: "VALIDATION_FAILED", params: { constraint } });
const firstId = ({ written }: Pick<PaymentOutcome, "written">) => written[0]?.id ?? "";
const declared = async (desk: Desk) =>
  (await desk.records()).map(({ kind, lines }) => `${kind} ${sumOf(lines.map(({ total }) => total.amount))}`);
const refund = ({ database, context }: Desk, ...takes: [receiptId: string, amount: number][]) =>
  recordRefunds(
    database,
    "order",
    takes.map(([refundsPaymentId, amount]) => ({ clientPaymentId: newId(), method: "cash", refundsPaymentId, amount })),
    context,
  );
const voidIt = ({ database, context }: Desk, id: string, reason = " mis-keyed ") =>
  voidPayment(database, id, reason, context);

describe("taking payments", () => {
  test("one visit writes a receipt for each tender, one fee, one fiscal record and the order's status", async () => {
    const desk = await openCashDesk(1500);
    const { written, failed } = await desk.pay(tender("card", 700), tender("cash", 300));
    expect(failed).toEqual([]);
    expect(written).toMatchObject([
      { paymentNumber: 1, deviceCode: "T1", posFee: { amount: 1 }, fbrStanding: { tier: 3 }, receivedById: "maryam" },
      { paymentNumber: 2, paidAt: written[0]?.paidAt },
    ]);
    expect(written[1]).not.toHaveProperty("posFee");
    expect(await desk.records()).toMatchObject([
      { invoiceNumber: "T1-0001", posId: "4711", paymentMode: "mixed", paymentIds: written.map(({ id }) => id) },
    ]);
    expect(await declared(desk)).toEqual(["advance 1000"]);
    expect(await desk.ledger()).toMatchObject({
      balanceDue: 500,
      order: { paymentStatus: "partially_paid", version: 2 },
    });

    await desk.pay(tender("cash", 100));
    expect((await desk.ledger()).order.version).toBe(2);
    await desk.database.orders.modify("order", (order) => ({
      ...order,
      discount: { amount: 400, currencyCode: "PKR" },
    }));
    await syncPaymentStatus(desk.database, "order", desk.context);
    expect((await desk.ledger()).order.paymentStatus).toBe("paid");
  });

  test.each([
    ["required", []],
    ["unique", [tender("card", 1), tender("card", 1)]],
    ["positive", [tender("card", 10), tender("cash", 0)]],
    ["positive", [tender("card", 1.5)]],
    ["max", [tender("card", 1500), tender("cash", 500)]],
    ["settles_balance", [tender("cash", 995, 3), tender("card", 1000)]],
    ["settles_balance", [tender("card", 1995, 3)]],
    ["settles_balance", [tender("cash", 1996, 2)]],
  ])("refuses with %s, and uses up no number", async (constraint, rows) => {
    const desk = await openCashDesk(1998, ROUNDING);
    await expect(desk.pay(...rows)).rejects.toMatchObject(refused(constraint));
    const { written } = await desk.pay(tender("card", 1000), tender("cash", 995, 3));
    expect(written.map(({ paymentNumber }) => paymentNumber)).toEqual([1, 2]);
    expect(await desk.ledger()).toMatchObject({ moneyReceived: 1995, order: { paymentStatus: "paid" } });
  });

  test("refuses a tender that no receipt can hold before any other is saved", async () => {
    const desk = await openCashDesk(1e12);
    await desk.database.order_details.modify((await desk.ledger()).garments[0]!.id, (one) => ({ ...one, quantity: 2 }));
    await expect(desk.pay(tender("card", 1), tender("cash", 1e12 + 1))).rejects.toMatchObject(refused("too_large"));
    expect((await desk.ledger()).payments).toEqual([]);
  });

  test("refuses a user of another store, a cancelled order and, when integrated, a till without a POS id", async () => {
    const desk = await openCashDesk(1000);
    const { database, context } = desk;
    await expect(
      recordPayments(database, "order", [tender("cash", 1)], { ...context, storeId: "other" }),
    ).rejects.toMatchObject({ code: "CAPABILITY_REQUIRED" });
    await database.devices.modify("T1", ({ fbrPosId: _posId, ...device }) => device);
    await expect(desk.pay(tender("cash", 1))).rejects.toMatchObject({ params: { field: "fbrPosId" } });

    await database.brands.modify(context.brandId, (brand) => ({ ...brand, fbrTier: 2 }));
    expect((await desk.pay(tender("cash", 1))).written).toHaveLength(1);
    expect(await desk.records()).toEqual([]);
    await database.orders.modify("order", (order) => ({ ...order, cancelledAt: order.createdAt }));
    await expect(desk.pay()).rejects.toMatchObject(refused("cancelled"));
  });

  test("when one tender fails the other carries the fee, and a repeated tender is not recorded twice", async () => {
    let asked = 0;
    const desk = await openCashDesk(2000, INTEGRATED, {
      "terminal:reserve-number"({ floor }) {
        if (asked++ === 0) throw appError("STORAGE_UNAVAILABLE", "The disk is full.");
        return { number: floor + 1, recorded: floor };
      },
    });
    const cash = tender("cash", 300);
    const outcome = await desk.pay(tender("card", 700), cash);
    expect(outcome.written).toMatchObject([{ method: "cash", posFee: { amount: 1 } }]);
    expect(partialSaveOf(outcome)).toMatchObject({ saved: [{ amount: 300, receipt: "T1-0001" }], notSaved: ["card"] });

    const again = await desk.pay(cash);
    expect(again).toMatchObject({ written: [], failed: [{ failure: { code: "DUPLICATE" } }] });
    expect(partialSaveOf(again)).toBeUndefined();
    expect(await declared(desk)).toEqual(["advance 300"]);
  });
});

describe("the final invoice at hand-over", () => {
  test("waits for delivery, and is written once", async () => {
    const desk = await openCashDesk(1000);
    const final = () => recordFinalInvoice(desk.database, "order", desk.context);
    await desk.pay(tender("cash", 600));
    expect(await final()).toBe("not_due");
    await desk.deliver();
    expect(await Promise.all([final(), final()])).toEqual(["written", "not_due"]);

    expect((await desk.pay(tender("cash", 400))).written[0]).not.toHaveProperty("posFee");
    expect(await declared(desk)).toEqual(["advance 600", "final 400"]);
  });

  test("is left out when the advances declared everything", async () => {
    const desk = await openCashDesk(1000);
    await desk.pay(tender("cash", 1000));
    await desk.deliver();
    expect(await recordFinalInvoice(desk.database, "order", desk.context)).toBe("not_due");
    expect(await declared(desk)).toEqual(["advance 1000"]);
  });

  test("waits until the till has received all records, or it would declare another till's advance again", async () => {
    const { database, context, records, ...desk } = await openCashDesk(1000, INTEGRATED, {}, { isPulled: false });
    await desk.pay(tender("cash", 600));
    const [advance] = await records();
    await database.fiscal_invoices.remove(advance!.id);
    await desk.deliver();
    expect(await recordFinalInvoice(database, "order", context)).toBe("failed");

    await database.fiscal_invoices.restore([advance!]);
    await finishFirstPull(database, context);
    expect(await recordFinalInvoice(database, "order", context)).toBe("written");
    expect((await records()).at(-1)).toMatchObject({ kind: "final", lines: [{ total: { amount: 400 } }] });
  });

  test("a record that only a newer till can read stops the final of its own order, and of no other", async () => {
    const { database, context, ...desk } = await openCashDesk(1000);
    await desk.deliver();
    const arrive = (orderId: string) => {
      const record = { ...documentFor("fiscal_invoices", { id: "new", brandId: "brand", orderId }), kind: "barter" };
      const page = { documents: [{ ...record, _deleted: false }], checkpoint: null, advances: true };
      return takeDocuments(database, context, "fiscal_invoices", page, new SeenVersions());
    };
    const needsUpdate = () => firstValueFrom(finalsNeedUpdate$(database, { ...context, orderIds: ["order"] }));
    await arrive("order");
    expect(await recordFinalInvoice(database, "order", context)).toBe("failed");
    expect(await needsUpdate()).toBe(true);

    await arrive("another");
    expect(await needsUpdate()).toBe(false);
    expect(await recordFinalInvoice(database, "order", context)).toBe("written");
  });

  test("a receipt that it declared can be voided and taken again, and the sale stays declared", async () => {
    const desk = await openCashDesk(1000);
    const { database, context } = desk;
    const { outcome } = await handOverWithPayment(database, "order", ["garment"], [tender("cash", 400)], context);
    await voidIt(desk, firstId(outcome));
    expect((await desk.pay(tender("card", 400))).written[0]).not.toHaveProperty("posFee");
    expect(await declared(desk)).toEqual(["final 1000", "credit 400", "advance 400"]);
    expect((await desk.records()).at(-1)).toMatchObject({
      posFeeDeclared: { amount: 0 },
      posFeeCharged: { amount: 0 },
    });
  });

  test("an advance that is voided after it, on a clock set back, is declared again when it is taken again", async () => {
    const desk = await openCashDesk(1000);
    const advance = await desk.pay(tender("cash", 600));
    await handOverGarments(desk.database, ["garment"], desk.context);
    vi.setSystemTime(Date.now() - 600_000);
    onTestFinished(() => void vi.useRealTimers());
    await voidIt(desk, firstId(advance));
    await desk.pay(tender("card", 600));
    expect(await declared(desk)).toEqual(["advance 600", "final 400", "credit 600", "advance 600"]);
  });
});

describe("refunds and voids", () => {
  test("a refund is taken from the oldest receipt first, and from rounded cash last", async () => {
    const desk = await openCashDesk(1998, ROUNDING);
    const { written } = await desk.pay(tender("card", 1000), tender("bank_transfer", 500), tender("cash", 495, 3));
    const payments = written.map((one) => (one.cashRounding ? { ...one, paidAt: "2020-01-01T00:00:00.000Z" } : one));
    const split = proposeRefundSplit(1200.7, payments.toReversed());
    expect(split.map(({ method, take }) => `${method} ${take}`)).toEqual(["card 1000", "bank_transfer 200", "cash 0"]);
    expect(splitFits(split, 1200)).toBe(true);
    expect(splitFits(proposeRefundSplit(2500, payments), 2500)).toBe(false);
  });

  test("each refund credits its share of the visit, and a refunded receipt is voided only after its refund", async () => {
    const desk = await openCashDesk(1000);
    const [card = "", cash = ""] = (await desk.pay(tender("card", 500), tender("cash", 500))).written.map(
      ({ id }) => id,
    );
    await expect(refund(desk, [card, 300], [card, 300])).rejects.toMatchObject(refused("max"));
    const refunds = await refund(desk, [card, 300], [cash, 500]);
    await expect(refund(desk, [cash, 1])).rejects.toMatchObject(refused("refundable"));
    await expect(refund(desk, [firstId(refunds), 1])).rejects.toMatchObject(refused("refundable"));
    expect(await desk.ledger()).toMatchObject({ amountPaid: 200, order: { paymentStatus: "partially_paid" } });

    await expect(voidIt(desk, card)).rejects.toMatchObject(refused("referenced"));
    await voidIt(desk, firstId(refunds));
    await expect(voidIt(desk, card, " ")).rejects.toMatchObject({ params: { field: "reason" } });
    await voidIt(desk, card);
    await expect(voidIt(desk, card)).rejects.toMatchObject(refused("frozen"));

    expect(await desk.database.payments.get(card)).toMatchObject({ cancellationReason: "mis-keyed", version: 2 });
    expect((await desk.ledger()).order.paymentStatus).toBe("unpaid");
    expect(await declared(desk)).toEqual([
      "advance 1000",
      "credit 300",
      "credit 500",
      "advance 300",
      "credit 200",
      "credit 300",
    ]);
    expect((await desk.records()).map(({ invoiceNumber }) => invoiceNumber)).toEqual([
      "T1-0001",
      "T1-0003",
      "T1-0004",
      "T1-0003-V",
      "T1-0001-V",
      "T1-0001-V-2",
    ]);
  });

  test("money that a return recorded cannot be voided", async () => {
    const desk = await openCashDesk(1000);
    const outcome = await desk.pay(tender("cash", 500));
    const entry = {
      id: "entry",
      returnedAt: outcome.written[0]?.paidAt ?? "",
      storeId: "store",
      quantity: 1,
      reason: "too_big",
      disposition: "restock",
      recordedById: "maryam",
      recordedByName: "Maryam",
    } as const;
    await desk.database.order_details.modify("garment", (garment) => ({ ...garment, returns: [entry] }));
    await expect(voidIt(desk, firstId(outcome))).rejects.toMatchObject(refused("return_payment"));
  });

  test("a payment for garments that left stays once the order is cancelled, since it could not be taken again", async () => {
    const desk = await openCashDesk(1000);
    const [paid, twice] = [await desk.pay(tender("cash", 600)), await desk.pay(tender("card", 400))];
    await desk.deliver();
    await desk.database.order_details.modify("garment", (one) => ({ ...one, unitAmount: money(600, "PKR") }));
    await desk.database.orders.modify("order", (order) => ({ ...order, cancelledAt: order.createdAt }));
    await voidIt(desk, firstId(twice));
    await expect(voidIt(desk, firstId(paid))).rejects.toMatchObject(refused("pays_cancelled_order"));
    await expect(refund(desk, [firstId(paid), 1])).rejects.toMatchObject(refused("pays_cancelled_order"));
    expect(await desk.ledger()).toMatchObject({ balanceDue: 0, moneyReceived: 600 });
  });
});
