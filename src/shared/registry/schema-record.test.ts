import { expect, test } from "vitest";
import { sortedJson } from "#shared/registry/schema-digest.ts";
import record from "#shared/registry/schema-record.json" with { type: "json" };
import { describeSchemaChange, findSchemaChanges } from "#shared/registry/schema-record.ts";
import { ALL_SCHEMAS } from "#shared/registry/schemas.ts";

test("no schema changed without a new version", () => {
  expect(findSchemaChanges(record).map(describeSchemaChange)).toEqual([]);
});

test("a rewritten schema is distinguished from a new version", () => {
  const { orders } = ALL_SCHEMAS;
  const accepted = { orders: { [orders.version]: sortedJson(orders) } };
  const rewritesOf = (schema: typeof orders) =>
    findSchemaChanges(accepted, { orders: schema }).map((it) => it.isRewritten);

  const reordered = Object.fromEntries(Object.entries(orders).reverse()) as unknown as typeof orders;
  expect(rewritesOf(reordered)).toEqual([]);
  expect(rewritesOf({ ...orders, description: `${orders.description} ` })).toEqual([true]);
  expect(rewritesOf({ ...orders, version: orders.version + 1 })).toEqual([false]);
});
