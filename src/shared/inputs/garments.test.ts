/*
 * Runs garment and order requests through their schemas by way of `outcomeOf`, which returns the
 * parsed value for accepted input and a list of "path: issue" texts for refused input. The first
 * table therefore expects its own input back, and the second expects the exact issues. The cases
 * spread a shared base request and add or override only the fields under test.
 */
import { expect, test } from "vitest";
import { createGarmentSchema, setGarmentDeliverablesSchema, updateGarmentSchema } from "#shared/inputs/garments.ts";
import { updateOrderSchema } from "#shared/inputs/orders.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";

/**
 * The base has no dates, so a case adds the ones it tests. The option's quantity of 2.5 is
 * accepted, while a garment quantity of 1.5 is refused further down.
 */
const garment = {
  clientOrderDetailId: "g1",
  brandId: "b1",
  storeId: "s1",
  orderId: "o1",
  quantity: 1,
  pricingTier: "rush",
  appliedAttributes: [
    {
      groupId: "fit",
      groupLabel: "Fit",
      ordinal: 0,
      showOnCustomerReceipt: true,
      fields: [
        {
          fieldId: "lace",
          inputType: "SELECT",
          ordinal: 0,
          selectedOptions: [{ optionId: "gold", label: "Gold", pricingType: "PER_UNIT", quantity: 2.5 }],
        },
      ],
    },
  ],
  unitAmount: { amount: 0, currencyCode: "PKR" },
};
const target = { id: "x1", expectedVersion: 3 };

test.each([
  [
    "garment tried on the day it is ready",
    createGarmentSchema,
    {
      ...garment,
      trialDate: "2026-03-05",
      promisedDeliveryDate: "2026-03-05",
    },
  ],
  ["garment whose trial is called off", updateGarmentSchema, { ...target, trialDate: null }],
  ["order that loses its discount", updateOrderSchema, { ...target, discount: null }],
  ["garment that loses its deliverables", setGarmentDeliverablesSchema, { ...target, deliverables: [] }],
])("accepts a %s", (_, schema, input) => {
  // Strict equality also tells an absent key from one set to `undefined`, so a `null` that got
  // lost in parsing would fail here.
  expect(outcomeOf(schema, input)).toStrictEqual(input);
});

test.each([
  [
    "trial after the ready date",
    createGarmentSchema,
    {
      ...garment,
      trialDate: "2026-03-06",
      promisedDeliveryDate: "2026-03-05",
    },
    ["trialDate: The trial must be on or before the ready date."],
  ],
  ["piece and a half", createGarmentSchema, { ...garment, quantity: 1.5 }, ["quantity: invalid_type"]],
  [
    "garment without its ready date",
    updateGarmentSchema,
    { ...target, promisedDeliveryDate: null },
    ["promisedDeliveryDate: Must be a valid date."],
  ],
  [
    "deliverable too many",
    setGarmentDeliverablesSchema,
    {
      ...target,
      deliverables: Array.from({ length: 101 }, () => ({ assetId: "a" })),
    },
    ["deliverables: too_big"],
  ],
])("refuses a %s", (_, schema, input, issues) => {
  expect(outcomeOf(schema, input)).toEqual(issues);
});
