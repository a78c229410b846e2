/*
 * Fixes the order in which role configurations are looked up, and the separate conditions for
 * acting in a store: reaching it, holding the capability there and being active. Configurations
 * are passed in as plain arrays, so an empty one leaves the default capabilities.
 */
import { expect, test } from "vitest";
import { can, canInStore, capabilitiesFor } from "#shared/business/access/capability-checks.ts";
import { ROLE_CAPABILITIES } from "#shared/constants/capabilities.ts";

const config = { role: "cashier", capabilities: ["order.view"], deletedAt: "" } as const;

test("the store's configuration overrides the brand's, which overrides the default", () => {
  // The store's entry stands after the brand's and grants nothing. Getting `[]` for `s1` therefore
  // shows that array order does not decide and that an empty list does not fall through.
  const configs = [config, { ...config, storeId: "s1", capabilities: [] }, { ...config, role: "master" as const }];
  expect(capabilitiesFor("cashier", "s1", configs)).toEqual([]);
  expect(capabilitiesFor("cashier", "s2", configs)).toEqual(["order.view"]);
  expect(capabilitiesFor("cashier", undefined, configs)).toEqual(["order.view"]);
  // `toBe` compares identity, so the default list itself must come back.
  expect(capabilitiesFor("store_manager", "s1", configs)).toBe(ROLE_CAPABILITIES.store_manager);
  expect(capabilitiesFor("cashier", "s1", [{ ...config, deletedAt: "2026-01-01T00:00:00.000Z" }])).toBe(
    ROLE_CAPABILITIES.cashier,
  );
  // The configuration matches the role but is ignored, because this role cannot be configured.
  expect(capabilitiesFor("brand_admin", "s1", [{ ...config, role: "brand_admin" }])).toBe(
    ROLE_CAPABILITIES.brand_admin,
  );
});

test("nobody acts in a store that is not theirs", () => {
  const store = { id: "s1", brandId: "b1" };
  const cashier = { role: "cashier", active: true, storeIds: ["s1"], brandId: "b1" } as const;
  const admin = { role: "brand_admin", active: true, storeIds: [], brandId: "b1" } as const;
  // Has neither a brand nor stores, so access comes from the role alone.
  const vendor = { role: "platform_admin", active: true, storeIds: [] } as const;
  const may = (user: Parameters<typeof canInStore>[0]) => canInStore(user, "order.create", store, []);

  expect([cashier, admin, vendor].map(may)).toEqual([true, true, true]);
  expect(may({ ...cashier, storeIds: ["s2"] })).toBe(false);
  // A listed store does not help an administrator whose brand differs.
  expect(may({ ...admin, storeIds: ["s1"], brandId: "b2" })).toBe(false);
  expect(can({ ...cashier, active: false }, "order.create", { storeId: "s1", configs: [] })).toBe(false);
});
