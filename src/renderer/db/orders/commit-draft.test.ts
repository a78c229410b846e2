/*
 * Exercises the whole path from a draft to a stored order against a test till. Drafts are built
 * with the same writers the till uses, taken through `counter.take` or `commitDraft`, and then the
 * collections are read back. The groups cover successful orders, refusals that must leave no
 * trace, store failures with their retries and undo, and drafts that turn up again after their
 * order exists. Every test starts with a new counter and 3 of silk, and the expected stock figures
 * are worked out from that.
 */
import { firstValueFrom } from "rxjs";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { DraftGarment } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";
import { money } from "#shared/utils/money.ts";
import { setGarmentCloth } from "#ui/db/orders/amend-garment.ts";
import { type CommitContext, commitDraft, prepareDraftForCommit } from "#ui/db/orders/commit-draft.ts";
import { ORDER_CREATION_FAILED_REASON } from "#ui/db/orders/create-order-plan.ts";
import { setDraftCloth, setDraftClothOverride } from "#ui/db/orders/draft-cloth.ts";
import { addDraftGarment, updateGarment } from "#ui/db/orders/draft-garments.ts";
import { addGoods, setGoodsOverride } from "#ui/db/orders/draft-goods.ts";
import { patchDraft, readDraft, setDraftTrialDate, updateDraftHeader } from "#ui/db/orders/drafts.ts";
import { readGarments } from "#ui/db/orders/order-view.ts";
import { noteRestore } from "#ui/db/replication/pull-state.ts";
import { onHandHere } from "#ui/db/stock/on-hand.ts";
import { goodsSalesToReverse, goodsStockNote$ } from "#ui/db/stock/order-stock.ts";
import type { DraftDesignCapturer } from "#ui/db/tappe/design-capture.ts";
import { openTestCounter, SHIRT, type TestCounter } from "#ui/db/testing/counter.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { finishFirstPull } from "#ui/db/testing/first-pull.ts";
import { refuseWrites } from "#ui/db/testing/refused-writes.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/**
 * The approval covers a stated quantity. An approval of 3.5 lets a line of 3.5 through, but not a
 * total demand of 4, as the tests below show.
 */
const approval = (quantity: number) =>
  ({ approvedById: "manager", approvedByName: "Reza", reason: "count_wrong", quantity }) as const;
/**
 * Needed by the tests that store or check a trial date. Under the counter's default context a
 * trial date on the draft is dropped.
 */
const WITH_TRIALS = { businessLineWorkflow: { mens: { offersTrial: true } } } as Partial<CommitContext>;

/**
 * Replaced before each test, so the helpers below must read these variables when they are called
 * and not keep an earlier value.
 */
let counter: TestCounter;
let database: TillDatabase;
beforeEach(async () => {
  counter = await openTestCounter();
  ({ database } = counter);
  await counter.stock("silk", 3);
});
// Some tests leave their spies in place, so they are taken down here before the next test begins.
afterEach(() => vi.restoreAllMocks());

const onHand = (variantId: string) => onHandHere(database, { ...counter.context, variantId });
/**
 * Cancelled orders are included and the lowest number comes first, so an undone order precedes the
 * one that replaced it.
 */
const orders = () => database.orders.find({ index: ["clientOrderId"], sort: { orderNumber: "asc" } }).exec();
/**
 * Gives `undefined` if the device document is missing, which the check for an unused number below
 * does not accept as 0.
 */
const lastNumber = async () => (await database.devices.get("T1"))?.lastIssuedOrderNumber;

/**
 * Returns the id of the draft line, which is also the id of the stored garment once the order is
 * taken.
 */
async function shirtOfSilk(draftId: string, quantity: number): Promise<string> {
  const line = await addDraftGarment(database, draftId, "normal", SHIRT);
  await setDraftCloth(database, draftId, line, { kind: "stock", variantId: "silk", quantity });
  return line;
}

