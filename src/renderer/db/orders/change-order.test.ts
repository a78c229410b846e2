/*
 * Exercises changes to an order against a test database: amending, adding and cancelling garments,
 * choosing cloth, storing drawings and editing the order's terms. Most tests open an order of
 * shirts with `openOrder`, push it into a state with direct writes, call the real writers and then
 * compare totals, stock and stored fields. Tests with payments and hand-overs start from a cash
 * desk instead. Refusals are compared by their constraint, and power cuts are imitated by making
 * `database.write` fail after its first call. The expected figures rest on a shirt at 1000, silk
 * at 200 a metre and 10 m in stock, so changing a fixture changes many of them.
 */
import { firstValueFrom } from "rxjs";
import { describe, expect, test, vi } from "vitest";
import { headerEditsOf, recordOfGarment } from "#shared/business/orders/amendments.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { toAppError } from "#shared/errors.ts";
import { money } from "#shared/utils/money.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import { newId } from "#ui/db/ids.ts";
import {
  addGarment,
  amendGarment,
  type GarmentContext,
  type GarmentEdit,
  redrawGarment,
  setGarmentCloth,
} from "#ui/db/orders/amend-garment.ts";
import { amendOrderHeader } from "#ui/db/orders/amend-terms.ts";
import { cancelGarment, cancelOrder } from "#ui/db/orders/cancel.ts";
import { changeBy, runOrderChange } from "#ui/db/orders/change-order.ts";
import { planCancelOrder } from "#ui/db/orders/change-plans.ts";
import type { ClothChoice } from "#ui/db/orders/draft-cloth.ts";
import { addGoods } from "#ui/db/orders/draft-goods.ts";
import { readOrderView } from "#ui/db/orders/order-view.ts";
import { recordRefunds } from "#ui/db/payments/refunds.ts";
import { onHandByVariant$ } from "#ui/db/stock/on-hand.ts";
import { goodsSalesToReverse } from "#ui/db/stock/order-stock.ts";
import type { GarmentDesignCapturer } from "#ui/db/tappe/design-capture.ts";
import { openCashDesk, tender } from "#ui/db/testing/cash-desk.ts";
import { openTestCounter, SHIRT } from "#ui/db/testing/counter.ts";
import { documentFor } from "#ui/db/testing/documents.ts";

const silk = (quantity: number, discountAmount?: number): ClothChoice => ({
  kind: "stock",
  variantId: "silk",
  quantity,
  discountAmount,
});
/**
 * The chest size is the measurement that the tests vary: 100 is what an order starts with, and 104
 * marks an edit.
 */
const shirt = (chest = 100) =>
  ({ entries: [...SHIRT, { fieldId: "chest", numberValue: chest }], quantity: 1, pricingTier: "normal" }) as const;

/** The constraint of a refusal, or else its code. */
const refusalOf = (write: Promise<unknown>) =>
  write.then(
    () => "not refused",
    (error: unknown) => toAppError(error).primary.params["constraint"] ?? toAppError(error).code,
  );

/** An order of shirts at 1000 each, one for each given cloth, and 10 m of silk at 200 before they were cut. */
async function openOrder(...cloths: (ClothChoice | undefined)[]) {
  // An `undefined` cloth gives a shirt without cloth, while no arguments at all give an order
  // without garments, whose `first` and `second` are then empty strings.
  const counter = await openTestCounter();
  const { database } = counter;
  const { brandId, storeId } = counter.context;
  await counter.stock("silk", 10);
  await database.attribute_fields.insert(
    documentFor("attribute_fields", {
      brandId,
      deletedAt: "",
      active: true,
      id: "chest",
      groupId: "style",
      inputType: "NUMBER",
    }),
  );
  await database.orders.insert(documentFor("orders", { id: "order", brandId, storeId, businessLine: "mens" }));
  const context: GarmentContext = {
    ...(await counter.commitContext()),
    businessLineWorkflow: { mens: { requiresDesignerStep: true, supportsRushPricing: true } },
  };
  // Garments are added one after another, so that `first` and `second` match the order of the
  // given cloths.
  for (const cloth of cloths) await addGarment(database, "order", { ...shirt(), cloth }, newId(), context);
  const view = async () => (await readOrderView(database, "order", "IRT"))!;
  const [first = "", second = ""] = (await view()).garments.map(({ id }) => id);
  return {
    ...counter,
    context,
    first,
    second,
    view,
    garment: async (id: string) => (await database.order_details.get(id))!,
    total: async () => (await view()).totals.computedTotal.amount,
    onHand: async () => (await firstValueFrom(onHandByVariant$(database, { brandId, storeId }))).get("silk"),
    // Writes straight to the collection, past the rules of the writers, to put a garment into a
    // state that would otherwise take several steps. Prices and stock do not follow such a change.
    change: (id: string, fields: Partial<OrderDetail>) =>
      database.order_details.modify(id, (one) => ({ ...one, ...fields })),
  };
}

