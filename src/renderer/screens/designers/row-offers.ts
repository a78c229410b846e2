import { type BusinessLineWorkflow, requiresDesignerStep } from "#shared/business/workshop/business-line-workflow.ts";
import type { WorkPath } from "#shared/business/workshop/roster.ts";
import { isAwaitingTrial } from "#shared/business/workshop/trials.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";

/** What decides the buttons of the garments that are with an artisan. */
export interface LaneRights {
  readonly path: WorkPath;
  readonly workflow: BusinessLineWorkflow | undefined;
  readonly mayAssign: boolean;
  readonly mayShelve: boolean;
  readonly mayFinish: boolean;
}

/** Whether the garment will wait for its trial once its artisan has finished. */
export const awaitsTrialAfter = (
  { garment, order }: GarmentWithOrder,
  workflow: BusinessLineWorkflow | undefined,
): boolean => isAwaitingTrial({ ...garment, status: "returned_from_designer" }, workflow, order.businessLine);

/** Work on a line that has lost its artisan step can be finished or taken back, but not given to anybody else. */
export const mayPassOn = ({ order }: GarmentWithOrder, { workflow, mayAssign }: LaneRights): boolean =>
  mayAssign && requiresDesignerStep(workflow, order.businessLine);

/** How the artisan's step can be finished here. Digital designers finish theirs in their own application. */
export function finishKindOf(row: GarmentWithOrder, rights: LaneRights): "cut" | "trial" | "shelve" | undefined {
  const { path, workflow, mayShelve, mayFinish } = rights;
  if (path === "digital" || !mayFinish) return undefined;
  if (path === "cutting") return "cut";
  if (awaitsTrialAfter(row, workflow)) return "trial";
  return mayShelve ? "shelve" : undefined;
}
