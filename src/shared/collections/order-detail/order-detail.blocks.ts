import { stockQuantityProperty } from "#shared/collections/stock-movement/stock-movement.blocks.ts";
import { ATTRIBUTE_INPUT_TYPES, ATTRIBUTE_OPTION_PRICING_TYPES } from "#shared/constants/catalogue.ts";
import {
  CLOTH_KINDS,
  MAX_PRODUCT_TITLE_LENGTH,
  MAX_SKU_LENGTH,
  MAX_TAX_CATEGORY_LENGTH,
  PRODUCT_UNITS,
} from "#shared/constants/products.ts";
import { MAX_GOODS_CODE_LENGTH, MAX_STOCK_NOTE_LENGTH, RETURN_DISPOSITIONS } from "#shared/constants/stock.ts";
import { TRIAL_OUTCOMES } from "#shared/constants/trials.ts";
import { fragment, type ValueOf } from "#shared/schema/fragment.ts";
import {
  businessDateProperty,
  countProperty,
  enumProperty,
  idProperty,
  longTextProperty,
  moneyProperty,
  positiveQuantityProperty,
  quantityPrecisionProperty,
  registryEnumProperty,
  shortTextProperty,
  timestampProperty,
} from "#shared/schema/properties.ts";

/** What the customer chose in one group of the order form, with its prices: one printed row of the work ticket. */
export type AppliedAttribute = ValueOf<ReturnType<typeof appliedAttributeProperty>>;
export type AppliedField = AppliedAttribute["fields"][number];
export type AppliedOption = NonNullable<AppliedField["selectedOptions"]>[number];

export const appliedAttributeProperty = () =>
  fragment({
    type: "object",
    properties: {
      groupId: idProperty("Traceability only: labels and money are never looked up through it."),
      groupLabel: shortTextProperty("[SNAPSHOT] The row's label."),
      ordinal: countProperty("[SNAPSHOT] The row's position."),
      showOnCustomerReceipt: {
        type: "boolean",
        description: "[SNAPSHOT] Whether the customer's copy had this row, so that a reprint has it too.",
      },
      fields: { type: "array", items: appliedFieldProperty() },
      subtotal: moneyProperty("The sum of the fields' subtotals."),
    },
    required: ["groupId", "groupLabel", "ordinal", "showOnCustomerReceipt", "fields"],
  });

const appliedFieldProperty = () =>
  fragment({
    type: "object",
    properties: {
      fieldId: idProperty("Traceability only."),
      fieldLabel: shortTextProperty("[SNAPSHOT] The label beside the value; absent for a bare value."),
      inputType: enumProperty(ATTRIBUTE_INPUT_TYPES, "[SNAPSHOT] Says which of the values below is meant."),
      ordinal: countProperty("[SNAPSHOT] The position within the row."),
      selectedOptions: { type: "array", items: appliedOptionProperty() },
      textValue: longTextProperty(),
      numberValue: { type: "number", description: "A garment's measurements are these." },
      unit: shortTextProperty("[SNAPSHOT] What is shown after the number."),
      subtotal: moneyProperty("The sum of the options' line totals."),
    },
    required: ["fieldId", "inputType", "ordinal"],
  });

const appliedOptionProperty = () =>
  fragment({
    type: "object",
    properties: {
      optionId: idProperty("Traceability only."),
      label: shortTextProperty("[SNAPSHOT] The option's label when it was chosen."),
      pricingType: enumProperty(ATTRIBUTE_OPTION_PRICING_TYPES, "[SNAPSHOT] How the option was priced then."),
      quantity: positiveQuantityProperty("How many units, possibly a fraction; 1 unless priced per unit."),
      unitLabel: shortTextProperty("[SNAPSHOT] The unit it is sold in, when one was named."),
      unitPrice: moneyProperty(
        "[SNAPSHOT] For the line's tier and store. Of an amount agreed at the counter this is the only copy.",
      ),
      lineTotal: moneyProperty("Unit price times quantity, rounded once."),
    },
    required: ["optionId", "label", "pricingType", "quantity"],
  });