const TRIAL = { id: "t", at: "2026-01-01T00:00:00.000Z", byId: "m", byName: "M" };

/**
 * A user with this role and no stores lacks the capabilities that the writers ask for.
 */
const NO_ONE = { role: "hand_designer", active: true, storeIds: [] } as const;

/** The customer has one garment, and the other is still to be made. */
async function deliverOneOfTwo() {
  const desk = await openCashDesk(1000);
  const handedOver = await desk.deliver();
  // The second garment is a copy of the delivered one, so it has the same price. It needs its own
  // ids and a number that the order does not use yet.
  await desk.database.order_details.insert({
    ...handedOver,
    id: "second",
    clientOrderDetailId: "second",
    detailNumber: 900,
    status: "pending",
  });
  return desk;
}

describe("amending a garment", () => {
  test("keeps the agreed price until the tier changes, and refuses to drop a priced option", async () => {
    const { database, context, first, total } = await openOrder(undefined);
    // Replaces the price of each option in the chain while the order's stored prices stay as they
    // were, as if the price list had changed after the order was taken.
    const priced = (price: object) =>
      ({
        ...context,
        chain: { ...context.chain, options: context.chain.options.map((option) => ({ ...option, price })) },
      }) as GarmentContext;
    const dearer = priced({ normal: money(4000, "IRT"), rush: money(5000, "IRT") });
    // Two shirts at the agreed 1000 make 2000, although the list now says 4000 each.
    await amendGarment(database, first, { ...shirt(104), quantity: 2 }, dearer);
    expect(await total()).toBe(2000);
    const rush = { ...shirt(), pricingTier: "rush" } as const;
    // The order is in IRT and this list has a price in USD only, so the shirt would lose its
    // price. The edit is held back and names the option instead of dropping it.
    expect(await amendGarment(database, first, rush, priced({ normal: money(1, "USD") }))).toMatchObject({
      kind: "would_drop",
      dropped: [{ optionLabel: "Shirt" }],
    });
    expect(await amendGarment(database, first, { ...rush, entries: [] }, dearer)).toMatchObject({ kind: "blocked" });
    // Changing the tier does take today's price: one shirt at the rush price of 5000.
    await amendGarment(database, first, rush, dearer);
    expect(await total()).toBe(5000);
  });

  test("a rush garment stays rush after its line has stopped pricing rush work, until somebody changes it", async () => {
    const { database, context, first, garment, change, total } = await openOrder(undefined);
    // Only the tier is changed here; the stored price stays 1000, which is why the total further
    // down is 1000.
    await change(first, { pricingTier: "rush" });
    const rushOff = {
      ...context,
      businessLineWorkflow: { mens: { requiresDesignerStep: true, supportsRushPricing: false } },
    };
    const tierAfter = async (edit: Partial<GarmentEdit>) => {
      expect(await amendGarment(database, first, { ...shirt(104), ...edit }, rushOff)).toEqual({ kind: "saved" });
      return (await garment(first)).pricingTier;
    };
    // Asking for the tier that the garment already has is no change, so rush survives both a full
    // edit and a sizing.
    expect(await tierAfter({ pricingTier: "rush", notes: "Wide cuffs" })).toBe("rush");
    expect(await tierAfter({ pricingTier: "rush", intent: "sizing" })).toBe("rush");
    expect(await total()).toBe(1000);
    expect(await tierAfter({ pricingTier: "normal" })).toBe("normal");
    // Once the garment is normal, asking for rush is a real change. The line no longer prices rush
    // work, so the garment is saved as normal.
    expect(await tierAfter({ pricingTier: "rush" })).toBe("normal");
  });

  test("does not write back a measurement that another till has corrected", async () => {
    const { database, context, first, garment } = await openOrder(undefined);
    const opened = recordOfGarment(await garment(first));
    await amendGarment(database, first, shirt(104), context, { seen: opened });
    // The form still holds chest 100 from when it was opened, while 104 is stored by now. Saving
    // only a note from it would bring 100 back, so the write has to be refused.
    expect(
      await refusalOf(amendGarment(database, first, { ...opened, notes: "Wide cuffs" }, context, { seen: opened })),
    ).toBe("WRITE_CONFLICT");
    expect(recordOfGarment(await garment(first)).entries).toContainEqual({
      fieldId: "chest",
      numberValue: 104,
      unit: "",
    });
  });

  test("sizes are not recorded for answers that another till has changed, and that is what the refusal says", async () => {
    const { database, context, first, change, garment } = await openOrder(undefined);
    const seen = recordOfGarment(await garment(first));
    // Another till has emptied the answers after this form was opened. The conflict has to be
    // reported ahead of any complaint about the answers themselves.
    await change(first, { appliedAttributes: [] });
    const sizing = { ...shirt(104), intent: "sizing" } as const;
    expect(await refusalOf(amendGarment(database, first, sizing, context, { seen }))).toBe("WRITE_CONFLICT");
  });

  test("no change takes the total over what a receipt can hold, and an order that is over it can shrink", async () => {
    const { database, context, first, change, total } = await openOrder(undefined);
    const applied = (await database.order_details.get(first))!.appliedAttributes;
    // Raises the stored price of the shirt from 1000 to 1e9 by editing its JSON, so that
    // quantities alone can reach the limit.
    await change(first, { appliedAttributes: JSON.parse(JSON.stringify(applied).replaceAll(":1000,", ":1e9,")) });
    const order = (quantity: number) => refusalOf(amendGarment(database, first, { ...shirt(), quantity }, context));
    // 1000 shirts at 1e9 make 1e12, which still fits, and one more shirt is too much. The order
    // then stands exactly at the limit, so even one more shirt or a metre of silk is refused.
    expect([await order(1000), await order(1001)]).toEqual(["not refused", "total_too_large"]);
    expect(await refusalOf(addGarment(database, "order", shirt(), newId(), context))).toBe("total_too_large");
    expect(await refusalOf(setGarmentCloth(database, first, silk(1), context))).toBe("total_too_large");
    expect(await total()).toBe(1e12);

    // The order is now at 3e12. Going down to 2e12 is accepted although that is still over the
    // limit, because the total shrinks.
    await change(first, { quantity: 3000 });
    expect(await order(2000)).toBe("not refused");
  });

  test("the order of the answers does not count as a change by another till", async () => {
    const { database, context, first, garment } = await openOrder(undefined);
    const stored = recordOfGarment(await garment(first));
    // The same answers in reverse order must compare as equal to the stored ones, or this save
    // would end in a conflict.
    const opened = { ...stored, entries: stored.entries.toReversed() };
    expect(await amendGarment(database, first, shirt(104), context, { seen: opened })).toEqual({ kind: "saved" });
  });

  // Each row gives the garment's status, what is changed in the edit and the expected refusal. The
  // edit always brings chest 104, so the second row shows that a new measurement alone is accepted
  // while a designer has the garment. Quantity, tier and missing answers go beyond measuring, and
  // after delivery even measuring is refused.
  test.each<[OrderDetail["status"], Partial<GarmentEdit>, string]>([
    ["with_designer", {}, "not_pending"],
    ["with_designer", { intent: "sizing" }, "not refused"],
    ["with_designer", { intent: "sizing", quantity: 2 }, "sizing_only"],
    ["with_designer", { intent: "sizing", pricingTier: "rush" }, "sizing_only"],
    ["with_designer", { intent: "sizing", entries: [] }, "sizing_only"],
    ["delivered", { intent: "sizing" }, "left_the_shop"],
    ["delivered", {}, "left_the_shop"],
  ])("a garment that is %s, amended with %o, gives: %s", async (status, edit, expected) => {
    const { database, context, first, change } = await openOrder(undefined);
    await change(first, { status });
    expect(await refusalOf(amendGarment(database, first, { ...shirt(104), ...edit }, context))).toBe(expected);
  });

  // The garment's status is still pending in these cases. A cut, a trial or a designer on record
  // is enough to show that work has begun.
  test.each<Partial<OrderDetail>>([
    { cutAt: "2026-01-01T00:00:00.000Z" },
    { trials: [{ ...TRIAL, outcome: "changes", note: "x" }] },
    { designerId: "ali" },
  ])("what was begun and taken back can only be measured, and its cloth stays cut: %j", async (begun) => {
    const { database, context, first, change, onHand } = await openOrder(silk(4));
    await change(first, begun);
    expect(await refusalOf(amendGarment(database, first, { ...shirt(), quantity: 3 }, context))).toBe("not_pending");
    expect(await refusalOf(setGarmentCloth(database, first, null, context))).toBe("not_pending");
    expect(await amendGarment(database, first, { ...shirt(104), intent: "sizing" }, context)).toEqual({
      kind: "saved",
    });
    await cancelGarment(database, first, "Not wanted", context);
    // 10 m less the 4 m of this garment leaves 6 m, and cancelling does not add the 4 m back.
    expect(await onHand()).toBe(6);
  });

  test("a question that the form has gained since stops a full edit, but no measuring", async () => {
    const { database, context, first, garment } = await openOrder(undefined);
    // The new question needs at least one answer, which the stored garment cannot have. A full
    // edit checks the form as it is today, whereas measuring must not wait for that answer.
    const collar = { id: "collar", groupId: "style", inputType: "SELECT", minSelections: 1, active: true } as const;
    const fields = [...context.chain.fields, documentFor("attribute_fields", collar)];
    const today = { ...context, chain: { ...context.chain, fields } };
    expect(await amendGarment(database, first, shirt(104), today)).toMatchObject({ kind: "blocked" });
    expect(await amendGarment(database, first, { ...shirt(104), intent: "sizing" }, today)).toEqual({ kind: "saved" });
    expect(recordOfGarment(await garment(first)).entries).toContainEqual({
      fieldId: "chest",
      numberValue: 104,
      unit: "",
    });
  });

  test("stock follows when cloth is added, changed and removed, and the garment's own length counts as available", async () => {
    const { database, context, first, garment, onHand, total } = await openOrder(silk(4));
    // 4 m of silk leave 6 m in stock and add 800 to the shirt's 1000.
    expect([await onHand(), await total()]).toEqual([6, 1800]);
    const opened = await garment(first);
    // The garment may use the 6 m in stock and its own 4 m, so 10 m is the most it can have and
    // 10.5 m is blocked.
    expect(await setGarmentCloth(database, first, silk(10.5), context)).toMatchObject({ kind: "cloth_blocked" });
    await setGarmentCloth(database, first, silk(9, 100), context, { seen: opened });
    // 9 m cost 1800, less the discount of 100, which makes 2700 with the shirt. One metre is left
    // in stock.
    expect([await onHand(), await total()]).toEqual([1, 2700]);
    // `opened` still shows the 4 m from before the last change, so the choice made from it
    // conflicts with the 9 m now stored.
    expect(await refusalOf(setGarmentCloth(database, first, silk(2), context, { seen: opened }))).toBe(
      "WRITE_CONFLICT",
    );
    await setGarmentCloth(database, first, null, context);
    expect([await onHand(), await total(), (await garment(first)).cloth]).toEqual([10, 1000, undefined]);
  });

  test("cloth stays sold at its price when the shop sells it no longer, and only added cloth costs today's", async () => {
    const { database, context, first, garment, total } = await openOrder(silk(3));
    const cloth = async (...choice: Parameters<typeof silk>) => {
      const { kind } = await setGarmentCloth(database, first, silk(...choice), context);
      return [kind, await total()];
    };
    await database.product_variants.modify("silk", (one) => ({ ...one, price: money(300, "IRT") }));
    // The 3 m keep their price of 200 although silk now costs 300: 1000 + 600 - 50 = 1550.
    expect(await cloth(3, 50)).toEqual(["saved", 1550]);
    // Three metres stay at 200 and the added one costs 300: 1000 + 600 + 300 - 50 = 1850.
    expect(await cloth(4, 50)).toEqual(["saved", 1850]);
    // From here silk is deleted, the brand has no inventory settings and another sale takes 20 m,
    // more than the stock. None of this may stop the garment from keeping or shortening the cloth
    // it has.
    await database.product_variants.modify("silk", (one) => ({ ...one, deletedAt: one.updatedAt }));
    await database.brands.modify(context.brandId, (brand) => ({ ...brand, inventorySettings: undefined }));
    const sale = await database.stock_movements.get((await garment(first)).cloth?.saleMovementId ?? "");
    await database.stock_movements.insert({ ...sale!, id: "sold elsewhere", quantity: 20 });
    // Lengthening needs half a metre that the stock does not have, so it is blocked and the total
    // does not move.
    expect(await cloth(4.5)).toEqual(["cloth_blocked", 1850]);
    // The 4 m cost 900 together, which is 225 a metre. Shortened to 3 m they cost 675, so the
    // total is 1000 + 675 - 50 = 1625.
    expect(await cloth(3, 50)).toEqual(["saved", 1625]);
  });

  test("cloth that was approved beyond the stock keeps the approval until it is shortened into the stock", async () => {
    const override = { approvedById: "manager", approvedByName: "Reza", reason: "count_wrong", quantity: 12 } as const;
    const approved = (quantity: number) => ({ kind: "stock", variantId: "silk", quantity, override }) as const;
    const { database, context, first, garment } = await openOrder(approved(12));
    const approvals = [];
    // The stock is 10 m. The lengths 12 and 11 still exceed it and keep the approval, while 9 m
    // needs none, so the approver and the reason are removed even though the edit sends them
    // again.
    for (const length of [12, 11, 9]) {
      await setGarmentCloth(database, first, approved(length), context);
      const { quantity, overrideApprovedByName, overrideReason } = (await garment(first)).cloth!;
      approvals.push([quantity, overrideApprovedByName, overrideReason]);
    }
    expect(approvals).toEqual([
      [12, "Reza", "count_wrong"],
      [11, "Reza", "count_wrong"],
      [9, undefined, undefined],
    ]);
  });

  test("an added garment never gets the number of a cancelled one, and nothing can be added to a cancelled order", async () => {
    const { database, context, second, view } = await openOrder(undefined, undefined);
    await cancelGarment(database, second, "Not wanted", context);
    await addGarment(database, "order", shirt(), newId(), context);
    // The cancelled garment stays in the view with its number 2, so the added one gets 3.
    expect((await view()).garments.map(({ detailNumber }) => detailNumber)).toEqual([1, 2, 3]);
    await cancelOrder(database, "order", "Moved away", context);
    expect(await refusalOf(addGarment(database, "order", shirt(), newId(), context))).toBe("cancelled");
  });
});

