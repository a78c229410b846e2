import type { ProfileSeed } from "#shared/business/customers/apply-profile.ts";
import { withAnswers, withoutProfile, withProfile } from "#shared/business/customers/from-profile.ts";
import { withoutSettled } from "#shared/business/customers/other-customer.ts";
import { type GarmentProvenance, garmentProvenanceOf } from "#shared/business/customers/provenance.ts";
import { type CopyContext, copyOfCommittedGarment } from "#shared/business/pricing/copy-garment.ts";
import { changesFromTrials } from "#shared/business/workshop/trials.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { withEntry } from "#shared/collections/order-draft/draft-edits.ts";
import type {
  DraftCloth,
  DraftGarment,
  GarmentEntry,
  ProfileNotice,
  TypedCloth,
} from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";
import type { PricingTier } from "#shared/constants/catalogue.ts";
import { customerOfOrder } from "#ui/db/customers/same-customer.ts";
import { newClientId, newId } from "#ui/db/ids.ts";
import { patchDraft } from "#ui/db/orders/drafts.ts";
import { designOfCopy } from "#ui/db/tappe/garment-designs.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/*
 * Lines are identified by their `orderDetailId`. The store copies whatever it is given, so no two lines share a list.
 */

/** What a copy takes over from another garment. */
interface GarmentConfiguration extends GarmentProvenance {
  readonly entries: readonly GarmentEntry[];
  readonly quantity: number;
  readonly unreadQuantity?: string | undefined;
  readonly pricingTier: PricingTier;
  readonly notes?: string;
  readonly cloth?: DraftCloth;
  readonly typedCloth?: TypedCloth;
  readonly fromProfile?: DraftGarment["fromProfile"];
  readonly fromOrder?: DraftGarment["fromOrder"];
  readonly missedSizes?: DraftGarment["missedSizes"];
  readonly beforeCustomer?: DraftGarment["beforeCustomer"];
  readonly notCopied?: DraftGarment["notCopied"];
  readonly designSetId?: string | undefined;
  readonly profileNotices?: readonly ProfileNotice[];
}

export const newLineIds = () => ({ clientOrderDetailId: newClientId(), orderDetailId: newId() });

export const newMovementIds = () => ({ saleMovementId: newId(), saleCancelMovementId: newId() });

/** Returns the new line's id. */
export const addDraftGarment = (
  database: TillDatabase,
  draftId: string,
  pricingTier: PricingTier = "normal",
  entries: readonly GarmentEntry[] = [],
): Promise<string> => addConfiguredGarment(database, draftId, { entries, quantity: 1, pricingTier });

/** Inserts the garment after the line `afterId`, or else at the end. Returns the new line's id. */
export async function addConfiguredGarment(
  database: TillDatabase,
  draftId: string,
  configuration: GarmentConfiguration,
  afterId?: string,
): Promise<string> {
  const garment = garmentFrom(configuration);
  await patchDraft(database, draftId, (draft) => withGarment(draft, garment, afterId));
  return garment.orderDetailId;
}

/** Returns what a new order takes over from a garment of an earlier one, at today's prices. */
export async function copyForNewOrder(database: TillDatabase, garment: OrderDetail, context: CopyContext) {
  const { dropped, ...copy } = copyOfCommittedGarment(garment, context);
  const order = await database.orders.get(garment.orderId);
  const { designSetId, ...drawing } = await designOfCopy(database, garment, context);
  const sizes = copy.entries.filter(({ numberValue }) => numberValue !== undefined);
  return {
    ...copy,
    notCopied: {
      options: dropped.length,
      cloth: garment.cloth !== undefined,
      ...drawing,
      trialChanges: changesFromTrials(garment.trials),
    },
    designSetId,
    fromOrder: { customerId: order && (await customerOfOrder(database, order))?.id, sizes },
  };
}

/** Returns the copy's id; `undefined` for goods and for a line that is gone. */
export async function duplicateGarment(
  database: TillDatabase,
  draftId: string,
  lineId: string,
): Promise<string | undefined> {
  const draft = await database.order_drafts.get(draftId);
  const original = draft?.garments.find(({ orderDetailId }) => orderDetailId === lineId);
  if (!original || original.goods) return undefined;
  const { profileNotices: _seenOnOriginal, ...configuration } = original;
  return addConfiguredGarment(database, draftId, configuration, lineId);
}

