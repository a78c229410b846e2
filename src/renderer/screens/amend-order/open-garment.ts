import { type GarmentRecord, recordOfGarment, sameRecord } from "#shared/business/orders/amendments.ts";
import { clothDiscountFor, type StockItem } from "#shared/business/stock/stock-line.ts";
import type { OrderCloth } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { TypedCloth } from "#shared/collections/order-draft/order-draft.blocks.ts";
import { newId } from "#ui/db/ids.ts";
import { amendedCloth, type ClothChoice, withHeldApproval } from "#ui/db/orders/draft-cloth.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import { clothChoiceOfLine } from "#ui/features/cloth/stored-cloth.ts";

export interface EditingRecord extends GarmentRecord {
  readonly orderDetailId: string;
  readonly unreadQuantity?: string | undefined;
  /** A design that is picked now, and that no answer names. */
  readonly designSetId?: string | undefined;
}

/** The garment in the form. Nothing of it is written before Save. */
export interface OpenGarment {
  /** For a garment being added, its id only keys the record: the writer mints the stored one. */
  readonly record: EditingRecord;
  /** The stored garment that `record` was edited from. Absent for a garment being added. */
  readonly opened?: OrderDetail;
  /** Absent while the stored cloth is unchanged. */
  readonly cloth?: ClothEdit | undefined;
  readonly typedCloth?: TypedCloth | undefined;
  /** The record that a new garment started with. */
  readonly blank?: EditingRecord;
}

interface ClothEdit {
  /** `undefined` is no cloth. */
  readonly choice: ClothChoice | undefined;
  /** The stored cloth that the choice replaces. */
  readonly opened: OrderCloth | undefined;
}

export const editingRecordOf = (garment: OrderDetail): EditingRecord => ({
  ...recordOfGarment(garment),
  orderDetailId: garment.id,
});

export const openStored = (garment: OrderDetail): OpenGarment => ({
  record: editingRecordOf(garment),
  opened: garment,
});

export const openAddition = (
  { entries, quantity, pricingTier, notes, typedCloth }: GarmentRecord & Pick<OpenGarment, "typedCloth">,
  designSetId?: string,
): OpenGarment => ({
  record: { orderDetailId: newId(), entries, quantity, pricingTier, ...(notes && { notes }), designSetId },
  typedCloth,
});

export function openBlank(entries: GarmentRecord["entries"]): OpenGarment {
  const open = openAddition({ entries, quantity: 1, pricingTier: "normal" });
  return { ...open, blank: open.record };
}

export const isRecordChanged = ({ record, opened }: OpenGarment): boolean =>
  !opened ||
  record.designSetId !== undefined ||
  record.unreadQuantity !== undefined ||
  !sameRecord(record, recordOfGarment(opened));

export const isClothChanged = ({ cloth }: OpenGarment): boolean =>
  cloth !== undefined && !sameJson(cloth.choice, cloth.opened && clothChoiceOfLine(cloth.opened));

/**
 * Applies another till's changes where that loses nothing typed here. An edited record keeps the version it was edited
 * from, so that the writer can detect the conflict. Returns `open` itself when nothing changed.
 */
export function followStored(open: OpenGarment, stored: OrderDetail | undefined): OpenGarment {
  const { opened, cloth } = open;
  // Just after a save, the live order is behind the garment that was read back.
  if (!opened || !stored || stored.version < opened.version) return open;
  if (!sameRecord(recordOfGarment(stored), recordOfGarment(opened))) {
    if (!isRecordChanged(open)) return { ...open, ...openStored(stored) };
  } else if (!sameJson(stored.cloth, opened.cloth)) {
    return { ...open, opened: stored };
  }
  const isClothOutdated = cloth && !isClothChanged(open) && !sameJson(cloth.opened, opened.cloth);
  return isClothOutdated ? { ...open, cloth: undefined } : open;
}

export function withCloth(open: OpenGarment, choice: ClothChoice | undefined): OpenGarment {
  const stored = open.opened?.cloth;
  const held = open.cloth ?? { choice: stored && clothChoiceOfLine(stored), opened: stored };
  const next = choice && withKeptDiscount(withHeldApproval(choice, held.choice), held);
  return { ...open, cloth: { ...held, choice: next } };
}

/** The stored discount follows the length until somebody types another one. */
function withKeptDiscount(choice: ClothChoice, { choice: before, opened }: ClothEdit): ClothChoice {
  if (choice.kind !== "stock" || before?.kind !== "stock" || !opened) return choice;
  if (choice.variantId !== opened.variantId || choice.quantity === before.quantity) return choice;
  const { discountAmount = 0, ...rest } = choice;
  if (discountAmount !== clothDiscountFor(opened, before.quantity)) return choice;
  const kept = clothDiscountFor(opened, choice.quantity);
  return { ...rest, ...(kept > 0 && { discountAmount: kept }) };
}

/** The garment gives back what it holds of the same cloth. */
export function clothItemOf(orderDetailId: string, choice: ClothChoice, stored: OrderCloth | undefined): StockItem {
  const isSameVariant = choice.kind === "stock" && stored?.variantId === choice.variantId;
  return amendedCloth(orderDetailId, choice, stored, isSameVariant ? stored.quantity : undefined);
}
