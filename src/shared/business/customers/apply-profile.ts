import { liveMeasurements, type ProfileValue } from "#shared/business/customers/profile-measurements.ts";
import { goodsLineAmount } from "#shared/business/orders/order-figures.ts";
import { appliedAttributesToEntries } from "#shared/business/pricing/applied-attributes.ts";
import { type AttributeChain, resolveOptionUnitPrice } from "#shared/business/pricing/attribute-chain.ts";
import { changeOfQuestion } from "#shared/business/pricing/changed-questions.ts";
import { resolvePricingTier } from "#shared/business/workshop/business-line-workflow.ts";
import type { AttributeField } from "#shared/collections/attribute-field/attribute-field.schema.ts";
import type { AttributeGroup } from "#shared/collections/attribute-group/attribute-group.schema.ts";
import type { AttributeOption } from "#shared/collections/attribute-option/attribute-option.schema.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import type {
  AppliedAttribute,
  AppliedField,
  AppliedOption,
} from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { GarmentEntry, ProfileNotice } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { PricingTier } from "#shared/constants/catalogue.ts";
import { type Money, money } from "#shared/utils/money.ts";

/** The values that a profile gives a garment. */
export interface ProfileSeed {
  readonly entries: readonly GarmentEntry[];
  readonly sourceProfileId: string;
  readonly sourceProfileLabel: string;
  /** Empty when the profile has no current measurement. */
  readonly sourceProfileMeasurementId: string;
  /** The profile's note, or the empty text. */
  readonly notes: string;
  readonly profileNotices: readonly ProfileNotice[];
}

interface ProfileGarmentContext {
  readonly chain: AttributeChain;
  readonly storeId: string;
  readonly businessLineWorkflow: Brand["businessLineWorkflow"] | undefined;
  readonly businessLine: BusinessLine;
  readonly pricingTier: PricingTier;
  /** What the garment holds. */
  readonly entries: readonly GarmentEntry[];
}

/** Applies the profile's current measurement to a garment that is being ordered. */
export function applyProfileToGarment(profile: CustomerProfile, context: ProfileGarmentContext): ProfileSeed {
  const { chain, storeId, businessLineWorkflow, businessLine, pricingTier } = context;
  const tier = resolvePricingTier(businessLineWorkflow, businessLine, pricingTier);
  const current = liveMeasurements(profile.measurements).at(-1);
  const { draft, notices } = applyProfile({ values: current?.values ?? [], chain, tier, storeId });
  const entries = appliedAttributesToEntries(draft);
  return {
    entries,
    sourceProfileId: profile.id,
    sourceProfileLabel: profile.label,
    sourceProfileMeasurementId: current?.id ?? "",
    notes: profile.notes ?? "",
    profileNotices: [...notices, ...replacedOptions(context, entries)],
  };
}

/** The priced choices that the profile's answers leave out. Somebody would miss them only on the finished garment. */
function replacedOptions(
  { entries: before, chain }: ProfileGarmentContext,
  answers: readonly GarmentEntry[],
): ProfileNotice[] {
  return answers.flatMap(({ fieldId, selectedOptions: chosen = [] }) => {
    const field = chain.fields.find(({ id }) => id === fieldId);
    const groupLabel = chain.groups.find(({ id }) => id === field?.groupId)?.label ?? "";
    const earlier = before.find((entry) => entry.fieldId === fieldId)?.selectedOptions ?? [];
    return earlier.flatMap(({ optionId }): ProfileNotice[] => {
      const option = chain.options.find(({ id }) => id === optionId);
      if (!option || option.pricingType === "NONE" || chosen.some((one) => one.optionId === optionId)) return [];
      const place = { fieldId, groupLabel, ...(field?.label && { fieldLabel: field.label }) };
      return [{ code: "option_replaced", ...place, optionId, previous: option.label }];
    });
  });
}

interface TodaysForm {
  readonly chain: AttributeChain;
  readonly tier: PricingTier;
  readonly storeId: string;
}

/**
 * The form may have changed since the values were saved. Keeps the values that still mean the same, at today's prices,
 * and returns a notice for every difference, so that the cashier can fix it while the customer is there.
 */
export function applyProfile({ values, ...form }: TodaysForm & { readonly values: readonly ProfileValue[] }): {
  readonly draft: readonly AppliedAttribute[];
  readonly notices: readonly ProfileNotice[];
} {
  const notices: ProfileNotice[] = [];
  const kept = new Map<AttributeGroup, readonly AppliedField[]>();
  for (const value of values) {
    const field = form.chain.fields.find(({ id }) => id === value.fieldId);
    const group = form.chain.groups.find(({ id }) => id === (field?.groupId ?? value.groupId));
    const fieldLabel = field?.label || value.fieldLabel;
    const place = { fieldId: value.fieldId, groupLabel: group?.label ?? value.groupLabel };
    const report: Report = (code, details) =>
      notices.push({ code, ...place, ...(fieldLabel && { fieldLabel }), ...details });

    const change = changeOfQuestion(value, form.chain);
    if (change === "field_type_changed") report(change, { previous: value.inputType, current: field?.inputType });
    else if (change === "unit_changed") report(change, { previous: value.unit ?? "", current: field?.unit ?? "" });
    else if (change) report(change);
    else if (field && group) {
      const answer = answerOf(value, field, form, report);
      if (answer) kept.set(group, [...(kept.get(group) ?? []), appliedField(field, answer)]);
    }
  }
  return { draft: inOrder([...kept].map(([group, fields]) => appliedGroup(group, fields))), notices };
}