describe("a garment's new drawing", () => {
  /** An order whose garments are drawn by their chest size. */
  async function openDrawnOrder(keyOf = (chest?: number) => `drawn for ${chest}`) {
    // The order is opened before `captureDesign` joins the context, so its first garment starts
    // without a drawing.
    const order = await openOrder(undefined);
    const { database, first } = order;
    // Puts the chest size into the drawing's key, so a test can tell from the key which
    // measurements were drawn.
    const captureDesign: GarmentDesignCapturer = async ({ entries }) => ({
      ...documentFor("garment_designs", { id: "" }),
      drawingKey: keyOf(entries.find(({ fieldId }) => fieldId === "chest")?.numberValue),
    });
    const context = { ...order.context, captureDesign };
    const add = (cloth?: ClothChoice) => addGarment(database, "order", { ...shirt(104), cloth }, newId(), context);
    return {
      ...order,
      context,
      changes: {
        amended: () => amendGarment(database, first, shirt(104), context),
        added: () => add(),
        "added with cloth": () => add(silk(2)),
      },
      drawings: async () => (await database.garment_designs.find().exec()).map(({ drawingKey }) => drawingKey),
      // Looks for the new chest size anywhere in the order as JSON, which covers both an amended
      // and an added garment.
      measured: async () => JSON.stringify(await order.view()).includes(":104"),
    };
  }
  const CHANGES = ["amended", "added", "added with cloth"] as const;

  test.each(CHANGES)("survives a power cut right after the garment is %s", async (change) => {
    const { database, changes, drawings } = await openDrawnOrder();
    const write = database.write.bind(database);
    // The first write goes through and later ones fail, so the drawing must not depend on a second
    // write after the garment's own.
    vi.spyOn(database, "write").mockImplementationOnce(write).mockRejectedValue(new Error("The power is gone."));
    expect(await changes[change]()).toEqual({ kind: "saved" });
    expect(await drawings()).toEqual(["drawn for 104"]);
  });

  test("is stored also when the garment and its cloth could not be written at once", async () => {
    const { database, changes, drawings } = await openDrawnOrder();
    // Only the first write fails here. The garment, its cloth and its drawing then have to be
    // stored by the writes that follow.
    vi.spyOn(database, "write").mockRejectedValueOnce(new Error("The disk was busy."));
    expect(await changes["added with cloth"]()).toEqual({ kind: "saved" });
    expect(await drawings()).toEqual(["drawn for 104"]);
  });

  test("is stored once when a garment without one is saved unchanged", async () => {
    const { database, context, first, garment, drawings } = await openDrawnOrder();
    await redrawGarment(database, await garment(first), context);
    // The second call finds the drawing that the first one stored and must not add another.
    await redrawGarment(database, await garment(first), context);
    expect(await drawings()).toEqual(["drawn for 100"]);
  });

  test.each(CHANGES)("does not stop a garment from being %s when the store refuses it", async (change) => {
    // A drawing with this key is refused by the store. The garment must still be saved with its
    // new measurement, only without a drawing.
    const { changes, drawings, measured } = await openDrawnOrder(() => "short");
    expect(await changes[change]()).toEqual({ kind: "saved" });
    expect([await drawings(), await measured()]).toEqual([[], true]);
  });
});

