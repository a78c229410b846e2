import { expect, test } from "vitest";
import { AUDIT_REFERENCES, defineRules, restrict } from "#shared/rules/model.ts";

test("a table refers to the owning brand as its collection's tenancy says", () => {
  expect(defineRules("orders", {}).references).toMatchObject({ brandId: { target: "brands", required: true } });
  expect(defineRules("users", {}).references).toMatchObject({ brandId: { target: "brands", required: false } });
  expect(defineRules("brands", {}).references).toEqual(AUDIT_REFERENCES);
});

// The rest tests the types: the compiler reports any line below that it accepts.

// @ts-expect-error -- no such collection
defineRules("order", {});
// @ts-expect-error -- no such field
defineRules("orders", { references: { custmerId: { target: "customers", required: true } } });
// @ts-expect-error -- no such field within the elements of a list
defineRules("products", { unique: [{ fields: ["options.values.nme"], scope: "brand", message: "" }] });
// @ts-expect-error -- no such value
defineRules("leave_types", { unique: [{ fields: ["id"], scope: "brand", where: { pay: "half" }, message: "" }] });
// @ts-expect-error -- no such field to fix
defineRules("orders", { immutable: { fields: ["customerNme"] } });
// @ts-expect-error -- the child has no such field
restrict("order_details", "order", "");
defineRules("payments", {
  references: {
    customerId: {
      target: "customers",
      required: true,
      // @ts-expect-error -- the target has no such field
      denormalize: [{ field: "customerName", fromField: "fullName" }],
    },
  },
});
