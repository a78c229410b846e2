import type { ProfileSeed } from "#shared/business/customers/apply-profile.ts";
import { garmentProvenanceOf } from "#shared/business/customers/provenance.ts";
import { sameEntry } from "#shared/business/pricing/compose-garment.ts";
import type { DraftGarment } from "#shared/collections/order-draft/order-draft.blocks.ts";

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

const NO_SOURCE = {
  sourceProfileId: undefined,
  sourceProfileLabel: undefined,
  sourceProfileMeasurementId: undefined,
} as const;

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

/** Measurements belong to a person, so another customer's leave the garment. */
export function garmentFor(customerId: string, garment: DraftGarment): DraftGarment {
  const { fromProfile, fromOrder } = garment;
  const own = fromProfile && fromProfile.customerId !== customerId ? withoutProfile(garment) : garment;
  if (!fromOrder || fromOrder.customerId === customerId) return own;
  return {
    ...own,
    ...(!own.fromProfile && NO_SOURCE),
    entries: own.entries.filter((entry) => !fromOrder.sizes.some((size) => sameEntry(size, entry))),
    fromOrder: undefined,
  };
}

/** For somebody who wants the sizes of a repeated garment although they were another person's. */
export const withSizesOf = (customerId: string | undefined, garment: DraftGarment): DraftGarment =>
  customerId && garment.fromOrder ? { ...garment, fromOrder: { ...garment.fromOrder, customerId } } : garment;

/** False where only the profile's name goes, because the values were typed by hand. */
export function losesMeasurements(customerId: string, garment: DraftGarment): boolean {
  const own = garmentFor(customerId, garment);
  return own.notes !== garment.notes || garment.entries.some((entry) => !own.entries.includes(entry));
}
