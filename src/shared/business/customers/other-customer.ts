import { NO_SOURCE, withAnswers, withoutProfile } from "#shared/business/customers/from-profile.ts";
import { garmentProvenanceOf } from "#shared/business/customers/provenance.ts";
import { sameEntry } from "#shared/business/pricing/compose-garment.ts";
import { withEntry } from "#shared/collections/order-draft/draft-edits.ts";
import type { DraftGarment } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";

/*
 * Measurements belong to a person. When an order gets another customer:
 *
 * - What a saved profile or an earlier order filled in leaves the garment. What was typed by hand stays.
 * - The answers as they were (`beforeCustomer`) come back with their customer. A person can also say that they are the new
 *   customer's. Then they leave with that one.
 * - The order is not taken before the sizes that left (`missedSizes`) are entered or waived.
 */

/** The garment once the order is `customerId`'s. Until now it was `before`'s. */
export function garmentFor(customerId: string, given: DraftGarment, before: string | undefined): DraftGarment {
  const { fromProfile, fromOrder } = given.beforeCustomer ?? {};
  const isBack = customerId === fromProfile?.customerId || customerId === fromOrder?.customerId;
  const garment = isBack ? withMeasurementsBack(given) : given;
  const own = withoutOthers(customerId, garment);
  const gone = garment.entries.filter((entry) => !own.entries.includes(entry));
  // Where the values were typed by hand, only the profile's name goes.
  if (gone.length === 0 && own.notes === garment.notes) return own;
  const sizes = gone.filter(({ numberValue }) => numberValue !== undefined).map(({ fieldId }) => fieldId);
  return {
    ...own,
    missedSizes: [...new Set([...(garment.missedSizes ?? []), ...sizes])],
    // Nobody need have chosen the person whose garment was repeated.
    beforeCustomer: {
      customerId: before ?? garment.fromProfile?.customerId ?? garment.fromOrder?.removedCustomerId,
      ...answersOf(garment),
    },
  };
}

/** The garment on an order that has just lost its customer. It keeps all sizes until another one is chosen. */
export const withoutCustomer = (garment: DraftGarment, removedCustomerId: string | undefined): DraftGarment =>
  garment.fromOrder ? { ...garment, fromOrder: { ...garment.fromOrder, removedCustomerId } } : garment;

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
  missedSizes: garment.missedSizes,
  entriesBeforeProfile: garment.entriesBeforeProfile,
});

/** What was typed since stays, as if it were typed now. */
function withMeasurementsBack(garment: DraftGarment): DraftGarment {
  if (!garment.beforeCustomer) return garment;
  const { customerId: _before, ...answers } = garment.beforeCustomer;
  const now = withoutProfile(garment);
  const known = [...answers.entries, ...(answers.fromProfile?.before ?? [])];
  const since = now.entries.filter((entry) => !known.some((one) => sameEntry(one, entry)));
  const back = {
    ...now,
    ...answers,
    notes: now.notes ?? answers.notes,
    // A typed size may have replaced one of theirs, which is missing when it is cleared again.
    missedSizes: since.length > 0 ? garment.missedSizes : answers.missedSizes,
    beforeCustomer: undefined,
  };
  return withAnswers(back, since.reduce(withEntry, answers.entries));
}

/** For the undo that leaves the order without a customer again. */
export const asBeforeFirstCustomer = (garment: DraftGarment): DraftGarment =>
  garment.beforeCustomer?.customerId ? garment : withMeasurementsBack(garment);

/** Whether the new customer can have what left. Saved measurements of their own have replaced it. */
export const canKeepMeasurements = ({ beforeCustomer, fromProfile }: DraftGarment): boolean =>
  beforeCustomer !== undefined && !fromProfile;

/** For a person who says that what left is `customerId`'s. The name of another person's saved measurements stays away. */
export function withMeasurementsKept(customerId: string, garment: DraftGarment): DraftGarment {
  if (!canKeepMeasurements(garment)) return garment;
  const { fromProfile, fromOrder, ...own } = withMeasurementsBack(garment);
  return {
    ...own,
    ...NO_SOURCE,
    fromProfile: fromProfile && { ...fromProfile, customerId },
    fromOrder: fromOrder && { ...fromOrder, customerId },
  };
}

/** The questions whose sizes left with an earlier customer and have no answer now. */
export const sizesMissing = ({ missedSizes = [], entries }: DraftGarment): readonly string[] =>
  missedSizes.filter((id) => !entries.some(({ fieldId }) => fieldId === id));

/** After an edit. Once every size is there, there is nothing to undo, but a size that is cleared again is missing. */
export const withoutSettled = (garment: DraftGarment): DraftGarment =>
  sizesMissing(garment).length > 0 ? garment : { ...garment, beforeCustomer: undefined };

/** For a person who does without what left. */
export const withoutEarlierCustomers = (garment: DraftGarment): DraftGarment => ({
  ...garment,
  missedSizes: undefined,
  beforeCustomer: undefined,
});

/** Whether the cashier must know that measurements have left. A profile of the new customer may have replaced them. */
export const missesMeasurements = (garment: DraftGarment): boolean =>
  sizesMissing(garment).length > 0 || (garment.beforeCustomer !== undefined && !garment.fromProfile);

/**
 * Returns what the undo of the customer's change goes back to, if there is anything. What left a garment that was repeated
 * for the customer who is chosen now left without a change.
 */
export const changeToUndo = ({
  customerId,
  garments,
}: Pick<OrderDraft, "customerId" | "garments">): DraftGarment["beforeCustomer"] =>
  garments.find(
    (garment) =>
      garment.beforeCustomer &&
      missesMeasurements(garment) &&
      (!customerId || garment.beforeCustomer.customerId !== customerId),
  )?.beforeCustomer;
