import type { UserRole } from "#shared/constants/roles.ts";
import { appError } from "#shared/errors.ts";
import { keysOf } from "#shared/utils/keys-of.ts";

/**
 * Raised by one with every capability that joins the catalogue. The schema of the role configurations enumerates the
 * catalogue and carries the same version: raise them together.
 */
export const CAPABILITY_CATALOGUE_VERSION = 12;

/**
 * What a person can be allowed to do. The catalogue only grows; its order is part of the schemas built from it.
 *
 * `since`: the catalogue version that added the capability. `group`: the groups `inventory`, `attendance` and
 * `campaigns` are in force only while the brand has that feature switched on.
 */
export const CAPABILITIES = {
  "order.view": { since: 0, group: "orders" },
  "order.create": { since: 0, group: "orders" },
  "order.update": { since: 0, group: "orders" },
  "order.cancel": { since: 0, group: "orders" },
  "order.discount": { since: 0, group: "orders" },
  "payment.record": { since: 0, group: "payments" },
  "payment.refund": { since: 0, group: "payments" },
  "payment.void": { since: 0, group: "payments" },
  "day_closing.file": { since: 0, group: "payments" },
  "day_closing.amend": { since: 0, group: "payments" },
  "day_closing.view": { since: 1, group: "payments" },
  "salary.adjust": { since: 2, group: "pay" },
  "salary.void": { since: 2, group: "pay" },
  "salary_payment.record": { since: 3, group: "pay" },
  "salary_payment.void": { since: 3, group: "pay" },
  "work.assign": { since: 0, group: "work" },
  "work.set_rate": { since: 5, group: "work" },
  "work.claim": { since: 0, group: "work" },
  "work.update_status": { since: 0, group: "work" },
  "work.shelve": { since: 0, group: "work" },
  "work.deliver": { since: 0, group: "work" },
  "designer_payment.record": { since: 0, group: "pay" },
  "designer_payment.void": { since: 0, group: "pay" },
  "designer_pay.correct": { since: 6, group: "pay" },
  "customer.view": { since: 0, group: "customers" },
  "customer.create": { since: 0, group: "customers" },
  "customer.update": { since: 0, group: "customers" },
  "catalogue.manage": { since: 0, group: "catalogue" },
  "catalogue.create_inline": { since: 0, group: "catalogue" },
  "catalogue.delete_option": { since: 0, group: "catalogue" },
  "pricing.manage_store": { since: 0, group: "catalogue" },
  "asset.upload": { since: 0, group: "catalogue" },
  "asset.delete": { since: 0, group: "catalogue" },
  "user.manage": { since: 0, group: "staff" },
  "user.reset_password": { since: 0, group: "staff" },
  "role.configure": { since: 0, group: "staff" },
  "shelf.manage": { since: 0, group: "branches" },
  "device.manage": { since: 0, group: "branches" },
  "store.manage": { since: 0, group: "branches" },
  "tax.manage": { since: 11, group: "setup" },
  "brand.manage": { since: 0, group: "branches" },
  "report.view": { since: 0, group: "reports" },
  "sms.view": { since: 4, group: "reports" },
  "report.export": { since: 0, group: "reports" },
  "product.manage": { since: 7, group: "inventory" },
  "inventory.adjust": { since: 7, group: "inventory" },
  "inventory.view_cost": { since: 7, group: "inventory" },
  "inventory.receive": { since: 7, group: "inventory" },
  "inventory.purchase": { since: 7, group: "inventory" },
  "inventory.transfer": { since: 7, group: "inventory" },
  "inventory.count": { since: 7, group: "inventory" },
  "inventory.return": { since: 7, group: "inventory" },
  "inventory.unlinked_refund": { since: 7, group: "inventory" },
  "inventory.return_late": { since: 8, group: "inventory" },
  "inventory.stock_elsewhere": { since: 8, group: "inventory" },
  "attendance.manage": { since: 9, group: "attendance" },
  "holiday.manage": { since: 9, group: "attendance" },
  "campaign.send": { since: 10, group: "campaigns" },
  "platform.manage": { since: 0, group: "platform" },
} as const;
export type Capability = keyof typeof CAPABILITIES;

export const ALL_CAPABILITIES = keysOf(CAPABILITIES);

/** The software vendor's own; no brand can grant them. */
export const PLATFORM_ONLY_CAPABILITIES = ["platform.manage"] as const satisfies readonly Capability[];
type PlatformOnlyCapability = (typeof PLATFORM_ONLY_CAPABILITIES)[number];
type GrantableCapability = Exclude<Capability, PlatformOnlyCapability>;

export const CAPABILITIES_GRANTABLE_BY_BRAND: readonly GrantableCapability[] = ALL_CAPABILITIES.filter(
  (capability): capability is GrantableCapability => !PLATFORM_ONLY_CAPABILITIES.some((own) => own === capability),
);

/**
 * What each role may do unless the store or the brand has configured it. Doubtful capabilities are left out: a brand
 * can grant a missing one with a click, but may never notice one granted by mistake.
 */
export const ROLE_CAPABILITIES: Readonly<Record<UserRole, readonly Capability[]>> = {
  platform_admin: ALL_CAPABILITIES.filter((capability) => capability !== "tax.manage"),
  brand_admin: CAPABILITIES_GRANTABLE_BY_BRAND,
  store_manager: [
    "order.view",
    "order.create",
    "order.update",
    "order.cancel",
    "order.discount",
    "payment.record",
    "payment.refund",
    "payment.void",
    "day_closing.file",
    "day_closing.amend",
    "day_closing.view",
    "work.assign",
    "work.set_rate",
    "work.update_status",
    "work.shelve",
    "work.deliver",
    "designer_payment.record",
    "designer_payment.void",
    "designer_pay.correct",
    "customer.view",
    "customer.create",
    "customer.update",
    "catalogue.create_inline",
    "pricing.manage_store",
    "user.manage",
    "user.reset_password",
    "shelf.manage",
    "device.manage",
    "store.manage",
    "report.view",
    "sms.view",
    "report.export",
    "inventory.adjust",
    "inventory.view_cost",
    "inventory.receive",
    "inventory.purchase",
    "inventory.transfer",
    "inventory.count",
    "inventory.return",
    "inventory.unlinked_refund",
    "inventory.return_late",
    "inventory.stock_elsewhere",
    "attendance.manage",
  ],
  cashier: [
    "order.view",
    "order.create",
    "order.update",
    "payment.record",
    "work.assign",
    "work.update_status",
    "work.shelve",
    "work.deliver",
    "customer.view",
    "customer.create",
    "customer.update",
    "catalogue.create_inline",
    "report.view",
    "inventory.return",
    "inventory.stock_elsewhere",
  ],
  hand_designer: [],
  digital_designer: ["work.claim", "work.update_status", "asset.upload"],
  master: [],
};

export function checkCapabilityVersions(
  catalogue: Readonly<Record<string, { readonly since: number }>> = CAPABILITIES,
): void {
  for (const [capability, { since }] of Object.entries(catalogue)) {
    if (!Number.isInteger(since) || since < 0 || since > CAPABILITY_CATALOGUE_VERSION) {
      throw appError(
        "INTERNAL_ERROR",
        `CAPABILITIES['${capability}'].since is ${since}; it must be an integer from 0 to CAPABILITY_CATALOGUE_VERSION (${CAPABILITY_CATALOGUE_VERSION}).`,
      );
    }
  }
}
checkCapabilityVersions();
