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
export function garmentFor(customerId: string | undefined, stored: DraftGarment, before: string | undefined) {
  const given = before && before !== customerId ? withSizesOf(before, stored) : stored;
  // What was another customer's can leave once the next one is known.
  if (!customerId) return given;
  const { fromProfile: profile, fromOrder: order } = given.beforeCustomer ?? {};
  const isBack = customerId === profile?.customerId || customerId === order?.customerId;
  const garment = isBack ? withMeasurementsBack(customerId, given) : given;
  const own = withoutOthers(customerId, garment);
  // A profile of which nothing is left takes only its name along.
  const hasLost = own.notes !== garment.notes || garment.entries.some((entry) => !own.entries.includes(entry));
  if (!hasLost) return own;
  // Nobody need have chosen the person whose garment was repeated.
  return { ...own, beforeCustomer: { customerId: before ?? garment.fromProfile?.customerId, ...answersOf(garment) } };
}

const isSize = ({ numberValue }: GarmentEntry) => numberValue !== undefined;

/**
 * Once a customer's saved measurements or earlier order filled in a garment, or its sizes were saved as theirs, every
 * size on it is that customer's, also one typed by hand. What is typed after they left the order is not.
 */
function withSizesOf(customerId: string, garment: DraftGarment): DraftGarment {
  const { fromProfile, fromOrder, entries } = garment;
  if (fromProfile?.customerId !== customerId && fromOrder?.customerId !== customerId) return garment;
  return { ...garment, fromOrder: { customerId, sizes: [...entries, ...(fromProfile?.before ?? [])].filter(isSize) } };
}

function withoutOthers(customerId: string | undefined, garment: DraftGarment): DraftGarment {
  const { fromProfile, fromOrder, missedSizes = [] } = garment;
  let own = fromProfile && fromProfile.customerId !== customerId ? withoutProfile(garment) : garment;
  if (fromOrder && fromOrder.customerId !== customerId) {
    const entries = own.entries.filter((entry) => !fromOrder.sizes.some((size) => sameEntry(size, entry)));
    own = { ...own, ...(!own.fromProfile && NO_SOURCE), entries, fromOrder: undefined };
  }
  const left = garment.entries.filter((entry) => isSize(entry) && !own.entries.includes(entry));
  if (left.length === 0) return own;
  return { ...own, missedSizes: [...new Set([...missedSizes, ...left.map(({ fieldId }) => fieldId)])] };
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

/** What was answered since stays, but not the sizes of anybody else than `customerId`. */
function withMeasurementsBack(customerId: string | undefined, garment: DraftGarment): DraftGarment {
  if (!garment.beforeCustomer) return garment;
  const { customerId: _before, ...answers } = garment.beforeCustomer;
  const now = withoutOthers(customerId, garment);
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
  const { fromOrder, ...own } = withMeasurementsBack(customerId, garment);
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
