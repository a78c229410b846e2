import { keysOf } from "#shared/utils/keys-of.ts";

// ── Why stock moves ──────────────────────────────────────────────────────────

interface StockReasonDefinition {
  readonly code: string;
  /** Stored quantities have no sign. An `anchor` sets the quantity on hand instead of moving it. */
  readonly direction: "in" | "out" | "anchor";
  /** `device`: a terminal writes it. */
  readonly writer: "device" | "server";
  readonly meaning: string;
}

export const STOCK_REASONS = {
  sale: { code: "sale", direction: "out", writer: "device", meaning: "Sold over the counter." },
  /** Names the undone sale in `cancelsMovementId`. */
  sale_cancelled: {
    code: "sale_cancelled",
    direction: "in",
    writer: "device",
    meaning: "A sale undone before hand-over.",
  },
  received: { code: "received", direction: "in", writer: "server", meaning: "Arrived from a supplier on a receipt." },
  transfer_out: { code: "transfer_out", direction: "out", writer: "server", meaning: "Sent to another branch." },
  transfer_in: { code: "transfer_in", direction: "in", writer: "server", meaning: "Arrived from another branch." },
  return_restock: {
    code: "return_restock",
    direction: "in",
    writer: "server",
    meaning: "A customer's return put back on sale.",
  },
  exchange_in: {
    code: "exchange_in",
    direction: "in",
    writer: "server",
    meaning: "The piece a customer brought back in an exchange.",
  },
  exchange_out: {
    code: "exchange_out",
    direction: "out",
    writer: "server",
    meaning: "The piece a customer left with in an exchange.",
  },
  damaged: { code: "damaged", direction: "out", writer: "server", meaning: "Written off as damaged." },
  theft_loss: { code: "theft_loss", direction: "out", writer: "server", meaning: "Stolen or lost." },
  given_away: {
    code: "given_away",
    direction: "out",
    writer: "server",
    meaning: "Given away: a gift, a sample, a staff piece.",
  },
  issued_to_workshop: {
    code: "issued_to_workshop",
    direction: "out",
    writer: "server",
    meaning: "Taken off the shelf for the workshop.",
  },
  /** A mistake is fixed by adding a movement, never by editing one. */
  correction_in: { code: "correction_in", direction: "in", writer: "server", meaning: "A correction upwards." },
  correction_out: { code: "correction_out", direction: "out", writer: "server", meaning: "A correction downwards." },
  /** Only while the variant has no movements at the branch. */
  opening: {
    code: "opening",
    direction: "in",
    writer: "server",
    meaning: "The first stock a branch records for a variant.",
  },
  /** Sets the quantity on hand to `countedQuantity`. Movements at or before it no longer count. */
  count: { code: "count", direction: "anchor", writer: "server", meaning: "A physical count." },
} as const satisfies Record<string, StockReasonDefinition>;
export type StockReason = keyof typeof STOCK_REASONS;
export const STOCK_REASON_CODES = keysOf(STOCK_REASONS);

/** The reasons for a manual adjustment of one variant. */
export const ADJUSTMENT_STOCK_REASONS = [
  "opening",
  "correction_in",
  "correction_out",
  "damaged",
  "theft_loss",
  "given_away",
  "issued_to_workshop",
  "count",
] as const satisfies readonly StockReason[];

export const BULK_ADJUST_STOCK_REASONS = [
  "correction_in",
  "correction_out",
  "damaged",
  "theft_loss",
  "given_away",
  "issued_to_workshop",
] as const satisfies readonly StockReason[];

/** Each row is moved by an amount, or its total is set. */
export const BULK_STOCK_MODES = ["adjust", "set_total"] as const;

/** The kinds of record that a movement can refer to. */
export const STOCK_SOURCE_KINDS = ["order_detail", "receipt", "transfer", "count", "adjustment", "return"] as const;

/** Why a manager let a sale through although the books show none on hand. */
export const STOCK_OVERRIDE_REASONS = ["customer_holding", "count_wrong", "arrived_not_received"] as const;
export type StockOverrideReason = (typeof STOCK_OVERRIDE_REASONS)[number];

/** The limit of every stock quantity. Signed figures range from minus this to plus this. */
export const MAX_STOCK_QUANTITY = 1_000_000;
export const MAX_STOCK_NOTE_LENGTH = 200;

// ── Returns ──────────────────────────────────────────────────────────────────

/** A stored reason that is not in the list is shown as `other`. */
export const RETURN_REASONS = [
  "too_big",
  "too_small",
  "not_as_expected",
  "damaged_defective",
  "changed_mind",
  "other",
] as const;
export type ReturnReason = (typeof RETURN_REASONS)[number];

export const RETURN_DISPOSITIONS = ["restock", "damaged"] as const;
export type ReturnDisposition = (typeof RETURN_DISPOSITIONS)[number];

