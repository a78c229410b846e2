/*
 * Checks the building blocks of inputs in three parts. The first table runs single schemas at
 * their limits and through their clean-up of text. The second part shows what an object does with
 * absent, blank, null and undeclared fields, and how an edit counts as empty. The last shows which
 * faults still let the later rules of a list or object run.
 */
import { describe, expect, test } from "vitest";
import {
  changesSomething,
  countryCodeSchema,
  customerContactEmailSchema,
  customerEmailSchema,
  dateStringSchema,
  businessDateSchema,
  httpsUrlSchema,
  id,
  instagramHandleSchema,
  optionalLongTextSchema,
  optionalPhoneSchema,
  phoneSchema,
  plainObject,
  shortTextSchema,
  strictObject,
  usernameSchema,
  versioned,
} from "#shared/inputs/blocks.ts";
import { eachOnceBy, list } from "#shared/inputs/blocks/lists.ts";
import {
  cashRoundingMoneySchema,
  moneySchema,
  nonNegativeMoneySchema,
  positiveMoneySchema,
} from "#shared/inputs/blocks/money.ts";
import { nonNegativeQuantitySchema, positiveQuantitySchema } from "#shared/inputs/blocks/quantities.ts";
import { commaList, onlyTrueSchema, queryLimit } from "#shared/inputs/blocks/queries.ts";
import {
  businessBuyerSchema,
  fbrTierSchema,
  ntnSchema,
  rateSchema,
  salesTaxableLinesSchema,
  salesTaxRatePercentSchema,
  salesTaxReportQuerySchema,
  strnSchema,
  taxSettingsSchema,
} from "#shared/inputs/blocks/tax.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";
import { z } from "#shared/inputs/zod.ts";

const usd = (amount: number) => ({ amount, currencyCode: "USD" });
/**
 * Valid tax settings without lineRates. Cases add rates for some lines: a known line may stand
 * alone, but an unknown one such as hats is refused, not dropped.
 */
const taxSettings = { pricing: "included", rateMode: "per_line", ratePercent: 17.5, tagTaxNote: false };

// A fault that starts with a colon has an empty path, as the schema itself was judged and not a
// field in it. Many limits come as a pair, such as an id of 128 characters accepted and one of 129
// refused. The list " a,,b , a" loses its blank entry and its second a, which leaves a and b.
test.each<[string, z.ZodType, unknown, unknown]>([
  ["id at its longest", id("file"), "x".repeat(128), "x".repeat(128)],
  ["id too long", id("file"), "x".repeat(129), [": A valid file is required."]],
  ["id that is no text", id("file"), 7, [": A valid file is required."]],
  ["id left out", plainObject({ fileId: id("file") }), {}, ["fileId: A valid file is required."]],
  ["blank required text", shortTextSchema, "  ", [": too_small"]],
  ["phone in Persian digits", phoneSchema, " ۰۹۱۲ ۳۴۵ ", "0912 345"],
  ["phone without a digit", phoneSchema, "- -", [": A phone number must contain at least one digit."]],
  ["blank optional phone", optionalPhoneSchema, "  ", undefined],
  ["user name in Persian digits", usernameSchema, " Sara۱ ", "Sara1"],
  ["country code", countryCodeSchema, " ir ", "IR"],
  ["instant of any precision", dateStringSchema, "2026-03-01T08:00:00.1234Z", "2026-03-01T08:00:00.1234Z"],
  ["instant elsewhere", dateStringSchema, "2026-03-01T08:00:00+05:00", [": Must be a valid date and time."]],
  ["leap day", businessDateSchema, "2028-02-29", "2028-02-29"],
  ["no leap day", businessDateSchema, "2026-02-29", [": Must be a valid date."]],
  ["e-mail address", customerEmailSchema, " Sara@Shop.com ", "sara@shop.com"],
  ["e-mail address as typed", customerContactEmailSchema, " Sara@Shop.com ", "Sara@Shop.com"],
  ["no e-mail address", customerEmailSchema, "sara@", [": Enter a valid email address."]],
  ["plain address", httpsUrlSchema, "http://shop.com/", [": invalid_format"]],
  ["profile address", instagramHandleSchema, "https://www.Instagram.com/Sara.Shop/?hl=en", "@sara.shop"],
  ["blank handle", instagramHandleSchema, " @ ", undefined],
  [
    "handle with two dots",
    instagramHandleSchema,
    "sara..shop",
    [": An Instagram handle uses letters, numbers, dots and underscores only."],
  ],

  ["largest amount", moneySchema, usd(1e12), usd(1e12)],
  ["amount beyond it", moneySchema, usd(1e12 + 1), ["amount: This amount is too large."]],
  ["fraction of a cent", positiveMoneySchema, usd(12.5), [": This currency does not use fractional amounts."]],
  ["nothing", nonNegativeMoneySchema, usd(0), usd(0)],
  ["nothing paid", positiveMoneySchema, usd(0), [": Amount must be more than zero."]],
  ["widest rounding", cashRoundingMoneySchema, usd(25), [": Cash rounding is 1 to 24 minor units."]],

  ["quantity in thousandths", positiveQuantitySchema, 1.005, 1.005],
  ["quantity that is finer", positiveQuantitySchema, 0.0005, [": too_many_decimals"]],
  ["no quantity", positiveQuantitySchema, 0, [": too_small"]],
  ["quantity of nothing", nonNegativeQuantitySchema, 0, 0],

  ["rate in hundredths", rateSchema, 17.55, 17.55],
  ["rate that is finer", rateSchema, 17.555, [": not_multiple_of"]],
  ["sales tax in thousandths", salesTaxRatePercentSchema, 8.875, 8.875],
  ["finer sales tax", salesTaxRatePercentSchema, 8.8755, [": A sales tax rate has at most three decimals."]],
  ["tier as text", fbrTierSchema, "1", [": invalid_value"]],
  ["line listed twice", salesTaxableLinesSchema, ["mens", "mens"], [": Each line is listed once."]],
  ["STRN with separators", strnSchema, " 32-77 8761 20351 ", "32-77 8761 20351"],
  ["STRN of 12 digits", strnSchema, "327787612035", [": An STRN has 13 digits."]],
  ["NTN of 7 digits", ntnSchema, "1234567", "1234567"],
  [
    "buyer without a number",
    businessBuyerSchema,
    { name: "A", ntn: " " },
    ["ntn: A business customer needs an NTN or an STRN."],
  ],
  [
    "rates of some lines",
    taxSettingsSchema,
    { ...taxSettings, lineRates: { mens: 5 } },
    {
      ...taxSettings,
      lineRates: { mens: 5 },
    },
  ],
  ["rate of no line", taxSettingsSchema, { ...taxSettings, lineRates: { hats: 5 } }, ["lineRates: unrecognized_keys"]],
  [
    "period backwards",
    salesTaxReportQuerySchema,
    { from: "2026-03-05", to: "2026-03-01" },
    ["to: The period ends before it starts."],
  ],

  ["limit as text", queryLimit(200), "200", 200],
  ["limit too high", queryLimit(200), "201", [": too_big"]],
  ["flag", onlyTrueSchema, "true", true],
  ["flag that is off", onlyTrueSchema, "false", [": invalid_value"]],
  ["list as text", commaList(list(z.string())), " a,,b , a", ["a", "b"]],
])("%s", (_, schema, input, expected) => {
  // An expected undefined, as for a blank phone or handle, means that the input was accepted and
  // has no value; a refusal would give a list.
  expect(outcomeOf(schema, input)).toStrictEqual(expected);
});

