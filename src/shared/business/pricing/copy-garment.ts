import { type GarmentProvenance, garmentProvenanceOf } from "#shared/business/customers/provenance.ts";
import { appliedAttributesToEntries } from "#shared/business/pricing/applied-attributes.ts";
import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import { composeGarment, hasOtherUnit } from "#shared/business/pricing/compose-garment.ts";
import type { PriceList } from "#shared/business/pricing/compose-options.ts";
import { type DroppedOption, droppedPricedOptions } from "#shared/business/pricing/dropped-options.ts";
import { type BusinessLineWorkflow, resolvePricingTier } from "#shared/business/workshop/business-line-workflow.ts";
import type { AppliedAttribute } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { GarmentEntry, ProfileNotice } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { PricingTier } from "#shared/constants/catalogue.ts";

export interface CopyContext extends Omit<PriceList, "tier"> {
  readonly businessLineWorkflow: BusinessLineWorkflow | undefined;
  /** The line of the order that receives the copy. */
  readonly businessLine: BusinessLine;
}

interface GarmentCopy extends GarmentProvenance {
  readonly entries: readonly GarmentEntry[];
  readonly quantity: number;
  readonly pricingTier: PricingTier;
  readonly notes?: string;
  readonly dropped: readonly DroppedOption[];
  /** The measurements that were left out. Absent if there are none. */
  readonly profileNotices?: readonly ProfileNotice[];
}

/** The same garment as a new sale: at today's prices, without cloth, and without amounts agreed for the first job. */
export function copyOfCommittedGarment(garment: OrderDetail, context: CopyContext): GarmentCopy {
  const { appliedAttributes, quantity, notes } = garment;
  const unitNotices = unitNoticesFor(appliedAttributes, context.chain);
  const entries = appliedAttributesToEntries(appliedAttributes)
    .filter(({ fieldId }) => !unitNotices.some((notice) => notice.fieldId === fieldId))
    .map(withoutAmounts);
  const tier = resolvePricingTier(context.businessLineWorkflow, context.businessLine, garment.pricingTier);
  const composed = composeGarment({ ...context, entries, tier });
  return {
    entries,
    quantity,
    pricingTier: tier,
    ...(notes && { notes }),
    ...garmentProvenanceOf(garment),
    dropped: droppedPricedOptions(appliedAttributes, composed.appliedAttributes, entries),
    ...(unitNotices.length > 0 && { profileNotices: unitNotices }),
  };
}

const unitNoticesFor = (applied: readonly AppliedAttribute[], { fields: asked }: AttributeChain): ProfileNotice[] =>
  applied.flatMap(({ groupLabel, fields }) =>
    fields
      .filter((stored) => asked.some((field) => field.id === stored.fieldId && hasOtherUnit(stored, field)))
      .map(({ fieldId, fieldLabel, unit = "" }) => ({
        code: "unit_changed",
        fieldId,
        groupLabel,
        ...(fieldLabel && { fieldLabel }),
        previous: unit,
      })),
  );

const withoutAmounts = ({ selectedOptions, ...entry }: GarmentEntry): GarmentEntry => ({
  ...entry,
  ...(selectedOptions && {
    selectedOptions: selectedOptions.map(({ optionId, quantity }) => ({ optionId, quantity })),
  }),
});