/** A stocked variant as it was sold. */
export const goodsSnapshotProperties = () => ({
  variantId: idProperty(),
  productId: idProperty(),
  title: fragment({
    type: "string",
    maxLength: MAX_PRODUCT_TITLE_LENGTH,
    description: "[SNAPSHOT] The product's title.",
  }),
  variantLabel: shortTextProperty("[SNAPSHOT] The labels of the variant's option values; absent without options."),
  sku: fragment({ type: "string", maxLength: MAX_SKU_LENGTH, description: "[SNAPSHOT] The variant's SKU." }),
  unit: registryEnumProperty(PRODUCT_UNITS, "[SNAPSHOT] The unit it is sold in."),
  quantityPrecision: quantityPrecisionProperty("[SNAPSHOT] The decimal places that the quantity may have."),
  quantity: stockQuantityProperty("How much was sold, in that unit."),
  unitPrice: moneyProperty("[SNAPSHOT] The price of one unit at this store."),
  compareAtPrice: moneyProperty("[SNAPSHOT] The earlier price shown beside it."),
  tracked: fragment({ type: "boolean", description: "[SNAPSHOT] Whether the variant's stock was counted." }),
  saleMovementId: idProperty("The stock movement that the sale wrote; there is one exactly when stock is counted."),
  overrideApprovedById: idProperty("The manager who let it be sold although too little stock was shown."),
  overrideApprovedByName: shortTextProperty("[SNAPSHOT] That manager's name."),
  // Not an enumeration: a reason that is retired later must stay readable.
  overrideReason: fragment({ type: "string", maxLength: MAX_GOODS_CODE_LENGTH }),
  overrideNote: fragment({ type: "string", maxLength: MAX_STOCK_NOTE_LENGTH }),
  taxCategory: fragment({
    type: "string",
    maxLength: MAX_TAX_CATEGORY_LENGTH,
    description: "[SNAPSHOT] The product's tax category.",
  }),
});

/** The stocked variant that a row of the order sells. */
export type GoodsLine = ValueOf<ReturnType<typeof goodsLineProperty>>;

export const goodsLineProperty = () =>
  fragment({
    type: "object",
    properties: goodsSnapshotProperties(),
    required: [
      "variantId",
      "productId",
      "title",
      "sku",
      "unit",
      "quantityPrecision",
      "quantity",
      "unitPrice",
      "tracked",
    ],
    additionalProperties: false,
    description: "Present exactly when this row sells goods. A wrong one is cancelled and sold again, never edited.",
  });

/**
 * The cloth that a garment is cut from: the customer's own, or the store's goods with the full record of their sale.
 */
export type OrderCloth = ValueOf<ReturnType<typeof clothProperty>>;

export const clothProperty = () =>
  fragment({
    type: "object",
    properties: {
      kind: enumProperty(CLOTH_KINDS),
      ...goodsSnapshotProperties(),
      discount: moneyProperty("The cloth's own, never above its amount."),
      note: { type: "string", maxLength: MAX_STOCK_NOTE_LENGTH, description: "On own cloth: for the cutter's ticket." },
    },
    required: ["kind"],
    additionalProperties: false,
    description: "The cloth that this garment is cut from. Replaced whole.",
  });

/** A return of goods from one line. */
export type ReturnEntry = ValueOf<ReturnType<typeof returnProperty>>;

export const returnProperty = () =>
  fragment({
    type: "object",
    properties: {
      id: idProperty("Two copies of the list are joined by it."),
      returnedAt: timestampProperty(),
      storeId: idProperty("The store that took the goods back."),
      quantity: stockQuantityProperty("How much came back, in the product's unit."),
      reason: { type: "string", maxLength: MAX_GOODS_CODE_LENGTH },
      note: { type: "string", maxLength: MAX_STOCK_NOTE_LENGTH },
      disposition: enumProperty(RETURN_DISPOSITIONS, "Back on sale, or written off."),
      recordedById: idProperty(),
      recordedByName: shortTextProperty("[SNAPSHOT] The name of the person who took the goods back."),
      windowOverrideReason: {
        type: "string",
        maxLength: MAX_STOCK_NOTE_LENGTH,
        description: "Why a return was taken after its window had closed.",
      },
      exchangeForOrderDetailId: idProperty("The line that the customer took instead."),
    },
    required: ["id", "returnedAt", "storeId", "quantity", "reason", "disposition", "recordedById", "recordedByName"],
    additionalProperties: false,
  });

/** One fitting trial. The latest is the one with the greatest `at`, whatever its place in the list. */
export type TrialEntry = ValueOf<ReturnType<typeof trialProperty>>;

export const trialProperty = () =>
  fragment({
    type: "object",
    properties: {
      id: idProperty("Two copies of the list are joined by it."),
      at: timestampProperty(),
      byId: idProperty(),
      byName: shortTextProperty("[SNAPSHOT] The name of the person who recorded it."),
      outcome: enumProperty(TRIAL_OUTCOMES),
      note: longTextProperty("What was or is to be changed."),
      nextTrialDate: businessDateProperty("When the garment goes back for changes and is to be tried on again."),
    },
    required: ["id", "at", "byId", "byName", "outcome"],
  });
