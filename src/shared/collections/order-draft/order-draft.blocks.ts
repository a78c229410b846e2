import { stockQuantityProperty } from "#shared/collections/stock-movement/stock-movement.blocks.ts";
import { PRICING_TIERS, PROFILE_APPLY_NOTICE_CODES } from "#shared/constants/catalogue.ts";
import { MAX_MONEY_AMOUNT } from "#shared/constants/field-limits.ts";
import { CLOTH_KINDS } from "#shared/constants/products.ts";
import { MAX_STOCK_NOTE_LENGTH, STOCK_OVERRIDE_REASONS } from "#shared/constants/stock.ts";
import { fragment, type ValueOf } from "#shared/schema/fragment.ts";
import {
  businessDateProperty,
  enumProperty,
  idProperty,
  longTextProperty,
  positiveCountProperty,
  positiveQuantityProperty,
  shortTextProperty,
} from "#shared/schema/properties.ts";

/*
 * A draft holds references and choices, not snapshots: they are looked up in the live catalogue each time the draft is
 * opened. It also holds the ids of everything that its order will write, so that retrying an interrupted commit writes
 * nothing twice.
 */

/** Beside a number, which meanwhile stays as it was. While it is here, the order cannot be taken. */
export const unreadProperty = () => shortTextProperty("What stands in the number's box and cannot be read.");

/** The value of one field of the order form. */
export type GarmentEntry = ValueOf<ReturnType<typeof garmentEntryProperty>>;

export const garmentEntryProperty = () =>
  fragment({
    type: "object",
    properties: {
      fieldId: idProperty(),
      selectedOptions: {
        type: "array",
        items: {
          type: "object",
          properties: {
            optionId: idProperty(),
            quantity: positiveQuantityProperty("How many units, possibly a fraction; 1 unless priced per unit."),
            amount: {
              type: "number",
              description: "Agreed for this job, in minor units, on an option without a price. The only copy of it.",
            },
            unread: unreadProperty(),
          },
          required: ["optionId", "quantity"],
        },
      },
      // On a number: what stands in its box and cannot be read.
      textValue: longTextProperty(),
      numberValue: { type: "number" },
      // Empty for a number without a unit. Absent in drafts from before sizes kept theirs: as the question asks now.
      unit: shortTextProperty("In which the number was taken. The question may ask for another one by now."),
    },
    required: ["fieldId"],
  });

/** Why a value of a saved measurement profile could not be applied as it was saved. */
export type ProfileNotice = ValueOf<ReturnType<typeof profileNoticeProperty>>;

export const profileNoticeProperty = () =>
  fragment({
    type: "object",
    properties: {
      code: enumProperty(PROFILE_APPLY_NOTICE_CODES),
      fieldId: idProperty(),
      groupLabel: shortTextProperty("The group's label now; the saved one when the group is gone."),
      fieldLabel: shortTextProperty(),
      optionId: idProperty(),
      previous: shortTextProperty("What was saved, as shown."),
      current: shortTextProperty("What the catalogue says now, as shown."),
    },
    required: ["code", "fieldId", "groupLabel"],
  });

/** A manager's approval of a sale for which the store shows too little stock. */
export type StockOverride = ValueOf<ReturnType<typeof overrideProperty>>;

const overrideProperty = () =>
  fragment({
    type: "object",
    properties: {
      approvedById: idProperty(),
      approvedByName: shortTextProperty("[SNAPSHOT] The manager's name."),
      reason: enumProperty(STOCK_OVERRIDE_REASONS),
      note: { type: "string", maxLength: MAX_STOCK_NOTE_LENGTH },
      quantity: stockQuantityProperty("How much of the variant on the whole ticket was approved."),
    },
    required: ["approvedById", "approvedByName", "reason", "quantity"],
    additionalProperties: false,
  });

const drawnFromStock = () => ({
  variantId: idProperty(),
  quantity: stockQuantityProperty("In the product's unit."),
  saleMovementId: idProperty("The id that the sale's stock movement will take."),
  saleCancelMovementId: idProperty("The id of the movement that would undo it."),
});

/** A stocked variant that is sold. */
export type DraftGoods = ValueOf<ReturnType<typeof goodsProperty>>;

export const goodsProperty = () =>
  fragment({
    type: "object",
    properties: { ...drawnFromStock(), override: overrideProperty() },
    required: ["variantId", "quantity", "saleMovementId", "saleCancelMovementId"],
    additionalProperties: false,
    description: "Present exactly when this line sells goods.",
  });

/** The cloth that a garment is cut from: the customer's own, or drawn from stock. */
export type DraftCloth = ValueOf<ReturnType<typeof clothProperty>>;

export const clothProperty = () =>
  fragment({
    type: "object",
    properties: {
      kind: enumProperty(CLOTH_KINDS),
      ...drawnFromStock(),
      discountAmount: discountAmountProperty("The cloth's own discount."),
      override: overrideProperty(),
      note: { type: "string", maxLength: MAX_STOCK_NOTE_LENGTH, description: "On own cloth: for the cutter's ticket." },
    },
    required: ["kind"],
    additionalProperties: false,
  });

