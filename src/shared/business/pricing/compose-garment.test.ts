/*
 * Checks how entries of the order form become a priced garment, and how a stored garment fares
 * when the catalogue changes, when it is amended and when it is copied. The cases share one
 * catalogue, which `chainWith` copies with edits so that no case alters it for another. `compose`
 * puts a case's entries after a valid base garment that costs 2000, so most expected amounts read
 * as 2000 plus what the case adds. The cases for stored garments turn a composed result back into
 * entries and compose those again, usually with the agreed terms.
 */
import { describe, expect, test } from "vitest";
import { appliedAttributesToEntries } from "#shared/business/pricing/applied-attributes.ts";
import { type AttributeChain, chainIsEmpty } from "#shared/business/pricing/attribute-chain.ts";
import { agreedTermsFrom, composeGarment, type GarmentToCompose } from "#shared/business/pricing/compose-garment.ts";
import { copyOfCommittedGarment } from "#shared/business/pricing/copy-garment.ts";
import { defaultGarmentEntries, garmentIsUntouched } from "#shared/business/pricing/default-entries.ts";
import { blocksAmendment, droppedPricedOptions } from "#shared/business/pricing/dropped-options.ts";
import { hasBlockingIssue } from "#shared/business/pricing/garment-issues.ts";
import { garment, rupees, sample } from "#shared/business/testing/documents.ts";
import type { AttributeField } from "#shared/collections/attribute-field/attribute-field.schema.ts";
import type { AttributeOption } from "#shared/collections/attribute-option/attribute-option.schema.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import { money } from "#shared/utils/money.ts";

/**
 * The spread comes last, so a case can override a default, `inputType` included.
 */
const field = (id: string, groupId: string, ordinal: number, fields: Partial<AttributeField>) =>
  sample("attribute_fields", { id, groupId, ordinal, inputType: "SELECT", ...fields });

/**
 * The label defaults to the id, so an expected issue or label such as "suit" can be read straight
 * off the option's id.
 */
const option = (id: string, fieldId: string, ordinal: number, fields: Partial<AttributeOption>) =>
  sample("attribute_options", { id, label: id, fieldId, ordinal, onByDefault: false, ...fields });

/**
 * Groups, the fields of `work` and the options of `extras` are listed against their ordinals, so a
 * result in form order cannot come from the order of these arrays. `extras` is given no label,
 * which the case about naming a question by its answers depends on.
 */
const CHAIN: AttributeChain = {
  groups: [
    sample("attribute_groups", { id: "sizes", label: "Sizes", ordinal: 2 }),
    sample("attribute_groups", { id: "work", label: "Work", ordinal: 1 }),
  ],
  fields: [
    field("extras", "work", 2, {}),
    field("style", "work", 1, { label: "Style", minSelections: 1, maxSelections: 1 }),
    field("chest", "sizes", 1, { inputType: "NUMBER", numberRequired: true, minValue: 0, maxValue: 60, unit: "in" }),
    field("monogram", "sizes", 2, { inputType: "TEXT", maxLength: 3 }),
  ],
  options: [
    option("suit", "style", 1, { pricingType: "FLAT", price: { normal: rupees(2000), rush: rupees(2500) } }),
    option("plain", "style", 2, { pricingType: "NONE" }),
    option("repair", "extras", 2, { pricingType: "VARIABLE" }),
    option("lace", "extras", 1, {
      pricingType: "PER_UNIT",
      price: { normal: rupees(333) },
      quantityPrecision: 1,
      quantityMax: 10,
      unitLabel: "m",
    }),
  ],
  storePrices: [],
};

/** The chain with some of its documents changed, or deleted where the change is `null`. */
function chainWith(changes: Readonly<Record<string, object | null>>): AttributeChain {
  // One lookup serves groups, fields and options, so an id must be unique across the three lists.
  // An id that is not in `changes` spreads `undefined`, which changes nothing, while an explicit
  // `{ price: undefined }` overwrites the price and so removes it.
  const change = <D extends { readonly id: string }>(documents: readonly D[]) =>
    documents.filter(({ id }) => changes[id] !== null).map((document) => ({ ...document, ...changes[document.id] }));
  return { ...CHAIN, groups: change(CHAIN.groups), fields: change(CHAIN.fields), options: change(CHAIN.options) };
}

