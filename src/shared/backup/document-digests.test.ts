/*
 * Pins down which changes to a schema keep older backups restorable. The first table compares two
 * digests directly, the second asks `digestsThatFit` about a small two-version record, and the
 * last test uses the real record of schemas.
 */
import { expect, test } from "vitest";
import { digestsThatFit, documentDigest, restorableDigests } from "#shared/backup/document-digests.ts";
import { type MigrationSteps, stepsTo } from "#shared/migrations/steps.ts";
import type { CollectionSchema, Fragment } from "#shared/schema/fragment.ts";

/**
 * `name` is spread over the defaults of that one field, so a case can change a single key of it,
 * while `others` replaces whole top-level keys.
 */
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
  // The baseline is version 1 without changes. The outcome is turned back into the words of the
  // title, so each row states its expectation once.
  const isSame = documentDigest(schema, steps) === documentDigest(schemaWith({}), stepsTo(1));
  expect(isSame ? "fits" : "does not fit").toBe(outcome);
});

test.each<[string, MigrationSteps, boolean]>([
  ["takes the documents as they are", stepsTo(2), true],
  ["converts them", stepsTo(2, { 2: (document) => ({ ...document }) }), false],
])("a backup from before a version that %s", (_, steps, fits) => {
  // Version 1 lacks `nickname` and version 2 has it. Only the step to 2 differs between the rows:
  // a converting one drops version 1, because 2 > 1.
  const written = schemaWith({});
  const properties = { ...written.properties, nickname: { type: "string", description: "New." } } as const;
  const versions = { 1: JSON.stringify(written), 2: JSON.stringify({ ...written, version: 2, properties }) };
  expect(digestsThatFit(versions, steps).includes(documentDigest(written, stepsTo(1)))).toBe(fits);
});

// The digest is written out because one calculated from today's schema would say nothing about
// backups that already exist.
test("a backup from before many changes of the order form can be restored", async () => {
  // What version 8 of the drafts put into a backup.
  expect((await restorableDigests())["order_drafts"]).toContain("768de336f9aa0fad");
});