describe("committing a draft", () => {
  test("an order of garments stores its prices, dates, provenance and cloth, and its draft is removed", async () => {
    const id = await counter.draftFor("mens");
    const rush = await addDraftGarment(database, id, "rush", SHIRT);
    await updateGarment(database, id, rush, (line) => ({ ...line, quantity: 2, sourceProfileId: "father", notes: "" }));
    await setDraftCloth(database, id, rush, { kind: "own", note: "on the bias" });
    await shirtOfSilk(id, 2.5);
    await updateDraftHeader(database, id, { discountAmount: 100, promisedDeliveryDate: "2099-05-20" });
    await setDraftTrialDate(database, id, "2099-05-18");
    // Read before the take, because a committed draft is removed and its reserved ids could no
    // longer be looked up.
    const { orderId, trackingToken, executionId } = await readDraft(database, id);

    expect(await counter.take(id, WITH_TRIALS)).toEqual({
      kind: "committed",
      orderId,
      orderNumber: 1,
      deviceCode: "T1",
      payments: { written: [], failed: [] },
    });
    expect(await orders()).toMatchObject([
      {
        id: orderId,
        trackingToken,
        customerName: "Omid",
        paymentStatus: "unpaid",
        discount: money(100, "IRT"),
        promisedDeliveryDate: "2099-05-20",
      },
    ]);
    // The rush line was added first, so it becomes garment 1 at 1500 a piece; the ordinary shirt
    // follows as garment 2 at 1000.
    const [first, second] = await readGarments(database, { id: orderId });
    expect(first).toMatchObject({
      id: rush,
      status: "pending",
      quantity: 2,
      unitAmount: money(1500, "IRT"),
      sourceProfileId: "father",
      trialDate: "2099-05-18",
      cloth: { kind: "own", note: "on the bias" },
    });
    // Empty notes are stored as no notes, and the promised day is kept on the order without being
    // repeated on the garment.
    expect([first?.notes, first?.promisedDeliveryDate]).toEqual([undefined, undefined]);
    expect(second).toMatchObject({ detailNumber: 2, unitAmount: money(1000, "IRT"), cloth: { quantity: 2.5 } });
    // A garment without a sale id would look up an empty key, find nothing and fail the match. The
    // reference joins device code T1 with order number 1, padded to four digits.
    expect(await database.stock_movements.get(second?.cloth?.saleMovementId ?? "")).toMatchObject({
      reason: "sale",
      sourceId: second?.id,
      referenceNumber: "T1-0001",
    });
    expect(await onHand("silk")).toBe(0.5);
    expect(await database.order_drafts.get(id)).toBeUndefined();
    // Only garment 2 has a sale step. Garment 1 is made from the customer's own cloth, which moves
    // no stock.
    expect(await database.saga_executions.get(executionId)).toMatchObject({
      state: "completed",
      completedStepIds: ["create-order", "create-garment-1", "create-garment-2", "sell-cloth-2"],
    });
  });

  // One shirt at 1000 less a discount of 1000 leaves 0 to pay, so the status is paid although no
  // payment was written.
  test("an order that costs nothing is stored as paid", async () => {
    const id = await counter.draftFor("mens");
    await addDraftGarment(database, id, "normal", SHIRT);
    await updateDraftHeader(database, id, { discountAmount: 1000 });
    await counter.take(id);
    expect(await orders()).toMatchObject([{ paymentStatus: "paid" }]);
  });

  // Selling 3.5 of silk with 3 on hand takes the stock to -0.5, which is why the line needs an
  // approval and the note reports `belowZero`. The thread has no stock either, but it is untracked
  // and needs none.
  test("an order of goods is delivered at once, has no promised day, and names who approved it", async () => {
    await counter.stock("thread", 0, {}, { tracked: false });
    const id = await counter.draftFor("retail");
    const { orderDetailId } = await addGoods(database, id, { variantId: "silk", quantity: 3.5 });
    await addGoods(database, id, { variantId: "thread", quantity: 1 });
    await setGoodsOverride(database, id, orderDetailId, approval(3.5));
    await updateDraftHeader(database, id, { promisedDeliveryDate: "2099-05-20" });
    const { orderId } = await readDraft(database, id);

    await counter.take(id);
    expect((await orders())[0]).not.toHaveProperty("promisedDeliveryDate");
    expect(await readGarments(database, { id: orderId })).toMatchObject([
      { status: "delivered", quantity: 1, unitAmount: money(700, "IRT"), appliedAttributes: [] },
      { status: "delivered", goodsLine: { tracked: false } },
    ]);
    expect(await firstValueFrom(goodsStockNote$(database, orderId))).toMatchObject({
      lines: [{ state: "sold", approvedByName: "Reza" }, { state: "untracked" }],
      belowZero: true,
      unsent: true,
    });
  });

  // The trial is two days after the promised day, which would be refused if the line offered
  // trials. Here the date is dropped instead, and the rush line falls back to the normal price of
  // 1000.
  test("a line that offers no rush price and no trial stores neither", async () => {
    const id = await counter.draftFor("mens");
    await addDraftGarment(database, id, "rush", SHIRT);
    await updateDraftHeader(database, id, { promisedDeliveryDate: "2099-05-10" });
    await setDraftTrialDate(database, id, "2099-05-12");
    const { orderId } = await readDraft(database, id);
    await counter.take(id, {
      businessLineWorkflow: { mens: { supportsRushPricing: false } },
    } as Partial<CommitContext>);
    const [garment] = await readGarments(database, { id: orderId });
    expect([garment?.pricingTier, garment?.unitAmount.amount, garment?.trialDate]).toEqual(["normal", 1000, undefined]);
  });

  // A user without a name can still take the order, but no design is stored for it.
  test.each([
    ["Maryam", 1],
    ["", 0],
  ])("an order taken by a user named %j stores %i design", async (name, count) => {
    const id = await counter.draftFor("mens");
    const line = await addDraftGarment(database, id, "normal", SHIRT);
    // Carries a revision and a cause that do not fit a new order. The stored design must show
    // revision 1 and cause "order", so the commit has to set these itself.
    const stray = documentFor("garment_designs", { id: "stray", designRevision: 7, cause: "amend" });
    const actor = { ...counter.context.actor, name };
    const outcome = await counter.take(id, { actor, captureDesigns: async () => new Map([[line, stray]]) });
    expect(outcome.kind).toBe("committed");
    const design = { orderDetailId: line, brandId: "brand", designRevision: 1, cause: "order", createdByName: name };
    // Matching against an array also compares its length, so a count of 0 requires the collection
    // to be empty.
    expect(await database.garment_designs.find().exec()).toMatchObject(Array.from({ length: count }, () => design));
  });

  // After 2 of the 3 are sold, 1 is on hand. Changing the cloth first returns the 2, so up to 3
  // can be cut: 3.5 is blocked and 3 is saved.
  test("when its cloth is lengthened later, the length that was already sold counts as available", async () => {
    const id = await counter.draftFor("mens");
    const shirt = await shirtOfSilk(id, 2);
    const { garments, orderId } = await readDraft(database, id);
    await counter.take(id);
    const order = { ...counter.context, deviceCode: "T1", orderNumber: 1 };
    const puttingBack = await goodsSalesToReverse(database, order, await readGarments(database, { id: orderId }));
    expect(puttingBack).toMatchObject([{ saleMovementId: garments[0]?.cloth?.saleMovementId, quantity: 2 }]);

    const { storeId } = counter.context;
    const user = { role: "store_manager", active: true, storeIds: [storeId] } as const;
    const context = { ...(await counter.commitContext()), user };
    const lengthen = (quantity: number) =>
      setGarmentCloth(database, shirt, { kind: "stock", variantId: "silk", quantity }, context);
    // A blocked change must leave the first sale as it was, or the next call could no longer count
    // its 2 as available.
    expect(await lengthen(3.5)).toMatchObject({ issues: [{ code: "out_of_stock_blocked" }] });
    expect(await lengthen(3)).toEqual({ kind: "saved" });
  });
});

