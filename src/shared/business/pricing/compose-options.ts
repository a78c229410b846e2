/*
 * Prices the options picked in one SELECT field and reports what is wrong with them as findings
 * instead of throwing. Picks are first reduced to one per option and put in form order. Each then
 * gets its terms, from the stored garment if it was agreed before and otherwise from the
 * catalogue, and `applyOption` turns pick and terms into a line to store, a finding, or both. The
 * field's selection limits are checked last, because they depend on how many picks had terms.
 */
import { goodsLineAmount } from "#shared/business/orders/order-figures.ts";
import { type AttributeChain, resolveOptionUnitPrice } from "#shared/business/pricing/attribute-chain.ts";
import type { Finding } from "#shared/business/pricing/garment-issues.ts";
import type { AttributeField } from "#shared/collections/attribute-field/attribute-field.schema.ts";
import type { AttributeOption } from "#shared/collections/attribute-option/attribute-option.schema.ts";
import type { AppliedOption } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { PricingTier } from "#shared/constants/catalogue.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { MAX_QUANTITY_PRECISION } from "#shared/constants/field-limits.ts";
import { MAX_STOCK_QUANTITY } from "#shared/constants/stock.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { sortByOrdinal } from "#shared/utils/ordinals.ts";
import { quantizeQuantity, smallestQuantityStep } from "#shared/utils/quantities.ts";

export interface PriceList {
  readonly chain: AttributeChain;
  readonly tier: PricingTier;
  readonly storeId: string;
  readonly currencyCode: CurrencyCode;
}

export type PickedOption = NonNullable<GarmentEntry["selectedOptions"]>[number];

type QuantityBounds = Pick<AttributeOption, "quantityMin" | "quantityMax" | "quantityPrecision">;

/** The terms of an option, from today's catalogue or, if it was agreed before, from the stored garment. */
type OptionTerms = Pick<AppliedOption, "label" | "pricingType" | "unitLabel" | "unitPrice"> & {
  readonly bounds: QuantityBounds;
  /**
   * Set only for an option that was agreed before. A pick with this very quantity skips the
   * clamping.
   */
  readonly agreedQuantity?: number;
};

/** Prices the options picked in one field. `agreed` are the field's options on the stored garment. */
export function composeOptions(
  field: AttributeField,
  picks: readonly PickedOption[],
  agreed: readonly AppliedOption[],
  prices: PriceList,
): { readonly options: readonly AppliedOption[]; readonly findings: readonly Finding[] } {
  const options: AppliedOption[] = [];
  const findings: Finding[] = [];
  let availableCount = 0;

  for (const { pick, option } of inFormOrder(picks, prices.chain)) {
    const stored = agreed.find(({ optionId }) => optionId === pick.optionId);
    // An option of another field counts as not offered, so an entry cannot bring in a pick from
    // elsewhere in the form.
    const offered = option?.active && option.fieldId === field.id ? option : undefined;
    // Stored terms come first, so an agreed option stays available after it has been retired or
    // deleted.
    const terms = stored ? agreedTerms(stored, option) : offered && catalogueTerms(offered, prices);
    if (!terms) {
      findings.push({
        code: "option_unavailable",
        optionId: pick.optionId,
        ...(option && { optionLabel: option.label }),
      });
      // Skips the count below, so an unavailable pick does not satisfy a required selection.
      continue;
    }
    // Counted before pricing: an option without a price was still chosen, and should not also be
    // reported as a missing selection.
    availableCount += 1;
    const { applied, finding } = applyOption(pick, terms, prices.currencyCode);
    if (applied) options.push(applied);
    if (finding) findings.push({ ...finding, optionId: pick.optionId, optionLabel: terms.label });
  }

  if (availableCount < (field.minSelections ?? 0)) findings.push({ code: "required_selection_missing" });
  // The surplus options stay in the result and in the price; only the finding tells that there are
  // too many.
  if (field.maxSelections !== undefined && availableCount > field.maxSelections) {
    findings.push({ code: "too_many_selections", expected: String(field.maxSelections) });
  }
  return { options, findings };
}

