/*
 * Checks the schemas for branches, shelf grids, bins and terminals against a table of requests.
 * `outcomeOf` turns each parse into one value, either the parsed request or its errors as `path:
 * message` strings, and a single test body compares that with the expected outcome. The constants
 * are written in the form that parsing gives, so a row can serve them as input in an untidy
 * version and expect them back clean.
 */
import { expect, test } from "vitest";
import { createDeviceSchema, provisionedIdentitySchema, updateDeviceSchema } from "#shared/inputs/devices.ts";
import { setShelfLayoutSchema, updateShelfSchema } from "#shared/inputs/shelves.ts";
import { createStoreSchema, updateStoreSchema } from "#shared/inputs/stores.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";
import type { z } from "#shared/inputs/zod.ts";

const address = { street: "Vali Asr 1", city: "Tehran", countryCode: "IR" };
const store = { name: "Centre", address, phone: "021 1" };
/**
 * The id and version that the update cases for branches, bins and terminals start from.
 */
const target = { id: "x1", expectedVersion: 2 };
/**
 * Each `null` has to survive parsing, since it is what removes an override; a dropped key would
 * leave the override in place.
 */
const followsBrand = { profilePrompt: null, customerReceiptPaper: null, designerTicketPaper: null };
/**
 * Builds input and expected outcome alike. The separator's key is added only when one is passed,
 * because a key holding `undefined` would fail the strict comparison. A separator of one space
 * parses to none.
 */
const grid = (rows: [string, number], columns: [string, number], separator?: string) => ({
  storeId: "s1",
  layout: {
    rows: { kind: rows[0], count: rows[1] },
    columns: { kind: columns[0], count: columns[1] },
    labelOrder: "row_first",
    ...(separator === undefined ? {} : { separator }),
  },
});
/**
 * Zero is a valid last number. The four belong together: leaving one out gives `invalid_type` for
 * it.
 */
const counters = {
  lastIssuedOrderNumber: 0,
  lastIssuedPaymentNumber: 0,
  lastIssuedCustomerNumber: 0,
  lastIssuedDesignerPayoutNumber: 0,
};
/**
 * The tidy form: the fingerprint ` 0a1b2c3d ` and a code in Persian digits both parse to what
 * stands here.
 */
const device = { brandId: "b1", storeId: "s1", hardwareFingerprint: "0A1B2C3D", deviceCode: "001" };
const identity = { deviceId: "d1", brandId: "b1", storeId: "s1", deviceCode: "POS1", countryCode: "IR" };
/**
 * Shared by the code with a hyphen and the blank one. A blank label is dropped, but a blank code
 * is an error.
 */
const NO_CODE =
  "deviceCode: A terminal code uses letters A-Z and numbers 0-9 only, up to 6 characters (e.g. 001 or POS1). Use Label for a name in Persian.";

// Several rows show what is lost without an error: a new branch's `customerReceiptPaper` and a
// bin's `label` are no fields of their schemas and disappear. An identity is stricter: its `label`
// is refused with an empty path, hence `: unrecognized_keys`, and `pos1` is not raised to capitals
// as it is on an update. A grid can break two rules at once: 1000 rows by 1 column is too long on
// one axis and, with 1000 bins, over the limit of 676.
test.each<[string, z.ZodType, unknown, unknown]>([
  [
    "a new branch",
    createStoreSchema,
    { ...store, address: { ...address, countryCode: " ir ", province: " " }, customerReceiptPaper: "a4" },
    store,
  ],
  [
    "a branch nobody can reach",
    createStoreSchema,
    { ...store, address: { ...address, countryCode: "IRN" }, phone: "-" },
    [
      "address.countryCode: Use a two-letter country code, e.g. IR or PK.",
      "phone: A phone number must contain at least one digit.",
    ],
  ],
  [
    "a branch that follows its brand again",
    updateStoreSchema,
    { ...target, phone: " ", ...followsBrand },
    { ...target, ...followsBrand },
  ],
  [
    "a branch with settings that don't exist",
    updateStoreSchema,
    { ...target, profilePrompt: { mens: "ask" }, designerTicketPaper: { mens: "roll80" } },
    ["profilePrompt.mens: invalid_value", "designerTicketPaper.mens: invalid_value"],
  ],

  ["a grid", setShelfLayoutSchema, grid(["alpha", 5], ["numeric", 10], " "), grid(["alpha", 5], ["numeric", 10])],
  [
    "a grid without rows",
    setShelfLayoutSchema,
    grid(["numeric", 0], ["alpha", 5]),
    ["layout.rows.count: too_small", "layout: Row count must be at least 1."],
  ],
  [
    "a grid beyond the alphabet, oddly separated",
    setShelfLayoutSchema,
    grid(["alpha", 27], ["numeric", 1], "/"),
    [
      "layout: A lettered axis cannot exceed 26 positions (A–Z). Use numbers for the rows instead.",
      "layout: Separator should be a hyphen — other punctuation is discouraged in bin codes.",
    ],
  ],
  [
    "a grid beyond any shop",
    setShelfLayoutSchema,
    grid(["numeric", 1000], ["alpha", 1]),
    [
      "layout.rows.count: That is more positions than a shop grid can sensibly have.",
      "layout: A grid cannot exceed 676 bins, and this one describes 1000. Use fewer rows or columns.",
    ],
  ],
  ["a bin that loses its note", updateShelfSchema, { ...target, notes: null, label: "A1" }, { ...target, notes: null }],
  ["a bin that holds nothing", updateShelfSchema, { ...target, capacity: 0, notes: "" }, ["capacity: too_small"]],

  [
    "a terminal as typed",
    createDeviceSchema,
    { ...device, hardwareFingerprint: " 0a1b2c3d ", deviceCode: " ۰۰۱ ", seedCounters: counters },
    { ...device, seedCounters: counters },
  ],
  [
    "a terminal that goes on from three of four numbers",
    createDeviceSchema,
    { ...device, hardwareFingerprint: "0A1B2C3G", seedCounters: { ...counters, lastIssuedOrderNumber: undefined } },
    [
      "hardwareFingerprint: A hardware fingerprint is 8 hexadecimal characters.",
      "seedCounters.lastIssuedOrderNumber: invalid_type",
    ],
  ],
  [
    "a code in small letters",
    updateDeviceSchema,
    { ...target, deviceCode: "pos1", label: " " },
    { ...target, deviceCode: "POS1" },
  ],
  ["a code with a hyphen", updateDeviceSchema, { ...target, deviceCode: "POS-1" }, [NO_CODE]],
  ["a blank code", updateDeviceSchema, { ...target, deviceCode: " " }, [NO_CODE]],
  ["an identity", provisionedIdentitySchema, identity, identity],
  [
    "an identity not as issued",
    provisionedIdentitySchema,
    { ...identity, deviceCode: "pos1", label: "Till" },
    ["deviceCode: invalid_format", ": unrecognized_keys"],
  ],
])("%s", (_, schema, input, outcome) => {
  // The order of the errors counts too, so a schema that raises them in another order fails here.
  expect(outcomeOf(schema, input)).toStrictEqual(outcome);
});
