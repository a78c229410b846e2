import type { CollectionName } from "#shared/constants/collections.ts";

/**
 * Whether a terminal sends its own writes of the collection to head office. Where it does not, a local write lives only
 * until the next pull of that document.
 */
const DEVICE_PUSHABLE: Readonly<Record<CollectionName, boolean>> = {
  platform_settings: false,
  brands: false,
  stores: false,
  shelves: false,
  devices: false,
  attribute_groups: false,
  attribute_fields: false,
  attribute_options: true,
  attribute_option_store_prices: false,
  attribute_option_store_hand_rates: false,
  design_layers: false,
  tappe_tiles: true,
  tappe_sets: true,
  product_categories: false,
  product_collections: false,
  product_labels: false,
  products: false,
  product_variants: false,
  product_variant_store_prices: false,
  stock_movements: true,
  customers: true,
  customer_profiles: true,
  orders: true,
  order_details: true,
  payments: true,
  users: false,
  designer_assignments: true,
  designer_payments: true,
  designer_pay_corrections: true,
  day_closings: true,
  assets: true,
  user_credentials: true,
  role_configs: false,
  salary_adjustments: false,
  salary_payments: false,
  wage_places: false,
  work_patterns: false,
  holidays: false,
  leave_types: false,
  leave_marks: true,
  time_punches: true,
  fiscal_invoices: true,
  garment_designs: true,
};

export const devicePushable = (collection: CollectionName): boolean => DEVICE_PUSHABLE[collection];
