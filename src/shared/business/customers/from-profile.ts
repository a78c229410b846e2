import type { ProfileSeed } from "#shared/business/customers/apply-profile.ts";
import { garmentProvenanceOf } from "#shared/business/customers/provenance.ts";
import { sameEntry } from "#shared/business/pricing/compose-garment.ts";
import type { DraftGarment, GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";

/**
 * Fills in the answers that the profile holds. The garment's other answers stay, but not those of an earlier profile:
 * it may be another person's.
 */
export function withProfile(
  garment: DraftGarment,
  { entries, notes, profileNotices, ...source }: ProfileSeed,
  customerId: string | undefined,
): DraftGarment {
  const own = withoutProfile(garment);
  const answered = new Set(entries.map(({ fieldId }) => fieldId));
  return {
    ...own,
    ...garmentProvenanceOf(source),
    entries: [...own.entries.filter(({ fieldId }) => !answered.has(fieldId)), ...entries],
    entriesBeforeProfile: own.entries,
    profileNotices,
    notes: own.notes || notes || undefined,
    fromProfile: { customerId, entries, before: own.entries, ...(!own.notes && notes && { notes }) },
  };
}

export const NO_SOURCE = {
  sourceProfileId: undefined,
  sourceProfileLabel: undefined,
  sourceProfileMeasurementId: undefined,
} as const;

/** A size that was missing until now is no change. */
export const isSizeChanged = (before: readonly GarmentEntry[], after: readonly GarmentEntry[]): boolean =>
  before.some(
    ({ fieldId, numberValue }) =>
      numberValue !== undefined && after.find((entry) => entry.fieldId === fieldId)?.numberValue !== numberValue,
  );

/** The profile's name says whose sizes these are, so it goes with the first one that is changed. */
export function withAnswers(garment: DraftGarment, entries: readonly GarmentEntry[]): DraftGarment {
  const filled = garment.fromProfile?.entries ?? [];
  // Sizes that were saved from this garment, or came with an earlier one, are not in that list: then all count.
  const isSaved = ({ fieldId }: GarmentEntry) => filled.length === 0 || filled.some((one) => one.fieldId === fieldId);
  const isOther = isSizeChanged(garment.entries.filter(isSaved), entries);
  return { ...garment, entries, ...(isOther && { sourceProfileLabel: undefined }) };
}

/** Takes back what a saved profile filled in, its note included. What was typed by hand since stays. */
export function withoutProfile(garment: DraftGarment): DraftGarment {
  const { fromProfile } = garment;
  if (!fromProfile) return garment;
  const { entries, before, notes } = fromProfile;
  const isFilledIn = (entry: DraftGarment["entries"][number]) => entries.some((filled) => sameEntry(filled, entry));
  const replaced = garment.entries.filter(isFilledIn).map(({ fieldId }) => fieldId);
  return {
    ...garment,
    ...NO_SOURCE,
    entries: [
      ...garment.entries.filter((entry) => !isFilledIn(entry)),
      ...before.filter(({ fieldId }) => replaced.includes(fieldId)),
    ],
    entriesBeforeProfile: undefined,
    profileNotices: undefined,
    fromProfile: undefined,
    notes: notes !== undefined && notes === garment.notes ? undefined : garment.notes,
  };
}
