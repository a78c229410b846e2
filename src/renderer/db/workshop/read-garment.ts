import type { BusinessLineWorkflow } from "#shared/business/workshop/business-line-workflow.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { orderOf, garmentOf } from "#ui/db/acting.ts";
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

/** A garment with what decides where it may go next. */
export interface RoutedGarment {
  readonly garment: OrderDetail;
  readonly order: Order;
  readonly workflow: BusinessLineWorkflow | undefined;
  readonly brand: Brand | undefined;
}

export async function readRoutedGarment(database: TillDatabase, garmentId: string): Promise<RoutedGarment> {
  const garment = await garmentOf(database, garmentId);
  const [order, brand] = await Promise.all([orderOf(database, garment.orderId), database.brands.get(garment.brandId)]);
  return { garment, order, workflow: brand?.businessLineWorkflow, brand };
}