describe("objects", () => {
  // Here nullish() wraps the optional text, so null passes through as null, while a blank text
  // becomes undefined and settle() then removes its key.
  const edit = plainObject({ ...versioned("note"), text: optionalLongTextSchema.nullish() });
  const target = { id: "n1", expectedVersion: 1 };

  test.each([
    ["absent", {}, {}],
    ["blank", { text: " " }, {}],
    ["null", { text: null }, { text: null }],
    ["given", { text: " a " }, { text: "a" }],
    ["undeclared", { other: 1 }, {}],
  ])("keep the meaning of a field that is %s", (_, fields, expected) => {
    // Must stay strict: toEqual would treat { text: undefined } like an object without the key,
    // and the removal by settle() would go untested.
    expect(outcomeOf(edit, { ...target, ...fields })).toStrictEqual({ ...target, ...expected });
  });

  test("detect an edit that changes nothing", () => {
    // The refinement has to come after plainObject's own check. Only once settle() has removed the
    // blank text does changesSomething see an edit with nothing but expectedRevision, a key it
    // does not count.
    const revise = plainObject({ expectedRevision: z.int(), text: optionalLongTextSchema.nullish() }).refine(
      changesSomething,
      "nothing_to_change",
    );
    expect(outcomeOf(revise, { expectedRevision: 1, text: " " })).toEqual([": nothing_to_change"]);
    // The null stays as a key, so this edit counts as a change and passes.
    expect(outcomeOf(revise, { expectedRevision: 1, text: null })).toEqual({ expectedRevision: 1, text: null });
  });
});

describe("rules of an object", () => {
  // Can fail in three ways that the cases compare: an empty key breaks a bound, a fractional count
  // is a wrong type, and an extra key is undeclared.
  const line = strictObject({ key: z.string().min(1), count: z.int() });
  // The last rule always fails, so "own rule" in the result shows whether the object's rules were
  // run at all.
  const request = plainObject({
    lines: list(line).min(1).max(2).superRefine(eachOnceBy("key")),
    name: shortTextSchema,
  }).refine(() => false, "own rule");
  const a = { key: "a", count: 1 };

  test.each([
    [
      "run after faults of bounds",
      { lines: [a, { key: "", count: 1 }, a], name: "" },
      [
        "lines.1.key: too_small",
        "lines: too_big",
        "lines.0.key: duplicate",
        "lines.2.key: duplicate",
        "name: too_small",
        ": own rule",
      ],
    ],
    ["don't run after a wrong type", { lines: [{ ...a, count: 0.5 }], name: "n" }, ["lines.0.count: invalid_type"]],
    ["don't run after a missing field", { lines: [a] }, ["name: invalid_type"]],
    ["don't run after an undeclared key", { lines: [{ ...a, other: 1 }], name: "n" }, ["lines.0: unrecognized_keys"]],
  ])("%s", (_, input, issues) => {
    expect(outcomeOf(request, input)).toEqual(issues);
  });
});
