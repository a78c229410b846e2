import { describe, expect, test } from "vitest";
import { assertMigrationsAreComplete, findMigrationGaps } from "#shared/migrations/completeness.ts";
import { MIGRATIONS } from "#shared/migrations/migrations.ts";
import { type MigrationStep, passThrough, type StoredDocument, without } from "#shared/migrations/steps.ts";
import record from "#shared/registry/schema-record.json" with { type: "json" };
import { ALL_SCHEMAS, type AnyCollectionName } from "#shared/registry/schemas.ts";
import { documentsAtLimits } from "#shared/registry/testing/documents-at-limits.ts";
import { sampleDocument } from "#shared/registry/testing/sample-document.ts";
import { validateDocument } from "#shared/registry/validation.ts";
import type { CollectionSchema, Fragment } from "#shared/schema/fragment.ts";
import { keysOf } from "#shared/utils/keys-of.ts";

/** For each converting step, a function that turns a document of its target version back into the old shape. */
const BEFORE: Partial<Record<AnyCollectionName, Readonly<Record<number, MigrationStep>>>> = {
  brands: {
    22: (brand) => (brand.taxSettings ? { ...brand, taxSettings: { ...brand.taxSettings, posFee: 1 } } : brand),
  },
  attribute_fields: { 2: (field) => ({ ...field, imageLayer: 3 }) },
  customers: { 1: (customer) => without(customer, "nameTokens") },
  customer_profiles: {
    1: ({ measurements, ...profile }) => ({ ...profile, values: (measurements as { values: unknown }[])[0]?.values }),
  },
  users: { 1: (user) => without(user, "compensationModel"), 2: (user) => without(user, "workScope") },
  designer_assignments: { 2: (assignment) => without(assignment, "compensationModel") },
};

test.each(keysOf(MIGRATIONS))("a document of any version of %s reaches the current one", (collection) => {
  const schema = ALL_SCHEMAS[collection];
  for (const fields of ["all", "required"] as const) {
    let stored: StoredDocument = sampleDocument(schema, fields);
    for (let version = schema.version; version >= 0; version--) {
      const migrated = migrate(collection, stored, version);
      expect(validateDocument(collection, migrated), `version ${version}, ${fields} fields`).toBeUndefined();
      stored = BEFORE[collection]?.[version]?.(stored) ?? stored;
    }
  }
});

test.each(keysOf(record))("what an accepted version of %s allowed, the current one allows after the steps", (name) => {
  for (const [version, text] of Object.entries(record[name])) {
    for (const document of documentsAtLimits(JSON.parse(text) as CollectionSchema)) {
      const migrated = migrate(name, document, Number(version));
      expect(validateDocument(name, migrated), `version ${version}`).toBeUndefined();
    }
  }
});

const earlier = (name: AnyCollectionName, field: string, change: Partial<Fragment>): CollectionSchema => {
  const { properties, ...schema } = ALL_SCHEMAS[name];
  return { ...schema, properties: { ...properties, [field]: { type: "string", ...properties[field], ...change } } };
};

test.each<[string, AnyCollectionName, CollectionSchema]>([
  ["is shortened", "customers", earlier("customers", "name", { maxLength: 5000 })],
  ["may no longer be empty", "devices", earlier("devices", "deviceCode", { minLength: 0, pattern: "^[A-Z0-9]*$" })],
  ["loses a character", "devices", earlier("devices", "deviceCode", { pattern: "^[A-Z0-9-]+$" })],
  ["is shortened, with a pattern", "devices", earlier("devices", "fbrPosId", { maxLength: 13 })],
  ["takes fewer different values", "users", earlier("users", "storeIds", { maxItems: 51 })],
  ["loses a value", "users", earlier("users", "role", { enum: ["retired"] })],
  ["allows only whole numbers", "users", earlier("users", "version", { type: "number", multipleOf: 0.5 })],
  ["is removed", "customers", earlier("customers", "gone", {})],
  ["becomes required", "customers", { ...ALL_SCHEMAS.customers, required: ["id"] }],
])("the test above notices a field that %s without a step", (_, name, schema) => {
  const problems = [...documentsAtLimits(schema)].flatMap((document) => validateDocument(name, document) ?? []);
  expect(problems).not.toEqual([]);
});