describe("nothing is written and no number is used up", () => {
  // Runs after each test in this group, so the tests need to check only the refusal itself. It
  // fails if an order exists or the device's last number is anything but 0.
  afterEach(async () => {
    if ((await orders()).length > 0 || (await lastNumber()) !== 0)
      throw new Error("The refusal left something behind.");
  });

  // May take orders but has no right to give discounts, so a refusal in these rows can come only
  // from the discount.
  const mayOnlyTake = {
    user: { role: "cashier", active: true, storeIds: ["store"] },
    roleConfigs: [
      documentFor("role_configs", { id: "config", role: "cashier", capabilities: ["order.create"], deletedAt: "" }),
    ],
  } as const;
  // Applies the same changes to every garment of the draft and leaves the rest of the draft to the
  // caller.
  const withLine = (draft: OrderDraft, changes: object) => ({
    garments: draft.garments.map((line) => ({ ...line, ...changes })),
  });

  // Each row holds the expected message, a change to the draft and a change to the context. Some
  // rows also drop the customer: they pin the order of the checks, since the discount right and
  // the business line must be reported before the missing customer.
  test.each<[string, (draft: OrderDraft) => Partial<OrderDraft>, Partial<CommitContext>]>([
    [
      "Taking an order requires order.create.",
      () => ({}),
      { user: { role: "cashier", active: false, storeIds: ["store"] } },
    ],
    ["Giving a discount requires order.discount.", () => ({ discountAmount: 1, customerId: undefined }), mayOnlyTake],
    [
      "Giving a discount requires order.discount.",
      (draft) => withLine(draft, { cloth: { ...draft.garments[0]?.cloth, discountAmount: 1 } }),
      mayOnlyTake,
    ],
    ["An order needs a business line.", () => ({ businessLine: undefined, customerId: undefined }), {}],
    ["An order needs a customer.", () => ({ customerId: undefined }), {}],
    ["An order must hold at least one garment.", () => ({ garments: [] }), {}],
    ["The brand no longer offers the womens line.", () => ({ businessLine: "womens" }), {}],
    [
      "Garment 1: the trial is after the day it is promised.",
      (draft) => ({ promisedDeliveryDate: "2099-05-10", ...withLine(draft, { trialDate: "2099-05-12" }) }),
      WITH_TRIALS,
    ],
    ["is more than the whole of it", () => ({ discountAmount: 1_000_000 }), {}],
    ["The discount cannot be read.", () => ({ unreadDiscount: "1.5.0" }), {}],
    ["The promised day has passed.", () => ({ promisedDeliveryDate: "2020-01-02" }), {}],
    [
      "Garment 1: the day of its trial has passed.",
      (draft) => withLine(draft, { trialDate: "2020-01-02" }),
      WITH_TRIALS,
    ],
    ["has not been paired", () => ({}), { deviceId: undefined }],
  ])("when the draft is refused: %s", async (message, change, context) => {
    const id = await counter.draftFor("mens");
    await shirtOfSilk(id, 1);
    // Applied to a draft that is otherwise ready, with one shirt and 1 of silk, so the row's own
    // change is what causes the refusal.
    await patchDraft(database, id, (draft) => ({ ...draft, ...change(draft) }));
    // A string given to `toThrow` needs to be only part of the message, so some rows state just a
    // fragment.
    await expect(counter.take(id, context)).rejects.toThrow(message);
  });

  test("when lines are blocked, and all of them are named", async () => {
    const id = await counter.draftFor("mens");
    const blank = await addDraftGarment(database, id);
    await addDraftGarment(database, id, "normal", SHIRT);
    // The two silk lines ask for 2 each, 4 together against 3 in stock. The approval of 3.5 on the
    // first does not cover 4, so both lines are refused.
    const first = await shirtOfSilk(id, 2);
    await shirtOfSilk(id, 2);
    await setDraftClothOverride(database, id, first, approval(3.5));
    await counter.stock("cap", 9);
    await addGoods(database, id, { variantId: "cap", quantity: 1 });

    const short = { issues: [], clothIssues: [{ code: "out_of_stock_blocked" }] };
    expect(await counter.take(id)).toMatchObject({
      kind: "blocked",
      refusals: [
        { garmentId: blank, detailNumber: 1, issues: [{ code: "required_selection_missing" }] },
        { detailNumber: 3, ...short },
        { detailNumber: 4, ...short },
        { detailNumber: 5, goodsIssues: [{ code: "not_retail" }] },
      ],
    });
  });

  // Each change happens after the drafts are complete, so the commit must check the lines again.
  // In the last row, 2.5 of the 3 are written off as damaged, and the remaining 0.5 is less than
  // the 1 each draft wants.
  test.each<[string, () => Promise<unknown>]>([
    ["inventory_off", () => database.brands.modify("brand", (brand) => ({ ...brand, inventoryEnabled: false }))],
    ["not_on_sale", () => database.products.modify("silk", (silk) => ({ ...silk, deletedAt: silk.createdAt }))],
    ["not_on_sale", () => database.products.modify("silk", (silk) => ({ ...silk, status: "archived" }))],
    [
      "needs_connection",
      () => database.products.modify("silk", (silk) => ({ ...silk, externalRefs: { shopifyGid: "gid://1" } })),
    ],
    ["out_of_stock_blocked", () => counter.move("silk", { reason: "damaged", quantity: 2.5 })],
  ])("when goods or cloth are blocked with %s at the last moment", async (code, happen) => {
    const [sale, tailoring] = [await counter.draftFor("retail"), await counter.draftFor("mens")];
    await addGoods(database, sale, { variantId: "silk", quantity: 1 });
    await shirtOfSilk(tailoring, 1);
    // Stock is read once before the change. A commit that relied on a figure remembered from this
    // read would let the lines through.
    await onHand("silk");
    await happen();
    // The blocked sale takes nothing from stock, so the tailoring draft meets the same conditions
    // afterwards.
    expect(await counter.take(sale)).toMatchObject({ refusals: [{ goodsIssues: [{ code }] }] });
    expect(await counter.take(tailoring)).toMatchObject({ refusals: [{ clothIssues: [{ code }] }] });
  });
});