/**
 * Without option ids this is still an entry, with an empty selection. In `compose` it replaces the
 * suit, which is how a case leaves a required choice unanswered.
 */
const pick = (fieldId: string, ...optionIds: string[]) => ({
  fieldId,
  selectedOptions: optionIds.map((optionId) => ({ optionId, quantity: 1 })),
});
const lace = (quantity: number) => ({ fieldId: "extras", selectedOptions: [{ optionId: "lace", quantity }] });
/**
 * The amount typed for a variable price travels with the pick, since the catalogue has none for
 * `repair`.
 */
const repair = (amount: number) => ({
  fieldId: "extras",
  selectedOptions: [{ optionId: "repair", quantity: 1, amount }],
});

/**
 * Passing "" differs from leaving the unit out of the entry: only a missing unit falls back to the
 * one of the field.
 */
const chest = (numberValue: number, unit = "in") => ({ fieldId: "chest", numberValue, unit });

/**
 * Valid as it stands: 0 answers the required number and lies within 0 to 60, and one pick meets
 * both the minimum and the maximum of `style`.
 */
const SUIT: GarmentEntry[] = [chest(0), pick("style", "suit")];
const AT_STORE = { chain: CHAIN, tier: "normal", storeId: "store", currencyCode: "PKR" } as const;

/** A later entry replaces the suit's own. */
const compose = (entries: readonly GarmentEntry[], terms: Partial<GarmentToCompose> = {}) =>
  composeGarment({ ...AT_STORE, entries: [...SUIT, ...entries], ...terms });

test("a garment stores its answers in the order of the form, with subtotals only where something is priced", () => {
  // Both picks must share one entry, because entries are keyed by field and a second one for
  // `extras` would replace the first. Repair is put before lace to show that the result follows
  // the ordinals.
  const extras = { fieldId: "extras", selectedOptions: [...repair(150).selectedOptions, ...lace(2.5).selectedOptions] };
  const { appliedAttributes, unitAmount, issues } = compose([extras, { fieldId: "monogram", textValue: " " }]);
  // Lace costs 2.5 × 333 = 832.5, rounded to 833. With 150 for the repair that makes 983, and with
  // 2000 for the suit 2983. The blank monogram is optional, so it raises no issue.
  expect([unitAmount, issues]).toEqual([rupees(2983), []]);
  expect(appliedAttributes[0]).toMatchObject({
    groupLabel: "Work",
    subtotal: rupees(2983),
    fields: [
      { fieldLabel: "Style", subtotal: rupees(2000) },
      {
        subtotal: rupees(983),
        selectedOptions: [
          { label: "lace", quantity: 2.5, unitLabel: "m", unitPrice: rupees(333), lineTotal: rupees(833) },
          { label: "repair", unitPrice: rupees(150) },
        ],
      },
    ],
  });
  // `toEqual` would fail on a subtotal of 0 here, and on a stored blank monogram. The measurement
  // 0 must stay, since it is an answer and not a missing one.
  expect(appliedAttributes[1]).toEqual({
    groupId: "sizes",
    groupLabel: "Sizes",
    ordinal: 2,
    showOnCustomerReceipt: true,
    fields: [{ fieldId: "chest", inputType: "NUMBER", ordinal: 1, numberValue: 0, unit: "in" }],
  });
});

test("a size from a draft that names no unit is taken in the one that is asked for", () => {
  const { appliedAttributes, issues } = compose([{ fieldId: "chest", numberValue: 40 }]);
  expect(issues).toEqual([]);
  expect(appliedAttributes[1]?.fields).toMatchObject([{ numberValue: 40, unit: "in" }]);
});

