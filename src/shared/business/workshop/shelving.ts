import { type BusinessLineWorkflow, requiresDesignerStep } from "#shared/business/workshop/business-line-workflow.ts";
import { isHeldByCutter } from "#shared/business/workshop/garment-status.ts";
import { isAwaitingTrial, type TrialGarment } from "#shared/business/workshop/trials.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";

/** A garment that was only cut, or that still waits for its trial, is not finished. */
export function canAssignShelf(
  garment: TrialGarment,
  workflow: BusinessLineWorkflow | undefined,
  line: BusinessLine,
): boolean {
  if (garment.status === "ready_for_delivery") return true;
  // Allowed even if the line's artisan step was switched off meanwhile, or the garment would be stuck.
  if (garment.status === "returned_from_designer") {
    return (
      !requiresDesignerStep(workflow, line) || !(isHeldByCutter(garment) || isAwaitingTrial(garment, workflow, line))
    );
  }
  return garment.status === "pending" && !requiresDesignerStep(workflow, line);
}

/**
 * Whether finishing the artisan's step and shelving may be one action. It is the only way back for a garment whose line
 * lost its artisan step meanwhile.
 */
export const canCompleteAndShelve = (
  garment: TrialGarment,
  workflow: BusinessLineWorkflow | undefined,
  line: BusinessLine,
): boolean =>
  garment.status === "with_designer" &&
  canAssignShelf({ ...garment, status: "returned_from_designer" }, workflow, line);

/** "complete": an artisan still holds the garment, and shelving it finishes their step. */
export const shelvingActFor = (
  { garment, order }: { readonly garment: TrialGarment; readonly order: { readonly businessLine: BusinessLine } },
  workflow: BusinessLineWorkflow | undefined,
): "complete" | "shelve" => (canCompleteAndShelve(garment, workflow, order.businessLine) ? "complete" : "shelve");

/** The status that a garment returns to when it is taken off its shelf. */
export const shelvingRevertStatus = (
  workflow: BusinessLineWorkflow | undefined,
  line: BusinessLine,
): "returned_from_designer" | "pending" =>
  requiresDesignerStep(workflow, line) ? "returned_from_designer" : "pending";
