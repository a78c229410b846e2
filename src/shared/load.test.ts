import { expect, test } from "vitest";
import {
  COLLECTION_NAMES,
  COLLECTION_SOFT_DELETES,
  COLLECTION_TENANCY,
  storeScoped,
} from "#shared/constants/collections.ts";
import { ALL_SCHEMAS, SCHEMA_REGISTRY, schemaFor } from "#shared/registry/schemas.ts";
import { keysOf } from "#shared/utils/keys-of.ts";

test("the declarations agree with each other", async () => {
  await expect(import("#shared/load.ts")).resolves.toBeDefined();
});

test("every schema is registered under its own name, in the order of the collections", () => {
  expect(keysOf(SCHEMA_REGISTRY)).toEqual(COLLECTION_NAMES);
  expect(Object.values(ALL_SCHEMAS).map((schema) => schema.title)).toEqual(keysOf(ALL_SCHEMAS));
});

test.each(COLLECTION_NAMES)(
  "the schema of %s requires the fields that its tenancy and soft deletion need",
  (collection) => {
    const { required, properties } = schemaFor(collection);
    expect(required.includes("deletedAt")).toBe(COLLECTION_SOFT_DELETES[collection]);
    expect("deletedAt" in properties).toBe(COLLECTION_SOFT_DELETES[collection]);
    expect(required.includes("brandId")).toBe(COLLECTION_TENANCY[collection] === "brand");
    expect(required.includes("storeId") || !storeScoped(collection)).toBe(true);
  },
);
