/*
 * Gathers the integrity rules of every replicated collection into one table and looks them up by
 * collection name. The lookup accepts any string and tests for an own key first, so an inherited
 * name such as `toString` yields `undefined` instead of a member of `Object.prototype`. Callers
 * must handle that `undefined`; `frozenMasterWins` treats it as a collection that never freezes.
 * The table reads the imported constants while this module loads, so a rules module that imported
 * this one back could cause a constant to be read before it is initialised, which throws a
 * ReferenceError. The result is the shared rules object, not a copy.
 */
import { ASSET_RULES } from "#shared/collections/asset/asset.rules.ts";
import { ATTRIBUTE_FIELD_RULES } from "#shared/collections/attribute-field/attribute-field.rules.ts";
import { ATTRIBUTE_GROUP_RULES } from "#shared/collections/attribute-group/attribute-group.rules.ts";
import { ATTRIBUTE_OPTION_STORE_HAND_RATE_RULES } from "#shared/collections/attribute-option-store-hand-rate/attribute-option-store-hand-rate.rules.ts";
import { ATTRIBUTE_OPTION_STORE_PRICE_RULES } from "#shared/collections/attribute-option-store-price/attribute-option-store-price.rules.ts";
import { ATTRIBUTE_OPTION_RULES } from "#shared/collections/attribute-option/attribute-option.rules.ts";
import { BRAND_RULES } from "#shared/collections/brand/brand.rules.ts";
import { CUSTOMER_PROFILE_RULES } from "#shared/collections/customer-profile/customer-profile.rules.ts";
import { CUSTOMER_RULES } from "#shared/collections/customer/customer.rules.ts";
import { DAY_CLOSING_RULES } from "#shared/collections/day-closing/day-closing.rules.ts";
import { DESIGN_LAYER_RULES } from "#shared/collections/design-layer/design-layer.rules.ts";
import { DESIGNER_ASSIGNMENT_RULES } from "#shared/collections/designer-assignment/designer-assignment.rules.ts";
import { DESIGNER_PAY_CORRECTION_RULES } from "#shared/collections/designer-pay-correction/designer-pay-correction.rules.ts";
import { DESIGNER_PAYMENT_RULES } from "#shared/collections/designer-payment/designer-payment.rules.ts";
import { DEVICE_RULES } from "#shared/collections/device/device.rules.ts";
import { FISCAL_INVOICE_RULES } from "#shared/collections/fiscal-invoice/fiscal-invoice.rules.ts";
import { GARMENT_DESIGN_RULES } from "#shared/collections/garment-design/garment-design.rules.ts";
import { HOLIDAY_RULES } from "#shared/collections/holiday/holiday.rules.ts";
import { LEAVE_MARK_RULES } from "#shared/collections/leave-mark/leave-mark.rules.ts";
import { LEAVE_TYPE_RULES } from "#shared/collections/leave-type/leave-type.rules.ts";
import { ORDER_DETAIL_RULES } from "#shared/collections/order-detail/order-detail.rules.ts";
import { ORDER_RULES } from "#shared/collections/order/order.rules.ts";
import { PAYMENT_RULES } from "#shared/collections/payment/payment.rules.ts";
import { PLATFORM_SETTINGS_RULES } from "#shared/collections/platform-settings/platform-settings.rules.ts";
import { PRODUCT_CATEGORY_RULES } from "#shared/collections/product-category/product-category.rules.ts";
import { PRODUCT_COLLECTION_RULES } from "#shared/collections/product-collection/product-collection.rules.ts";
import { PRODUCT_LABEL_RULES } from "#shared/collections/product-label/product-label.rules.ts";
import { PRODUCT_VARIANT_STORE_PRICE_RULES } from "#shared/collections/product-variant-store-price/product-variant-store-price.rules.ts";
import { PRODUCT_VARIANT_RULES } from "#shared/collections/product-variant/product-variant.rules.ts";
import { PRODUCT_RULES } from "#shared/collections/product/product.rules.ts";
import { ROLE_CONFIG_RULES } from "#shared/collections/role-config/role-config.rules.ts";
import { SALARY_ADJUSTMENT_RULES } from "#shared/collections/salary-adjustment/salary-adjustment.rules.ts";
import { SALARY_PAYMENT_RULES } from "#shared/collections/salary-payment/salary-payment.rules.ts";
import { SHELF_RULES } from "#shared/collections/shelf/shelf.rules.ts";
import { STOCK_MOVEMENT_RULES } from "#shared/collections/stock-movement/stock-movement.rules.ts";
import { STORE_RULES } from "#shared/collections/store/store.rules.ts";
import { TAPPE_SET_RULES } from "#shared/collections/tappe-set/tappe-set.rules.ts";
import { TAPPE_TILE_RULES } from "#shared/collections/tappe-tile/tappe-tile.rules.ts";
import { TIME_PUNCH_RULES } from "#shared/collections/time-punch/time-punch.rules.ts";
import { USER_CREDENTIAL_RULES } from "#shared/collections/user-credential/user-credential.rules.ts";
import { USER_RULES } from "#shared/collections/user/user.rules.ts";
import { WAGE_PLACE_RULES } from "#shared/collections/wage-place/wage-place.rules.ts";
import { WORK_PATTERN_RULES } from "#shared/collections/work-pattern/work-pattern.rules.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import type { IntegrityRules } from "#shared/rules/model.ts";

