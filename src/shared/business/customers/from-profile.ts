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

const NO_SOURCE = {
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

/**
 * Measurements belong to a person, so another customer's leave the garment. They come back when that customer does, or
 * when the change is undone, which returns to the customer `before`.
 */
export function garmentFor(customerId: string, given: DraftGarment, before: string | undefined): DraftGarment {
  const { fromProfile: profile, fromOrder: order } = given.beforeCustomer ?? {};
  const isBack = customerId === profile?.customerId || customerId === order?.customerId;
  const garment = isBack ? withMeasurementsBack(given) : given;
  const own = withoutOthers(customerId, garment);
  // Where the values were typed by hand, only the profile's name goes.
  const hasLost = own.notes !== garment.notes || garment.entries.some((entry) => !own.entries.includes(entry));
  if (!hasLost) return own;
  const sizes = garment.entries.filter((entry) => entry.numberValue !== undefined && !own.entries.includes(entry));
  return {
    ...own,
    missedSizes: [...new Set([...(garment.missedSizes ?? []), ...sizes.map(({ fieldId }) => fieldId)])],
    // Nobody need have chosen the person whose garment was repeated.
    beforeCustomer: { customerId: before ?? garment.fromProfile?.customerId, ...answersOf(garment) },
  };
}

function withoutOthers(customerId: string, garment: DraftGarment): DraftGarment {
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

const answersOf = ({ entries, notes, fromProfile, fromOrder, profileNotices, ...garment }: DraftGarment) => ({
  ...garmentProvenanceOf(garment),
  entries,
  notes,
  fromProfile,
  fromOrder,
  profileNotices,
  entriesBeforeProfile: garment.entriesBeforeProfile,
});

/** What was answered since stays. */
function withMeasurementsBack(garment: DraftGarment): DraftGarment {
  if (!garment.beforeCustomer) return garment;
  const { customerId: _before, ...answers } = garment.beforeCustomer;
  const now = withoutProfile(garment);
  const known = [...answers.entries, ...(answers.fromProfile?.before ?? [])];
  const since = now.entries.filter((entry) => !known.some((one) => sameEntry(one, entry)));
  const isOpen = ({ fieldId }: GarmentEntry) => !since.some((entry) => entry.fieldId === fieldId);
  return withoutSettled({
    ...now,
    ...answers,
    entries: [...answers.entries.filter(isOpen), ...since],
    notes: now.notes ?? answers.notes,
    beforeCustomer: undefined,
  });
}

/** For the undo. The sizes of a repeated garment may be wanted although they were another person's. */
export function asBeforeCustomer(customerId: string | undefined, garment: DraftGarment): DraftGarment {
  if (!garment.beforeCustomer || garment.beforeCustomer.customerId !== customerId) return garment;
  const { fromOrder, ...own } = withMeasurementsBack(garment);
  return { ...own, fromOrder: fromOrder && { ...fromOrder, customerId: customerId ?? fromOrder.customerId } };
}

/** The questions whose sizes left with an earlier customer and have no answer since. */
export const sizesMissing = ({ missedSizes = [], entries }: DraftGarment): readonly string[] =>
  missedSizes.filter((id) => !entries.some(({ fieldId }) => fieldId === id));

/** Once every size is there, nobody misses what left with an earlier customer. */
export const withoutSettled = (garment: DraftGarment): DraftGarment =>
  sizesMissing(garment).length > 0 ? garment : withoutEarlierCustomers(garment);

export const withoutEarlierCustomers = (garment: DraftGarment): DraftGarment => ({
  ...garment,
  missedSizes: undefined,
  beforeCustomer: undefined,
});

/** Whether the cashier must know that measurements have left. A profile of the new customer may have replaced them. */
export const missesMeasurements = (garment: DraftGarment): boolean =>
  sizesMissing(garment).length > 0 || (garment.beforeCustomer !== undefined && !garment.fromProfile);

/** Returns what the undo of the customer's change goes back to, if there is anything. */
export const changeToUndo = (garments: readonly DraftGarment[]): DraftGarment["beforeCustomer"] =>
  garments.find((garment) => garment.beforeCustomer && missesMeasurements(garment))?.beforeCustomer;