/** What has been picked or typed for a garment's cloth and is no complete choice yet. */
export type TypedCloth = ValueOf<ReturnType<typeof typedClothProperty>>;

const typedClothProperty = () =>
  fragment({
    type: "object",
    properties: {
      variantId: idProperty("Absent: the fabric is not picked yet."),
      length: shortTextProperty("What stands in the length's box and is no length."),
      discount: shortTextProperty("What stands in the discount's box and is no amount."),
    },
    required: [],
    additionalProperties: false,
    description: "Beside `cloth`, which stays as it was. While it is here, the order cannot be taken.",
  });

/** The amount only. The brand's currency is added when the order is composed. */
export const discountAmountProperty = (description: string) =>
  fragment({ type: "integer", minimum: 0, maximum: MAX_MONEY_AMOUNT, multipleOf: 1, description });

const fromProfileProperty = () => {
  const entries = { type: "array", items: garmentEntryProperty() } as const;
  return fragment({
    type: "object",
    properties: {
      customerId: idProperty("Whose profile it is."),
      entries: { ...entries, description: "As the profile filled them in." },
      before: { ...entries, description: "The garment's entries without the profile." },
      notes: longTextProperty("The note that the profile brought."),
    },
    required: ["entries", "before"],
    description: "What to take back when the order gets another customer.",
  });
};

const fromOrderProperty = () =>
  fragment({
    type: "object",
    properties: {
      customerId: idProperty("Whose order it was."),
      removedCustomerId: idProperty("Who was taken off this order, and may come back with an undo."),
      sizes: { type: "array", items: garmentEntryProperty() },
    },
    required: ["sizes"],
    description: "On a repeated garment: the sizes to take back when the order gets another customer.",
  });

const notCopiedProperty = () =>
  fragment({
    type: "object",
    properties: {
      options: { type: "integer", minimum: 0, description: "How many priced options are no longer offered." },
      cloth: { type: "boolean" },
      isRedrawn: { type: "boolean", description: "Its design has changed since, and draws it differently." },
      isNotCompared: { type: "boolean", description: "Its design could not be drawn, and may have changed." },
      trialChanges: { type: "array", items: longTextProperty("What a fitting trial changed.") },
    },
    required: ["options", "cloth"],
    description: "On a repeated garment: what the one before had besides, until somebody has taken note of it.",
  });

/** A garment's answers, and where they came from. */
const answersProperties = () =>
  ({
    entries: { type: "array", items: garmentEntryProperty(), description: "At most one per field of the form." },
    notes: longTextProperty("For the artisan."),
    sourceProfileId: idProperty("The saved measurement profile that filled the form."),
    sourceProfileLabel: shortTextProperty("[SNAPSHOT] That profile's label when it was applied."),
    sourceProfileMeasurementId: idProperty("Which measuring session of that profile was applied."),
    fromProfile: fromProfileProperty(),
    fromOrder: fromOrderProperty(),
    missedSizes: {
      type: "array",
      items: idProperty(),
      description: "Questions whose sizes left with an earlier customer. The order waits until they are answered.",
    },
    profileNotices: { type: "array", items: profileNoticeProperty() },
    entriesBeforeProfile: {
      type: "array",
      items: garmentEntryProperty(),
      description:
        "While this is here, even empty, the profile can be undone: by `fromProfile`, which keeps what was typed since.",
    },
  }) as const;

const beforeCustomerProperty = () =>
  fragment({
    type: "object",
    properties: { customerId: idProperty("The customer to go back to. Absent: nobody."), ...answersProperties() },
    required: ["entries"],
    description:
      "The answers before another person's measurements left with their customer, while somebody may miss them.",
  });

/** One line of the order being taken. */
export type DraftGarment = ValueOf<ReturnType<typeof garmentProperty>>;

export const garmentProperty = () =>
  fragment({
    type: "object",
    properties: {
      clientOrderDetailId: idProperty(),
      orderDetailId: idProperty("The id that the garment will have on the order."),
      quantity: positiveCountProperty("Identical pieces. Always 1 on goods, whose quantity is in `goods`."),
      unreadQuantity: unreadProperty(),
      pricingTier: enumProperty(PRICING_TIERS),
      ...answersProperties(),
      beforeCustomer: beforeCustomerProperty(),
      promisedDeliveryDate: businessDateProperty("Absent: the order's promised day."),
      trialDate: businessDateProperty("Absent: no fitting trial."),
      notCopied: notCopiedProperty(),
      designSetId: idProperty("The pattern set picked for it. An answer that names one counts first."),
      goods: goodsProperty(),
      cloth: clothProperty(),
      typedCloth: typedClothProperty(),
      isProfileOffered: { type: "boolean", description: "The saved measurements have opened by themselves once." },
    },
    required: ["clientOrderDetailId", "orderDetailId", "quantity", "pricingTier", "entries"],
  });
