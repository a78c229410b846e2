import { expect, test } from "vitest";
import { documentDigest } from "#shared/backup/document-digests.ts";
import { stepsTo } from "#shared/migrations/steps.ts";
import type { CollectionSchema, Fragment } from "#shared/schema/fragment.ts";

const schemaWith = (name: Partial<Fragment>, others: Partial<CollectionSchema> = {}): CollectionSchema => ({
  title: "people",
  description: "People.",
  version: 1,
  primaryKey: "id",
  type: "object",
  properties: { name: { type: "string", description: "Old.", maxLength: 9, ...name } },
  required: ["name"],
  ...others,
});

test.each<[string, string, CollectionSchema, ReturnType<typeof stepsTo>]>([
  ["fits", "a better description", schemaWith({ description: "New." }, { description: "Persons." }), stepsTo(1)],
  ["fits", "a new index and its version", schemaWith({}, { version: 2, indexes: [["name"]] }), stepsTo(2)],
  ["does not fit", "a shorter name", schemaWith({ maxLength: 8 }), stepsTo(1)],
  ["does not fit", "a step that converts", schemaWith({}), stepsTo(2, { 2: (document) => ({ ...document }) })],
])("an older backup %s after %s", (outcome, _, schema, steps) => {
  const isSame = documentDigest(schema, steps) === documentDigest(schemaWith({}), stepsTo(1));
  expect(isSame ? "fits" : "does not fit").toBe(outcome);
});
