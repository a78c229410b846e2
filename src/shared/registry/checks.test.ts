import { expect, test } from "vitest";
import {
  assertNoFinalFieldConflicts,
  assertNoReservedFieldNames,
  findFinalFieldConflicts,
  findReservedFieldViolations,
  findSparseIndexViolations,
} from "#shared/registry/checks.ts";
import type { CollectionSchema, Fragment } from "#shared/schema/fragment.ts";

const text: Fragment = { type: "string" };
const finalText: Fragment = { type: "string", final: true };

const schemaOf = (properties: Record<string, Fragment>, rest: Partial<CollectionSchema> = {}): CollectionSchema => ({
  title: "test",
  description: "",
  version: 0,
  primaryKey: "id",
  type: "object",
  properties,
  required: [],
  ...rest,
});

test("final fields must be required, not server-assigned, and immutable in the rules", () => {
  const fields = { createdAt: finalText, receivedAt: finalText, reason: finalText, note: finalText, wrong: finalText };
  const conflicts = findFinalFieldConflicts(
    {
      stock_movements: schemaOf(fields, { required: ["createdAt", "receivedAt", "reason", "wrong"] }),
      stores: schemaOf({ receivedAt: finalText }),
    },
    { sync_state: schemaOf({ id: finalText }, { required: ["id"] }) },
  );
  expect(conflicts.map(({ collection, field, reason }) => `${collection}.${field} ${reason}`)).toEqual([
    "stock_movements.receivedAt server_assigned",
    "stock_movements.note optional_not_required",
    "stock_movements.wrong not_declared_immutable",
    "stores.receivedAt optional_not_required",
    "sync_state.id local_collection",
  ]);
  expect(() => assertNoFinalFieldConflicts(conflicts)).toThrow(
    /^Storage schemas .*movements\.note is .*; sync_state\.id /,
  );
});

test("an indexed field is always present, or is declared as sparse", () => {
  const nested = (id: Fragment): Fragment => ({ type: "object", properties: { id }, required: ["id"] });
  const schema = schemaOf(
    {
      name: text,
      kind: text,
      deletedAt: { ...text, default: "" },
      logo: nested(text),
      badge: nested({ ...text, default: "" }),
    },
    {
      required: ["name", "logo"],
      indexes: [["deletedAt", "name", "badge.id"], ["logo.id"], ["kind"], ["name", "kind"]],
    },
  );
  const violationsOf = (declared: Record<string, string[]>) =>
    findSparseIndexViolations({ things: schema }, declared).map(({ field, index }) => [field, ...index].join(" "));

  expect(violationsOf({})).toEqual(["logo.id logo.id", "kind kind", "kind name kind"]);
  expect(violationsOf({ things: ["logo.id", "kind", "name"], gone: ["id"] })).toEqual(["name", "id"]);
});

test("top-level fields do not use a name that the store reserves", () => {
  const schemas = {
    designs: schemaOf({
      _id: text,
      _deleted: text,
      revision: text,
      _draft: text,
      state: { type: "object", properties: { revision: text } },
    }),
  };
  expect(findReservedFieldViolations(schemas)).toEqual([
    { collection: "designs", field: "revision", reason: "document_member" },
    { collection: "designs", field: "_draft", reason: "underscore_prefix" },
  ]);
  expect(() => assertNoReservedFieldNames(schemas)).toThrow(/designs\.revision is .*; designs\._draft starts .*Rename/);
});
