import { expect, test } from "vitest";
import { type Capability, checkCapabilityVersions, ROLE_CAPABILITIES } from "#shared/constants/capabilities.ts";
import { isDesignerRole, USER_ROLES } from "#shared/constants/roles.ts";
import { keysOf } from "#shared/utils/keys-of.ts";

test.each([13, -1, 2.5])("a capability added in version %d stops the load", (since) => {
  expect(() => checkCapabilityVersions({ "order.view": { since: 0 }, "till.open": { since } })).toThrow(
    `CAPABILITIES['till.open'].since is ${since}; it must be an integer from 0 to CAPABILITY_CATALOGUE_VERSION (12).`,
  );
});

test("default capabilities keep the promises that screens and the server rely on", () => {
  const roles = keysOf(USER_ROLES);
  const holders = (capability: Capability) => roles.filter((role) => ROLE_CAPABILITIES[role].includes(capability));

  expect(ROLE_CAPABILITIES.brand_admin).toHaveLength(58);
  expect(holders("platform.manage")).toEqual(["platform_admin"]);
  expect(holders("tax.manage")).toEqual(["brand_admin"]);
  expect(holders("work.shelve")).toEqual(holders("work.deliver"));
  expect(holders("device.manage")).toEqual(expect.arrayContaining(holders("brand.manage")));
  expect(holders("shelf.manage")).toEqual(expect.arrayContaining(holders("brand.manage")));
  expect(holders("order.create").filter(isDesignerRole)).toEqual([]);
  expect(ROLE_CAPABILITIES.cashier).toEqual(expect.arrayContaining(["order.view", "customer.view", "report.view"]));
  for (const capability of ["device.manage", "designer_payment.record", "sms.view"] as const) {
    expect(ROLE_CAPABILITIES.cashier).not.toContain(capability);
  }
});
