/*
 * Checks three schemas in one table: requests for an order's papers, requests for product tags,
 * and the result that a terminal reports. Small builders supply valid inputs, and each row gives
 * the input with its expected outcome. An accepted input is expected back as parsed data, a
 * refused one as a list of "path: message" texts.
 */
import { expect, test } from "vitest";
import {
  createPrintRequestSchema,
  createProductTagsRequestSchema,
  printRequestResultSchema,
} from "#shared/inputs/print-requests.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";
import type { z } from "#shared/inputs/zod.ts";

/**
 * Without `ids` this is valid only for a kind that needs neither a garment nor a return visit,
 * such as `order_bundle`.
 */
const paper = (kind: string, ids: object = {}) => ({ id: "r1", kind, orderId: "o1", requestedById: "u1", ...ids });
/**
 * Has no `orderId`: tags are requested for variants, not for an order.
 */
const tags = (...rows: object[]) => ({ id: "r1", kind: "product_tags", requestedById: "u1", tags: rows });
/**
 * 999 is the highest count that passes; the row with 1000 is `too_big`.
 */
const tag = { variantId: "v1", count: 999 };

// The columns are name, schema, input and outcome; `unknown` lets schemas of different shapes
// share the table. With one variant in three rows, only the second and third are refused, and the
// excessive count in the second is reported as well. A stray key belongs to the object itself, so
// its path is empty and the text begins with a colon. A printed result may carry a reason, which
// comes back trimmed, but no code.
test.each<[string, z.ZodType, unknown, unknown]>([
  [
    "ticket",
    createPrintRequestSchema,
    paper("garment_ticket", { orderDetailId: "g1" }),
    paper("garment_ticket", { orderDetailId: "g1" }),
  ],
  [
    "ticket of no garment",
    createPrintRequestSchema,
    paper("garment_ticket"),
    ["orderDetailId: A garment ticket names the garment."],
  ],
  [
    "receipt of one garment",
    createPrintRequestSchema,
    paper("customer_receipt", { orderDetailId: "g1" }),
    ["orderDetailId: A customer receipt covers the whole order and names no garment."],
  ],
  [
    "papers of one garment and a return",
    createPrintRequestSchema,
    paper("order_bundle", { orderDetailId: "g1", returnId: "t1" }),
    [
      "orderDetailId: An order's papers cover the whole order and name no garment.",
      "returnId: Only a return slip names a return visit.",
    ],
  ],
  [
    "return slip of a garment",
    createPrintRequestSchema,
    paper("return_slip", { orderDetailId: "g1" }),
    [
      "orderDetailId: A return slip covers one return visit and names no garment.",
      "returnId: A return slip names the return visit.",
    ],
  ],
  ["request with a stray key", createPrintRequestSchema, paper("order_bundle", { copies: 2 }), [": unrecognized_keys"]],

  ["tags", createProductTagsRequestSchema, tags(tag), tags(tag)],
  [
    "tags of one variant in three rows",
    createProductTagsRequestSchema,
    tags(tag, { ...tag, count: 1000 }, tag),
    [
      "tags.1.count: too_big",
      "tags.1.variantId: Each variant appears once; add its tags together.",
      "tags.2.variantId: Each variant appears once; add its tags together.",
    ],
  ],

  [
    "print with a remark",
    printRequestResultSchema,
    { outcome: "printed", failureReason: " Low on ink " },
    { outcome: "printed", failureReason: "Low on ink" },
  ],
  [
    "print with a failure",
    printRequestResultSchema,
    { outcome: "printed", failureCode: "INTERNAL_ERROR" },
    ["failureCode: A failed print names its code; a printed one names none."],
  ],
  [
    "failure without its code",
    printRequestResultSchema,
    { outcome: "failed" },
    ["failureCode: A failed print names its code; a printed one names none."],
  ],
])("%s", (_, schema, input, outcome) => {
  // The strict comparison also fails on an extra key that holds `undefined`, so optional fields
  // left out of the input must stay absent.
  expect(outcomeOf(schema, input)).toStrictEqual(outcome);
});
