/*
 * Checks the inputs for staff pay that come from three modules: designer assignments, corrections
 * to designer pay, and salary adjustments. The three fixtures are complete, valid inputs. The
 * first table shows that they pass unchanged; the second spreads them and alters one or two
 * fields, so that a refusal can be traced to that alteration.
 */
import { expect, test } from "vitest";
import { createDesignerAssignmentSchema } from "#shared/inputs/designer-assignments.ts";
import { createDesignerPayCorrectionSchema } from "#shared/inputs/designer-pay.ts";
import { createSalaryAdjustmentSchema } from "#shared/inputs/salaries.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";

const money = (amount: number) => ({ amount, currencyCode: "IRT" });
const shop = { brandId: "b1", storeId: "s1" };
/**
 * A piece rate of zero is accepted here together with rateIsOneOff set to true. Changing only that
 * flag to false is refused below.
 */
const assignment = {
  clientDesignerAssignmentId: "a1",
  ...shop,
  orderDetailId: "g1",
  orderId: "o1",
  designerId: "d1",
  compensationModel: "commission",
  pieceRate: money(0),
  rateIsOneOff: true,
};
/**
 * Kept pay needs both an amount of zero and the id of the redo. Turning only the type into a bonus
 * therefore breaks the rule on the amount.
 */
const correction = {
  clientDesignerPayCorrectionId: "c1",
  ...shop,
  deviceId: "t1",
  designerAssignmentId: "a1",
  type: "kept",
  amount: money(0),
  reason: "Torn by the next one",
  redoAssignmentId: "a2",
};
/**
 * The amount is positive although this is a deduction. Month 12 is the last allowed; the refusals
 * below use 13, and 1299, one below the earliest year.
 */
const adjustment = { type: "deduction", amount: money(5), year: 1403, month: 12, reason: "Late" };
/**
 * The text before the colon is the path of the field, as outcomeOf reports it.
 */
const NEEDS_ZERO = "amount: Pay kept is recorded at zero; a bonus or deduction needs an amount above zero.";
const NEEDS_REDO = "redoAssignmentId: Pay kept answers a fault fixed by somebody else, so it names that hand-over.";

test.each([
  ["spell", createDesignerAssignmentSchema, assignment],
  ["correction", createDesignerPayCorrectionSchema, correction],
  ["adjustment", createSalaryAdjustmentSchema, adjustment],
])("accepts a %s", (_, schema, input) => {
  // Strict equality with the input also shows that no field was dropped, converted or added.
  expect(outcomeOf(schema, input)).toStrictEqual(input);
});

test.each([
  [
    "rate that is not a one-off",
    createDesignerAssignmentSchema,
    { ...assignment, rateIsOneOff: false },
    ["rateIsOneOff: invalid_value"],
  ],
  [
    "kept pay with an amount and no redo",
    createDesignerPayCorrectionSchema,
    {
      ...correction,
      amount: money(5),
      redoAssignmentId: undefined,
    },
    [NEEDS_ZERO, NEEDS_REDO],
  ],
  ["bonus of nothing", createDesignerPayCorrectionSchema, { ...correction, type: "bonus" }, [NEEDS_ZERO]],
  [
    "month and a year that don't exist",
    createSalaryAdjustmentSchema,
    { ...adjustment, year: 1299, month: 13 },
    ["year: too_small", "month: too_big"],
  ],
  ["blank reason", createSalaryAdjustmentSchema, { ...adjustment, reason: " " }, ["reason: A reason is required."]],
])("refuses a %s", (_, schema, input, issues) => {
  // The whole list is compared in order, so one additional issue fails the test too.
  expect(outcomeOf(schema, input)).toEqual(issues);
});
