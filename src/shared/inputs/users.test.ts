import { expect, test } from "vitest";
import { cancelSalaryChangeSchema, createSalaryChangeSchema } from "#shared/inputs/salary-changes.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";
import { createUserSchema, updateUserSchema } from "#shared/inputs/users.ts";
import type { z } from "#shared/inputs/zod.ts";

const money = (amount: number) => ({ amount, currencyCode: "IRT" });
const user = { role: "cashier", name: "Sara", username: "sara1" };
const target = { id: "u1", expectedVersion: 2 };
const change = { expectedVersion: 2, salaryAmount: money(1), year: 1404, month: 12, reason: "Raise" };
const exception = { optionId: "o1", handPieceRate: money(0) };
const stores = (count: number) => Array.from({ length: count }, (_, index) => `s${index}`);
const NOTHING = "Amount must be more than zero.";

test.each<[string, z.ZodType, unknown, unknown]>([
  [
    "an account typed in Persian digits",
    createUserSchema,
    { ...user, username: " sara۱ ", phone: " ", storeIds: [] },
    { ...user, storeIds: [] },
  ],
  [
    "an account with faulty pay",
    createUserSchema,
    { ...user, commissionRate: 50, salaryAmount: money(0), fixedRateAmount: money(-1), wagePlace: "default" },
    ["commissionRate: too_big", `salaryAmount: ${NOTHING}`, `fixedRateAmount: ${NOTHING}`, "wagePlace: invalid_value"],
  ],
  [
    "as many branches as pass",
    updateUserSchema,
    { ...target, storeIds: stores(50) },
    { ...target, storeIds: stores(50) },
  ],
  ["a branch too many", updateUserSchema, { ...target, storeIds: stores(51) }, ["storeIds: too_big"]],
  [
    "a branch twice and a blank one",
    updateUserSchema,
    { ...target, storeIds: ["s1", "", "s1"] },
    ["storeIds.1: A valid store is required.", "storeIds.0: duplicate", "storeIds.2: duplicate"],
  ],
  [
    "an edit of what is fixed",
    updateUserSchema,
    { ...target, brandId: "b2", compensationModel: "salary", active: false },
    target,
  ],
  [
    "an account that loses its figures",
    updateUserSchema,
    { ...target, phone: "", fixedRateAmount: null, handRateExceptions: [] },
    { ...target, fixedRateAmount: null, handRateExceptions: [] },
  ],
  [
    "a last day taken back",
    updateUserSchema,
    { ...target, salaryEndDate: null },
    ["salaryEndDate: Must be a valid date."],
  ],
  [
    "two figures for one option",
    updateUserSchema,
    { ...target, handRateExceptions: [exception, exception] },
    ["handRateExceptions: An option may appear only once in a karigar’s exceptions."],
  ],

  ["a raise that stamps itself", createSalaryChangeSchema, { ...change, recordedById: "u2" }, change],
  [
    "a raise in no month",
    createSalaryChangeSchema,
    { ...change, year: 1404.5, month: 13, reason: " " },
    ["year: invalid_type", "month: too_big", "reason: A reason is required."],
  ],
  [
    "a raise withdrawn without saying why",
    cancelSalaryChangeSchema,
    { changeId: " r1 ", expectedVersion: 2 },
    ["reason: invalid_type"],
  ],
])("%s", (_, schema, input, outcome) => {
  expect(outcomeOf(schema, input)).toStrictEqual(outcome);
});
