import { expect, test, vi } from "vitest";
import type { OrderDetailStatus } from "#shared/constants/garment-statuses.ts";
import { handOverGarments, handOverWithPayment } from "#ui/db/shelves/hand-over.ts";
import { openCashDesk, tender } from "#ui/db/testing/cash-desk.ts";
import { refuseWrites } from "#ui/db/testing/refused-writes.ts";

/** An order of two garments at 1000 each, at a branch that declares to the FBR. */
async function openOrder(secondStatus: OrderDetailStatus = "ready_for_delivery") {
  const desk = await openCashDesk(1000);
  const { database, context } = desk;
  const first = await database.order_details.modify("garment", (garment) => ({ ...garment, shelfId: "bin" }));
  const detailNumber = first.detailNumber + 1;
  await database.order_details.insert({ ...first, id: "second", detailNumber, status: secondStatus });
  return {
    ...desk,
    handOver: (...ids: string[]) => handOverGarments(database, ids, context),
    payAndHandOver: (ids: string[], ...rows: ReturnType<typeof tender>[]) =>
      handOverWithPayment(database, "order", ids, rows, context),
    statuses: async () => (await database.order_details.getMany(["garment", "second"])).map(({ status }) => status),
    kinds: async () => (await desk.records()).map(({ kind }) => kind),
  };
}

const BOTH = ["garment", "second"];

test("a payment at the first hand-over is an advance, and one at the last is declared by the final invoice", async () => {
  const { database, payAndHandOver, handOver, kinds } = await openOrder();
  const first = await payAndHandOver(["garment"], tender("cash", 1000));
  expect(first.report).toMatchObject({ delivered: ["garment"], visitFolded: false, finalFailed: false });
  expect(await database.order_details.get("garment")).toMatchObject({ deliveredAt: expect.any(String) });
  expect(await database.order_details.get("garment")).not.toHaveProperty("shelfId");

  const last = await payAndHandOver(BOTH, tender("card", 1000));
  expect(last.report).toMatchObject({ delivered: ["second"], alreadyGone: ["garment"], visitFolded: true });
  expect(await handOver(...BOTH)).toMatchObject({ delivered: [], alreadyGone: BOTH });
  expect(await kinds()).toEqual(["advance", "final"]);
});

test.each([1, 2, 3, 4])(
  "a power cut after write %i leaves either all of payment, hand-over and final invoice, or none",
  async (writes) => {
    const { database, payAndHandOver, kinds, statuses, ledger } = await openOrder();
    const write = database.write.bind(database);
    const spy = vi.spyOn(database, "write").mockRejectedValue(new Error("The power is gone."));
    for (let count = 0; count < writes; count++) spy.mockImplementationOnce(write);
    await payAndHandOver(BOTH, tender("cash", 2000));
    expect([(await ledger()).amountPaid, await statuses(), await kinds()]).toBeOneOf([
      [0, ["ready_for_delivery", "ready_for_delivery"], []],
      [2000, ["delivered", "delivered"], ["final"]],
    ]);
  },
);

test("the hand-over and the final invoice are written together, so a power cut cannot separate them", async () => {
  const { database, handOver, kinds, statuses } = await openOrder();
  const write = database.write.bind(database);
  vi.spyOn(database, "write").mockImplementationOnce(write).mockRejectedValue(new Error("The power is gone."));
  await handOver(...BOTH);
  expect([await statuses(), await kinds()]).toEqual([["delivered", "delivered"], ["final"]]);
});

test("a tender that fails hands nothing over, and the one that was saved becomes an advance", async () => {
  const { database, payAndHandOver, kinds, statuses } = await openOrder();
  refuseWrites(database, (collection, { method }) => collection === "payments" && method === "card");
  const result = await payAndHandOver(BOTH, tender("cash", 500), tender("card", 1500));
  expect(result).toEqual({ outcome: { written: [expect.anything()], failed: [expect.anything()] } });
  expect([await statuses(), await kinds()]).toEqual([["ready_for_delivery", "ready_for_delivery"], ["advance"]]);
});

test.each([
  ["with_designer", "advance"],
  // The first garment was the last live one, so nothing else would ever write the final.
  ["cancelled", "final"],
] as const)(
  "a garment that is %s stops the hand-over; the payment stays, and is declared once",
  async (status, kind) => {
    const { payAndHandOver, kinds, statuses, ledger } = await openOrder(status);
    const { handOverFailure } = await payAndHandOver(BOTH, tender("cash", 1000));
    expect(handOverFailure).toMatchObject({ errors: [{ params: { constraint: "not_ready_for_delivery" } }] });
    expect([await statuses(), await kinds()]).toEqual([["delivered", status], [kind]]);
    expect((await ledger()).amountPaid).toBe(1000);
  },
);

test.each([
  [500, true],
  [2000, false],
])(
  "when the final invoice fails, a payment of %i becomes an advance, and an undeclared rest is reported",
  async (paid, finalFailed) => {
    const { database, payAndHandOver, kinds, statuses } = await openOrder();
    refuseWrites(database, (collection, { kind }) => collection === "fiscal_invoices" && kind === "final");
    const { report } = await payAndHandOver(BOTH, tender("cash", paid));
    expect(report).toMatchObject({ visitFolded: false, finalFailed });
    expect([await statuses(), await kinds()]).toEqual([["delivered", "delivered"], ["advance"]]);
  },
);

test.each([
  [500, true],
  [2000, false],
])(
  "a till without a POS id hands over an order with %i paid, and reports a missing final invoice only when one is due",
  async (paid, isDue) => {
    const { database, context, pay, handOver } = await openOrder();
    await pay(tender("cash", paid));
    await database.devices.modify(context.deviceId ?? "", ({ fbrPosId: _fbrPosId, ...device }) => device);
    expect((await handOver("garment")).finalFailed).toBe(false);
    expect((await handOver("second")).finalFailed).toBe(isDue);
  },
);
