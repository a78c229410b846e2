import { expect, it } from "vitest";
import type { GarmentIssue } from "#shared/business/pricing/garment-issues.ts";
import type { AppliedField } from "#shared/collections/order-detail/order-detail.blocks.ts";
import { withoutDirectionMarks } from "#shared/utils/text-folding.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { firstCompletion, firstStrongDir, tileCodesOf } from "#ui/features/garment-form/codes.ts";
import { blockingIssuesOf, issueText, noticeText, visibleIssues } from "#ui/features/garment-form/issues.ts";
import { summariseFields } from "#ui/features/garment-form/summarise-fields.ts";
import { stringsFor } from "#ui/strings/string-table.ts";

const t = stringsFor("en");

it.each([
  ["", undefined, undefined],
  ["A", undefined, "AB-12"],
  ["a", undefined, "ab-7"],
  ["aB", undefined, "AB-12"],
  ["A", 4, "ab-7"],
  ["K1", undefined, undefined],
  ["z", undefined, undefined],
])("completes %j, limited to %s letters, as %s", (typed, maxLength, completion) => {
  expect(firstCompletion(["AB-12", "ab-7", "K10", "k1"], typed, maxLength)).toBe(completion);
});

it("takes a code's direction from its first letter", () => {
  expect(["12-گل a", "12-a گل", "12-"].map(firstStrongDir)).toEqual(["rtl", "ltr", undefined]);
});

it("offers the library's active tiles, then the default set's aliases before the others', each code once", () => {
  const tile = (code: string, more = {}) => documentFor("tappe_tiles", { id: code, code, active: true, ...more });
  const set = (id: string, codes: string[], more = {}) => {
    const codeAliases = codes.map((code) => ({ code, tileId: "tile" }));
    return documentFor("tappe_sets", { id, active: true, isDefault: false, codeAliases, ...more });
  };
  const tiles = [
    tile("a"),
    tile("b", { library: "cuffs" }),
    tile("c", { library: "hems" }),
    tile("d", { active: false }),
  ];
  const others = [set("1", ["other"]), set("2", ["retired"], { active: false })];
  expect(tileCodesOf([...others, set("3", ["A", "own"], { isDefault: true })], tiles, "cuffs")).toEqual([
    "a",
    "b",
    "own",
    "other",
  ]);
  expect(tileCodesOf(others, tiles, "cuffs")).toEqual([]);
});

it("summarises options, numbers and texts up to a limit, and says when there are more", () => {
  const field = (value: Partial<AppliedField>): AppliedField => ({
    fieldId: "f",
    inputType: "TEXT",
    ordinal: 0,
    ...value,
  });
  const silk = { optionId: "o", label: "Silk", pricingType: "PER_UNIT", quantity: 2.5, unitLabel: "m" } as const;
  const fields = [{ selectedOptions: [silk] }, { numberValue: 0, unit: "cm" }, { textValue: "K1" }, { textValue: "x" }];
  const summary = (limit: number) => summariseFields(fields.map(field), "decimal", limit);
  expect([summary(3), summary(4)]).toEqual(["Silk ×2.5 m · 0 cm · K1 · …", "Silk ×2.5 m · 0 cm · K1 · x"]);
});

it("shows what is missing only after an attempt, and lets a corrected quantity pass", () => {
  const issues = (["number_required", "text_too_long", "quantity_clamped"] as const).map((code): GarmentIssue => ({
    code,
    fieldId: "f",
    groupLabel: "Sizes",
  }));
  expect(visibleIssues(issues, false)).toEqual(issues.slice(1));
  expect(blockingIssuesOf(visibleIssues(issues, true))).toEqual(issues.slice(0, 2));
});

it("names the option before the field, and a renamed option by its new name", () => {
  const place = { fieldId: "f", groupLabel: "Trim", fieldLabel: "Lace" };
  expect(issueText({ ...place, code: "quantity_clamped", optionLabel: "Gold", expected: "2" }, t, "fraction")).toBe(
    "Gold — the quantity was corrected to: 2",
  );
  expect(
    withoutDirectionMarks(
      noticeText({ ...place, code: "option_renamed", previous: "Old", current: "New" }, t, "fraction"),
    ),
  ).toBe(`Lace — ${t.noticeOptionRenamed} New`);
});

it.each([
  ["fraction", "16\u00A03/8"],
  ["decimal", "16.375"],
] as const)("writes a size out of range as the form does: %s", (style, size) => {
  const place = { fieldId: "f", groupLabel: "Sizes", code: "number_out_of_range" } as const;
  const limit = { ...place, expected: "16.375" };
  expect(issueText(limit, t, style)).toBe(`Sizes — ${t.orderIssueNumberTooLarge} ${size}`);
  expect(issueText({ ...limit, isMinimum: true }, t, style)).toBe(`Sizes — ${t.orderIssueNumberTooSmall} ${size}`);
  expect(withoutDirectionMarks(noticeText({ ...place, previous: "16.375" }, t, style))).toBe(
    `Sizes — ${t.noticeNumberOutOfRange} ${size}`,
  );
});
