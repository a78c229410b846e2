/*
 * Finds the design set that the garment's first design names, and tests whether one of the set's
 * bindings refers to a given field id. The reads are chained: the set is asked for only once the
 * design has yielded its id.
 */
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { TAPPE_SET_BUSINESS_LINES } from "#shared/constants/patterns.ts";
import { garmentDesigns$ } from "#ui/db/tappe/garment-designs.ts";
import { garmentSets$ } from "#ui/db/tappe/reads.ts";
import { useStream } from "#ui/hooks/streams.ts";

/** Whether new answers to these questions change what is embroidered on an ordered garment. */
export function useChangesDrawing(
  { id, brandId, orderId }: OrderDetail,
  businessLine: BusinessLine,
  fieldIds: readonly string[],
): boolean {
  const isPatterned = TAPPE_SET_BUSINESS_LINES.some((line) => line === businessLine);
  const designs = useStream(garmentDesigns$, isPatterned && { brandId, orderId });
  const ownSetId = designs?.get(id)?.[0]?.setId;
  const sets = useStream(garmentSets$, ownSetId !== undefined && { brandId, businessLine, usedIds: [ownSetId] });
  // Falls back to no bindings while the set has not been found, so the answer is then false.
  const { paramBindings = [], groupBindings = [] } = sets?.find((set) => set.id === ownSetId) ?? {};
  return [...paramBindings, ...groupBindings].some(({ fieldId }) => fieldId && fieldIds.includes(fieldId));
}
