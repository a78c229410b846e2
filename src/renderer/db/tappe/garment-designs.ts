import { map, type Observable } from "rxjs";
import { log } from "#bridge/page/client.ts";
import {
  garmentDesignChanged,
  isGarmentDesignWithinSize,
  nextGarmentDesignRevision,
} from "#shared/collections/garment-design/design-revisions.ts";
import type { GarmentDesign } from "#shared/collections/garment-design/garment-design.schema.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import type { Actor } from "#ui/db/audit.ts";
import { newId, nowAsDateString } from "#ui/db/ids.ts";
import type { GarmentDesignCapturer } from "#ui/db/tappe/design-capture.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/* The designs frozen with ordered garments. A version is never changed: a new drawing is the next revision. */

interface AmendedGarment {
  /** The garment's own branch, which need not be the active one. */
  readonly storeId: string;
  readonly orderId: string;
  readonly orderDetailId: string;
  readonly businessLine: BusinessLine;
  readonly entries: readonly GarmentEntry[];
  /** The answers before the amendment; `undefined` for a garment that it added. */
  readonly entriesBefore: readonly GarmentEntry[] | undefined;
}

interface Amender {
  readonly brandId: string;
  readonly actor: Actor;
}

/** The versions of an order's garments by `orderDetailId`, newest first. A garment without any has no entry. */
export const garmentDesigns$ = (
  database: TillDatabase,
  { brandId, orderId }: { readonly brandId: string; readonly orderId: string },
): Observable<ReadonlyMap<string, readonly GarmentDesign[]>> =>
  database.garment_designs
    .find({ selector: { brandId, orderId }, index: ["brandId", "orderId"] })
    .$.pipe(map((designs) => groupBy(newestFirst(designs), ({ orderDetailId }) => orderDetailId)));

/** Call it after the amendment is saved. Never rejects: a design that cannot be kept does not undo an amendment. */
export async function appendGarmentDesign(
  database: TillDatabase,
  { brandId, actor, captureDesign }: Amender & { readonly captureDesign?: GarmentDesignCapturer | undefined },
  garment: AmendedGarment,
): Promise<void> {
  if (!captureDesign) return;
  const outcome = await appendDesignIfChanged(database, { ...garment, brandId, actor, capture: captureDesign });
  if (outcome !== "failed") return;
  log.warn("orders", "garment design version not saved after an amend", { orderDetailId: garment.orderDetailId });
}

export async function appendDesignIfChanged(
  database: TillDatabase,
  amendment: AmendedGarment & Amender & { readonly capture: GarmentDesignCapturer },
): Promise<"appended" | "unchanged" | "none" | "failed"> {
  const { brandId, storeId, orderId, orderDetailId, businessLine, entries, entriesBefore, actor, capture } = amendment;
  if (!actor.name || !actor.userId) return "none";
  try {
    const versions = await versionsOf(database, brandId, orderDetailId);
    const [newest] = versions;
    const garment = { businessLine, previous: newest, memoryChoiceId: newest?.setId, entriesBefore };
    const content = await capture({ ...garment, entries });
    if (!content) return "none";
    if (!garmentDesignChanged(newest, content.drawingKey)) return "unchanged";
    // The set may have been edited since the order. That alone must not change a garment already taken.
    const before = newest && entriesBefore && (await capture({ ...garment, entries: entriesBefore }));
    if (before?.drawingKey === content.drawingKey) return "unchanged";

    const now = nowAsDateString();
    const version: GarmentDesign = {
      ...content,
      id: newId(),
      createdAt: now,
      updatedAt: now,
      version: 1,
      brandId,
      storeId,
      orderId,
      orderDetailId,
      designRevision: nextGarmentDesignRevision(versions.map(({ designRevision }) => designRevision)),
      cause: "amend",
      createdById: actor.userId,
      createdByName: actor.name,
    };
    if (!isGarmentDesignWithinSize(version)) return "failed";
    await database.garment_designs.insert(version);
    return "appended";
  } catch {
    return "failed";
  }
}

async function versionsOf(database: TillDatabase, brandId: string, orderDetailId: string): Promise<GarmentDesign[]> {
  const index = ["brandId", "orderDetailId", "designRevision"] as const;
  return newestFirst(await database.garment_designs.find({ selector: { brandId, orderDetailId }, index }).exec());
}

const newestFirst = (designs: readonly GarmentDesign[]) =>
  designs.toSorted((a, b) => b.designRevision - a.designRevision);
