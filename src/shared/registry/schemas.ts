import { assetSchema } from "#shared/collections/asset/asset.schema.ts";
import { attributeFieldSchema } from "#shared/collections/attribute-field/attribute-field.schema.ts";
import { attributeGroupSchema } from "#shared/collections/attribute-group/attribute-group.schema.ts";
import { attributeOptionStoreHandRateSchema } from "#shared/collections/attribute-option-store-hand-rate/attribute-option-store-hand-rate.schema.ts";
import { attributeOptionStorePriceSchema } from "#shared/collections/attribute-option-store-price/attribute-option-store-price.schema.ts";
import { attributeOptionSchema } from "#shared/collections/attribute-option/attribute-option.schema.ts";
import { brandSchema } from "#shared/collections/brand/brand.schema.ts";
import { customerProfileSchema } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import { customerSchema } from "#shared/collections/customer/customer.schema.ts";
import { dayClosingSchema } from "#shared/collections/day-closing/day-closing.schema.ts";
import { designLayerSchema } from "#shared/collections/design-layer/design-layer.schema.ts";
import { designerAssignmentSchema } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import { designerPayCorrectionSchema } from "#shared/collections/designer-pay-correction/designer-pay-correction.schema.ts";
import { designerPaymentSchema } from "#shared/collections/designer-payment/designer-payment.schema.ts";
import { deviceSchema } from "#shared/collections/device/device.schema.ts";
import { fiscalInvoiceSchema } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import { garmentDesignSchema } from "#shared/collections/garment-design/garment-design.schema.ts";
import { holidaySchema } from "#shared/collections/holiday/holiday.schema.ts";
import { leaveMarkSchema } from "#shared/collections/leave-mark/leave-mark.schema.ts";
import { leaveTypeSchema } from "#shared/collections/leave-type/leave-type.schema.ts";
import { orderDetailSchema } from "#shared/collections/order-detail/order-detail.schema.ts";
import { orderDraftSchema } from "#shared/collections/order-draft/order-draft.schema.ts";
import { orderSchema } from "#shared/collections/order/order.schema.ts";
import { paymentSchema } from "#shared/collections/payment/payment.schema.ts";
import { platformSettingsSchema } from "#shared/collections/platform-settings/platform-settings.schema.ts";
import { productCategorySchema } from "#shared/collections/product-category/product-category.schema.ts";
import { productCollectionSchema } from "#shared/collections/product-collection/product-collection.schema.ts";
import { productLabelSchema } from "#shared/collections/product-label/product-label.schema.ts";
import { productVariantStorePriceSchema } from "#shared/collections/product-variant-store-price/product-variant-store-price.schema.ts";
import { productVariantSchema } from "#shared/collections/product-variant/product-variant.schema.ts";
import { productSchema } from "#shared/collections/product/product.schema.ts";
import { roleConfigSchema } from "#shared/collections/role-config/role-config.schema.ts";
import { sagaExecutionSchema } from "#shared/collections/saga-execution/saga-execution.schema.ts";
import { salaryAdjustmentSchema } from "#shared/collections/salary-adjustment/salary-adjustment.schema.ts";
import { salaryPaymentSchema } from "#shared/collections/salary-payment/salary-payment.schema.ts";
import { shelfSchema } from "#shared/collections/shelf/shelf.schema.ts";
import { stockMovementSchema } from "#shared/collections/stock-movement/stock-movement.schema.ts";
import { storeSchema } from "#shared/collections/store/store.schema.ts";
import { syncStateSchema } from "#shared/collections/sync-state/sync-state.schema.ts";
import { tappeSetSchema } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import { tappeTileSchema } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { timePunchSchema } from "#shared/collections/time-punch/time-punch.schema.ts";
import { userCredentialSchema } from "#shared/collections/user-credential/user-credential.schema.ts";
import { userSchema } from "#shared/collections/user/user.schema.ts";
import { wagePlaceSchema } from "#shared/collections/wage-place/wage-place.schema.ts";
import { workPatternSchema } from "#shared/collections/work-pattern/work-pattern.schema.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import type { CollectionSchema, DocumentOf } from "#shared/schema/fragment.ts";

/** Every replicated collection, in the order of `COLLECTION_NAMES`. */
export const SCHEMA_REGISTRY = {
  platform_settings: platformSettingsSchema,
  brands: brandSchema,
  stores: storeSchema,
  shelves: shelfSchema,
  devices: deviceSchema,
  attribute_groups: attributeGroupSchema,
  attribute_fields: attributeFieldSchema,
  attribute_options: attributeOptionSchema,
  attribute_option_store_prices: attributeOptionStorePriceSchema,
  attribute_option_store_hand_rates: attributeOptionStoreHandRateSchema,
  design_layers: designLayerSchema,
  tappe_tiles: tappeTileSchema,
  tappe_sets: tappeSetSchema,
  product_categories: productCategorySchema,
  product_collections: productCollectionSchema,
  product_labels: productLabelSchema,
  products: productSchema,
  product_variants: productVariantSchema,
  product_variant_store_prices: productVariantStorePriceSchema,
  stock_movements: stockMovementSchema,
  customers: customerSchema,
  customer_profiles: customerProfileSchema,
  orders: orderSchema,
  order_details: orderDetailSchema,
  payments: paymentSchema,
  users: userSchema,
  designer_assignments: designerAssignmentSchema,
  designer_payments: designerPaymentSchema,
  designer_pay_corrections: designerPayCorrectionSchema,
  day_closings: dayClosingSchema,
  assets: assetSchema,
  user_credentials: userCredentialSchema,
  role_configs: roleConfigSchema,
  salary_adjustments: salaryAdjustmentSchema,
  salary_payments: salaryPaymentSchema,
  wage_places: wagePlaceSchema,
  work_patterns: workPatternSchema,
  holidays: holidaySchema,
  leave_types: leaveTypeSchema,
  leave_marks: leaveMarkSchema,
  time_punches: timePunchSchema,
  fiscal_invoices: fiscalInvoiceSchema,
  garment_designs: garmentDesignSchema,
} as const satisfies Record<CollectionName, CollectionSchema>;

/** The collections that live on this terminal alone: never replicated, governed by no integrity rules. */
export const LOCAL_SCHEMA_REGISTRY = {
  saga_executions: sagaExecutionSchema,
  sync_state: syncStateSchema,
  order_drafts: orderDraftSchema,
} as const satisfies Record<string, CollectionSchema>;

type Schemas = typeof SCHEMA_REGISTRY & typeof LOCAL_SCHEMA_REGISTRY;

/** What each collection's documents look like: `Documents["orders"]`. */
export type Documents = { readonly [C in keyof Schemas]: DocumentOf<Schemas[C]> };

export type LocalCollectionName = keyof typeof LOCAL_SCHEMA_REGISTRY;
export type AnyCollectionName = keyof Documents;

/** Both registries in one, the replicated collections first. */
export const ALL_SCHEMAS: Readonly<Record<AnyCollectionName, CollectionSchema>> = {
  ...SCHEMA_REGISTRY,
  ...LOCAL_SCHEMA_REGISTRY,
};

export const LOCAL_COLLECTION_NAMES = Object.keys(LOCAL_SCHEMA_REGISTRY) as readonly LocalCollectionName[];

export const isLocalCollection = (name: string): name is LocalCollectionName =>
  Object.hasOwn(LOCAL_SCHEMA_REGISTRY, name);

export const schemaFor = (collection: CollectionName): CollectionSchema => SCHEMA_REGISTRY[collection];
