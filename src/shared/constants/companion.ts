import type { User } from "#shared/collections/user/user.schema.ts";
import { keysOf } from "#shared/utils/keys-of.ts";

/*
 * The companion is the application on the telephones of a branch's staff. Its print requests reach the branch's
 * terminals through head office.
 */

/** Minutes without use after which a companion locks. */
export const COMPANION_IDLE_LOCK_MIN_MINUTES = 1;
export const COMPANION_IDLE_LOCK_MAX_MINUTES = 15;

/** `auto`: a terminal claims and prints requests by itself. `queue`: they wait there for a person. */
export const COMPANION_PRINT_MODES = ["auto", "queue"] as const;
export type CompanionPrintMode = (typeof COMPANION_PRINT_MODES)[number];

/** The kinds of request that refer to an order. */
export const PRINT_REQUEST_KINDS = ["customer_receipt", "garment_ticket", "order_bundle", "return_slip"] as const;
export type PrintRequestKind = (typeof PRINT_REQUEST_KINDS)[number];

/** A request of this kind refers to variants instead of an order. */
export const PRODUCT_TAGS_REQUEST_KIND = "product_tags";
export const MAX_PRODUCT_TAG_ROWS = 200;
/** The most tags for one variant. The terminal's own tag screen uses this limit too. */
export const MAX_PRODUCT_TAG_COUNT = 999;

/** How each field of a user reaches a companion: always, or as part of an artisan's pay terms. */
export const COMPANION_USER_FIELDS = {
  id: "send",
  brandId: "send",
  storeIds: "send",
  role: "send",
  name: "send",
  username: "send",
  phone: "send",
  languageCode: "send",
  active: "send",
  lastLoginAt: "send",
  compensationModel: "send",
  workScope: "send",
  commissionRate: "artisan_pay",
  fixedRateAmount: "artisan_pay",
  salaryAmount: "artisan_pay",
  salaryStartDate: "artisan_pay",
  salaryEndDate: "artisan_pay",
  salaryChanges: "artisan_pay",
  handRateExceptions: "artisan_pay",
  createdAt: "send",
  updatedAt: "send",
  version: "send",
  deletedAt: "send",
  createdById: "send",
  createdByName: "send",
  lastModifiedById: "send",
  lastModifiedByName: "send",
} as const satisfies Record<keyof User, "send" | "artisan_pay">;

export const COMPANION_ARTISAN_PAY_FIELDS = keysOf(COMPANION_USER_FIELDS).filter(
  (field) => COMPANION_USER_FIELDS[field] === "artisan_pay",
);
