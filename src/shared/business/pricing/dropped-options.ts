import { type GarmentIssue, hasBlockingIssue } from "#shared/business/pricing/garment-issues.ts";
import type { AppliedAttribute } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";

/** A priced option that is still wanted but can no longer be priced, with the labels that it was sold under. */
export interface DroppedOption {
  readonly fieldId: string;
  readonly optionId: string;
  readonly groupLabel: string;
  readonly fieldLabel?: string;
  readonly optionLabel: string;
}

interface Selection {
  readonly fieldId: string;
  readonly selectedOptions?: readonly { readonly optionId: string }[];
}

/** An option that the entries no longer pick was removed on purpose and is not listed. */
export function droppedPricedOptions(
  previous: readonly AppliedAttribute[],
  next: readonly AppliedAttribute[],
  entries: readonly GarmentEntry[],
): DroppedOption[] {
  const nextFields = next.flatMap((group) => group.fields);
  return previous.flatMap(({ groupLabel, fields }) =>
    fields.flatMap(({ fieldId, fieldLabel, selectedOptions = [] }) =>
      selectedOptions
        .filter(({ pricingType }) => pricingType !== "NONE")
        .filter(({ optionId }) => holds(entries, fieldId, optionId) && !holds(nextFields, fieldId, optionId))
        .map(({ optionId, label }) => ({
          fieldId,
          optionId,
          groupLabel,
          ...(fieldLabel && { fieldLabel }),
          optionLabel: label,
        })),
    ),
  );
}

/** Ignores the issues of dropped options: an amendment refuses those separately, naming what would be lost. */
export const blocksAmendment = (issues: readonly GarmentIssue[], dropped: readonly DroppedOption[]): boolean =>
  hasBlockingIssue(issues.filter((issue) => !dropped.some(({ optionId }) => optionId === issue.optionId)));

const holds = (selections: readonly Selection[], fieldId: string, optionId: string): boolean =>
  selections.some((one) => one.fieldId === fieldId && one.selectedOptions?.some((pick) => pick.optionId === optionId));
