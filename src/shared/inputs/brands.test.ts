/*
 * Runs the brand schemas over a table of inputs and compares each outcome whole. An outcome is the
 * parsed value when the input is valid, or a list of "path: message" texts when it is not, with
 * zod's issue code where a rule has no message of its own. The constants and helpers above the
 * table build valid input, which a row then changes in the few fields it is about.
 */
import { expect, test } from "vitest";
import {
  createBrandSchema,
  setBrandInventorySchema,
  setBrandQuickSwitchSchema,
  updateBrandSchema,
} from "#shared/inputs/brands.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";
import type { z } from "#shared/inputs/zod.ts";

/**
 * Enough for a valid new brand. Rows spread it first, so their own fields replace these.
 */
const brand = {
  name: "Yas",
  defaultLanguageCode: "fa",
  calendarSystem: "jalali",
  enabledBusinessLines: ["mens"],
  currencyCode: "IRT",
  countryCode: "IR",
};
/**
 * What an edit has to carry. By itself it is a valid edit that changes nothing.
 */
const target = { id: "b1", expectedVersion: 2 };
/**
 * The required inventory settings alone; the optional ones come from the rows.
 */
const inventory = { countMode: "blind", crossBranchReturns: true, tagFields: [] as string[] };
const workflow = (fields: object) => ({ ...target, businessLineWorkflow: { mens: fields } });
const goods = (fields: object) => ({ ...target, inventorySettings: { ...inventory, ...fields } });
/**
 * The fields that `updateBrandSchema` declares `nullish`. Null must come out of parsing as null,
 * because a dropped key would mean "leave as it is". A field that becomes removable belongs here
 * too.
 */
const removed = {
  deliverableRetentionDays: null,
  handDesignerCommissionRate: null,
  instagramHandle: null,
  reportFooterText: null,
  logo: null,
  customerReceiptPaper: null,
  designerTicketPaper: null,
  inventorySettings: null,
};
const PATH = "inventorySettings.quickLengths";

// Each row holds a name, a schema, the input and the outcome. Issues are compared in order: those
// of single fields come first, then those of the rules on the whole object. In the row without an
// artisan, `maxTrials: 0` is therefore reported first, and the other three follow the order of
// `ONLY_WITH_AN_ARTISAN`, not that of the input. Among the quick lengths, nine entries exceed the
// maximum and the second 1 is still reported, because `list` keeps `.max` from stopping later
// rules.
test.each<[string, z.ZodType, unknown, unknown]>([
  [
    "a new brand",
    createBrandSchema,
    { ...brand, instagramHandle: "Yas", deliverableRetentionDays: 0 },
    { ...brand, instagramHandle: "@yas", deliverableRetentionDays: 0 },
  ],
  [
    "a new brand of nothing",
    createBrandSchema,
    { ...brand, enabledBusinessLines: [], deliverableRetentionDays: null, maxOfflineOrders: 0 },
    [
      "enabledBusinessLines: Enable at least one business line.",
      "deliverableRetentionDays: invalid_type",
      "maxOfflineOrders: too_small",
    ],
  ],
  [
    "an edit of what is fixed, and of blanks",
    updateBrandSchema,
    {
      ...target,
      calendarSystem: "gregorian",
      currencyCode: "PKR",
      inventoryEnabled: true,
      instagramHandle: "",
      reportFooterText: " ",
    },
    target,
  ],
  ["an edit that removes", updateBrandSchema, { ...target, ...removed }, { ...target, ...removed }],
  [
    "an edit that removes what cannot go",
    updateBrandSchema,
    { ...target, showTerminalNameOnReceipt: null, defaultPaymentMethod: null },
    ["showTerminalNameOnReceipt: invalid_type", "defaultPaymentMethod: invalid_value"],
  ],
  [
    "papers that don't fit",
    updateBrandSchema,
    { ...target, customerReceiptPaper: "roll80", designerTicketPaper: { mens: "roll80" } },
    ["designerTicketPaper.mens: invalid_value"],
  ],

  [
    "trials that wait for an artisan",
    updateBrandSchema,
    workflow({ requiresDesignerStep: false, offersTrial: false, maxTrials: 3 }),
    workflow({ requiresDesignerStep: false, offersTrial: false, maxTrials: 3 }),
  ],
  [
    "a line that needs an artisan and has none",
    updateBrandSchema,
    workflow({
      requiresDesignerStep: false,
      offersTrial: true,
      faultToAnotherArtisan: true,
      requiresCuttingStep: true,
      maxTrials: 0,
    }),
    [
      "businessLineWorkflow.mens.maxTrials: too_small",
      "businessLineWorkflow.mens.requiresCuttingStep: A line can start with cutting only if it goes to an artisan at all.",
      "businessLineWorkflow.mens.faultToAnotherArtisan: A fault can go to a different artisan only if the line goes to an artisan at all.",
      "businessLineWorkflow.mens.offersTrial: A line can offer trials only if it goes to an artisan at all.",
    ],
  ],
  [
    "the workflow of no line",
    updateBrandSchema,
    { ...target, businessLineWorkflow: { hats: { requiresDesignerStep: true } } },
    ["businessLineWorkflow: unrecognized_keys"],
  ],

  [
    "quick lengths",
    updateBrandSchema,
    goods({ quickLengths: { m: [0.5, 1.125, 2.01], cm: [50] } }),
    goods({ quickLengths: { m: [0.5, 1.125, 2.01], cm: [50] } }),
  ],
  [
    "quick lengths that are too fine",
    updateBrandSchema,
    goods({ quickLengths: { m: [1.2345], cm: [12.5] } }),
    [
      `${PATH}.m.0: A quick length has at most 3 decimal places.`,
      `${PATH}.cm.0: A quick length in centimetres is a whole number.`,
    ],
  ],
  [
    "too many quick lengths, one of them twice",
    updateBrandSchema,
    goods({ quickLengths: { gaz: [1, 2, 3, 4, 5, 6, 7, 8, 1] } }),
    [`${PATH}.gaz: too_big`, `${PATH}.gaz: The same quick length is listed more than once.`],
  ],
  [
    "tags that print the old price alone, twice",
    updateBrandSchema,
    goods({ tagFields: ["compareAtPrice", "compareAtPrice"] }),
    [
      "inventorySettings.tagFields: The same tag field is listed more than once.",
      "inventorySettings.tagFields: The compare-at price prints only beside the price, so tick the price as well.",
    ],
  ],
  [
    "cloth switched off by a value",
    updateBrandSchema,
    goods({ clothOnTickets: false }),
    ["inventorySettings.clothOnTickets: invalid_value"],
  ],

  ["the inventory switch with more", setBrandInventorySchema, { enabled: true, other: 1 }, { enabled: true }],
  ["the quick switch with more", setBrandQuickSwitchSchema, { enabled: true, other: 1 }, [": unrecognized_keys"]],
])("%s", (_, schema, input, outcome) => {
  // `toStrictEqual` tells a missing key from one that is undefined. The edit with a blank handle
  // and footer must thus give exactly `target`, without leftover keys.
  expect(outcomeOf(schema, input)).toStrictEqual(outcome);
});
