/*
 * Turns the description of an order form into stored groups, fields and options, and later fills
 * such a form with answers to make a garment. Each stored draft is kept beside the description it
 * came from, because the filling step needs details such as frequencies that the drafts do not
 * hold. Choices are drawn at random by their stored rules, while sizes and texts are supplied by
 * the caller. The answers then go to the shared pricing code together with the form's definitions.
 */
import type { Actor, Draft, ShopBuilder } from "#dev/shop/builder.ts";
import {
  type ChoiceDescription,
  type FieldDescription,
  type GroupDescription,
  type LineDescription,
  type OptionDescription,
  STRIP_LIBRARY,
} from "#dev/shop/description.ts";
import type { Random } from "#dev/shop/random.ts";
import { type ComposedGarment, composeGarment } from "#shared/business/pricing/compose-garment.ts";
import { numberEntry } from "#shared/collections/order-draft/draft-edits.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { PricingTier } from "#shared/constants/catalogue.ts";
import { money } from "#shared/utils/money.ts";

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

/**
 * Documents are written from the top down, because a field needs its group's id and an option its
 * field's id. The array positions become the stored ordinals, so reordering a description reorders
 * the form.
 */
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
  // A number field accepts five spreads on either side of the typical value: typical 100 and
  // spread 4 allow 80 to 120. Widening the random sizes elsewhere must keep them within these
  // limits.
  const field = shop.add("attribute_fields", shop.since, author, {
    groupId,
    ordinal,
    inputType: description.type,
    active: true,
    ...(description.label !== undefined && { label: description.label }),
    ...(description.type === "SELECT" && choiceRules(description)),
    ...(description.type === "TEXT" && { maxLength: 60 }),
    ...(description.type === "TEXT" && description.lane !== undefined && { imageLibrary: STRIP_LIBRARY }),
    ...(description.type === "NUMBER" && {
      unit: description.unit,
      minValue: roundTo(description.typical - 5 * description.spread, description.step),
      maxValue: roundTo(description.typical + 5 * description.spread, description.step),
    }),
  });
  // Only choice fields have options; the others keep an empty list, so code that gathers options
  // needs no special case.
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

/**
 * Leaving out `maxSelections` is what marks a field as multiple when `choose` reads it back.
 * Single choices show as radio buttons up to four options and as a dropdown from five.
 */
const choiceRules = ({ isRequired, isMultiple, isHandWork, options }: ChoiceDescription) => ({
  minSelections: isRequired ? 1 : 0,
  ...(!isMultiple && { maxSelections: 1 }),
  displayControl: isMultiple ? ("CHECKBOX" as const) : options.length > 4 ? ("DROPDOWN" as const) : ("RADIO" as const),
  ...(isHandWork && { karigarWork: true }),
});

function pricing(shop: ShopBuilder, { price, per, most }: OptionDescription) {
  // Only a missing price means no pricing; a price of 0 still gets a normal and a rush amount.
  if (price === undefined) return { pricingType: "NONE" as const };
  const normal = shop.price(price);
  // The rush price is rounded to half a round sum, in minor units. With a `roundSum` of 10 and 100
  // minor units the step is 500, so a normal amount of 4500 gives 5625, rounded to 5500.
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

/**
 * Rounds to the nearest multiple of `step`, with positive halves going up: 2.75 in steps of 0.5
 * becomes 3. The step must not be zero.
 */
export const roundTo = (value: number, step: number): number => Math.round(value / step) * step;

// ── One garment ──────────────────────────────────────────────────────────────

/** Fills in the form with random choices. Sizes and codes come from `answerTo`, because they must not be random. */
export function fillForm(
  shop: Pick<ShopBuilder, "random" | "currencyCode">,
  form: OrderForm,
  sale: { readonly tier: PricingTier; readonly storeId: string },
  answerTo: (field: FormField) => number | string | undefined,
): ComposedGarment {
  const { random, currencyCode } = shop;
  const fields = form.flatMap((group) => group.fields);
  // The nested form is flattened into separate lists. Fields and options still point to their
  // parents through `groupId` and `fieldId`.
  const chain = {
    groups: form.map(({ group }) => group),
    fields: fields.map(({ field }) => field),
    options: fields.flatMap(({ options }) => options.map(({ option }) => option)),
    storePrices: [],
  };
  return composeGarment({ ...sale, chain, currencyCode, entries: fields.map(entryOf) });

  function entryOf(formField: FormField): GarmentEntry {
    const { id: fieldId, inputType } = formField.field;
    if (inputType === "SELECT") {
      // Only options priced per unit get a drawn quantity, from 1 to `quantityMax`. Without a
      // maximum the quantity stays 1.
      const selectedOptions = choose(formField, random).map(({ option }) => ({
        optionId: option.id,
        quantity: option.pricingType === "PER_UNIT" ? random.whole(1, option.quantityMax ?? 1) : 1,
      }));
      return { fieldId, selectedOptions };
    }
    const answer = answerTo(formField);
    // A field without an answer still gets an entry, holding only its id.
    if (answer === undefined) return { fieldId };
    // The type of the answer picks the kind of entry, not the field's input type, so `answerTo`
    // must return numbers for number fields and strings for text fields.
    return typeof answer === "string" ? { fieldId, textValue: answer } : numberEntry(formField.field, answer);
  }
}

function choose({ field, options }: FormField, random: Random): readonly FormOption[] {
  const frequency = ({ description }: FormOption) => description.frequency ?? 1;
  // Options without a frequency weigh 1, so one with frequency 3 is three times as likely to be
  // the favourite.
  const favourite = random.weighted(options, frequency);
  // A single-choice field gets an answer even when it is optional.
  if (field.maxSelections === 1) return [favourite];
  const isRequired = (field.minSelections ?? 0) > 0;
  // A required field keeps its favourite, so it never ends up empty; an optional one may. The
  // other options each have an 18 percent chance regardless of frequency, and filtering keeps them
  // in form order.
  return options.filter((option) => (isRequired && option === favourite) || random.chance(0.18));
}
