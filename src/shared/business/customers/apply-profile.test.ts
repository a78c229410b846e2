import { expect, test } from "vitest";
import { applyProfile, applyProfileToGarment } from "#shared/business/customers/apply-profile.ts";
import type { ProfileValue } from "#shared/business/customers/profile-measurements.ts";
import { losesVariableAmounts, rowsHoldingValues, toProfileValues } from "#shared/business/customers/profile-values.ts";
import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import { money } from "#shared/utils/money.ts";

const live = <Row>(rows: readonly Row[]) => rows.map((row, ordinal) => ({ active: true, ordinal, ...row }));
const PRICE = { normal: money(101, "IRT"), rush: money(200, "IRT") };
const CHAIN = {
  groups: live([
    { id: "sizes", label: "Sizes" },
    { id: "style", label: "Style" },
    { id: "old", label: "Old", active: false },
  ]),
  fields: live([
    { id: "chest", groupId: "sizes", label: "Chest", inputType: "NUMBER", unit: "in", minValue: 20, maxValue: 60 },
    { id: "initials", groupId: "style", inputType: "TEXT", maxLength: 3 },
    { id: "trim", groupId: "style", inputType: "SELECT" },
    { id: "hem", groupId: "old", inputType: "NUMBER" },
  ]),
  options: live([
    { id: "plain", fieldId: "trim", label: "plain", pricingType: "FLAT", price: PRICE, onByDefault: true },
    { id: "lace", fieldId: "trim", label: "lace", pricingType: "PER_UNIT", price: PRICE, quantityMax: 10 },
    { id: "gold", fieldId: "trim", label: "Gold", pricingType: "VARIABLE" },
    { id: "fur", fieldId: "trim", label: "fur", pricingType: "NONE", active: false },
  ]),
  storePrices: [],
} as unknown as AttributeChain;

const saved = (fieldId: string, value: Partial<ProfileValue>): ProfileValue => ({
  fieldId,
  groupId: "saved",
  groupLabel: "Saved",
  inputType: "NUMBER",
  ...value,
});
const chest = (numberValue: number, unit = "in") => saved("chest", { numberValue, unit });
const trim = (optionId: string, quantity = 1) =>
  saved("trim", { inputType: "SELECT", selectedOptions: [{ optionId, label: optionId, quantity }] });
const apply = (...values: ProfileValue[]) => applyProfile({ values, chain: CHAIN, tier: "normal", storeId: "store" });

test.each<[readonly string[], boolean, ProfileValue]>([
  [[], true, chest(20)],
  [["field_gone Saved"], false, saved("gone", { numberValue: 1 })],
  [["field_retired Old"], false, saved("hem", { numberValue: 1 })],
  [["field_type_changed Style NUMBER TEXT"], false, saved("initials", { numberValue: 1 })],
  [["unit_changed Sizes cm in"], false, chest(100, "cm")],
  [["number_out_of_range Sizes 0 20"], true, chest(0)],
  [["number_out_of_range Sizes 60.5 60"], true, chest(60.5)],
  [["text_too_long Style 4 3"], true, saved("initials", { inputType: "TEXT", textValue: "ABCD" })],
  [[], false, saved("initials", { inputType: "TEXT", textValue: "" })],
  [["option_gone Style fur"], false, trim("fur")],
  [["quantity_clamped Style 0.5 1"], true, trim("lace", 0.5)],
  [["quantity_clamped Style 12 10"], true, trim("lace", 12)],
  [["option_renamed Style gold Gold", "quantity_clamped Style 3 1", "needs_amount Style Gold"], true, trim("gold", 3)],
])("a saved value gives the notices %j and is kept: %s", (expected, isKept, value) => {
  const { draft, notices } = apply(value);
  const said = notices.map((one) => [one.code, one.groupLabel, one.previous, one.current].filter(Boolean).join(" "));
  expect([said, draft.length > 0]).toEqual([expected, isKept]);
});

test("kept values get today's order and prices, and are saved to a profile without the prices", () => {
  const { draft } = apply(trim("lace", 2.5), chest(40));
  expect(draft).toMatchObject([{ groupId: "sizes" }, { groupId: "style", subtotal: money(253, "IRT") }]);
  expect(draft[0]).not.toHaveProperty("subtotal");
  expect(toProfileValues(draft)).toEqual([
    { ...chest(40), groupId: "sizes", groupLabel: "Sizes", fieldLabel: "Chest" },
    { ...trim("lace", 2.5), groupId: "style", groupLabel: "Style" },
  ]);
  expect([draft, apply(trim("gold")).draft].map(losesVariableAmounts)).toEqual([false, true]);
});

test("a garment gets the newest measurement that was not withdrawn", () => {
  const on = (day: number, voidedAt?: string) => ({
    id: `day ${day}`,
    recordedAt: `2026-05-0${day}T10:00:00Z`,
    values: [chest(40 + day)],
    voidedAt,
  });
  const seedOf = (measurements: readonly object[]) =>
    applyProfileToGarment({ id: "omid", label: "Omid", measurements } as unknown as CustomerProfile, {
      chain: CHAIN,
      storeId: "store",
      businessLineWorkflow: undefined,
      businessLine: "mens",
      pricingTier: "normal",
      entries: [],
    });
  expect(seedOf([on(2), on(3, "2026-05-04T10:00:00Z"), on(1)])).toMatchObject({
    entries: [{ fieldId: "chest", numberValue: 42 }],
    sourceProfileMeasurementId: "day 2",
  });
  expect(seedOf([])).toMatchObject({ entries: [], sourceProfileMeasurementId: "", notes: "", profileNotices: [] });
});

test("replacing only the form's defaults with a profile needs no warning", () => {
  const byDefault = { fieldId: "trim", selectedOptions: [{ optionId: "plain", quantity: 1 }] };
  const typed = [
    { fieldId: "initials", textValue: "O" },
    { fieldId: "chest", numberValue: 0 },
    { fieldId: "gone", numberValue: 1 },
  ];
  expect(rowsHoldingValues([byDefault], CHAIN)).toEqual([]);
  expect(rowsHoldingValues([byDefault, ...typed], CHAIN)).toEqual(["Style", "Sizes"]);
});
