import { type GarmentProvenance, garmentProvenanceOf } from "#shared/business/customers/provenance.ts";
import { appliedAttributesToEntries } from "#shared/business/pricing/applied-attributes.ts";
import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import { changeOfQuestion } from "#shared/business/pricing/changed-questions.ts";
import { composeGarment } from "#shared/business/pricing/compose-garment.ts";
import type { PriceList } from "#shared/business/pricing/compose-options.ts";
import { type DroppedOption, droppedPricedOptions } from "#shared/business/pricing/dropped-options.ts";
import { type BusinessLineWorkflow, resolvePricingTier } from "#shared/business/workshop/business-line-workflow.ts";
import type { AppliedAttribute } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { entryHoldsAValue } from "#shared/collections/order-draft/draft-edits.ts";
import type { GarmentEntry, ProfileNotice, TypedCloth } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { PricingTier } from "#shared/constants/catalogue.ts";

export interface CopyContext extends Omit<PriceList, "tier"> {
  readonly businessLineWorkflow: BusinessLineWorkflow | undefined;
  /** The line of the order that receives the copy. */
  readonly businessLine: BusinessLine;
}

export interface GarmentCopy extends GarmentProvenance {
  readonly entries: readonly GarmentEntry[];
  readonly quantity: number;
  readonly pricingTier: PricingTier;
  readonly notes?: string;
  readonly dropped: readonly DroppedOption[];
  /** After cloth from stock: still to be picked. Without it, a copy would be sold short of the cloth's price. */
  readonly typedCloth?: TypedCloth;
  /** The answers that were left out because their questions have changed. Absent if there are none. */
  readonly profileNotices?: readonly ProfileNotice[];
}

/** The same garment as a new sale: at today's prices, without cloth, and without amounts agreed for the first job. */
export function copyOfCommittedGarment(garment: OrderDetail, context: CopyContext): GarmentCopy {
  const { appliedAttributes, quantity, notes } = garment;
  const profileNotices = noticesOf(appliedAttributes, context.chain);
  const entries = appliedAttributesToEntries(appliedAttributes).map(withoutAmounts);
  const tier = resolvePricingTier(context.businessLineWorkflow, context.businessLine, garment.pricingTier);
  const composed = composeGarment({ ...context, entries, tier });
  const dropped = droppedPricedOptions(appliedAttributes, composed.appliedAttributes, entries);
  return {
    entries: entries
      .filter(({ fieldId }) => !profileNotices.some((notice) => notice.fieldId === fieldId))
      .map((entry) => withoutOptions(entry, dropped))
      .filter(entryHoldsAValue),
    quantity,
    pricingTier: tier,
    ...(notes && { notes }),
    ...garmentProvenanceOf(garment),
    dropped,
    ...(garment.cloth?.kind === "stock" && { typedCloth: {} }),
    ...(profileNotices.length > 0 && { profileNotices }),
  };
}

const noticesOf = (applied: readonly AppliedAttribute[], chain: AttributeChain): ProfileNotice[] =>
  applied.flatMap(({ groupLabel, fields }) =>
    fields.flatMap((stored): ProfileNotice[] => {
      const { fieldId, fieldLabel, unit = "" } = stored;
      const code = changeOfQuestion(stored, chain);
      if (!code) return [];
      const place = { fieldId, groupLabel, ...(fieldLabel && { fieldLabel }) };
      return [{ code, ...place, ...(code === "unit_changed" && { previous: unit }) }];
    }),
  );

const withoutAmounts = ({ selectedOptions, ...entry }: GarmentEntry): GarmentEntry => ({
  ...entry,
  ...(selectedOptions && {
    selectedOptions: selectedOptions.map(({ optionId, quantity }) => ({ optionId, quantity })),
  }),
});

const withoutOptions = (entry: GarmentEntry, dropped: readonly DroppedOption[]): GarmentEntry => ({
  ...entry,
  selectedOptions: entry.selectedOptions?.filter(
    ({ optionId }) => !dropped.some((lost) => lost.fieldId === entry.fieldId && lost.optionId === optionId),
  ),
});
