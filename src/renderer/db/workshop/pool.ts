import { isAvailableForDesigner } from "#shared/business/workshop/assignment.ts";
import { requiresCuttingStep } from "#shared/business/workshop/business-line-workflow.ts";
import { waitsForTrialChanges } from "#shared/business/workshop/trials.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { requireGarment, requireBrand, requireOrder, requireCapability, type Acting } from "#ui/db/acting.ts";
import { patchWithAudit } from "#ui/db/audit.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { refuse } from "#ui/db/refuse.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Sends a garment to the digital pool. Sent again, it gets a new time, and earlier hand-backs no longer count. */
export async function markReadyForDesign(database: TillDatabase, garmentId: string, context: Acting): Promise<void> {
  requireRouting(context);
  await database.write(["order_details", "orders", "brands"], function* ({ order_details, orders, brands }) {
    const garment = requirePending(yield* order_details.get(garmentId), garmentId);
    const { orderId, brandId } = garment;
    const order = requireOrder(yield* orders.get(orderId), orderId);
    const brand = requireBrand(yield* brands.get(brandId), brandId);
    if (requiresCuttingStep(brand.businessLineWorkflow, order.businessLine)) {
      refuse(
        "readyForDesignAt",
        "no_pool_on_cutting_line",
        "On a line that starts with cutting, the work goes to a Master and then a karigar — never to the digital designers.",
      );
    }
    if (waitsForTrialChanges(garment)) {
      refuse(
        "readyForDesignAt",
        "trial_change_role",
        "Changes after a trial go to a karigar — never to the digital designers.",
      );
    }
    yield* patchWithAudit(order_details, garmentId, { readyForDesignAt: nowAsDateString() }, context.actor);
  });
}

export async function undoReadyForDesign(database: TillDatabase, garmentId: string, context: Acting): Promise<void> {
  requireRouting(context);
  await database.write(["order_details"], function* ({ order_details }) {
    const garment = requirePending(yield* order_details.get(garmentId), garmentId);
    if (!garment.readyForDesignAt) return;
    yield* patchWithAudit(order_details, garmentId, { readyForDesignAt: undefined }, context.actor);
  });
}

const requireRouting = (context: Acting) => requireCapability(context, "order.update", "Sending a garment to design");

function requirePending(stored: OrderDetail | undefined, id: string): OrderDetail {
  const garment = requireGarment(stored, id);
  if (isAvailableForDesigner(garment)) return garment;
  return refuse(
    "status",
    "not_pending",
    "Work has already started on this garment, so it can no longer be routed from here.",
  );
}
