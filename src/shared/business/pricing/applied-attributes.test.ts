/*
 * Checks that a stored garment turns back into form entries with its groups flattened and its
 * answers intact.
 */
import { expect, test } from "vitest";
import { appliedAttributesToEntries } from "#shared/business/pricing/applied-attributes.ts";
import { money } from "#shared/utils/money.ts";

test("a stored garment opens with its values, and keeps no price except an agreed amount", () => {
  const option = { quantity: 1, unitPrice: money(700, "PKR") };
  const groups = [
    {
      fields: [
        {
          fieldId: "collar",
          selectedOptions: [
            { ...option, optionId: "ban", pricingType: "FLAT" as const },
            { ...option, optionId: "handwork", pricingType: "VARIABLE" as const },
          ],
        },
      ],
    },
    {
      fields: [
        { fieldId: "chest", numberValue: 0 },
        { fieldId: "remark", textValue: "" },
      ],
    },
  ];
  // Strict equality also fails on a key that is present but undefined, so "ban" must have no
  // `amount` key at all. The 0 and the empty text must survive, and a number without a unit gets
  // an empty one.
  expect(appliedAttributesToEntries(groups)).toStrictEqual([
    {
      fieldId: "collar",
      selectedOptions: [
        { optionId: "ban", quantity: 1 },
        { optionId: "handwork", quantity: 1, amount: 700 },
      ],
    },
    { fieldId: "chest", numberValue: 0, unit: "" },
    { fieldId: "remark", textValue: "" },
  ]);
});
