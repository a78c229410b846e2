import {
  assignmentWithCompensationModel,
  userWithCompensationModel,
  userWithWorkScope,
  withMeasurements,
  withNameTokens,
  withoutImageLayer,
  withoutPosFee,
} from "#shared/migrations/conversions.ts";
import { type MigrationSteps, stepsTo } from "#shared/migrations/steps.ts";
import type { AnyCollectionName } from "#shared/registry/schemas.ts";

/**
 * How each collection's stored documents are migrated to its schema's version. Any change to a schema, however small,
 * raises its version by one, and the number here with it. Add a step when stored documents must change.
 *
 * - A step must not write the code's default into an absent field, because absent means that nobody chose a value.
 * - A field that a step derives stays optional. Until every till has run the step, older ones still push documents
 *   without it.
 * - A new field or value is written only once every till of the brand can read it. An older till leaves such a document
 *   out, and an older head office refuses it.
 */
export const MIGRATIONS: Readonly<Record<AnyCollectionName, MigrationSteps>> = {
  platform_settings: stepsTo(0),
  brands: stepsTo(26, { 22: withoutPosFee }),
  stores: stepsTo(8),
  shelves: stepsTo(0),
  devices: stepsTo(2),
  attribute_groups: stepsTo(5),
  attribute_fields: stepsTo(3, { 2: withoutImageLayer }),
  attribute_options: stepsTo(4),
  attribute_option_store_prices: stepsTo(2),
  attribute_option_store_hand_rates: stepsTo(2),
  design_layers: stepsTo(3),
  tappe_tiles: stepsTo(0),
  tappe_sets: stepsTo(0),
  product_categories: stepsTo(0),
  product_collections: stepsTo(0),
  product_labels: stepsTo(0),
  products: stepsTo(2),
  product_variants: stepsTo(2),
  product_variant_store_prices: stepsTo(2),
  stock_movements: stepsTo(0),
  customers: stepsTo(4, { 1: withNameTokens }),
  customer_profiles: stepsTo(5, { 1: withMeasurements }),
  orders: stepsTo(5),
  order_details: stepsTo(13),
  payments: stepsTo(4),
  users: stepsTo(8, { 1: userWithCompensationModel, 2: userWithWorkScope }),
  designer_assignments: stepsTo(9, { 2: assignmentWithCompensationModel }),
  designer_payments: stepsTo(2),
  designer_pay_corrections: stepsTo(3),
  day_closings: stepsTo(2),
  assets: stepsTo(1),
  user_credentials: stepsTo(0),
  role_configs: stepsTo(12),
  salary_adjustments: stepsTo(2),
  salary_payments: stepsTo(2),
  wage_places: stepsTo(0),
  work_patterns: stepsTo(0),
  holidays: stepsTo(2),
  leave_types: stepsTo(0),
  leave_marks: stepsTo(0),
  time_punches: stepsTo(0),
  fiscal_invoices: stepsTo(4),
  garment_designs: stepsTo(0),
  saga_executions: stepsTo(17),
  sync_state: stepsTo(15),
  order_drafts: stepsTo(23),
};

export const migrationsFor = (collection: string): MigrationSteps =>
  Object.hasOwn(MIGRATIONS, collection) ? MIGRATIONS[collection as AnyCollectionName] : {};
