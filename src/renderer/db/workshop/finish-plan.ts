/*
 * Turns a finished spell of work into a saga plan and writes nothing itself. The plan closes the
 * assignment, moves the garment back from its artisan and, when a shelf is given, puts it there.
 * The order matters, because the shelf step starts from the status that the step before it wrote.
 * The compensations match that order: undone from last to first, the garment goes from
 * ready_for_delivery to returned_from_designer and then to with_designer.
 */
import { readyStampFor } from "#shared/business/workshop/ready-stamp.ts";
import type { Money } from "#shared/utils/money.ts";
import { patchStep, type SagaPlan, type SagaStep } from "#ui/db/sagas/plan.ts";

export interface CompleteDesignerWorkSagaInput {
  readonly executionId: string;
  readonly assignment: { readonly id: string; readonly version: number; readonly commissionAmount?: Money | undefined };
  readonly orderDetailId: string;
  /** The version on which the earning was worked out. If the garment has changed since, the run is undone. */
  readonly garmentVersion: number;
  /** A cutter finishes the garment's first cut. */
  readonly markCut?: boolean;
  readonly shelf?: { readonly id: string; readonly previousShelfId?: string | undefined };
  readonly readyAtFrom?: string;
  readonly previousReadyAt?: string;
  readonly completedById: string;
  readonly completedByName: string;
  readonly now: string;
}

type Input = CompleteDesignerWorkSagaInput;

export const planCompleteDesignerWork = (input: Input): SagaPlan => ({
  saga: "complete_designer_work",
  executionId: input.executionId,
  steps: [closeSpell(input), markReturned(input), ...(input.shelf ? [shelve(input.shelf, input)] : [])],
});

const modifiedBy = (input: Input) => ({
  lastModifiedById: input.completedById,
  lastModifiedByName: input.completedByName,
});

/**
 * Without a commission the spell is completed with no amount on it. The undo clears
 * commissionAmount in both cases, together with endedAt, so the spell is open again.
 */
function closeSpell(input: Input): SagaStep {
  const { id, version, commissionAmount } = input.assignment;
  return patchStep({
    id: "close-assignment",
    description: "Close the designer’s spell as completed",
    collection: "designer_assignments",
    documentId: id,
    expectedVersion: version,
    fields: {
      outcome: "completed",
      endedAt: input.now,
      ...(commissionAmount && { commissionAmount }),
      ...modifiedBy(input),
    },
    compensation: { kind: "restore", fields: { outcome: "in_progress" }, clearFields: ["endedAt", "commissionAmount"] },
  });
}

/**
 * The undo clears cutAt just when this step set it, so the date of an earlier cut outlives a
 * failed run.
 */
const markReturned = (input: Input): SagaStep =>
  patchStep({
    id: "mark-returned-from-designer",
    description: "Move the garment back from the designer",
    collection: "order_details",
    documentId: input.orderDetailId,
    expectedVersion: input.garmentVersion,
    fields: { status: "returned_from_designer", ...(input.markCut && { cutAt: input.now }), ...modifiedBy(input) },
    compensation: {
      kind: "restore",
      fields: { status: "with_designer" },
      ...(input.markCut && { clearFields: ["cutAt"] }),
    },
  });

/**
 * Has no expectedVersion, because the step before it checks garmentVersion and then writes the
 * same garment.
 */
function shelve({ id, previousShelfId }: NonNullable<Input["shelf"]>, input: Input): SagaStep {
  const stamp = readyStampFor(input, input.now);
  // Sorts the old values into those to put back and those to clear. With previousShelfId "a", a
  // new readyAt and no previousReadyAt, the undo restores shelfId "a" and clears readyAt. If no
  // readyAt is stamped, the undo leaves that field alone.
  const before = Object.entries({ shelfId: previousShelfId, ...(stamp.readyAt && { readyAt: input.previousReadyAt }) });
  const clearFields = before.filter(([, value]) => !value).map(([field]) => field);
  return patchStep({
    id: "shelve-garment",
    description: "Put the garment on its pickup shelf",
    collection: "order_details",
    documentId: input.orderDetailId,
    fields: { status: "ready_for_delivery", shelfId: id, ...stamp, ...modifiedBy(input) },
    compensation: {
      kind: "restore",
      fields: { status: "returned_from_designer", ...Object.fromEntries(before.filter(([, value]) => value)) },
      ...(clearFields.length > 0 && { clearFields }),
    },
  });
}