test("every step that converts has its old shape in the test above", () => {
  const converting = keysOf(MIGRATIONS).flatMap((collection) =>
    Object.entries(MIGRATIONS[collection]).flatMap(([to, run]) => (run === passThrough ? [] : `${collection} ${to}`)),
  );
  const shapes = keysOf(BEFORE as Required<typeof BEFORE>).flatMap((collection) =>
    Object.keys(BEFORE[collection] ?? {}).map((to) => `${collection} ${to}`),
  );
  expect(shapes).toEqual(converting);
});

describe("converting steps", () => {
  const profile = { id: "P", createdAt: "2026-01-01T00:00:00Z", updatedAt: "2026-02-02T00:00:00Z" };
  const session = { id: "P", values: [7], recordedAt: profile.createdAt, recordedById: "U", recordedByName: "" };

  test.each<[AnyCollectionName, number, StoredDocument, StoredDocument]>([
    ["brands", 22, { taxSettings: { posFee: 1, shopCloth: true } }, { taxSettings: { shopCloth: true } }],
    ["brands", 22, { taxSettings: null }, { taxSettings: null }],
    ["customers", 1, { name: "Sara SARA Ahmadi" }, { name: "Sara SARA Ahmadi", nameTokens: ["sara", "ahmadi"] }],
    ["customers", 1, { nameTokens: ["old"] }, { nameTokens: [] }],
    [
      "customer_profiles",
      1,
      { ...profile, values: [7], createdById: "U" },
      { ...profile, createdById: "U", measurements: [session] },
    ],
    ["customer_profiles", 1, { ...profile, values: "7" }, { ...profile, measurements: [] }],
    ["users", 1, { role: "cashier" }, { role: "cashier" }],
    ["users", 1, { role: "hand_designer" }, { role: "hand_designer", compensationModel: "commission" }],
    ["users", 1, { role: "master" }, { role: "master", compensationModel: "salary" }],
    ["users", 2, { role: "digital_designer" }, { role: "digital_designer", workScope: "brand" }],
    ["users", 2, { role: "master" }, { role: "master", workScope: "stores" }],
    [
      "designer_assignments",
      2,
      { designerRole: "digital_designer", compensationModel: "commission" },
      { designerRole: "digital_designer", compensationModel: "salary" },
    ],
  ])("%s %i: %j", (collection, to, before, after) => {
    expect(step(collection, to)(deepFreeze(before))).toStrictEqual(after);
  });
});

test("steps that do not match the schema versions are all listed in one message", () => {
  const steps = { 0: passThrough, 1: passThrough, 10: passThrough, 9: passThrough };
  const gaps = findMigrationGaps({ orders: steps, gone: {}, users: { 1: passThrough } }, { orders: { version: 3 } });
  expect(gaps).toEqual([
    { collection: "orders", version: 3, missing: [2, 3], unreachable: [0, 9, 10] },
    { collection: "users", version: 0, missing: [], unreachable: [1] },
  ]);
  expect(() => assertMigrationsAreComplete(gaps)).toThrow(
    /: orders \(schema version 3\): no strategy for version 2, 3 — .*; a strategy for version 0, 9, 10 that .* 3\. users \(/,
  );
});

function migrate(collection: AnyCollectionName, stored: StoredDocument, from: number): StoredDocument {
  const { version } = ALL_SCHEMAS[collection];
  const steps = Array.from({ length: version - from }, (_, index) => from + index + 1);
  return steps.reduce((document, to) => step(collection, to)(deepFreeze(document)), stored);
}

function step(collection: AnyCollectionName, to: number): MigrationStep {
  const found = MIGRATIONS[collection][to];
  if (!found) throw new Error(`${collection} has no step to version ${to}`);
  return found;
}

/** A step that changed its input would throw. */
function deepFreeze<T>(value: T): T {
  if (typeof value === "object" && value !== null) Object.values(Object.freeze(value)).forEach(deepFreeze);
  return value;
}