test("the order, its payments and the end of its draft are one transaction", async () => {
  const id = await counter.draftFor("mens");
  await shirtOfSilk(id, 1);
  const transactions = new Map<string, number | undefined>();
  // Records the order value of the change seen in each collection. Three collections with one
  // distinct value mean that they were written together.
  for (const name of ["orders", "payments", "order_drafts"] as const) {
    database.feed.subscribe(name, ([change]) => transactions.set(name, change?.order));
  }
  const tenders = [{ clientPaymentId: "p", method: "cash", amount: 500 }] as const;
  const outcome = await commitDraft(database, await readDraft(database, id), await counter.commitContext(), tenders);
  expect(outcome).toMatchObject({ kind: "committed", payments: { written: [{ amount: money(500, "IRT") }] } });
  expect([transactions.size, new Set(transactions.values()).size]).toEqual([3, 1]);
  // 500 of the shirt's 1000 is paid with the order, so the status already reflects the payment
  // from the same transaction.
  expect(await orders()).toMatchObject([{ paymentStatus: "partially_paid" }]);
});

describe("when the store fails", () => {
  let id: string;
  // The two shirts use 1 and 1.5 of the 3, so a completed order leaves 0.5 and an undone one gives
  // back the full 3.
  beforeEach(async () => {
    id = await counter.draftFor("mens");
    await shirtOfSilk(id, 1);
    await shirtOfSilk(id, 1.5);
  });
  // Picks out the sale by its length of 1.5. It comes after the first sale, so a failure here
  // leaves earlier writes that must be retried past or undone.
  const isSecondSale = (collection: string, document: Readonly<Record<string, unknown>>) =>
    collection === "stock_movements" && document["quantity"] === 1.5;

  test("after a single failure the order is still taken", async () => {
    let failures = 1;
    // The counter goes down only when the write is the second sale, because `&&` skips it
    // otherwise. The first such write fails and the next one passes.
    refuseWrites(database, (...write) => isSecondSale(...write) && failures-- > 0);
    expect(await counter.take(id)).toMatchObject({ kind: "committed", orderNumber: 1 });
    expect([await onHand("silk"), await database.order_drafts.get(id)]).toEqual([0.5, undefined]);
  });

  test("if every write of the order fails, nothing is left that would block the next attempt", async () => {
    let isDiskFull = false;
    // From the first write to `orders` onwards the flag stays set, so every later write fails as
    // well, including any that would record or undo the attempt.
    const failing = refuseWrites(database, (collection) => (isDiskFull ||= collection === "orders"));
    await expect(counter.take(id)).rejects.toThrow("The disk said no.");
    failing.mockRestore();
    expect(await counter.take(id)).toMatchObject({ kind: "committed" });
    expect([(await orders()).length, await onHand("silk")]).toEqual([1, 0.5]);
  });

  test("after one failure and a failed removal of the draft, the order is reported as taken, unpaid, and is not taken again", async () => {
    let failures = 1;
    refuseWrites(database, (...write) => isSecondSale(...write) && failures-- > 0);
    // Bound before the spy is installed. The replacement can then pass other writes on without
    // calling itself.
    const write = database.write.bind(database);
    const failing = vi
      .spyOn(database, "write")
      .mockImplementation((names, steps) =>
        names.join().startsWith("order_drafts") ? Promise.reject(new Error("The disk is full.")) : write(names, steps),
      );
    expect(await counter.take(id)).toMatchObject({ kind: "committed", orderNumber: 1 });
    failing.mockRestore();
    // The draft is still there, but its order exists. Taking it again must report number 1 instead
    // of issuing number 2.
    expect(await counter.take(id)).toMatchObject({ kind: "already_taken", orderNumber: 1 });
  });

  test("the next attempt freezes the design that was chosen for the garment", async () => {
    const [first] = (await readDraft(database, id)).garments;
    const pick = (garment: DraftGarment) => ({ ...garment, designSetId: "lotus" });
    await updateGarment(database, id, first?.orderDetailId ?? "", pick);
    const chosen: (string | undefined)[][] = [];
    // Notes the design choice of every garment at each attempt and returns an empty map, so no
    // design is stored by this test.
    async function captureDesigns({ garments }: Parameters<DraftDesignCapturer>[0]) {
      chosen.push(garments.map(({ designSetId }) => designSetId));
      return new Map();
    }
    const failing = refuseWrites(database, isSecondSale);
    expect(await counter.take(id, { captureDesigns })).toMatchObject({ kind: "rolled_back" });
    failing.mockRestore();
    expect(await counter.take(id, { captureDesigns })).toMatchObject({ kind: "committed" });
    // The second attempt works with renewed ids, yet the choice made for the first garment must
    // still be on the draft.
    expect(chosen).toEqual([
      ["lotus", undefined],
      ["lotus", undefined],
    ]);
  });

  test("after a permanent failure the order is undone, and the next attempt is a new order with its own sales", async () => {
    const failing = refuseWrites(database, isSecondSale);
    expect(await counter.take(id)).toEqual({ kind: "rolled_back", failureReason: "The disk said no." });
    // After the rollback the draft still names the undone order. The ids are not replaced until
    // the draft is next prepared for a commit.
    const spent = await readDraft(database, id);
    expect(await readGarments(database, { id: spent.orderId })).toMatchObject(
      [0, 1].map(() => ({ status: "cancelled" })),
    );
    // The first sale of 1 was written and then cancelled, and the second never got in, so the
    // stock is back at 3.
    expect(await onHand("silk")).toBe(3);

    failing.mockRestore();
    // Passing the spent draft straight to `commitDraft` is a conflict, because its ids belong to
    // the undone order. `counter.take` with the same draft succeeds below.
    await expect(commitDraft(database, spent, await counter.commitContext())).rejects.toMatchObject({
      code: "STATE_CONFLICT",
    });
    expect(await counter.take(id)).toMatchObject({ kind: "committed" });
    expect((await orders()).map((order) => order.cancellationReason)).toEqual([
      ORDER_CREATION_FAILED_REASON,
      undefined,
    ]);
    expect(await onHand("silk")).toBe(0.5);
  });

  test("a draft whose order was undone is taken as a new order, even if a restore has lost its run", async () => {
    const failing = refuseWrites(database, isSecondSale);
    const { executionId } = await readDraft(database, id);
    await counter.take(id);
    failing.mockRestore();
    // Without the run, only the cancelled order is left to show that the first attempt was undone.
    await database.saga_executions.remove(executionId);
    expect(await counter.take(id)).toMatchObject({ kind: "committed" });
    expect([(await orders()).length, await onHand("silk")]).toEqual([2, 0.5]);
  });

  test("if the undo fails too, the run needs attention and the draft stays", async () => {
    // The second sale fails and starts the undo; the movement that would cancel the first sale is
    // then refused too, so the undo cannot finish.
    refuseWrites(database, (...write) => isSecondSale(...write) || write[1]["reason"] === "sale_cancelled");
    const { executionId } = await readDraft(database, id);
    expect(await counter.take(id)).toEqual({ kind: "needs_attention", executionId });
    // Even then the draft can be prepared again, and it receives new ids instead of staying tied
    // to the failed run.
    expect(await prepareDraftForCommit(database, await readDraft(database, id))).toEqual({ kind: "renewed" });
  });
});