describe("an order's terms", () => {
  test("saving a note keeps a discount that was given meanwhile, and saving a second discount is a conflict", async () => {
    const { database, context, view } = await openOrder(undefined);
    // Passes on just the typed fields, with `seen` saying that the form was opened when the order
    // had neither a note nor a discount.
    const save = (typed: object) =>
      amendOrderHeader(database, "order", headerEditsOf({}, typed), context, { seen: {} });
    await save({ discount: 500 });
    await save({ notes: "Call first" });
    // The form saw no discount, but 500 is stored by now, so 200 would overwrite somebody's
    // change. The note above does not touch the discount and therefore passes.
    expect(await refusalOf(save({ discount: 200 }))).toBe("WRITE_CONFLICT");
    expect((await view()).order).toMatchObject({
      discount: { amount: 500 },
      notes: "Call first",
      amendedById: context.actor.userId,
    });
  });

  test("the discount cannot exceed the subtotal, and the promised day cannot be before the trial", async () => {
    const { database, context, first, change, view } = await openOrder(undefined);
    const save = (edits: object) => refusalOf(amendOrderHeader(database, "order", edits, context));
    await change(first, { trialDate: "2027-01-10" });
    // The subtotal is 1000, so a discount of 1001 is one too many, while 1000 is accepted below.
    expect(await save({ discount: 1001 })).toBe("max");
    expect(await save({ promisedDeliveryDate: "2027-01-09" })).toBe("before_trial");
    // The promised day may be the day of the trial itself. With the whole subtotal discounted
    // nothing is owed, so the order counts as paid without a payment.
    await save({ discount: 1000, promisedDeliveryDate: "2027-01-10" });
    expect((await view()).order.paymentStatus).toBe("paid");
  });

  // In both cases the trial date is still on the garment but no trial is awaited, so a promised
  // day before it is accepted.
  test.each<[string, Partial<OrderDetail>]>([
    ["asked for changes and no further trial", { trials: [{ ...TRIAL, outcome: "changes", note: "Hem" }] }],
    ["was left out", { status: "ready_for_delivery" }],
  ])("a trial that %s does not hold the promised day", async (_case, garment) => {
    const { database, context, first, change } = await openOrder(undefined);
    await change(first, { trialDate: "2027-01-10", ...garment });
    const edits = { promisedDeliveryDate: "2027-01-09" };
    expect(await amendOrderHeader(database, "order", edits, context)).toEqual({ kind: "saved" });
  });
});

