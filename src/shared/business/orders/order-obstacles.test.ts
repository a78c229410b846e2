/*
 * Checks which obstacles `obstaclesOf` yields, in which order and with which places. `HOPELESS` is
 * an order with as many things wrong as can be combined, and `named` lays changes over it and
 * flattens each obstacle to one line of text. The expected lists therefore fix the order of the
 * checks too: moving one in the generator fails here.
 */
import { expect, test } from "vitest";
import { obstaclesOf } from "#shared/business/orders/order-obstacles.ts";
import { sample } from "#shared/business/testing/documents.ts";
import type { DraftGarment } from "#shared/collections/order-draft/order-draft.blocks.ts";
import { money } from "#shared/utils/money.ts";

type Order = Parameters<typeof obstaclesOf>[0];

const line = (orderDetailId: string, trialDate?: string): DraftGarment => ({
  orderDetailId,
  clientOrderDetailId: orderDetailId,
  quantity: 1,
  pricingTier: "normal",
  entries: [],
  trialDate,
});
/**
 * The code doubles as the id of the field, so it turns up again at the end of the line that
 * `named` makes.
 */
const issue = (code: "number_unreadable" | "text_required") => ({ code, fieldId: code, groupLabel: "Sizes" });

/** All is wrong with it that can be wrong at once. */
const HOPELESS: Order = {
  draft: sample("order_drafts", {
    businessLine: "mens",
    discountAmount: 500,
    unreadDiscount: "5 0 0",
    promisedDeliveryDate: "2026-05-09",
    garments: [
      { ...line("shirt", "2026-05-09"), typedCloth: { discount: "5" } },
      line("coat", "2026-05-11"),
      { ...line("tie"), goods: { variantId: "tie", quantity: 1, saleMovementId: "s", saleCancelMovementId: "u" } },
    ],
  }),
  priced: {
    refusals: [
      { garmentId: "shirt", detailNumber: 1, issues: [issue("text_required")], clothPending: "fabric" },
      { garmentId: "coat", detailNumber: 2, issues: [issue("number_unreadable")], clothIssues: [] },
      { garmentId: "tie", detailNumber: 3, issues: [], goodsIssues: [], isQuantityUnread: true },
    ],
    totals: { computedGrossTotal: money(2e12, "PKR"), computedSubtotal: money(400, "PKR") },
  },
  brand: {
    enabledBusinessLines: ["retail"],
    businessLineWorkflow: { mens: { requiresDesignerStep: true, offersTrial: true } },
  },
  customer: { deletedAt: "2026-01-01T00:00:00.000Z" },
  canDiscount: false,
  today: "2026-05-10",
};

/**
 * The values of a place come out in the order in which its literal was written: kind, line, field.
 * An obstacle without a place is its bare code.
 */
const named = (changes: Partial<Order>) =>
  [...obstaclesOf({ ...HOPELESS, ...changes })].map(({ code, place }) =>
    [code, ...(place ? Object.values(place) : [])].join(" "),
  );

test("what stops an order is named in one order, with the place where it can be mended", () => {
  // The coat's unreadable number is listed twice, once as an unread number and once as a refused
  // answer. The shirt's trial on 9 May has passed by 10 May, but falls on the promised day itself,
  // which is allowed. The coat's on 11 May is still to come, but after the promise.
  expect(named({})).toEqual([
    "line_switched_off",
    "discount_unread discount",
    "number_unread garment coat number_unreadable",
    "number_unread goods tie",
    "total_too_large",
    "discount_too_big discount",
    "discount_not_allowed discount",
    "discount_not_allowed cloth shirt",
    "answer_refused garment shirt text_required",
    "answer_refused garment coat number_unreadable",
    "goods_refused goods tie",
    "cloth_missing cloth shirt",
    "cloth_refused cloth coat",
    "customer_archived customer",
    "promise_passed promised-day",
    "trial_passed trial shirt",
    "trial_after_promise trial coat",
  ]);
});

test("an empty order lacks a garment first, then its business line and its customer", () => {
  const draft = sample("order_drafts", { garments: [] });
  // Missing prices are not reported here, because there is no business line to price by.
  expect(named({ draft, priced: undefined, customer: undefined })).toEqual([
    "no_garments",
    "no_business_line business-line",
    "no_customer customer",
  ]);
});
