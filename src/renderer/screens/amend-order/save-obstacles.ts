/*
 * Decides what to tell the user, and which field to focus, when the open garment cannot be saved.
 * The checks run in a fixed order and the first hit wins: a quantity that could not be read,
 * answers that block the amendment, cloth that is still pending, then stock. The two small
 * builders at the end also serve callers that already know the reason, such as a refusal by the
 * writer.
 */
import { blocksAmendment, droppedPricedOptions } from "#shared/business/pricing/dropped-options.ts";
import type { GarmentIssue } from "#shared/business/pricing/garment-issues.ts";
import type { ClothPending } from "#shared/business/stock/draft-stock.ts";
import { lineStopsOrder } from "#shared/business/stock/stock-line.ts";
import { clothPendingText } from "#ui/features/cloth/cloth-notes.tsx";
import { CLOTH_GROUP_ID, QUANTITY_ID } from "#ui/features/garment-form/field-anchors.ts";
import { blockingIssuesOf } from "#ui/features/garment-form/issues.ts";
import type { OpenGarment } from "#ui/screens/amend-order/open-garment.ts";
import type { AmendCloth } from "#ui/screens/amend-order/useAmendCloth.ts";
import type { AmendRow } from "#ui/screens/amend-order/useAmendRows.ts";
import type { Strings } from "#ui/strings/string-table.ts";

/** Something that keeps the open garment from being saved or left. */
export interface SaveObstacle {
  readonly notice: string;
  /** The field that gets the focus. */
  readonly fieldId?: string | undefined;
}

/** Returns what keeps the garment from being saved. A lost priced option is left to the writer, which reports it itself. */
export function firstObstacle(
  { record, opened }: OpenGarment,
  { result }: AmendRow,
  cloth: AmendCloth,
  t: Strings,
): SaveObstacle | undefined {
  if (record.unreadQuantity !== undefined) return { notice: t.moneyRefusedBeforeSave, fieldId: QUANTITY_ID };
  // A garment being added has no stored attributes, so nothing can count as dropped there.
  const dropped = droppedPricedOptions(opened?.appliedAttributes ?? [], result.appliedAttributes, record.entries);
  if (blocksAmendment(result.issues, dropped)) return blockedBy(result.issues, t);
  if (cloth.pending) return clothMissing(cloth.pending, t);
  // Cloth without a view, as before the catalogue is there, stops nothing here.
  if (!cloth.isChanged || !cloth.view || !lineStopsOrder(cloth.view)) return undefined;
  const notice = cloth.view.state === "unavailable" ? t.orderBlockedAnnounce : t.clothStopOne;
  return { notice, fieldId: CLOTH_GROUP_ID };
}

/**
 * The focus goes to the first blocking issue; without one, only the notice is given.
 */
export const blockedBy = (issues: readonly GarmentIssue[], t: Strings): SaveObstacle => ({
  notice: t.orderBlockedAnnounce,
  fieldId: blockingIssuesOf(issues)[0]?.fieldId,
});

export const clothMissing = (pending: ClothPending, t: Strings): SaveObstacle => ({
  notice: clothPendingText(pending, t),
  fieldId: CLOTH_GROUP_ID,
});
