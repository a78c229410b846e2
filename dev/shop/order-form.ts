import type { Actor, Draft, ShopBuilder } from "#dev/shop/builder.ts";
import type {
  ChoiceDescription,
  FieldDescription,
  GroupDescription,
  LineDescription,
  OptionDescription,
} from "#dev/shop/description.ts";
import type { Random } from "#dev/shop/random.ts";
import type { PieceRateLine } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type {
  AppliedAttribute,
  AppliedField,
  AppliedOption,
} from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { PricingTier } from "#shared/constants/catalogue.ts";
import { type Money, money, sumMoney } from "#shared/utils/money.ts";

const RUSH_FACTOR = 1.25;

interface FormOption {
  readonly option: Draft<"attribute_options">;
  readonly description: OptionDescription;
}

export interface FormField {
  readonly field: Draft<"attribute_fields">;
  readonly description: FieldDescription;
  readonly options: readonly FormOption[];
}

interface FormGroup {
  readonly group: Draft<"attribute_groups">;
  readonly fields: readonly FormField[];
}

export type OrderForm = readonly FormGroup[];

export function writeForm(
  shop: ShopBuilder,
  author: Actor,
  businessLine: BusinessLine,
  { form }: LineDescription,
): OrderForm {
  return form.map((description, ordinal) => {
    const group = shop.add("attribute_groups", shop.since, author, groupFields(businessLine, ordinal, description));
    const fields = description.fields.map((fieldDescription, position) =>
      writeField(shop, author, group.id, position, fieldDescription),
    );
    return { group, fields };
  });
}

const groupFields = (businessLine: BusinessLine, ordinal: number, description: GroupDescription) => ({
  businessLine,
  ordinal,
  label: description.label,
  showOnCustomerReceipt: description.onReceipt ?? false,
  ...(description.inSummary && { showInOrdersListSummary: true }),
  ...(description.asGrid && { ticketLayout: "grid" as const }),
  active: true,
});

function writeField(
  shop: ShopBuilder,
  author: Actor,
  groupId: string,
  ordinal: number,
  description: FieldDescription,
): FormField {
  const field = shop.add("attribute_fields", shop.since, author, {
    groupId,
    ordinal,
    inputType: description.type,
    active: true,
    ...(description.label !== undefined && { label: description.label }),
    ...(description.type === "SELECT" && choiceRules(description)),
    ...(description.type === "TEXT" && { maxLength: 60 }),
    ...(description.type === "NUMBER" && {
      unit: description.unit,
      minValue: roundTo(description.typical - 5 * description.spread, description.step),
      maxValue: roundTo(description.typical + 5 * description.spread, description.step),
    }),
  });
  const options = description.type !== "SELECT" ? [] : description.options;
  return {
    field,
    description,
    options: options.map((option, position) => ({
      description: option,
      option: shop.add("attribute_options", shop.since, author, {
        fieldId: field.id,
        label: option.label,
        ordinal: position,
        onByDefault: false,
        ...pricing(shop, option),
        ...(option.handRate !== undefined && { handPieceRate: shop.price(option.handRate) }),
        active: true,
      }),
    })),
  };
}

const choiceRules = ({ isRequired, isMultiple, isHandWork, options }: ChoiceDescription) => ({
  minSelections: isRequired ? 1 : 0,
  ...(!isMultiple && { maxSelections: 1 }),
  displayControl: isMultiple ? ("CHECKBOX" as const) : options.length > 4 ? ("DROPDOWN" as const) : ("RADIO" as const),
  ...(isHandWork && { karigarWork: true }),
});

function pricing(shop: ShopBuilder, { price, per, most }: OptionDescription) {
  if (price === undefined) return { pricingType: "NONE" as const };
  const normal = shop.price(price);
  const rush = money(
    roundTo(normal.amount * RUSH_FACTOR, (shop.description.roundSum * shop.minorUnits) / 2),
    normal.currencyCode,
  );
  return {
    pricingType: per === undefined ? ("FLAT" as const) : ("PER_UNIT" as const),
    price: { normal, rush },
    ...(per !== undefined && { unitLabel: per }),
    ...(most !== undefined && { quantityMax: most }),
  };
}

