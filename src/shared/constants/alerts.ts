import type { Capability } from "#shared/constants/capabilities.ts";
import type { CountryCode } from "#shared/constants/countries.ts";

/**
 * `to_fix`: something must be done. `to_review`: somebody should look at what happened. `ready`: something is ready.
 */
export const ALERT_KINDS = ["to_fix", "to_review", "ready"] as const;
export type AlertKind = (typeof ALERT_KINDS)[number];

export interface AlertDefinition {
  readonly kind: AlertKind;
  readonly area: "ops" | "money" | "artisan" | "system" | "staff" | "vendor";
  /** One branch's staff, the brand's administrators, one named person, or the software vendor. */
  readonly audience: "branch" | "brand" | "person" | "platform";
  /** The capability that a recipient needs. Absent only for an alert to a named person. */
  readonly capability?: Capability;
  /** Cannot be muted. */
  readonly critical: boolean;
  /** The only countries whose brands get the alert; absent means all. */
  readonly countries?: readonly CountryCode[];
  readonly paidChannels: readonly ("email" | "whatsapp")[];
  /** What the alert opens. */
  readonly action: string;
}

/** Every alert that head office can raise. The terminal supplies their wording and links. */
export const ALERT_TYPES = {
  garments_late: {
    kind: "to_fix",
    area: "ops",
    audience: "branch",
    capability: "order.view",
    critical: false,
    paidChannels: ["email", "whatsapp"],
    action: "garments_late",
  },
  trial_missed: {
    kind: "to_fix",
    area: "ops",
    audience: "branch",
    capability: "order.view",
    critical: false,
    paidChannels: ["email", "whatsapp"],
    action: "trials_missed",
  },
  day_not_closed: {
    kind: "to_fix",
    area: "ops",
    audience: "branch",
    capability: "day_closing.file",
    critical: false,
    paidChannels: ["email", "whatsapp"],
    action: "day_closing",
  },
  cash_mismatch: {
    kind: "to_review",
    area: "ops",
    audience: "branch",
    capability: "day_closing.amend",
    critical: true,
    paidChannels: ["email", "whatsapp"],
    action: "day_closing",
  },
  low_stock: {
    kind: "to_fix",
    area: "ops",
    audience: "branch",
    capability: "inventory.purchase",
    critical: false,
    paidChannels: ["email", "whatsapp"],
    action: "purchase_draft",
  },
  payment_voided: {
    kind: "to_review",
    area: "money",
    audience: "branch",
    capability: "payment.void",
    critical: true,
    paidChannels: ["email", "whatsapp"],
    action: "order",
  },
  refund_large: {
    kind: "to_review",
    area: "money",
    audience: "branch",
    capability: "payment.refund",
    critical: false,
    paidChannels: ["email", "whatsapp"],
    action: "order",
  },
  discount_large: {
    kind: "to_review",
    area: "money",
    audience: "branch",
    capability: "order.discount",
    critical: false,
    paidChannels: ["email", "whatsapp"],
    action: "order",
  },
  cancelled_after_payment: {
    kind: "to_review",
    area: "money",
    audience: "branch",
    capability: "order.cancel",
    critical: false,
    paidChannels: ["email", "whatsapp"],
    action: "order",
  },
  work_assigned: {
    kind: "ready",
    area: "artisan",
    audience: "person",
    critical: false,
    paidChannels: ["email"],
    action: "designer_queue",
  },
  fault_returned: {
    kind: "ready",
    area: "artisan",
    audience: "person",
    critical: false,
    paidChannels: ["email"],
    action: "designer_garment",
  },
  artisan_paid: {
    kind: "ready",
    area: "artisan",
    audience: "person",
    critical: false,
    paidChannels: ["email"],
    action: "designer_statement",
  },
  till_silent: {
    kind: "to_fix",
    area: "system",
    audience: "branch",
    capability: "device.manage",
    critical: true,
    paidChannels: ["email", "whatsapp"],
    action: "devices",
  },
  messaging_broken: {
    kind: "to_fix",
    area: "system",
    audience: "brand",
    capability: "brand.manage",
    critical: false,
    countries: ["PK"],
    paidChannels: ["email", "whatsapp"],
    action: "messaging_settings",
  },
  shopify_problem: {
    kind: "to_fix",
    area: "system",
    audience: "brand",
    capability: "brand.manage",
    critical: false,
    paidChannels: ["email", "whatsapp"],
    action: "shopify_settings",
  },
  export_ready: {
    kind: "ready",
    area: "system",
    audience: "person",
    critical: false,
    paidChannels: ["email"],
    action: "export_download",
  },
  attendance_open_punch: {
    kind: "to_review",
    area: "staff",
    audience: "branch",
    capability: "attendance.manage",
    critical: false,
    paidChannels: ["email", "whatsapp"],
    action: "attendance",
  },
  attendance_missed_shift: {
    kind: "to_review",
    area: "staff",
    audience: "branch",
    capability: "attendance.manage",
    critical: false,
    paidChannels: ["email", "whatsapp"],
    action: "attendance",
  },
  vendor_brand_silent: {
    kind: "to_fix",
    area: "vendor",
    audience: "platform",
    capability: "platform.manage",
    critical: false,
    paidChannels: ["email"],
    action: "vendor_brand",
  },
  vendor_messaging: {
    kind: "to_fix",
    area: "vendor",
    audience: "platform",
    capability: "platform.manage",
    critical: false,
    countries: ["PK"],
    paidChannels: ["email"],
    action: "vendor_brand",
  },
  vendor_holiday_eve: {
    kind: "to_fix",
    area: "vendor",
    audience: "platform",
    capability: "platform.manage",
    critical: false,
    paidChannels: ["email"],
    action: "vendor_holidays",
  },
  vendor_holiday_feed: {
    kind: "to_review",
    area: "vendor",
    audience: "platform",
    capability: "platform.manage",
    critical: false,
    paidChannels: ["email"],
    action: "vendor_holidays",
  },
} as const satisfies Record<string, AlertDefinition>;
export type AlertType = keyof typeof ALERT_TYPES;

/** How many extra recipients a brand may add to an alert type. */
export const ALERT_MAX_EXTRAS_PER_TYPE = 20;

/**
 * The push services that a browser may subscribe through: Google's, Apple's, Mozilla's and Microsoft's. An entry that
 * begins with a dot admits every host under it.
 */
export const PUSH_ENDPOINT_HOSTS = [
  "fcm.googleapis.com",
  "web.push.apple.com",
  ".push.services.mozilla.com",
  ".notify.windows.com",
] as const;
