import { keysOf } from "#shared/utils/keys-of.ts";

/**
 * Every replicated collection and its properties. The order is that of every list and schema enumeration made from the
 * names; a new row therefore raises the schema versions of `sync_state` and `saga_executions`, which enumerate them.
 *
 * `storeScoped`: a terminal holds only the documents of its own store. Not the same as having a `storeId`: a device
 * document has one, yet every terminal must find its own.
 *
 * `tenancy`: `platform` documents belong to no brand, a `tenant_root` is the brand itself, `brand` documents carry
 * `brandId`, and those of `brand_optional` do unless they belong to the platform.
 *
 * `softDeletes`: a document is removed by setting `deletedAt`. Elsewhere nothing is ever removed: a ledger corrects a
 * wrong row by appending another. Nothing is deleted outright anywhere, because a terminal cannot distinguish a deleted
 * document from an unchanged one.
 */
const COLLECTIONS = {
  platform_settings: { storeScoped: false, tenancy: "platform", softDeletes: false },
  brands: { storeScoped: false, tenancy: "tenant_root", softDeletes: true },
  stores: { storeScoped: false, tenancy: "brand", softDeletes: true },
  shelves: { storeScoped: true, tenancy: "brand", softDeletes: true },
  devices: { storeScoped: false, tenancy: "brand", softDeletes: true },
  attribute_groups: { storeScoped: false, tenancy: "brand", softDeletes: true },
  attribute_fields: { storeScoped: false, tenancy: "brand", softDeletes: true },
  attribute_options: { storeScoped: false, tenancy: "brand", softDeletes: true },
  // A terminal never holds what a sibling branch charges or pays.
  attribute_option_store_prices: { storeScoped: true, tenancy: "brand", softDeletes: true },
  attribute_option_store_hand_rates: { storeScoped: true, tenancy: "brand", softDeletes: true },
  design_layers: { storeScoped: false, tenancy: "brand", softDeletes: true },
  tappe_tiles: { storeScoped: false, tenancy: "brand", softDeletes: true },
  tappe_sets: { storeScoped: false, tenancy: "brand", softDeletes: true },
  product_categories: { storeScoped: false, tenancy: "brand", softDeletes: true },
  product_collections: { storeScoped: false, tenancy: "brand", softDeletes: true },
  product_labels: { storeScoped: false, tenancy: "brand", softDeletes: true },
  products: { storeScoped: false, tenancy: "brand", softDeletes: true },
  product_variants: { storeScoped: false, tenancy: "brand", softDeletes: true },
  product_variant_store_prices: { storeScoped: true, tenancy: "brand", softDeletes: true },
  stock_movements: { storeScoped: true, tenancy: "brand", softDeletes: false },
  // One person is one customer, with one history and one set of measurements, in every branch.
  customers: { storeScoped: false, tenancy: "brand", softDeletes: true },
  customer_profiles: { storeScoped: false, tenancy: "brand", softDeletes: true },
  orders: { storeScoped: true, tenancy: "brand", softDeletes: false },
  order_details: { storeScoped: true, tenancy: "brand", softDeletes: false },
  payments: { storeScoped: true, tenancy: "brand", softDeletes: false },
  users: { storeScoped: false, tenancy: "brand_optional", softDeletes: true },
  designer_assignments: { storeScoped: true, tenancy: "brand", softDeletes: false },
  designer_payments: { storeScoped: true, tenancy: "brand", softDeletes: false },
  designer_pay_corrections: { storeScoped: true, tenancy: "brand", softDeletes: false },
  day_closings: { storeScoped: true, tenancy: "brand", softDeletes: false },
  assets: { storeScoped: false, tenancy: "brand_optional", softDeletes: true },
  user_credentials: { storeScoped: false, tenancy: "brand_optional", softDeletes: true },
  role_configs: { storeScoped: false, tenancy: "brand", softDeletes: true },
  // A wage belongs to no branch, and a move between branches must be seen on both sides.
  salary_adjustments: { storeScoped: false, tenancy: "brand", softDeletes: false },
  salary_payments: { storeScoped: false, tenancy: "brand", softDeletes: false },
  wage_places: { storeScoped: false, tenancy: "brand", softDeletes: false },
  work_patterns: { storeScoped: false, tenancy: "brand", softDeletes: false },
  // Removing a brand's change to a country holiday brings the country's day back.
  holidays: { storeScoped: false, tenancy: "brand_optional", softDeletes: true },
  leave_types: { storeScoped: false, tenancy: "brand", softDeletes: false },
  leave_marks: { storeScoped: true, tenancy: "brand", softDeletes: false },
  time_punches: { storeScoped: true, tenancy: "brand", softDeletes: false },
  fiscal_invoices: { storeScoped: true, tenancy: "brand", softDeletes: false },
  garment_designs: { storeScoped: true, tenancy: "brand", softDeletes: false },
} as const satisfies Record<string, CollectionScope>;

interface CollectionScope {
  readonly storeScoped: boolean;
  readonly tenancy: "platform" | "tenant_root" | "brand" | "brand_optional";
  readonly softDeletes: boolean;
}

export type CollectionName = keyof typeof COLLECTIONS;
export type Tenancy = CollectionScope["tenancy"];

export const COLLECTION_NAMES = keysOf(COLLECTIONS);
export const COLLECTION_STORE_SCOPED = column("storeScoped");
export const COLLECTION_TENANCY = column("tenancy");
export const COLLECTION_SOFT_DELETES = column("softDeletes");

export const storeScoped = (collection: CollectionName): boolean => COLLECTION_STORE_SCOPED[collection];

function column<P extends keyof CollectionScope>(property: P) {
  return Object.fromEntries(COLLECTION_NAMES.map((name) => [name, COLLECTIONS[name][property]])) as {
    readonly [N in CollectionName]: (typeof COLLECTIONS)[N][P];
  };
}

// ── The replication protocol ─────────────────────────────────────────────────

/** The states of a write that is waiting to be pushed. There is none for success, because its row is then deleted. */
export const SYNC_STATUSES = ["pending", "failed"] as const;
export type SyncStatus = (typeof SYNC_STATUSES)[number];

/** The most documents of one pull page and of one push; the server refuses more. */
export const SYNC_MAX_BATCH_SIZE = 100;

/** The interval between heartbeats on the server's change stream. */
export const SYNC_HEARTBEAT_MS = 20_000;

/** The request header that tells the server which build a terminal runs. */
export const APP_VERSION_HEADER = "x-app-version";