export const roundTo = (value: number, step: number): number => Math.round(value / step) * step;

// ── One garment ──────────────────────────────────────────────────────────────

interface FilledForm {
  readonly appliedAttributes: readonly AppliedAttribute[];
  readonly unitAmount: Money;
  /** What the hand rate card pays for the garment's hand work. */
  readonly handWork: readonly PieceRateLine[];
}

/** Answers the form as a customer would. Sizes and codes are asked for, since they are not a matter of chance. */
export function fillForm(
  shop: Pick<ShopBuilder, "random" | "currencyCode">,
  form: OrderForm,
  tier: PricingTier,
  answerTo: (field: FormField) => number | string | undefined,
): FilledForm {
  const { random, currencyCode } = shop;
  const handWork: PieceRateLine[] = [];

  const appliedAttributes = form.flatMap(({ group, fields }) => {
    const answers = fields.flatMap((formField) => answerField(formField));
    if (answers.length === 0) return [];
    const subtotals = answers.flatMap(({ subtotal }) => subtotal ?? []);
    return [
      {
        groupId: group.id,
        groupLabel: group.label,
        ordinal: group.ordinal,
        showOnCustomerReceipt: group.showOnCustomerReceipt,
        fields: answers,
        ...(subtotals.length > 0 && { subtotal: sumMoney(subtotals, currencyCode) }),
      },
    ];
  });
  const unitAmount = sumMoney(
    appliedAttributes.flatMap(({ subtotal }) => subtotal ?? []),
    currencyCode,
  );
  return { appliedAttributes, unitAmount, handWork };

  function answerField(formField: FormField): AppliedField[] {
    const { field } = formField;
    const common = {
      fieldId: field.id,
      inputType: field.inputType,
      ordinal: field.ordinal,
      ...(field.label !== undefined && { fieldLabel: field.label }),
    };
    if (field.inputType === "SELECT") {
      const selectedOptions = choose(formField, random).map((choice) => applyOption(choice, field.karigarWork));
      if (selectedOptions.length === 0) return [];
      const totals = selectedOptions.flatMap(({ lineTotal }) => lineTotal ?? []);
      return [{ ...common, selectedOptions, ...(totals.length > 0 && { subtotal: sumMoney(totals, currencyCode) }) }];
    }
    const answer = answerTo(formField);
    if (answer === undefined) return [];
    if (typeof answer === "string") return [{ ...common, textValue: answer }];
    return [{ ...common, numberValue: answer, ...(field.unit !== undefined && { unit: field.unit }) }];
  }

  function applyOption({ option }: FormOption, isHandWork = false): AppliedOption {
    const { id, label, pricingType, price, unitLabel, quantityMax = 1, handPieceRate } = option;
    const quantity = pricingType === "PER_UNIT" ? random.whole(1, quantityMax) : 1;
    if (isHandWork && handPieceRate) {
      const amount = money(handPieceRate.amount * quantity, currencyCode);
      handWork.push({ optionId: id, label, quantity, source: "brand", unitRate: handPieceRate, amount });
    }
    const unitPrice = price && ((tier === "rush" && price.rush) || price.normal);
    return {
      optionId: id,
      label,
      pricingType,
      quantity,
      ...(unitLabel !== undefined && { unitLabel }),
      ...(unitPrice && { unitPrice, lineTotal: money(unitPrice.amount * quantity, currencyCode) }),
    };
  }
}

function choose({ field, options }: FormField, random: Random): readonly FormOption[] {
  const often = ({ description }: FormOption) => description.often ?? 1;
  const favourite = random.weighted(options, often);
  if (field.maxSelections === 1) return [favourite];
  const isRequired = (field.minSelections ?? 0) > 0;
  return options.filter((option) => (isRequired && option === favourite) || random.chance(0.18));
}
