import { type ReadyStamp, readyStampFor } from "#shared/business/workshop/ready-stamp.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export const findGarment = (database: TillDatabase, garmentId: string): Promise<OrderDetail | undefined> =>
  database.order_details.get(garmentId);

/** Returns the spell of the artisan who has the garment now. */
export const findOpenSpell = (database: TillDatabase, garmentId: string): Promise<DesignerAssignment | undefined> =>
  database.designer_assignments
    .findOne({ selector: { orderDetailId: garmentId, outcome: "in_progress" }, index: ["orderDetailId", "outcome"] })
    .exec();

/** There can be two, if another till's spell arrives before head office has refused this till's. */
export const findOpenSpells = (database: TillDatabase, garmentId: string): Promise<readonly DesignerAssignment[]> =>
  database.designer_assignments
    .find({ selector: { orderDetailId: garmentId, outcome: "in_progress" }, index: ["orderDetailId", "outcome"] })
    .exec();

export const findFinishedSpells = (database: TillDatabase, garmentId: string): Promise<readonly DesignerAssignment[]> =>
  database.designer_assignments
    .find({ selector: { orderDetailId: garmentId, outcome: "completed" }, index: ["orderDetailId", "outcome"] })
    .exec();

/** What to write on a garment that becomes ready now. */
export const readyStampForBrand = async (database: TillDatabase, brandId: string): Promise<ReadyStamp> =>
  readyStampFor(await database.brands.get(brandId), nowAsDateString());