test("rush work costs its own rate where there is one, and a store's price replaces both", () => {
  const own = sample("attribute_option_store_prices", {
    optionId: "suit",
    storeId: "store",
    price: { normal: rupees(2200) },
  });
  // Lace has no rush rate, so its normal 333 is charged in the rush tier as well.
  const rushAt = (...storePrices: AttributeChain["storePrices"]) =>
    compose([lace(1)], { tier: "rush", chain: { ...CHAIN, storePrices } }).unitAmount.amount;
  // The store's price has no rush rate either, yet its normal 2200 wins over the catalogue's rush
  // 2500: 2200 + 333 = 2533.
  expect(rushAt(own)).toBe(2533);
  // A price of another store and a deleted one are both ignored, which leaves the catalogue's rush
  // rate: 2500 + 333 = 2833.
  expect(rushAt({ ...own, storeId: "other" }, { ...own, deletedAt: "2026-01-01T00:00:00.000Z" })).toBe(2833);
});

test("of several questions under one heading, one without a label is named by its answers", () => {
  const { issues } = compose([], { chain: chainWith({ extras: { minSelections: 1 } }) });
  // Matching an array also checks its length, so the answered `style` must raise nothing. The
  // options are joined in form order, lace first.
  expect(issues).toMatchObject([{ code: "required_selection_missing", fieldLabel: "lace / repair" }]);
});

test.each([
  ["no choice", [pick("style")], {}, ["required_selection_missing"], 0],
  ["two choices", [pick("style", "plain", "suit")], {}, ["too_many_selections 1"], 2000],
  ["a retired option", [], { suit: { active: false } }, ["option_unavailable", "required_selection_missing"], 0],
  ["another field's option", [pick("extras", "suit")], {}, ["option_unavailable"], 2000],
  ["no price", [], { suit: { price: undefined } }, ["option_not_priced"], 0],
  ["a price in dollars", [], { suit: { price: { normal: money(5, "USD") } } }, ["option_currency_mismatch"], 0],
  ["no amount", [pick("extras", "repair")], {}, ["variable_amount_missing"], 2000],
  ["a fractional amount", [repair(1.5)], {}, ["variable_amount_missing"], 2000],
  ["an amount of 0", [repair(0)], {}, [], 2000],
  ["half a metre", [lace(0.5)], {}, [], 2167],
  ["too much", [lace(12)], {}, ["quantity_clamped 10"], 5330],
  ["too fine", [lace(1.26)], {}, ["quantity_clamped 1.3"], 2433],
  ["no quantity at all", [lace(Number.NaN)], {}, ["quantity_clamped 0.1"], 2033],
  ["no number", [{ fieldId: "chest" }], {}, ["number_required"], 2000],
  ["a large number", [chest(61)], {}, ["number_out_of_range 60"], 2000],
  ["a long text", [{ fieldId: "monogram", textValue: "ABCD" }], {}, ["text_too_long 3"], 2000],
  ["no text", [], { monogram: { textRequired: true } }, ["text_required"], 2000],
  ["a size in centimetres", [chest(40, "cm")], {}, ["number_in_other_unit"], 2000],
  ["a size without a unit, where centimetres are asked for now", [chest(40, "")], {}, ["number_in_other_unit"], 2000],
  ["a retired group", [], { work: { active: false } }, ["no_longer_taken suit"], 0],
  ["a retired question without prices", [pick("style", "plain")], { style: { active: false } }, [], 0],
  ["a deleted question", [], { chest: null }, ["no_longer_taken 0 in"], 2000],
  ["a deleted question with its options", [], { style: null, suit: null }, ["no_longer_taken"], 0],
  ["a size that is now a text", [], { chest: { inputType: "TEXT" } }, ["no_longer_taken 0 in"], 2000],
  [
    "a text that is now a choice",
    [{ fieldId: "monogram", textValue: "KR" }],
    { monogram: { inputType: "SELECT" } },
    ["no_longer_taken KR"],
    2000,
  ],
])("%s", (_, entries, changes, expected, amount) => {
  const { issues, unitAmount } = compose(entries, { chain: chainWith(changes) });
  // Joins code and expected value into one string. The trim removes the trailing space of issues
  // that have no expected value.
  expect(issues.map(({ code, expected = "" }) => `${code} ${expected}`.trim())).toEqual(expected);
  expect(unitAmount.amount).toBe(amount);
  // Among the issues in this table only a clamped quantity lets the garment through, as it has
  // already been corrected. An empty list does not block.
  expect(hasBlockingIssue(issues)).toBe(expected.some((issue) => !issue.startsWith("quantity_clamped")));
});