export const MAX_RETURNS_PER_LINE = 20;
/** The most returned lines in one visit, and also the most exchange lines. */
export const MAX_RETURN_LINES = 50;
export const MAX_RETURN_PAYMENTS = 20;
/** Override and return reasons are stored as plain text, so that an older build can hold a newer reason. */
export const MAX_GOODS_CODE_LENGTH = 40;

// ── Purchasing and receiving ─────────────────────────────────────────────────

/** `days` until payment falls due. */
export const SUPPLIER_PAYMENT_TERMS = {
  on_receipt: { code: "on_receipt", days: 0 },
  net_7: { code: "net_7", days: 7 },
  net_15: { code: "net_15", days: 15 },
  net_30: { code: "net_30", days: 30 },
  net_60: { code: "net_60", days: 60 },
} as const;
export const SUPPLIER_LEDGER_KINDS = ["bill", "payment"] as const;
export const PURCHASE_ORDER_STATUSES = [
  "draft",
  "ordered",
  "partly_received",
  "received",
  "closed_short",
  "cancelled",
] as const;
export const PURCHASE_CHARGE_KINDS = ["freight", "cartage", "customs", "other"] as const;
/** What a receipt of less than was ordered does to its purchase order. */
export const RECEIPT_AFTER_SHORT = ["keep_open", "close_short"] as const;
export const RECEIPT_REJECT_REASONS = [
  "damaged",
  "wrong_item",
  "wrong_size_or_colour",
  "poor_quality",
  "short_measure",
] as const;
export const MAX_PURCHASE_ORDER_LINES = 200;
export const MAX_PURCHASE_CHARGES = 10;
export const MAX_RECEIPT_LINES = 200;
/** Variants in one request for the quantities on order. */
export const MAX_INCOMING_VARIANT_IDS = 200;
export const MAX_SUPPLIER_BALANCE_IDS = 100;

// ── Transfers between branches ───────────────────────────────────────────────

export const STOCK_TRANSFER_KINDS = ["send", "request"] as const;
export const STOCK_TRANSFER_STATUSES = [
  "requested",
  "draft",
  "in_transit",
  "partially_received",
  "received",
  "cancelled",
] as const;
export const STOCK_TRANSFER_DIRECTIONS = ["incoming", "outgoing"] as const;
export const MAX_TRANSFER_LINES = 150;
/** Variants in one request for the quantities in transit to a branch. */
export const MAX_INCOMING_VARIANTS = 100;
export const MAX_TRANSFER_NOTE_LENGTH = 500;

// ── Stock counts ─────────────────────────────────────────────────────────────

export const STOCK_COUNT_KINDS = ["full", "partial"] as const;
export const STOCK_COUNT_STATUSES = ["draft", "counting", "review", "completed", "cancelled"] as const;
export const STOCK_COUNT_PARTIAL_SCOPE_KINDS = ["category", "collection", "label", "products"] as const;
export const STOCK_COUNT_REVIEW_VIEWS = ["variances", "missed", "matches"] as const;
/** A section is counted by one person. */
export const MAX_COUNT_SECTIONS = 12;
export const MAX_COUNT_SECTION_NAME_LENGTH = 60;
export const MAX_COUNT_LINES_PER_REQUEST = 100;
export const MAX_COUNT_PICKED_PRODUCTS = 500;
export const MAX_DECISIONS_PER_REQUEST = 300;
export const MAX_REVIEW_PAGE = 200;
export const MAX_COUNT_PAGE = 200;
export const MAX_COUNT_NOTE_LENGTH = 500;

// ── Inventory reports ────────────────────────────────────────────────────────

export const SELL_THROUGH_GROUPINGS = ["collection", "product"] as const;
export const PROFIT_GROUPINGS = ["product", "category"] as const;
/** Days without a sale after which stock counts as dead. */
export const MIN_DEAD_STOCK_DAYS = 1;
export const MAX_DEAD_STOCK_DAYS = 365;
/** Both ends counted. */
export const MAX_INVENTORY_REPORT_SPAN_DAYS = 366;
export const REPORT_PAGE_SIZES = [25, 50, 100] as const;

// ── Inventory imports and the link to a Shopify shop ─────────────────────────

/** Used in place of a branch id in an import's map of locations, to skip that location's column. */
export const INVENTORY_LOCATION_SKIP = "skip";

/** Two names that normalise to the same text are the same location. */
export const normaliseInventoryLocationName = (name: string): string => name.trim().normalize("NFC").toLowerCase();

const SHOPIFY_SHOP_DOMAIN_SUFFIX = ".myshopify.com";
/** Matches a trimmed, lower-case address. */
export const SHOPIFY_SHOP_DOMAIN_PATTERN = `^[a-z0-9][a-z0-9-]*${SHOPIFY_SHOP_DOMAIN_SUFFIX.replaceAll(".", "\\.")}$`;
export const SHOPIFY_UNIT_SIZE_LIMITS = { min: 0.01, max: 10_000, maxDecimals: 2 } as const;
