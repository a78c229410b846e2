import { describe, expect, test } from "vitest";
import type { CollectionName } from "#shared/constants/collections.ts";
import { schemaFor } from "#shared/registry/schemas.ts";
import {
  assertMongoIndexesAreSound,
  checkpointIndex,
  CASE_INSENSITIVE,
  type IndexSpecification,
  isRedundant,
  mongoIndexesFor,
  problemsOfPlan,
  queryIndex,
  scopeProblemOf,
  uniqueIndex,
} from "#shared/registry/server-index-plan.ts";

test.each<[CollectionName, string, string]>([
  ["brands", "ck_brands_updatedAt_id", "Replication pull: everything changed"],
  ["users", "ck_users_brandId_updatedAt_id", "Replication pull: brandId scope, then everything"],
  ["orders", "ck_orders_brandId_storeId_updatedAt_id", "Replication pull: brandId + storeId scope, then everything"],
])("the pull of %s has an index of its own", (collection, name, reason) => {
  const index = checkpointIndex(collection);
  expect(index).toEqual({ name, key: expect.any(Object), reason: expect.stringContaining(reason) });
  expect(mongoIndexesFor(collection)[0]).toEqual(index);
});

test("removed documents are left out of unique keys and query indexes", () => {
  const key = {
    fields: ["brandId", "logo.assetId"],
    scope: "brand",
    where: { active: true },
    message: "Taken.",
  } as const;
  const unique = uniqueIndex("stores", { ...key, caseInsensitive: true });
  expect(unique).toEqual({
    name: "uq_stores_brandId_logo_assetId",
    key: { brandId: 1, "logo.assetId": 1 },
    unique: true,
    partialFilterExpression: { active: true, deletedAt: "" },
    collation: CASE_INSENSITIVE,
    reason: "Taken.",
  });
  expect(Object.keys(unique.partialFilterExpression ?? {})).toEqual(["active", "deletedAt"]);

  expect(queryIndex("stores", ["deletedAt", "name"])).toMatchObject({
    key: { name: 1 },
    partialFilterExpression: { deletedAt: "" },
  });
  expect(queryIndex("stores", ["deletedAt"])).toBeUndefined();
  expect(queryIndex("orders", ["brandId"])).not.toHaveProperty("partialFilterExpression");
});

describe("an index is redundant", () => {
  const index = (fields: string[], rest: Partial<IndexSpecification> = {}): IndexSpecification => ({
    name: "",
    key: Object.fromEntries(fields.map((field) => [field, 1])),
    reason: "",
    ...rest,
  });
  const live = { partialFilterExpression: { deletedAt: "" } };

  test.each<[string, boolean, IndexSpecification, IndexSpecification]>([
    ["beside a longer one over everything", true, index(["a"], live), index(["a", "b"])],
    ["beside its equal", true, index(["a"], live), index(["a"], live)],
    ["not when the other leaves documents out", false, index(["a"]), index(["a", "b"], live)],
    ["not when the other starts with another field", false, index(["b"]), index(["a", "b"])],
    ["not when the other compares differently", false, index(["a"]), index(["a"], { collation: CASE_INSENSITIVE })],
    ["never when it is unique", false, index(["a"], { unique: true }), index(["a"])],
  ])("%s", (_when, expected, candidate, existing) => {
    expect(isRedundant(candidate, existing)).toBe(expected);
  });
});

test("indexes that MongoDB would refuse or misread are reported", () => {
  const plan = [
    { name: "ix", key: { deletedAt: 1, "nothing.here": 1 }, reason: "" },
    { name: "ix", key: { name: 1 }, partialFilterExpression: { a: [{ status: { $ne: 1 } }], $expr: 1 }, reason: "" },
    { name: "x".repeat(128), key: { "logo.assetId": 1 }, reason: "" },
  ] as const;
  expect(problemsOfPlan(plan, schemaFor("brands")).map(({ problem }) => problem)).toEqual([
    "indexes 'nothing.here', which is not a field on the document",
    expect.stringMatching(/^leads with deletedAt/),
    "name is used by two indexes",
    expect.stringMatching(/^partialFilterExpression uses \$ne, \$expr, /),
    "name is 128 characters, over Mongo's limit of 127",
  ]);
  expect(() => assertMongoIndexesAreSound([{ collection: "brands", index: "ix", problem: "is bad" }])).toThrow(
    "Mongo index derivation found unsound constraints: brands.ix is bad.",
  );
});

test.each<[string[], "brand" | "store" | "global", RegExp]>([
  [["customerId", "orderNumber"], "brand", /^$/],
  [["orderNumber"], "brand", /^declared 'brand'-scoped but/],
  [["orderNumber"], "global", /^$/],
  [["brandId", "orderNumber"], "global", /^declared 'global' but/],
])("a unique key over %j is checked against its declared scope %s", (fields, scope, problem) => {
  expect(scopeProblemOf("orders", { fields, scope, message: "" }) ?? "").toMatch(problem);
});
