/*
 * Checks that `validateDocument` turns each problem into one error item naming the collection, the
 * dotted field and the broken constraint. The refusal cases overlay one change on a sample
 * document that otherwise fits its schema. The remaining tests cover character counting, the
 * instant format, and whether the compiled validators still match the schemas.
 */
import { describe, expect, test } from "vitest";
import { ALL_SCHEMAS, type AnyCollectionName } from "#shared/registry/schemas.ts";
import { sampleDocument } from "#shared/registry/testing/sample-document.ts";
import { assertValidatorsAreCurrent, validateDocument } from "#shared/registry/validation.ts";
import { isDateTime } from "#shared/registry/validator-runtime.ts";

describe("a document is refused for", () => {
  // Each row gives a title, collection, change, expected field and expected constraint. The change
  // is spread shallowly, so `discount` is replaced whole and needs its currency too.
  test.each<[string, AnyCollectionName, object, string, string]>([
    ["a field that no schema declares", "customers", { colour: "red" }, "colour", "additionalProperties"],
    ["a missing field", "customers", { phone: undefined }, "phone", "required"],
    ["a text too long", "customers", { name: "x".repeat(201) }, "name", "maxLength"],
    ["an instant that is none", "orders", { updatedAt: "2026-02-30T10:00:00Z" }, "updatedAt", "format"],
    [
      "a fraction of a minor unit",
      "orders",
      { discount: { amount: 1.5, currencyCode: "IRT" } },
      "discount.amount",
      "type",
    ],
    ["a second platform document", "platform_settings", { id: "other" }, "id", "enum"],
  ])("%s", (_what, collection, change, field, constraint) => {
    const refusal = validateDocument(collection, { ...sampleDocument(ALL_SCHEMAS[collection]), ...change });
    // Comparing the whole list proves that the change causes exactly one problem. The path
    // `/discount/amount` becomes `discount.amount`, while `phone` comes from the problem's params.
    expect(refusal?.errors.map((item) => item.params)).toEqual([{ collection, field, constraint }]);
    expect(refusal?.message).toContain(`${collection}.${field} `);
  });
});

test("characters outside the basic plane count as one", () => {
  const customer = sampleDocument(ALL_SCHEMAS.customers);
  expect(validateDocument("customers", { ...customer, name: "🧵".repeat(200) })).toBeUndefined();
  // Each emoji is two UTF-16 units: 200 of them have a `length` of 400 yet fit the limit of 200.
  expect(validateDocument("customers", { ...customer, name: "🧵".repeat(201) })?.params.constraint).toBe("maxLength");
});

test.each([
  ["2024-02-29T23:59:59.999+03:30", true],
  ["2026-02-29T00:00:00Z", false],
  ["2026-01-01T24:00:00Z", false],
  ["2026-01-01T10:00:00", false],
  ["2026-01-01 10:00:00Z", false],
])("%s is an instant: %s", (text, expected) => {
  expect(isDateTime(text)).toBe(expected);
});

test("the validators were compiled from the present schemas", () => {
  expect(assertValidatorsAreCurrent).not.toThrow();
});