test.each([
  [-1, "0", true],
  [61, "60", false],
])("the size %s breaks the limit %s", (size, expected, isMinimum) => {
  // `expected` is the nearest allowed value, and `isMinimum` tells which limit was broken: -1 is
  // raised to 0, 61 is lowered to 60.
  expect(compose([chest(size), pick("style", "suit")]).issues).toMatchObject([{ expected, isMinimum }]);
});

describe("a stored garment", () => {
  // Costs 2000 + 833 = 2833, the amount that the cases below expect to survive.
  const stored = compose([lace(2.5)]).appliedAttributes;
  const entries = appliedAttributesToEntries(stored);
  // Edits come after the stored entries, so an edit replaces the stored answer to the same
  // question while the other answers stay as they were sold.
  const amend = (edits: GarmentEntry[], changes: Record<string, object | null>) =>
    compose([...entries, ...edits], { chain: chainWith(changes), agreed: agreedTermsFrom(stored) });

  // The changes would alter the price or raise an issue if today's catalogue applied. The stored
  // 2.5 m exceeds the new maximum of 2 but is not clamped because it is unchanged, and the stored
  // 0 in is not held against the new minimum of 50.
  test.each([
    ["repriced and renamed", { suit: { label: "Suit", price: { normal: rupees(9000) } }, lace: { quantityMax: 2 } }],
    ["retired or deleted", { suit: { active: false }, lace: null }],
    ["without its field", { style: null }],
    ["asking for the same in writing", { style: { inputType: "TEXT", textRequired: true } }],
    ["asking for centimetres", { chest: { unit: "cm", minValue: 50, maxValue: 200 } }],
    ["without its group", { work: null }],
  ])("keeps its terms when the catalogue is %s", (_, changes) => {
    // Compares the whole result, so labels, units and line totals must match the stored ones and
    // not just the sum.
    expect(amend([], changes)).toEqual({ appliedAttributes: stored, unitAmount: rupees(2833), issues: [] });
  });

  test("a new tier prices it anew, and keeps a measurement that the form no longer asks for", () => {
    const chain = chainWith({ suit: { price: { normal: rupees(9000) } }, chest: { active: false } });
    // With `isRequoted` only answers without a subtotal remain agreed. The suit is therefore
    // charged at today's 9000, giving 9000 + 833 = 9833, while the chest size is carried over
    // although its question is retired.
    const requoted = compose(entries, { chain, agreed: agreedTermsFrom(stored), isRequoted: true });
    expect(requoted).toMatchObject({ unitAmount: rupees(9833), issues: [] });
    expect(requoted.appliedAttributes[1]).toEqual(stored[1]);
  });

  test("a size that was typed before its question was retired does not replace the stored one without a word", () => {
    // The stored size is 0, so 41 is an edit. A retired question cannot take it, and the issue
    // quotes the typed value so that it can be shown.
    const { issues } = amend([chest(41)], { chest: { active: false } });
    expect(issues).toMatchObject([{ code: "no_longer_taken", fieldId: "chest", expected: "41 in" }]);
  });

  test("a changed quantity is clamped at the agreed price, and a new option costs today's", () => {
    const changes = {
      lace: { quantityMax: 3, price: { normal: rupees(1) } },
      plain: { pricingType: "FLAT", price: { normal: rupees(50) } },
    };
    // Lace goes from 4 to the new maximum of 3 at the agreed 333, not at today's 1, which makes
    // 999. `plain` was not part of the sale, so today's 50 is added: 1049.
    expect(amend([lace(4), pick("style", "plain")], changes).unitAmount).toEqual(rupees(1049));
  });

  test("an option that can no longer be priced is listed as dropped and does not block; a removed one is not listed", () => {
    // Composed without agreed terms, so the suit needs a catalogue price and is left out of the
    // result for lack of one.
    const { appliedAttributes, issues } = compose(entries, { chain: chainWith({ suit: { price: undefined } }) });
    const dropped = droppedPricedOptions(stored, appliedAttributes, entries);
    expect(dropped).toMatchObject([{ groupLabel: "Work", fieldLabel: "Style", optionLabel: "suit" }]);
    // The same issues block when the loss is not in the dropped list, so the list has to be passed
    // along with them.
    expect([blocksAmendment(issues, dropped), blocksAmendment(issues, [])]).toEqual([false, true]);
    // Here the entries pick `plain` instead, so the suit's absence is the user's own choice. Lace
    // is not listed because it is still among the applied options.
    expect(droppedPricedOptions(stored, appliedAttributes, [pick("style", "plain")])).toEqual([]);
  });

  test("its copy is a new sale: no agreed amount, no rush where the line has none, and the losses are reported", () => {
    const { appliedAttributes } = compose([repair(150)]);
    // The stored price is 2000 + 150 = 2150, sold at the rush tier, which the business line below
    // does not support.
    const copy = copyOfCommittedGarment(
      garment(1, 2150, { appliedAttributes, pricingTier: "rush", quantity: 2, notes: "" }),
      {
        ...AT_STORE,
        chain: chainWith({ suit: null }),
        businessLine: "mens",
        businessLineWorkflow: { mens: { requiresDesignerStep: true, supportsRushPricing: false } },
      },
    );
    // The repair comes back without its 150, so it has to be entered again. `style` has no entry
    // at all, since its only pick is gone.
    expect(copy).toEqual({
      entries: [pick("extras", "repair"), chest(0)],
      quantity: 2,
      pricingTier: "normal",
      dropped: [expect.objectContaining({ optionLabel: "suit" })],
    });
  });

  // The last two columns are the fields that are copied and the notices for those that are not.
  // Retiring the group `work` loses two answers and so gives two notices.
  test.each<[string, Record<string, object | null>, string[], object[]]>([
    ["in another unit", { chest: { unit: "cm" } }, ["style", "extras"], [{ code: "unit_changed", previous: "in" }]],
    ["of another type", { chest: { inputType: "TEXT" } }, ["style", "extras"], [{ code: "field_type_changed" }]],
    ["of a deleted question", { chest: null }, ["style", "extras"], [{ code: "field_gone" }]],
    ["of a retired group", { work: { active: false } }, ["chest"], [{ fieldId: "style" }, { code: "field_retired" }]],
  ])("its copy leaves out an answer %s, and says so", (_, changes, copied, notices) => {
    const chain = chainWith(changes);
    const copy = copyOfCommittedGarment(garment(1, 2833, { appliedAttributes: stored }), {
      ...AT_STORE,
      chain,
      businessLineWorkflow: undefined,
      businessLine: "mens",
    });
    expect(copy.entries.map(({ fieldId }) => fieldId)).toEqual(copied);
    expect(copy.profileNotices).toMatchObject(notices);
    const { issues } = composeGarment({ ...AT_STORE, chain, entries: copy.entries });
    // What the copy left out must not be reported a second time when it is composed. Other issues
    // may remain, such as the required chest size that now has to be measured in centimetres.
    expect(issues.map(({ code }) => code)).not.toContain("no_longer_taken");
  });
});

