import type { AttributeField } from "#shared/collections/attribute-field/attribute-field.schema.ts";
import type { DraftGarment, GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";

/** Zero is a value; an empty text and an empty choice are not. */
export const entryHoldsAValue = (entry: GarmentEntry): boolean =>
  Boolean(entry.selectedOptions?.length) || Boolean(entry.textValue) || entry.numberValue !== undefined;

/** Replaces the value of the entry's field, or clears it when the entry holds none. */
export const withEntry = (entries: readonly GarmentEntry[], entry: GarmentEntry): readonly GarmentEntry[] => [
  ...entries.filter(({ fieldId }) => fieldId !== entry.fieldId),
  ...(entryHoldsAValue(entry) ? [entry] : []),
];

/** A number as the answer to a question, in the unit that it asks for. The empty text says that it asks for none. */
export const numberEntry = ({ id, unit }: Pick<AttributeField, "id" | "unit">, numberValue: number): GarmentEntry => ({
  fieldId: id,
  numberValue,
  unit: unit ?? "",
});

interface DraftMint {
  readonly newId: () => string;
  readonly newClientId: () => string;
  readonly newTrackingToken: () => string;
}

/**
 * Returns the draft with new ids, for a commit after one that was undone. The undone commit has used the old ids,
 * including those of its stock movements: reusing them would make the next commit skip its sales as already written,
 * although they were cancelled. A manager's approvals are kept, because they were given for this order.
 */
export const withRenewedIdentity = (draft: OrderDraft, mint: DraftMint): OrderDraft => ({
  ...draft,
  clientOrderId: mint.newClientId(),
  orderId: mint.newId(),
  executionId: mint.newId(),
  trackingToken: mint.newTrackingToken(),
  garments: draft.garments.map((garment) => renewedGarment(garment, mint)),
});

const renewedGarment = (garment: DraftGarment, mint: DraftMint): DraftGarment => ({
  ...garment,
  clientOrderDetailId: mint.newClientId(),
  orderDetailId: mint.newId(),
  ...(garment.goods && { goods: { ...garment.goods, ...movementIds(mint) } }),
  ...(garment.cloth?.kind === "stock" && { cloth: { ...garment.cloth, ...movementIds(mint) } }),
});

const movementIds = ({ newId }: DraftMint) => ({ saleMovementId: newId(), saleCancelMovementId: newId() });
