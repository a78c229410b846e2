import { assetRules } from "#shared/collections/asset/asset.rules.ts";
import { attributeFieldRules } from "#shared/collections/attribute-field/attribute-field.rules.ts";
import { attributeGroupRules } from "#shared/collections/attribute-group/attribute-group.rules.ts";
import { attributeOptionStoreHandRateRules } from "#shared/collections/attribute-option-store-hand-rate/attribute-option-store-hand-rate.rules.ts";
import { attributeOptionStorePriceRules } from "#shared/collections/attribute-option-store-price/attribute-option-store-price.rules.ts";
import { attributeOptionRules } from "#shared/collections/attribute-option/attribute-option.rules.ts";
import { brandRules } from "#shared/collections/brand/brand.rules.ts";
import { customerProfileRules } from "#shared/collections/customer-profile/customer-profile.rules.ts";
import { customerRules } from "#shared/collections/customer/customer.rules.ts";
import { dayClosingRules } from "#shared/collections/day-closing/day-closing.rules.ts";
import { designLayerRules } from "#shared/collections/design-layer/design-layer.rules.ts";
import { designerAssignmentRules } from "#shared/collections/designer-assignment/designer-assignment.rules.ts";
import { designerPayCorrectionRules } from "#shared/collections/designer-pay-correction/designer-pay-correction.rules.ts";
import { designerPaymentRules } from "#shared/collections/designer-payment/designer-payment.rules.ts";
import { deviceRules } from "#shared/collections/device/device.rules.ts";
import { fiscalInvoiceRules } from "#shared/collections/fiscal-invoice/fiscal-invoice.rules.ts";
import { garmentDesignRules } from "#shared/collections/garment-design/garment-design.rules.ts";
import { holidayRules } from "#shared/collections/holiday/holiday.rules.ts";
import { leaveMarkRules } from "#shared/collections/leave-mark/leave-mark.rules.ts";
import { leaveTypeRules } from "#shared/collections/leave-type/leave-type.rules.ts";
import { orderDetailRules } from "#shared/collections/order-detail/order-detail.rules.ts";
import { orderRules } from "#shared/collections/order/order.rules.ts";
import { paymentRules } from "#shared/collections/payment/payment.rules.ts";
import { platformSettingsRules } from "#shared/collections/platform-settings/platform-settings.rules.ts";
import { productCategoryRules } from "#shared/collections/product-category/product-category.rules.ts";
import { productCollectionRules } from "#shared/collections/product-collection/product-collection.rules.ts";
import { productLabelRules } from "#shared/collections/product-label/product-label.rules.ts";
import { productVariantStorePriceRules } from "#shared/collections/product-variant-store-price/product-variant-store-price.rules.ts";
import { productVariantRules } from "#shared/collections/product-variant/product-variant.rules.ts";
import { productRules } from "#shared/collections/product/product.rules.ts";
import { roleConfigRules } from "#shared/collections/role-config/role-config.rules.ts";
import { salaryAdjustmentRules } from "#shared/collections/salary-adjustment/salary-adjustment.rules.ts";
import { salaryPaymentRules } from "#shared/collections/salary-payment/salary-payment.rules.ts";
import { shelfRules } from "#shared/collections/shelf/shelf.rules.ts";
import { stockMovementRules } from "#shared/collections/stock-movement/stock-movement.rules.ts";
import { storeRules } from "#shared/collections/store/store.rules.ts";
import { tappeSetRules } from "#shared/collections/tappe-set/tappe-set.rules.ts";
import { tappeTileRules } from "#shared/collections/tappe-tile/tappe-tile.rules.ts";
import { timePunchRules } from "#shared/collections/time-punch/time-punch.rules.ts";
import { userCredentialRules } from "#shared/collections/user-credential/user-credential.rules.ts";
import { userRules } from "#shared/collections/user/user.rules.ts";
import { wagePlaceRules } from "#shared/collections/wage-place/wage-place.rules.ts";
import { workPatternRules } from "#shared/collections/work-pattern/work-pattern.rules.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import type { IntegrityRules } from "#shared/rules/model.ts";

export const INTEGRITY_REGISTRY: { readonly [C in CollectionName]: IntegrityRules<C> } = {
  platform_settings: platformSettingsRules,
  brands: brandRules,
  stores: storeRules,
  devices: deviceRules,
  shelves: shelfRules,
  users: userRules,
  attribute_groups: attributeGroupRules,
  attribute_fields: attributeFieldRules,
  attribute_options: attributeOptionRules,
  attribute_option_store_prices: attributeOptionStorePriceRules,
  attribute_option_store_hand_rates: attributeOptionStoreHandRateRules,
  design_layers: designLayerRules,
  tappe_tiles: tappeTileRules,
  tappe_sets: tappeSetRules,
  product_categories: productCategoryRules,
  product_collections: productCollectionRules,
  product_labels: productLabelRules,
  products: productRules,
  product_variants: productVariantRules,
  product_variant_store_prices: productVariantStorePriceRules,
  stock_movements: stockMovementRules,
  customers: customerRules,
  customer_profiles: customerProfileRules,
  orders: orderRules,
  order_details: orderDetailRules,
  payments: paymentRules,
  designer_assignments: designerAssignmentRules,
  designer_payments: designerPaymentRules,
  designer_pay_corrections: designerPayCorrectionRules,
  day_closings: dayClosingRules,
  assets: assetRules,
  user_credentials: userCredentialRules,
  role_configs: roleConfigRules,
  salary_adjustments: salaryAdjustmentRules,
  salary_payments: salaryPaymentRules,
  wage_places: wagePlaceRules,
  work_patterns: workPatternRules,
  holidays: holidayRules,
  leave_types: leaveTypeRules,
  leave_marks: leaveMarkRules,
  time_punches: timePunchRules,
  fiscal_invoices: fiscalInvoiceRules,
  garment_designs: garmentDesignRules,
};

/** Returns `undefined` for a collection that is local to this terminal. */
export const integrityRulesFor = (collection: string): IntegrityRules | undefined =>
  Object.hasOwn(INTEGRITY_REGISTRY, collection) ? INTEGRITY_REGISTRY[collection as CollectionName] : undefined;
