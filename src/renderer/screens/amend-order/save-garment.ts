import { recordOfGarment } from "#shared/business/orders/amendments.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { newClientId } from "#ui/db/ids.ts";
import {
  addGarment,
  type AmendOutcome,
  amendGarment,
  type GarmentContext,
  redrawGarment,
  setGarmentCloth,
} from "#ui/db/orders/amend-garment.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { isClothChanged, isRecordChanged, type OpenGarment } from "#ui/screens/amend-order/open-garment.ts";

interface Save {
  readonly orderId: string;
  readonly open: OpenGarment;
  readonly context: GarmentContext;
  /**
   * Called after each write to a stored garment, because its answers stay written even if its cloth is then refused.
   */
  readonly onWritten: (garment: OrderDetail) => void;
}

/**
 * Hands the open garment to the writers: first its answers, then its cloth, each only if it was changed. Saving unchanged
 * answers makes up for a drawing that was lost, as when head office refused this till's one.
 */
export async function saveGarment(
  database: TillDatabase,
  { orderId, open, context, onWritten }: Save,
): Promise<AmendOutcome> {
  const { opened, cloth } = open;
  const { entries, quantity, pricingTier, notes, designSetId } = open.record;
  const draft = { entries, quantity, pricingTier, notes: notes || null, designSetId };
  if (!opened) return addGarment(database, orderId, { ...draft, cloth: cloth?.choice }, newClientId(), context);

  const { id } = opened;
  async function readBack(outcome: AmendOutcome): Promise<AmendOutcome> {
    const written = outcome.kind === "saved" && (await database.order_details.get(id));
    if (written) onWritten(written);
    return outcome;
  }

  if (isRecordChanged(open)) {
    const outcome = await readBack(await amendGarment(database, id, draft, context, { seen: recordOfGarment(opened) }));
    if (outcome.kind !== "saved") return outcome;
  } else {
    await redrawGarment(database, opened, context);
  }
  if (!cloth || !isClothChanged(open)) return { kind: "saved" };
  return readBack(
    await setGarmentCloth(database, id, cloth.choice ?? null, context, { seen: { cloth: cloth.opened } }),
  );
}