describe("no order is written twice", () => {
  // A copy from before the take. Tests insert it again later to imitate a draft that survived its
  // order or came back with a backup.
  let draft: OrderDraft;
  beforeEach(async () => {
    const id = await counter.draftFor("mens");
    await shirtOfSilk(id, 1);
    draft = await readDraft(database, id);
  });

  test("by two confirmations at the same moment", async () => {
    // `allSettled` waits for both attempts, even if one is rejected. Exactly one may succeed, so
    // one order exists and 3 - 1 = 2 of silk remains.
    const attempts = await Promise.allSettled([counter.take(draft.id), counter.take(draft.id)]);
    const taken = attempts.flatMap((attempt) => (attempt.status === "fulfilled" ? [attempt.value] : []));
    expect(taken).toMatchObject((await orders()).map(({ orderNumber }) => ({ kind: "committed", orderNumber })));
    expect([taken.length, await onHand("silk")]).toEqual([1, 2]);
  });

  test.each([
    ["outlived its order", false],
    ["a restored backup has brought back without its run", true],
  ])("by a draft that %s", async (_, isRestored) => {
    await counter.take(draft.id);
    await database.order_drafts.insert(draft);
    // With the run gone as well, the stored order is what must show that this draft was already
    // taken.
    if (isRestored) await database.saga_executions.remove(draft.executionId);
    const order = { orderId: draft.orderId, orderNumber: 1, deviceCode: "T1" };
    expect(await counter.take(draft.id)).toEqual({ kind: "already_taken", ...order });
    // No second number is issued, and the leftover draft is removed on this occasion.
    expect([await lastNumber(), await database.order_drafts.get(draft.id)]).toEqual([1, undefined]);
  });

  describe("but a draft that a restore has brought back in an earlier state", () => {
    beforeEach(async () => {
      await counter.take(draft.id);
      await database.saga_executions.remove(draft.executionId);
    });
    // The last two entries of a row act as flags: any text switches them on, and the text itself
    // is not used. In each row the draft no longer matches order 1, so it must become order 2.
    test.each<[string, Partial<OrderDraft>, "adds a garment"?, "garments are arriving"?]>([
      ["empty", { garments: [] }, "adds a garment"],
      ["empty, while garments are still arriving", { garments: [] }, "adds a garment", "garments are arriving"],
      ["with its garment, to which another is added", {}, "adds a garment"],
      ["with its garment, for another customer", { customerId: "another" }],
    ])("%s, takes a new order", async (_, earlier, adds, arriving) => {
      // Left out in the row where garments are still arriving, so that the decision is also tested
      // before the first pull is complete.
      if (!arriving) await finishFirstPull(database, draft);
      await database.order_drafts.insert({ ...draft, ...earlier });
      // Inserted for every row, although only the last one refers to this customer.
      await database.customers.insert(documentFor("customers", { id: "another", deletedAt: "" }));
      if (adds) await shirtOfSilk(draft.id, 1);
      expect(await counter.take(draft.id)).toMatchObject({ kind: "committed", orderNumber: 2 });
      expect(await orders()).toHaveLength(2);
    });

    test("is not taken again if nobody has touched it, although its garments have not arrived yet", async () => {
      // The draft is one second older than the one that was taken but has the same content. With
      // its garment missing from the store, the order must still be recognised as its own.
      const earlier = new Date(Date.parse(draft.updatedAt) - 1000).toISOString();
      await database.order_drafts.insert({ ...draft, updatedAt: earlier });
      await database.order_details.remove(draft.garments[0]?.orderDetailId ?? "");
      expect(await counter.take(draft.id)).toMatchObject({ kind: "already_taken", orderNumber: 1 });
    });
  });

  test.each([
    ["that a restore has copied shares no id with what another copy makes of it", true],
    ["that was begun after a restore keeps its ids, so that a later restore recognises its order", false],
  ])("an order from a draft %s", async (_, isCopied) => {
    // The position of the restore is what differs. A copied draft is already in the store when the
    // restore is noted; the other is removed first and inserted only afterwards.
    if (!isCopied) await database.order_drafts.remove(draft.id);
    await noteRestore(database, draft.createdAt);
    if (!isCopied) await database.order_drafts.insert(draft);
    await finishFirstPull(database, draft);
    expect(await counter.take(draft.id)).toMatchObject({ kind: "committed" });
    const { garments, orderId, clientOrderId, executionId, trackingToken } = draft;
    const [{ orderDetailId, clientOrderDetailId, cloth }] = garments as [DraftGarment];
    const { saleMovementId } = cloth as { readonly saleMovementId: string };
    // Everything the commit wrote is joined into one text, so a reserved id is found wherever it
    // was stored, in any field or collection.
    const written = JSON.stringify([
      await orders(),
      await database.order_details.find({ index: ["orderId", "detailNumber"] }).exec(),
      await database.stock_movements.find().exec(),
      await database.saga_executions.find().exec(),
    ]);
    const reserved = [
      orderId,
      clientOrderId,
      executionId,
      trackingToken,
      orderDetailId,
      clientOrderDetailId,
      saleMovementId,
    ];
    // The result is all or nothing: a copied draft must have none of its seven reserved ids in the
    // written documents, and a draft begun after the restore must have all seven.
    expect(reserved.map((id) => written.includes(id))).toEqual(reserved.map(() => !isCopied));
  });

  test.each(["pending", "executing", "compensating"] as const)("while its run is %s", async (state) => {
    // Puts a run in an unfinished state under the draft's execution id, as if another attempt were
    // still under way.
    await database.saga_executions.insert(documentFor("saga_executions", { id: draft.executionId, state }));
    await expect(counter.take(draft.id)).rejects.toThrow("This order is still being saved.");
    // The refusal must not renew the ids or touch the draft in any other way, because the
    // unfinished run still belongs to it.
    expect(await readDraft(database, draft.id)).toEqual(draft);
  });
});