export const updateGarment = (
  database: TillDatabase,
  draftId: string,
  lineId: string,
  change: (garment: DraftGarment) => DraftGarment,
): Promise<void> => patchDraft(database, draftId, (draft) => withLineChanged(draft, lineId, change));

/** Removes a garment or a goods line. */
export const removeGarment = (database: TillDatabase, draftId: string, lineId: string): Promise<void> =>
  patchDraft(database, draftId, (draft) => ({
    ...draft,
    garments: draft.garments.filter(({ orderDetailId }) => orderDetailId !== lineId),
  }));

export const setEntry = (database: TillDatabase, draftId: string, lineId: string, entry: GarmentEntry): Promise<void> =>
  updateGarment(database, draftId, lineId, (garment) => withEditedEntry(garment, entry));

/** An entry without a value clears its field. */
export const withEditedEntry = (garment: DraftGarment, entry: GarmentEntry): DraftGarment =>
  withoutSettled(withAnswers(garment, withEntry(garment.entries, entry)));

// ── Saved measurements ───────────────────────────────────────────────────────

export const seedGarmentFromProfile = (
  database: TillDatabase,
  draftId: string,
  lineId: string,
  seed: ProfileSeed,
): Promise<void> =>
  patchDraft(database, draftId, (draft) =>
    withLineChanged(draft, lineId, (garment) => withProfile(garment, seed, draft.customerId)),
  );

export const undoProfileApply = (database: TillDatabase, draftId: string, lineId: string): Promise<void> =>
  updateGarment(database, draftId, lineId, (garment) =>
    garment.entriesBeforeProfile ? withoutProfile(garment) : garment,
  );

export const clearProfileNotices = (database: TillDatabase, draftId: string, lineId: string): Promise<void> =>
  updateGarment(database, draftId, lineId, (garment) => ({ ...garment, profileNotices: undefined }));

/** Records the profile that the garment's values were saved as. What was typed by hand still counts as that. */
export const setGarmentProfileSource = (
  database: TillDatabase,
  draftId: string,
  lineId: string,
  profile: { readonly id: string; readonly label: string; readonly measurementId?: string },
): Promise<void> =>
  patchDraft(database, draftId, (draft) =>
    withLineChanged(draft, lineId, (garment) => ({
      ...garment,
      sourceProfileId: profile.id,
      sourceProfileLabel: profile.label,
      // One profile's id is never paired with another's measurement.
      sourceProfileMeasurementId: profile.measurementId || undefined,
      // "Undo" would seem to take back the saving, and remove the sizes.
      entriesBeforeProfile: undefined,
      fromProfile: { entries: [], before: [], ...garment.fromProfile, customerId: draft.customerId },
    })),
  );

// ── Helpers ──────────────────────────────────────────────────────────────────

export const withLineChanged = (
  draft: OrderDraft,
  lineId: string,
  change: (garment: DraftGarment) => DraftGarment,
): OrderDraft => ({
  ...draft,
  garments: draft.garments.map((garment) => (garment.orderDetailId === lineId ? change(garment) : garment)),
});

/** The new garment gets the order's trial day. */
function withGarment(draft: OrderDraft, garment: DraftGarment, afterId: string | undefined): OrderDraft {
  const { garments, trialDate } = draft;
  const before = garments.findIndex(({ orderDetailId }) => orderDetailId === afterId);
  const at = before < 0 ? garments.length : before + 1;
  return { ...draft, garments: garments.toSpliced(at, 0, { ...garment, trialDate }) };
}

/** The undo copy and dates are not copied. */
function garmentFrom(configuration: GarmentConfiguration): DraftGarment {
  const { entries, quantity, unreadQuantity, pricingTier, notes, cloth } = configuration;
  const { typedCloth, notCopied, designSetId, fromProfile, fromOrder, missedSizes, beforeCustomer, profileNotices } =
    configuration;
  return {
    ...newLineIds(),
    quantity,
    unreadQuantity,
    pricingTier,
    entries,
    notes: notes || undefined,
    designSetId,
    profileNotices,
    ...garmentProvenanceOf(configuration),
    // The copy draws its own length from stock, and needs its own approval for it.
    cloth: cloth?.kind === "stock" ? { ...cloth, ...newMovementIds(), override: undefined } : cloth,
    typedCloth,
    notCopied,
    fromProfile,
    fromOrder,
    missedSizes,
    beforeCustomer,
  };
}