test("a new garment starts with the defaults that fit, and is untouched until something else is entered", () => {
  const preset = { onByDefault: true };
  const chain = chainWith({
    suit: preset,
    plain: preset,
    lace: { ...preset, quantityMin: 2 },
    repair: { ...preset, active: false },
  });
  const defaults = defaultGarmentEntries(chain);
  // `style` takes one selection, so of its two presets only the first in form order fits. Lace
  // starts at its minimum of 2, and the retired repair is skipped despite its preset.
  expect(defaults).toEqual([pick("style", "suit"), lace(2)]);
  expect(garmentIsUntouched(defaults, chain)).toBe(true);
  // Clearing a default or typing only blanks does not count as entering something.
  expect(garmentIsUntouched([pick("style"), { fieldId: "monogram", textValue: " " }], chain)).toBe(true);
  const edits = [lace(3), pick("style", "plain"), { fieldId: "chest", numberValue: 0 }];
  // Keeps the edits that pass as untouched, and there must be none. A measurement of 0 counts as
  // entered.
  expect(edits.filter((edit) => garmentIsUntouched([edit], chain))).toEqual([]);
  // The second chain still has its fields and options, but no active group to show them under.
  expect([chain, chainWith({ work: null, sizes: { active: false } })].map(chainIsEmpty)).toEqual([false, true]);
});