/** An option without a minimum can be sold from its smallest step up, so that half a metre can be bought. */
function clampOptionQuantity(quantity: number, bounds: QuantityBounds): number {
  const floor = bounds.quantityMin ?? smallestQuantityStep(bounds.quantityPrecision);
  // NaN would pass through `Math.max` and `Math.min` and spoil the line total, so it becomes the
  // floor, 0.1 at a precision of 1.
  const wanted = Number.isNaN(quantity) ? floor : quantizeQuantity(quantity, bounds.quantityPrecision);
  // The maximum is applied last, so it wins if it is below the floor.
  return Math.min(Math.max(wanted, floor), bounds.quantityMax ?? MAX_STOCK_QUANTITY);
}

/** Each option once. Deleted options have no position and come last. */
function inFormOrder(picks: readonly PickedOption[], chain: AttributeChain) {
  // When an option is picked twice, the last pick counts.
  const placed = [...new Map(picks.map((pick) => [pick.optionId, pick])).values()].map((pick) => {
    const option = chain.options.find(({ id }) => id === pick.optionId);
    return { id: pick.optionId, ordinal: option?.ordinal ?? Number.MAX_SAFE_INTEGER, pick, option };
  });
  return sortByOrdinal(placed);
}

function catalogueTerms(option: AttributeOption, { chain, storeId, tier }: PriceList): OptionTerms {
  const { label, pricingType, unitLabel } = option;
  // The price may be missing. The key is then left out, and `applyOption` reports the option as
  // not priced.
  const unitPrice = resolveOptionUnitPrice(option, chain.storePrices, storeId, tier);
  return { label, pricingType, ...(unitLabel && { unitLabel }), ...(unitPrice && { unitPrice }), bounds: option };
}

function agreedTerms(stored: AppliedOption, option: AttributeOption | undefined): OptionTerms {
  // A deleted option's precision is unknown, so it allows fractions only if its stored quantity is one.
  const bounds = option ?? { quantityPrecision: Number.isInteger(stored.quantity) ? 0 : MAX_QUANTITY_PRECISION };
  // Label, pricing type and price are the stored ones, while the bounds are today's if the option
  // still exists. A changed quantity is thus held to the current limits at the agreed price.
  return { ...stored, bounds, agreedQuantity: stored.quantity };
}

function applyOption(
  pick: PickedOption,
  terms: OptionTerms,
  currencyCode: CurrencyCode,
): { readonly applied?: AppliedOption; readonly finding?: Finding } {
  const { label, pricingType, unitLabel, unitPrice } = terms;
  // Has no line total, so the option is stored without adding to the subtotal.
  const unpriced = { optionId: pick.optionId, label, pricingType, quantity: 1, ...(unitLabel && { unitLabel }) };
  const priced = (price: Money, quantity: number): AppliedOption => ({
    ...unpriced,
    quantity,
    unitPrice: price,
    lineTotal: goodsLineAmount(price, quantity),
  });

  if (pricingType === "NONE") return { applied: unpriced };
  if (pricingType === "VARIABLE") {
    // The amount comes from the pick, also for an agreed option. It must be a whole number, and 0
    // is valid. With 1.5 the option is kept without a price and gets a finding.
    return pick.amount !== undefined && Number.isInteger(pick.amount) && pick.amount >= 0
      ? { applied: priced(money(pick.amount, currencyCode), 1) }
      : { applied: unpriced, finding: { code: pick.unread ? "number_unreadable" : "variable_amount_missing" } };
  }
  // From here on a price is required, and an option without one in the right currency is left out
  // of the garment.
  if (!unitPrice) return { finding: { code: "option_not_priced" } };
  if (unitPrice.currencyCode !== currencyCode) return { finding: { code: "option_currency_mismatch" } };
  // A flat price ignores the picked quantity and is charged once.
  if (pricingType === "FLAT") return { applied: priced(unitPrice, 1) };

  // An agreed 2.5 stays 2.5 even if the maximum is now 2, whereas an edit to 4 is lowered to 2.
  const quantity =
    pick.quantity === terms.agreedQuantity ? pick.quantity : clampOptionQuantity(pick.quantity, terms.bounds);
  const applied = priced(unitPrice, quantity);
  // Takes precedence over the clamping notice, since the quantity is not what was typed.
  if (pick.unread) return { applied, finding: { code: "number_unreadable" } };
  return {
    applied,
    ...(quantity !== pick.quantity && { finding: { code: "quantity_clamped", expected: String(quantity) } }),
  };
}