test("every writer refuses a user who lacks its capability", async () => {
  const { database, context, first } = await openOrder(undefined);
  const nobody = { ...context, user: NO_ONE };
  const writes = [
    amendOrderHeader(database, "order", { notes: "x" }, nobody),
    amendGarment(database, first, shirt(), nobody),
    addGarment(database, "order", shirt(), newId(), nobody),
    setGarmentCloth(database, first, null, nobody),
    cancelGarment(database, first, "x", nobody),
    cancelOrder(database, "order", "x", nobody),
  ];
  // The set merges equal results, so it has one member only if each of the writers is refused for
  // the same reason.
  expect(new Set(await Promise.all(writes.map(refusalOf)))).toEqual(new Set(["CAPABILITY_REQUIRED"]));
});

describe("cancelling", () => {
  test("uncut cloth goes back into stock, cut cloth does not, and cancelling the last garment cancels the order", async () => {
    const { database, context, first, second, change, onHand, view } = await openOrder(silk(2), silk(3));
    // A garment that is ready for delivery has been cut. This makes its 3 m the cloth that must
    // stay sold.
    await change(second, { status: "ready_for_delivery", shelfId: "bin" });
    await cancelGarment(database, first, "Not wanted", context);
    // 5 m were left after both sales, and the first garment returns its 2 m. The order stays open
    // for the second garment.
    expect([await onHand(), (await view()).order.cancelledAt]).toEqual([7, undefined]);
    await cancelGarment(database, second, "Nor this", context);
    const { order, garments } = await view();
    // The stock stays at 7 m, the order takes over the reason given for its last garment, and the
    // bin is free again.
    expect([await onHand(), order.cancellationReason, garments[1]?.shelfId]).toEqual([7, "Nor this", undefined]);
  });

  // The last two columns are the refusals for the garment and for the order. A delivered garment
  // is refused under its own status, but the order reports that nothing on it can be cancelled.
  test.each<[Partial<OrderDetail>, string, string, string]>([
    [{}, " ", "required", "required"],
    [{ status: "with_designer" }, "x", "with_designer", "with_designer"],
    [{ status: "delivered" }, "x", "delivered", "nothing_cancellable"],
  ])("is refused for a garment with %o and the reason '%s'", async (fields, reason, ofGarment, ofOrder) => {
    const { database, context, first, change } = await openOrder(undefined);
    await change(first, fields);
    expect(await refusalOf(cancelGarment(database, first, reason, context))).toBe(ofGarment);
    expect(await refusalOf(cancelOrder(database, "order", reason, context))).toBe(ofOrder);
  });

  test("cloth goes back also when its sale has not reached this till yet", async () => {
    const { database, context, first, garment, onHand } = await openOrder(silk(2));
    const sale = (await database.stock_movements.get((await garment(first)).cloth?.saleMovementId ?? ""))!;
    // Removes the sale to imitate a till that has the garment but not yet its stock movement. The
    // cancellation has to write its reversal from what the garment holds, so that the two cancel
    // out once the sale arrives.
    await database.stock_movements.remove(sale.id);
    await cancelOrder(database, "order", "Not wanted", context);
    await database.stock_movements.insert(sale);
    expect(await onHand()).toBe(10);
  });

  test("a cancelled sale of goods keeps its lines delivered, and puts its stock back", async () => {
    const { database, context, draftFor, take, onHand } = await openOrder();
    const draftId = await draftFor("retail");
    await addGoods(database, draftId, { variantId: "silk", quantity: 3 });
    const { orderId } = (await database.order_drafts.get(draftId))!;
    await take(draftId);
    expect(await onHand()).toBe(7);
    await cancelOrder(database, orderId, "Wrong colour", context);
    const view = await readOrderView(database, orderId, "IRT");
    // The 3 m return to make 10 m again. The line itself remains delivered, and the cancelled
    // order no longer charges for it.
    expect([await onHand(), view?.garments[0]?.status, view?.totals.computedTotal.amount]).toEqual([
      10,
      "delivered",
      0,
    ]);
  });

  test.each([
    ["unpaid", 0],
    ["paid", 1000],
  ])(
    "after a hand-over, what the customer took is declared and can be discounted and refunded: %s",
    async (_case, paid) => {
      const { database, context, pay, ledger, records } = await deliverOneOfTwo();
      if (paid) await pay(tender("card", paid));
      const outcome = await cancelOrder(database, "order", "Leaving town", context);
      expect(outcome).toEqual({ kind: "cancelled", orderLeftOpen: true });
      const declared = (await records()).flatMap(({ lines }) => lines.map(({ total }) => total.amount));
      // The two garments cost 1000 each, and only the one that was handed over may be declared.
      expect(sumOf(declared)).toBe(1000);

      // The sleeve came off at home.
      if (!paid) await pay(tender("card", 1000));
      const [receipt] = (await ledger()).payments;
      await amendOrderHeader(database, "order", { discount: 300 }, context);
      // The discount lowers the total from 1000 to 700. Of the 1000 received, 300 goes back, which
      // leaves 700 received and nothing due.
      const refund = { ...tender("cash", 300), refundsPaymentId: receipt!.id };
      expect((await recordRefunds(database, "order", [refund], context)).failed).toEqual([]);
      expect(await ledger()).toMatchObject({ balanceDue: 0, moneyReceived: 700 });
    },
  );

  test("cancelled garments take their share of the order discount along", async () => {
    // The garments cost 1000, 2000 and 1000, as the second has 5 m of silk, so the subtotal is
    // 4000.
    const { database, context, first, second, change, view } = await openOrder(undefined, silk(5), undefined);
    await amendOrderHeader(database, "order", { discount: 2000 }, context);
    const figures = async () => {
      const { order, totals } = await view();
      return [order.discount?.amount, totals.computedTotal.amount];
    };
    expect(await figures()).toEqual([2000, 2000]);
    await cancelGarment(database, second, "Not wanted", context);
    // The second garment was half of the 4000, so it takes half of the discount along: 2000 - 1000
    // = 1000.
    expect(await figures()).toEqual([1000, 1000]);
    await change(first, { status: "delivered" });
    await cancelOrder(database, "order", "Nor the others", context);
    // Of the two shirts left, only the delivered one is still charged. It keeps half of the
    // remaining discount: 1000 - 500 = 500.
    expect(await figures()).toEqual([500, 500]);
  });

  test("a power cut right after the last garment is cancelled leaves the final invoice declared", async () => {
    const { database, context, records } = await deliverOneOfTwo();
    const write = database.write.bind(database);
    // Only one write succeeds, so the cancelled garment and the final invoice can both be found
    // afterwards only if they were stored in that write.
    vi.spyOn(database, "write").mockImplementationOnce(write).mockRejectedValue(new Error("The power is gone."));
    await cancelGarment(database, "second", "Not wanted", context);
    expect((await database.order_details.get("second"))?.status).toBe("cancelled");
    expect(await records()).toMatchObject([{ kind: "final" }]);
  });

  test("a cancellation whose last step fails puts the garment back in its bin and sells the cloth again", async () => {
    const { database, context, first, change, garment, onHand, view } = await openOrder(silk(2));
    await change(first, { status: "ready_for_delivery", shelfId: "bin" });
    const { order, garments } = await view();
    // The plan names an order that does not exist, while the garment and its cloth are real. The
    // step on the order therefore fails after the others have been done, and they have to be
    // undone.
    const plan = planCancelOrder({
      ...changeBy(context),
      orderId: "gone",
      reason: "x",
      garments: [{ id: first, previousStatus: "ready_for_delivery", previousShelfId: "bin" }],
      salesToReverse: await goodsSalesToReverse(database, order, garments),
    });
    expect(await runOrderChange(database, "order", plan, context)).toMatchObject({ kind: "rolled_back" });
    const { status, shelfId, cancelledAt } = await garment(first);
    // 8 m is the stock with the 2 m sold. The reversal would have made it 10 m, so the figure
    // shows that the cloth was sold to the garment again.
    expect([status, shelfId, cancelledAt, await onHand()]).toEqual(["ready_for_delivery", "bin", undefined, 8]);
  });
});
