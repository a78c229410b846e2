import { map, type Observable } from "rxjs";
import { log } from "#bridge/page/client.ts";
import type { OrderedGarment } from "#pattern/design/garment-set.ts";
import { appliedAttributesToEntries } from "#shared/business/pricing/applied-attributes.ts";
import {
  garmentDesignChanged,
  isGarmentDesignWithinSize,
  nextGarmentDesignRevision,
} from "#shared/collections/garment-design/design-revisions.ts";
import type { GarmentDesign, GarmentDesignFields } from "#shared/collections/garment-design/garment-design.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { TAPPE_SET_BUSINESS_LINES } from "#shared/constants/patterns.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import type { Actor } from "#ui/db/audit.ts";
import { newId, nowAsDateString } from "#ui/db/ids.ts";
import type { WriteSteps } from "#ui/db/store/collection-steps.ts";
import type { Steps } from "#ui/db/store/port.ts";
import { type GarmentDesignCapturer, type OrderForm, tryDesign } from "#ui/db/tappe/design-capture.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/* The designs frozen with ordered garments. A version is never changed: a new drawing is the next revision. */

interface AmendedGarment {
  /** The garment's own branch, which need not be the active one. */
  readonly storeId: string;
  readonly orderId: string;
  readonly orderDetailId: string;
  readonly businessLine: BusinessLine;
  readonly entries: readonly GarmentEntry[];
  /** The set that was picked for the garment, where no answer names it. */
  readonly pickedSetId?: string | undefined;
  /** The garment before the amendment; `undefined` for one that it added. */
  readonly garment: OrderedGarment["garment"] | undefined;
}

interface Amender {
  readonly brandId: string;
  readonly actor: Actor;
  readonly captureDesign?: GarmentDesignCapturer | undefined;
}

/** The versions of an order's garments by `orderDetailId`, newest first. A garment without any has no entry. */
export const garmentDesigns$ = (
  database: TillDatabase,
  { brandId, orderId }: { readonly brandId: string; readonly orderId: string },
): Observable<ReadonlyMap<string, readonly GarmentDesign[]>> =>
  database.garment_designs
    .find({ selector: { brandId, orderId }, index: ["brandId", "orderId"] })
    .$.pipe(map((designs) => groupBy(newestFirst(designs), ({ orderDetailId }) => orderDetailId)));

/**
 * Captures the new drawing of a garment, before its amendment is written. `undefined`: there is no new one to store. Never
 * rejects, because a drawing that cannot be captured must not stop the amendment.
 */
export async function captureNewDesign(
  database: TillDatabase,
  { brandId, actor, captureDesign }: Amender,
  { storeId, orderId, orderDetailId, businessLine, entries, pickedSetId, garment }: AmendedGarment,
): Promise<GarmentDesign | undefined> {
  if (!captureDesign || !actor.name || !actor.userId) return undefined;
  try {
    const newest = await newestDesign(database, brandId, orderDetailId);
    const ordered = garment && { design: newest, garment };
    const content = await captureDesign({ businessLine, entries, pickedSetId, ordered });
    if (!content || !garmentDesignChanged(newest, content.drawingKey)) return undefined;

    const now = nowAsDateString();
    const design: GarmentDesign = {
      ...content,
      id: newId(),
      createdAt: now,
      updatedAt: now,
      version: 1,
      brandId,
      storeId,
      orderId,
      orderDetailId,
      designRevision: nextGarmentDesignRevision(newest ? [newest.designRevision] : []),
      cause: "amend",
      createdById: actor.userId,
      createdByName: actor.name,
    };
    if (isGarmentDesignWithinSize(design)) return design;
  } catch {
    // Told below, like a design that is too large.
  }
  warnOfLostDesign(orderDetailId);
  return undefined;
}

/**
 * Stores a captured design. Call it in the transaction that writes the amendment, or a crash between the two would leave
 * the embroiderer with the old drawing. A design that cannot be stored does not undo the amendment.
 */
export function* appendGarmentDesign(
  designs: WriteSteps<"garment_designs">,
  design: GarmentDesign | undefined,
): Steps<void> {
  if (!design) return;
  const { brandId, orderDetailId } = design;
  // Another till's version may have arrived during the capture.
  const stored = yield* designs.findKeys({ selector: { brandId, orderDetailId }, index: BY_GARMENT });
  const designRevision = nextGarmentDesignRevision(stored.map((version) => version.designRevision));
  try {
    yield* designs.insert({ ...design, designRevision });
  } catch {
    // The schema refused it, so nothing was written. A fault of the storage is not caught here: it ends the transaction.
    warnOfLostDesign(orderDetailId);
  }
}

const warnOfLostDesign = (orderDetailId: string) =>
  log.warn("orders", "garment design version not saved after an amend", { orderDetailId });

const BY_GARMENT = ["brandId", "orderDetailId", "designRevision"] as const;

async function newestDesign(
  database: TillDatabase,
  brandId: string,
  orderDetailId: string,
): Promise<GarmentDesign | undefined> {
  const newest = { index: BY_GARMENT, sort: { designRevision: "desc" }, limit: 1 } as const;
  return (await database.garment_designs.find({ selector: { brandId, orderDetailId }, ...newest }).exec())[0];
}

interface CopiedDesign {
  readonly designSetId?: string;
  /** The same answers are drawn differently today, because the design has changed since. */
  readonly isRedrawn: boolean;
  /** An error kept the design from being drawn, so nobody knows whether it has changed. */
  readonly isNotCompared?: boolean;
}

/** Returns the design that an ordered garment is made in. A copy is made in it too, unless its answers name another. */
export async function designOfCopy(
  database: TillDatabase,
  { brandId, id, appliedAttributes }: Pick<OrderDetail, "brandId" | "id" | "appliedAttributes">,
  { businessLine, chain }: { readonly businessLine: BusinessLine; readonly chain: OrderForm },
): Promise<CopiedDesign> {
  const ordered = await newestDesign(database, brandId, id);
  if (!ordered) return { isRedrawn: false };
  const { setId: designSetId, drawingKey } = ordered;
  const entries = appliedAttributesToEntries(appliedAttributes);
  const today = await tryDesign(database, brandId, chain, { businessLine, entries, pickedSetId: designSetId });
  if (today === undefined) return { designSetId, isRedrawn: false, isNotCompared: true };
  return { designSetId, isRedrawn: today?.drawingKey !== drawingKey };
}

/** Returns each garment's newest design, by its id. Only lines with designs have any. */
export async function readNewestDesigns(
  database: TillDatabase,
  { order, garments }: { readonly order: Pick<Order, "businessLine">; readonly garments: readonly OrderDetail[] },
): Promise<ReadonlyMap<string, GarmentDesignFields>> {
  if (!TAPPE_SET_BUSINESS_LINES.some((line) => line === order.businessLine)) return new Map();
  const newest = await Promise.all(garments.map(({ brandId, id }) => newestDesign(database, brandId, id)));
  return new Map(newest.flatMap((design) => (design ? [[design.orderDetailId, design]] : [])));
}

const newestFirst = (designs: readonly GarmentDesign[]) =>
  designs.toSorted((a, b) => b.designRevision - a.designRevision);
