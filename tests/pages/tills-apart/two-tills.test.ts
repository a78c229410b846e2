/*
 * Plays fixed conflicts between tills of one branch, where the random histories leave off and
 * exact amounts matter. The pattern is mostly the same: the tills start from a common state, act
 * without hearing of each other, meet, and then have to agree on the money received, the balance
 * and what is declared. An act reaches the other till only when both have been online, so the
 * calls to `goOnline` inside a story decide who knows what. Stories that could depend on who syncs
 * first are played in both orders.
 */
import { setTimeout as pause } from "node:timers/promises";
import { expect, test } from "vitest";
import { listedCodeOf } from "#shared/collections/sync-state/dead-letters.ts";
import { findOrderRecords } from "#ui/db/fiscal/records.ts";
import { amendOrderHeader } from "#ui/db/orders/amend-terms.ts";
import { cancelGarment, cancelOrder } from "#ui/db/orders/cancel.ts";
import { INTEGRATED } from "#ui/db/testing/cash-desk.ts";
import { meet, openBranch, type Till } from "./branch.ts";

/**
 * A brand for which the expected declared amount is 0 throughout, so that the money is also
 * checked without fiscal records.
 */
const PLAIN = { countryCode: "US", currencyCode: "USD" } as const;

/** Two tills, and an order of 1000 of which this was paid at the first. */
async function openTwoTills(country: typeof INTEGRATED | typeof PLAIN, paid: number, prices: readonly number[]) {
  const branch = openBranch(country, prices);
  const front = await branch.openTill("T1");
  const receipt = await front.pay(paid);
  // Sends the payment before the second till is opened. That till syncs as it opens, and so starts
  // out knowing the payment.
  await front.goOnline();
  return { front, back: await branch.openTill("T2"), receipt };
}

/**
 * `receipt` is the id of the first payment, and `received` the net money expected once both tills
 * have met.
 */
interface Story {
  readonly story: string;
  readonly play: (front: Till, back: Till, receipt: string) => Promise<unknown>;
  readonly received: number;
}

test.each<Story>([
  {
    story: "both void the payment",
    // The array awaits its entries from left to right, so the front till acts first. The back till
    // still sees a valid payment, and voiding it twice must count once: 1000 - 1000 = 0.
    play: async (front, back, receipt) => [await front.void(receipt), await back.void(receipt)],
    received: 0,
  },
  {
    story: "both void its refund",
    play: async (front, back, receipt) => {
      // The refund is synced to both tills first, so that both void the same record and not two of
      // their own.
      const refund = await front.refund(receipt, 300);
      await front.goOnline();
      await back.goOnline();
      return [await front.void(refund), await back.void(refund)];
    },
    received: 1000,
  },
  {
    story: "one refunds a part, the other voids the payment",
    // The voided payment counts as 0, but the 300 did leave the drawer: 0 - 300 = -300.
    play: async (front, back, receipt) => [await front.refund(receipt, 300), await back.void(receipt)],
    received: -300,
  },
  {
    story: "both refund all of it",
    // These are two separate refunds, and both count: 1000 - 1000 - 1000 = -1000.
    play: async (front, back, receipt) => [await front.refund(receipt, 1000), await back.refund(receipt, 1000)],
    received: -1000,
  },
])("$story: the money that left the drawer is owed, and the sale is declared once", async ({ play, received }) => {
  for (const country of [INTEGRATED, PLAIN]) {
    const { front, back, receipt } = await openTwoTills(country, 1000, [1000]);
    await play(front, back, receipt);
    await meet([front, back]);

    const declares = country === INTEGRATED;
    const due = 1000 - received;
    // With -300 received, 1300 is due and 0 is declared, as the declared amount doesn't go below
    // zero.
    const figures = { moneyReceived: received, balanceDue: due, declared: declares ? Math.max(0, received) : 0 };
    expect([await front.figures(), await back.figures()]).toEqual([figures, figures]);

    // Where the refund was voided nothing is due, and no payment is tried. The figures are then
    // read without another sync, so the till that took the money must be right at once.
    if (due > 0) await back.pay(due);
    expect(await back.figures()).toEqual({ moneyReceived: 1000, balanceDue: 0, declared: declares ? 1000 : 0 });
  }
});

test("a refund that two tills gave is voided at both, and the sale is declared as before", async () => {
  const { front, back, receipt } = await openTwoTills(INTEGRATED, 1000, [1000]);
  const refunds = [await front.refund(receipt, 1000), await back.refund(receipt, 1000)];
  await meet([front, back]);
  // The front till can void both because the meeting brought it the refund that the back till
  // wrote.
  for (const refund of refunds) await front.void(refund);
  await meet([front, back]);
  expect(await back.figures()).toEqual({ moneyReceived: 1000, balanceDue: 0, declared: 1000 });
});

