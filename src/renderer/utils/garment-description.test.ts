/*
 * Checks how the fields of a garment become the rows of its description, for the workshop's ticket
 * and for the customer. The helpers build small groups and grids, in which a group is matched to
 * its grid by the id that is the key in the map. One garment is described both ways, so the
 * differences come from the arguments alone.
 */
import { describe, expect, it } from "vitest";
import type { AppliedAttribute, AppliedField } from "#shared/collections/order-detail/order-detail.blocks.ts";
import { describeGarment, fieldValues, type TicketGridGroup } from "#ui/utils/garment-description.ts";

/**
 * Without a `textValue` the field is present but has nothing to show.
 */
const text = (fieldId: string, fieldLabel: string, textValue?: string): AppliedField => ({
  fieldId,
  fieldLabel,
  inputType: "TEXT",
  ordinal: 0,
  textValue,
});

const group = (groupId: string, ordinal: number, fields: AppliedField[], forCustomer = true): AppliedAttribute => ({
  groupId,
  groupLabel: groupId,
  ordinal,
  showOnCustomerReceipt: forCustomer,
  fields,
});

/**
 * Each id doubles as its label, so the expected boxes below can be read as ids.
 */
const specification = (label: string, ordinal: number, ids: string[]): TicketGridGroup => ({
  businessLine: "tappe",
  label,
  ordinal,
  fields: ids.map((id) => ({ id, label: id })),
});

it("writes the values of a field in the order options, number, text", () => {
  // A quantity of 1 is left out for "Lace", but written for "Braid", where the unit would
  // otherwise have no number.
  const option = { optionId: "o", pricingType: "NONE", quantity: 1 } as const;
  const field: AppliedField = {
    ...text("f", "Trim", "by hand"),
    selectedOptions: [
      { ...option, label: "Lace" },
      { ...option, label: "Piping", quantity: 2 },
      { ...option, label: "Braid", unitLabel: "m" },
    ],
    numberValue: 32.5,
    unit: "in",
  };
  const options = ["Lace", "Piping ×2", "Braid ×1 m"];
  expect(fieldValues(field, "decimal")).toEqual([...options, "32.5 in", "by hand"]);
  // Only the number changes with the style: 32.5 becomes 32 and 1/2, joined by a space that does
  // not break.
  expect(fieldValues(field, "fraction")).toEqual([...options, "32\u00A01/2 in", "by hand"]);
});

describe("a garment's description", () => {
  const grids = new Map([
    ["neck", specification("neck", 1, ["ring", "band"])],
    ["hem", specification("hem", 2, ["edge"])],
  ]);
  // Covers three situations: `gone` has a value but no box in the neck grid, `hem` has a grid but
  // no values, and `notes` has no grid and is hidden from the customer.
  const garment = [
    group("neck", 1, [text("band", "band", "12"), text("gone", "gone", "7")]),
    group("notes", 3, [text("n", "Note", "careful")], false),
  ];

  it("has every box on an embroiderer's ticket, at its place on the paper", () => {
    // `ring` keeps its empty box in front of `band`, as in the grid. `gone` is not in the grid and
    // follows at the end, so its value is not lost.
    const neck = [
      { label: "ring", value: "" },
      { label: "band", value: "12" },
      { label: "gone", value: "7" },
    ];
    // `hem` comes from the grids alone and stands second, in line with its ordinal of 2. `values`
    // lists only what was filled in, while `grid` also has the empty boxes.
    expect(describeGarment(garment, false, grids, "tappe")).toEqual([
      { label: "neck", values: ["band 12", "gone 7"], grid: neck },
      { label: "hem", values: [], grid: [{ label: "edge", value: "" }] },
      { label: "notes", values: ["Note careful"] },
    ]);
  });

  it("shows the customer their own rows and no empty box", () => {
    const neck = [
      { label: "band", value: "12" },
      { label: "gone", value: "7" },
    ];
    // `hem` is absent because nothing was filled in for it, and `notes` because its group is not
    // meant for the customer's receipt.
    expect(describeGarment(garment, true, grids)).toEqual([
      { label: "neck", values: ["band 12", "gone 7"], grid: neck },
    ]);
  });

  it("is a plain row where a box would have no label", () => {
    // The label is a single space, so a blank one has to count as missing. The value must then
    // appear in a plain row, without a `grid` property at all.
    const unlabelled = [group("neck", 1, [text("band", " ", "12")])];
    expect(describeGarment(unlabelled, false, grids, "mens")[0]).not.toHaveProperty("grid");
  });
});
