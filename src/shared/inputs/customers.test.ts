/*
 * Runs the customer, profile and sign-in schemas over one table of inputs. A row names its case
 * and gives a schema, an input and the expected outcome: the parsed value on success, or a list of
 * "path: problem" strings on failure. The rows build on the small valid objects below and change
 * just the fields under test, so an unexpected issue points at those fields.
 */
import { expect, test } from "vitest";
import {
  createCustomerProfileSchema,
  updateCustomerProfileSchema,
  voidProfileMeasurementSchema,
} from "#shared/inputs/customer-profiles.ts";
import { createCustomerSchema, updateCustomerSchema } from "#shared/inputs/customers.ts";
import { authenticateSchema, setPasswordSchema } from "#shared/inputs/sign-in.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";
import type { z } from "#shared/inputs/zod.ts";

/**
 * Holds just the required fields. A blank optional field, such as notes of one space, must vanish
 * from the outcome, which the first row shows by expecting no notes key.
 */
const customer = { clientCustomerId: "c1", brandId: "b1", name: "Sara", phone: "+98" };
/**
 * The id and version that the edits and the void need. The edit of blanks expects exactly this
 * object back, which proves that blank fields are dropped and not stored as empty text.
 */
const target = { id: "x1", expectedVersion: 2 };
/**
 * Carries no answer, which the schema allows; rows add a text or a stray key as they need.
 */
const value = { fieldId: "f1", groupId: "g1", groupLabel: "Chest", inputType: "TEXT" };
const profile = {
  clientCustomerProfileId: "p1",
  brandId: "b1",
  customerId: "c1",
  businessLine: "mens",
  label: "Wedding",
  values: [value],
};
/**
 * The leading space shows that the schema leaves tidying to later code. With 79 of these and one
 * empty string the list has 80 entries and passes; 81 is too many.
 */
const tags = (count: number) => Array.from({ length: count }, (_, index) => ` tag ${index}`);

// Inputs and outcomes are typed as unknown because the rows mix schemas and include inputs that
// are wrong on purpose. A problem appears as the schema's own message where it has one, otherwise
// as Zod's issue code, such as too_big.
test.each<[string, z.ZodType, unknown, unknown]>([
  [
    "a customer as typed",
    createCustomerSchema,
    { ...customer, phone: " ۰۹۱۲ ۳۴۵ ", email: " Sara@Shop.com ", notes: " " },
    { ...customer, phone: "0912 345", email: "Sara@Shop.com" },
  ],
  [
    "a customer without a digit to call",
    createCustomerSchema,
    { ...customer, phone: "home", address: null },
    ["phone: A phone number must contain at least one digit.", "address: invalid_type"],
  ],
  [
    "a business without a number",
    createCustomerSchema,
    { ...customer, businessBuyer: { name: "Mill", strn: " " } },
    ["businessBuyer.ntn: A business customer needs an NTN or an STRN."],
  ],
  [
    "an edit of blanks",
    updateCustomerSchema,
    { ...target, name: " ", phone: "", address: " ", notes: "", email: " " },
    target,
  ],
  [
    "an edit that removes",
    updateCustomerSchema,
    { ...target, email: null, tags: null, businessBuyer: null },
    { ...target, email: null, tags: null, businessBuyer: null },
  ],
  [
    "an edit that removes what cannot go",
    updateCustomerSchema,
    { ...target, name: null, address: null, notes: null, consent: null },
    ["name: invalid_type", "address: invalid_type", "notes: invalid_type", "consent: invalid_type"],
  ],
  [
    "tags still to be tidied",
    updateCustomerSchema,
    { ...target, tags: ["", ...tags(79)] },
    { ...target, tags: ["", ...tags(79)] },
  ],
  ["more tags than tidying takes", updateCustomerSchema, { ...target, tags: tags(81) }, ["tags: too_big"]],
  [
    "consent that only a message gives",
    updateCustomerSchema,
    { ...target, consent: { state: "granted", source: "stop_reply" } },
    ["consent.source: invalid_value"],
  ],

  [
    "a profile with a blank answer",
    createCustomerProfileSchema,
    { ...profile, values: [{ ...value, fieldLabel: " ", textValue: "  " }] },
    { ...profile, values: [{ ...value, textValue: "" }] },
  ],
  [
    "a profile of too many values",
    createCustomerProfileSchema,
    { ...profile, values: Array.from({ length: 201 }, () => value) },
    ["values: too_big"],
  ],
  [
    "an undeclared key in a value",
    createCustomerProfileSchema,
    { ...profile, values: [{ ...value, ordinal: 1 }] },
    ["values.0: unrecognized_keys"],
  ],
  [
    "a profile that loses its notes",
    updateCustomerProfileSchema,
    { ...target, label: " ", notes: null },
    { ...target, notes: null },
  ],
  [
    "a measurement voided for nothing",
    voidProfileMeasurementSchema,
    { ...target, measurementId: "", voidReason: " " },
    ["measurementId: A client id is required.", "voidReason: A reason is required."],
  ],

  [
    "a sign-in on a Persian keyboard",
    authenticateSchema,
    { username: " Sara۱ ", password: " ۱ " },
    { username: "Sara1", password: " ۱ " },
  ],
  [
    "a sign-in without a password",
    authenticateSchema,
    { username: "sara", password: "" },
    ["password: Enter your password."],
  ],
  [
    "a short password that takes a shorter one's place",
    setPasswordSchema,
    { userId: "u1", password: "abcd", currentPassword: "a" },
    { userId: "u1", password: "abcd", currentPassword: "a" },
  ],
  [
    "a password that is too short",
    setPasswordSchema,
    { userId: "u1", password: "abc" },
    ["password: A password must be at least 4 characters."],
  ],
])("%s", (_, schema, input, outcome) => {
  // The strict comparison treats a key set to undefined as different from an absent key, so a
  // dropped field must really be gone. For failures, the order of the issues counts too.
  expect(outcomeOf(schema, input)).toStrictEqual(outcome);
});
