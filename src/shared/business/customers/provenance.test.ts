import { expect, test } from "vitest";
import { mayBeAnothers } from "#shared/business/customers/provenance.ts";

test("changed sizes may be a sister's only if the order has another garment from the same profile", () => {
  const named = { sourceProfileId: "nazanin", sourceProfileLabel: "Nazanin" };
  const changed = { sourceProfileId: "nazanin" };
  const other = { sourceProfileId: "regular", sourceProfileLabel: "Regular" };
  expect(mayBeAnothers(changed, [named, changed])).toBe(true);
  expect(mayBeAnothers(named, [named, changed])).toBe(false);
  expect(mayBeAnothers(changed, [changed, other, {}])).toBe(false);
});