test.each<Omit<Story, "received">>([
  {
    story: "one hands it over while 600 are owed, the other takes them",
    play: async (front, back) => [await front.handOver("a", "b"), await back.pay(600)],
  },
  {
    story: "both hand it over",
    play: async (front, back) => [await front.handOver("a", "b"), await back.handOver("a", "b")],
  },
  {
    story: "each hands over one garment, and neither knows that it is the last",
    // Each till still has a ready garment in its own records. That the order is complete shows
    // only when their records meet.
    play: async (front, back) => [await front.handOver("a"), await back.handOver("b")],
  },
])("$story: the whole order is declared, once", async ({ play }) => {
  const { front, back, receipt } = await openTwoTills(INTEGRATED, 400, [700, 300]);
  await play(front, back, receipt);
  await meet([front, back]);
  for (const till of [front, back]) {
    expect((await till.figures()).declared).toBe(1000);
    // An empty table means that no row is left waiting and none has failed.
    expect(await till.database.sync_state.find().exec()).toEqual([]);
  }
});

test("what a sync took back of a final is declared again if the other till's payment is voided", async () => {
  const { front, back } = await openTwoTills(INTEGRATED, 400, [1000]);
  await front.handOver("a");
  // The back till takes the 600 without knowing that the garment has already left.
  const payment = await back.pay(600);
  await meet([front, back]);
  await back.void(payment);
  await meet([front, back]);
  // Received falls back to 400, yet 1000 stays declared, since the garment has been handed over.
  expect(await front.figures()).toEqual({ moneyReceived: 400, balanceDue: 600, declared: 1000 });
  await front.pay(600);
  await meet([front, back]);
  expect(await back.figures()).toEqual({ moneyReceived: 1000, balanceDue: 0, declared: 1000 });
});

const discount = ({ database, context }: Till, amount: number) =>
  amendOrderHeader(database, "order", { discount: amount }, context);
/**
 * "order" is both the sign to cancel everything and the id of the order that `openBranch` creates;
 * the letters are garment ids.
 */
async function cancel({ database, context }: Till, target: "order" | "a" | "b" | "c"): Promise<void> {
  const reason = "Not wanted";
  await (target === "order"
    ? cancelOrder(database, target, reason, context)
    : cancelGarment(database, target, reason, context));
  // No two people act in the same millisecond.
  await pause(2);
}

test("what is forgiven later is credited with the date of that, and every till writes the same credit", async () => {
  const { front, back } = await openTwoTills(INTEGRATED, 400, [1000]);
  await front.handOver("a");
  await meet([front, back]);
  await discount(front, 100);
  await front.goOnline();
  // The back till hasn't been online since the discount, so this amendment is made without
  // knowledge of it.
  await amendOrderHeader(back.database, "order", { notes: "No starch" }, back.context);
  for (const till of [back, front]) await till.goOnline();

  // The loop above synced without settling. Now each till settles by itself with no sync in
  // between, so the two credits are compared as each till wrote them.
  const creditOf = async (till: Till) => {
    await till.checkSent();
    return (await findOrderRecords(till.database, "brand", "order")).find(({ kind }) => kind === "credit");
  };
  const credit = await creditOf(front);
  // The date comes from the order's amendment, not from the moment of settling, which differs
  // between the tills.
  expect(credit?.issuedAt).toBe((await front.ledger()).order.amendedAt);
  expect(await creditOf(back)).toEqual(credit);
});

test.each<Omit<Story, "received"> & { readonly isListed: boolean }>([
  {
    story: "one cancels a garment, the other gives a discount on the whole order",
    // The 300 was agreed on goods worth 1000. With the garment of 700 gone, goods worth 300 would
    // have to bear all of it.
    play: async (front, back) => [await cancel(front, "a"), await discount(back, 300)],
    isListed: true,
  },
  {
    story: "one cancels the order, the other hands over a garment and gives a discount on both",
    play: async (front, back) => [await cancel(front, "order"), await back.handOver("a"), await discount(back, 1000)],
    isListed: true,
  },
  {
    story: "one cancels a garment, the other knows it and gives a discount on the rest",
    play: async (front, back) => {
      // The cancellation reaches the back till before it gives the discount, so the 300 is agreed
      // on what is really left.
      await cancel(front, "a");
      await front.goOnline();
      await back.goOnline();
      return discount(back, 300);
    },
    isListed: false,
  },
  {
    story: "one cancels a garment, the other takes money",
    play: async (front, back) => [await cancel(front, "a"), await back.pay(300)],
    isListed: false,
  },
  {
    story: "both know of a discount, one cancels a garment with its share, the other changes the notes",
    // The cancelled garment takes its share along: 700 of 1000 carries 210 of the 300. A change of
    // notes doesn't touch the price.
    play: async (front, back) => {
      await discount(front, 300);
      await front.goOnline();
      await back.goOnline();
      await cancel(front, "a");
      return amendOrderHeader(back.database, "order", { notes: "No starch" }, back.context);
    },
    isListed: false,
  },
])("$story: the order is listed only if it may now cost less than agreed", async ({ play, isListed }) => {
  for (const isFrontFirst of [true, false]) {
    const { front, back, receipt } = await openTwoTills(PLAIN, 100, [700, 300]);
    await play(front, back, receipt);
    await meet(isFrontFirst ? [front, back] : [back, front]);
    // Rows of both tills are put together, so a conflict has to be listed exactly once in the
    // branch, not once at each till.
    const rows = await Promise.all([front, back].map(({ database }) => database.sync_state.find().exec()));
    const listed = rows.flat().filter(({ collectionName }) => collectionName === "orders");
    expect(listed.map(listedCodeOf)).toEqual(isListed ? ["WRITE_CONFLICT"] : []);
  }
});