/**
 * The mapped type makes the compiler keep this table complete: a name added to `CollectionName`
 * fails to compile until it has an entry here, and a name that is not in the union is refused.
 * Because `IntegrityRules<C>` types its `collection` member as `C`, the key and the rules must
 * also agree: putting `PAYMENT_RULES` under `orders` is an error, since `"payments"` is not
 * assignable to `"orders"`. Keys are the collection names that callers pass to
 * `integrityRulesFor`, so they must match those strings exactly, underscores included.
 */
export const INTEGRITY_REGISTRY: { readonly [C in CollectionName]: IntegrityRules<C> } = {
  platform_settings: PLATFORM_SETTINGS_RULES,
  brands: BRAND_RULES,
  stores: STORE_RULES,
  devices: DEVICE_RULES,
  shelves: SHELF_RULES,
  users: USER_RULES,
  attribute_groups: ATTRIBUTE_GROUP_RULES,
  attribute_fields: ATTRIBUTE_FIELD_RULES,
  attribute_options: ATTRIBUTE_OPTION_RULES,
  attribute_option_store_prices: ATTRIBUTE_OPTION_STORE_PRICE_RULES,
  attribute_option_store_hand_rates: ATTRIBUTE_OPTION_STORE_HAND_RATE_RULES,
  design_layers: DESIGN_LAYER_RULES,
  tappe_tiles: TAPPE_TILE_RULES,
  tappe_sets: TAPPE_SET_RULES,
  product_categories: PRODUCT_CATEGORY_RULES,
  product_collections: PRODUCT_COLLECTION_RULES,
  product_labels: PRODUCT_LABEL_RULES,
  products: PRODUCT_RULES,
  product_variants: PRODUCT_VARIANT_RULES,
  product_variant_store_prices: PRODUCT_VARIANT_STORE_PRICE_RULES,
  stock_movements: STOCK_MOVEMENT_RULES,
  customers: CUSTOMER_RULES,
  customer_profiles: CUSTOMER_PROFILE_RULES,
  orders: ORDER_RULES,
  order_details: ORDER_DETAIL_RULES,
  payments: PAYMENT_RULES,
  designer_assignments: DESIGNER_ASSIGNMENT_RULES,
  designer_payments: DESIGNER_PAYMENT_RULES,
  designer_pay_corrections: DESIGNER_PAY_CORRECTION_RULES,
  day_closings: DAY_CLOSING_RULES,
  assets: ASSET_RULES,
  user_credentials: USER_CREDENTIAL_RULES,
  role_configs: ROLE_CONFIG_RULES,
  salary_adjustments: SALARY_ADJUSTMENT_RULES,
  salary_payments: SALARY_PAYMENT_RULES,
  wage_places: WAGE_PLACE_RULES,
  work_patterns: WORK_PATTERN_RULES,
  holidays: HOLIDAY_RULES,
  leave_types: LEAVE_TYPE_RULES,
  leave_marks: LEAVE_MARK_RULES,
  time_punches: TIME_PUNCH_RULES,
  fiscal_invoices: FISCAL_INVOICE_RULES,
  garment_designs: GARMENT_DESIGN_RULES,
};

/** Returns `undefined` for a collection that is local to this terminal. */
export const integrityRulesFor = (collection: string): IntegrityRules | undefined =>
  Object.hasOwn(INTEGRITY_REGISTRY, collection) ? INTEGRITY_REGISTRY[collection as CollectionName] : undefined;