type Report = (code: ProfileNotice["code"], details?: Pick<ProfileNotice, "optionId" | "previous" | "current">) => void;
type Answer = Pick<AppliedField, "selectedOptions" | "textValue" | "numberValue" | "subtotal">;
type SavedOption = NonNullable<ProfileValue["selectedOptions"]>[number];

function answerOf(value: ProfileValue, field: AttributeField, form: TodaysForm, report: Report): Answer | undefined {
  if (field.inputType === "TEXT") return textAnswer(value, field, report);
  if (field.inputType === "NUMBER") return numberAnswer(value, field, report);
  const selectedOptions = (value.selectedOptions ?? []).flatMap(
    (saved) => appliedOption(saved, field, form, report) ?? [],
  );
  if (selectedOptions.length === 0) return undefined;
  return { selectedOptions, ...subtotalOf(selectedOptions.map(({ lineTotal }) => lineTotal)) };
}

function textAnswer({ textValue }: ProfileValue, { maxLength }: AttributeField, report: Report): Answer | undefined {
  if (!textValue) return undefined;
  if (maxLength !== undefined && textValue.length > maxLength) {
    report("text_too_long", { previous: String(textValue.length), current: String(maxLength) });
  }
  return { textValue };
}

function numberAnswer(value: ProfileValue, field: AttributeField, report: Report): Answer | undefined {
  const { numberValue } = value;
  const { minValue = -Infinity, maxValue = Infinity } = field;
  if (numberValue === undefined) return undefined;
  if (numberValue < minValue || numberValue > maxValue) {
    const bound = numberValue < minValue ? minValue : maxValue;
    report("number_out_of_range", { previous: String(numberValue), current: String(bound) });
  }
  return { numberValue };
}

function appliedOption(
  saved: SavedOption,
  field: AttributeField,
  { chain, storeId, tier }: TodaysForm,
  report: Report,
): AppliedOption | undefined {
  const { optionId } = saved;
  const option = chain.options.find(({ id }) => id === optionId);
  if (!option?.active || option.fieldId !== field.id) {
    report("option_gone", { optionId, previous: saved.label });
    return undefined;
  }
  const { label, pricingType } = option;
  const quantity = quantityFor(option, saved.quantity);
  if (label !== saved.label) report("option_renamed", { optionId, previous: saved.label, current: label });
  if (quantity !== saved.quantity) {
    report("quantity_clamped", { optionId, previous: String(saved.quantity), current: String(quantity) });
  }
  if (pricingType === "VARIABLE") report("needs_amount", { optionId, current: label });

  const unitPrice = resolveOptionUnitPrice(option, chain.storePrices, storeId, tier);
  const priced = unitPrice && { unitPrice, lineTotal: goodsLineAmount(unitPrice, quantity) };
  return { optionId, label, pricingType, quantity, ...priced };
}

const quantityFor = ({ pricingType, quantityMin = 1, quantityMax = Infinity }: AttributeOption, saved: number) =>
  pricingType === "PER_UNIT" ? Math.min(Math.max(saved, quantityMin), quantityMax) : 1;

const appliedField = ({ id, label, inputType, ordinal, unit }: AttributeField, answer: Answer): AppliedField => ({
  fieldId: id,
  ...(label && { fieldLabel: label }),
  inputType,
  ordinal,
  ...(unit && { unit }),
  ...answer,
});

const appliedGroup = (group: AttributeGroup, fields: readonly AppliedField[]): AppliedAttribute => ({
  groupId: group.id,
  groupLabel: group.label,
  ordinal: group.ordinal,
  showOnCustomerReceipt: group.showOnCustomerReceipt,
  fields: inOrder(fields),
  ...subtotalOf(fields.map(({ subtotal }) => subtotal)),
});

/** Equal ordinals keep the order in which they were saved. */
const inOrder = <T extends { readonly ordinal: number }>(rows: readonly T[]): readonly T[] =>
  rows.toSorted((a, b) => a.ordinal - b.ordinal);

/** Does not throw on a foreign currency: `composeGarment` reports that. */
function subtotalOf(amounts: readonly (Money | undefined)[]): { readonly subtotal?: Money } {
  const [first, ...more] = amounts.filter((amount) => amount !== undefined);
  if (!first) return {};
  const total = more.reduce((sum, { amount }) => sum + amount, first.amount);
  return { subtotal: money(total, first.currencyCode) };
}