test("a garment that one till hands over while another cancels its order can still be paid for", async () => {
  const { front, back } = await openTwoTills(INTEGRATED, 100, [700, 300]);
  await cancel(front, "order");
  await back.handOver("a");
  await meet([front, back]);
  // Of the cancelled order just the garment of 700 is still to be paid for, and 100 had been paid:
  // 700 - 100 = 600.
  await front.pay(600);
  await meet([front, back]);
  expect(await back.figures()).toEqual({ moneyReceived: 700, balanceDue: 0, declared: 700 });
});

test.each<Omit<Story, "received">>([
  { story: "nothing else", play: async (front, back) => [await cancel(front, "order"), await back.handOver("a")] },
  {
    story: "its till cancelled another garment before",
    play: async (front, back) => [await back.handOver("a"), await cancel(back, "b"), await cancel(front, "order")],
  },
  {
    story: "its till cancelled another garment later",
    play: async (front, back) => [await cancel(front, "order"), await back.handOver("a"), await cancel(back, "b")],
  },
  {
    story: "its till cancelled the rest before, one by one",
    // Cancelling the rest piece by piece must come to the same as cancelling it at once, even when
    // the other till then cancels the whole order.
    play: async (front, back) => {
      await back.handOver("a");
      await cancel(back, "b");
      await cancel(back, "c");
      await cancel(front, "order");
    },
  },
  {
    story: "its till cancelled the rest at once, later",
    play: async (front, back) => [await cancel(front, "order"), await back.handOver("a"), await cancel(back, "order")],
  },
  {
    story: "one garment had been cancelled before both",
    play: async (front, back) => {
      // This cancellation is known to both tills before they part, unlike those in the stories
      // above.
      await cancel(front, "b");
      await front.goOnline();
      await back.goOnline();
      await back.handOver("a");
      await cancel(front, "order");
    },
  },
])("what was handed over of a cancelled order takes its share of the discount along: $story", async ({ play }) => {
  for (const isFrontFirst of [true, false]) {
    const { front, back, receipt } = await openTwoTills(INTEGRATED, 100, [500, 300, 200]);
    await discount(front, 100);
    await front.goOnline();
    await back.goOnline();
    await play(front, back, receipt);
    await meet(isFrontFirst ? [front, back] : [back, front]);
    // Garment "a" is the one handed over in every story. Its 500 of 1000 carries 50 of the
    // discount of 100, so it costs 450, and 100 was paid before: 350 remains.
    expect((await back.figures()).balanceDue).toBe(350);
    await back.pay(350);
    await meet([front, back]);
    expect(await back.figures()).toEqual({ moneyReceived: 450, balanceDue: 0, declared: 450 });
  }
});

test("what one till cancelled alone gives up its share of the discount once, though two others cancelled the order", async () => {
  // Opened directly, as this needs three tills and no payment at the start.
  const branch = openBranch(INTEGRATED, [500, 300, 200]);
  const [front, middle, back] = [await branch.openTill("T1"), await branch.openTill("T2"), await branch.openTill("T3")];
  await discount(front, 100);
  await meet([front, middle, back]);
  await cancel(front, "order");
  await middle.handOver("c");
  await cancel(middle, "a");
  await cancel(back, "order");
  await meet([front, middle, back]);
  // Garment "c" costs 200 less its 20 of the discount. The share of "a", cancelled at the middle
  // till, must be taken off once for this to come out.
  expect(await front.figures()).toMatchObject({ balanceDue: 180 });
});

test("an order that head office cancelled after a hand-over stays cancelled when the rest is given back", async () => {
  const { front, back, receipt } = await openTwoTills(PLAIN, 1000, [700, 300]);
  await front.handOver("a");
  await front.goOnline();
  await front.checkSent();
  await cancel(front, "b");
  const cancelledAt = new Date().toISOString();
  // Sets the mark on the record itself without going through `cancelOrder`, and so plays the part
  // of head office.
  await front.database.orders.modify("order", (order) => ({ ...order, cancelledAt }));
  await front.goOnline();
  await meet([back]);
  // Of the 1000 paid, 700 belongs to the garment handed over; the other 300 goes back.
  await back.refund(receipt, 300);
  await meet([front, back]);
  // Compares the exact time, so a mark that was cleared and set anew would fail as well.
  expect((await back.ledger()).order.cancelledAt).toBe(cancelledAt);
});
