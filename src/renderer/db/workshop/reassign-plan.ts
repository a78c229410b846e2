import type { SpellPayTerms } from "#shared/business/pay/pay-terms.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { DesignerPayCorrection } from "#shared/collections/designer-pay-correction/designer-pay-correction.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { RedoReason } from "#shared/constants/catalogue.ts";
import type { OrderDetailStatus } from "#shared/constants/garment-statuses.ts";
import { appError } from "#shared/errors.ts";
import { insertStep, patchStep, type SagaPlan, type SagaStep } from "#ui/db/sagas/plan.ts";

const HOLDER_FIELDS = ["designerId", "designerName", "designerRole", "assignedAt"] as const;

/** The four fields in which a garment names its artisan. They are always written together. */
export type Holder = Pick<DesignerAssignment, (typeof HOLDER_FIELDS)[number]>;

type ClosedSpell = Pick<DesignerAssignment, "id" | "version" | "notes">;

export interface NewAssignment extends Omit<Holder, "assignedAt"> {
  readonly id: string;
  readonly clientDesignerAssignmentId: string;
  readonly terms: SpellPayTerms;
  /** What the artisan is to put right. */
  readonly notes?: string;
  /** Set when the artisan fixes somebody else's work. */
  readonly redo?: { readonly redoOfAssignmentId: string; readonly redoReason: RedoReason; readonly redoNote?: string };
}

export interface ReassignDesignerSagaInput {
  readonly executionId: string;
  readonly brandId: string;
  readonly storeId: string;
  readonly orderId: string;
  readonly orderDetailId: string;
  /** The version on which the action was checked. If the garment has changed since, the run is undone. */
  readonly garmentVersion: number;
  /** The open spell, which is closed. */
  readonly currentAssignment?: (Holder & ClosedSpell) | undefined;
  /** Further open spells, from tills that gave the garment away at the same time. They are closed too. */
  readonly rivalAssignments?: readonly ClosedSpell[];
  /** The artisan that the garment names while nobody has it. Only an undo needs it. */
  readonly previousGarmentHolder?: Holder | undefined;
  readonly newAssignment?: NewAssignment | undefined;
  /** What becomes of the first artisan's pay on a redo. */
  readonly payDecision?: DesignerPayCorrection | undefined;
  /** Pay decisions made for the spell being closed, which are cancelled with it. */
  readonly lapsedDecisionIds?: readonly string[];
  /** A repair is taken back: the garment is again this artisan's finished work. */
  readonly returnToMaker?: Holder | undefined;
  readonly garmentTrials?: Required<Pick<OrderDetail, "trials">> & Pick<OrderDetail, "trialDate">;
  /** The garment's `readyForDesignAt`, if taking it back is to keep it out of the digital pool. */
  readonly withdrawFromPool?: string | undefined;
  /** Why the current spell ended, after what its notes say already. */
  readonly notes?: string | undefined;
  readonly previousStatus: OrderDetailStatus;
  readonly reassignedById: string;
  readonly reassignedByName: string;
  readonly now: string;
}

type Input = ReassignDesignerSagaInput;

/** Plans any change of who holds a garment. It must be atomic, or the wrong person could be paid. */
export function planReassignDesigner(input: Input): SagaPlan {
  refuseInvalidInput(input);
  const {
    executionId,
    currentAssignment,
    newAssignment,
    payDecision,
    rivalAssignments = [],
    lapsedDecisionIds = [],
  } = input;
  const steps = [
    currentAssignment && closeSpell(currentAssignment, input),
    ...rivalAssignments.map((spell) => ({ ...closeSpell(spell, input), id: `close-rival-assignment-${spell.id}` })),
    newAssignment && openSpell(newAssignment, input),
    payDecision && recordDecision(payDecision, input),
    ...lapsedDecisionIds.map((id) => cancelDecision(id, input)),
    updateGarmentHolder(input),
  ];
  return { saga: "reassign_designer", executionId, steps: steps.filter((step) => step !== undefined) };
}

/** `undefined` unless all four fields are there. */
export function holderOf({ designerId, designerName, designerRole, assignedAt }: Partial<Holder>): Holder | undefined {
  if (!designerId || !designerName || !designerRole || !assignedAt) return undefined;
  return { designerId, designerName, designerRole, assignedAt };
}

function refuseInvalidInput({ currentAssignment, newAssignment, payDecision, previousStatus }: Input): void {
  // A garment that names an artisan without a spell can still be taken back.
  if (!currentAssignment && !newAssignment && previousStatus !== "with_designer") {
    throw appError(
      "INVALID_SAGA_PLAN",
      "Changing who holds a garment needs a spell to close, a spell to open, or both.",
      {
        reason: "neither currentAssignment nor newAssignment was supplied",
      },
    );
  }
  if (!payDecision) return;
  const { redoAssignmentId, designerAssignmentId } = payDecision;
  if (designerAssignmentId === newAssignment?.redo?.redoOfAssignmentId && redoAssignmentId === newAssignment.id) return;
  throw appError(
    "INVALID_SAGA_PLAN",
    "A decision on the first artisan’s pay belongs only to a hand-over that gives their fault to somebody else.",
    { reason: "payDecision without a matching newAssignment.redo" },
  );
}

const modifiedBy = (input: Input) => ({
  lastModifiedById: input.reassignedById,
  lastModifiedByName: input.reassignedByName,
});

const cancellation = (input: Input, cancellationReason: string) => ({
  cancelledAt: input.now,
  cancelledById: input.reassignedById,
  cancelledByName: input.reassignedByName,
  cancellationReason,
});

function closeSpell({ id, version, notes: before }: ClosedSpell, input: Input): SagaStep {
  const { newAssignment, notes, now } = input;
  return patchStep({
    id: "close-current-assignment",
    description: "Close the spell held by the previous designer",
    collection: "designer_assignments",
    documentId: id,
    expectedVersion: version,
    // Never "released": that means a digital designer handed it back, and counts towards the pool's quarantine.
    fields: {
      outcome: newAssignment ? "reassigned" : "cancelled",
      endedAt: now,
      ...modifiedBy(input),
      ...(notes && { notes }),
    },
    compensation: {
      kind: "restore",
      fields: { outcome: "in_progress", ...(before && { notes: before }) },
      clearFields: notes && !before ? ["endedAt", "notes"] : ["endedAt"],
    },
  });
}

function openSpell({ terms, redo, ...spell }: NewAssignment, input: Input): SagaStep {
  const { brandId, storeId, orderId, orderDetailId, now } = input;
  return insertStep({
    id: "open-new-assignment",
    description: `Open a spell for ${spell.designerName}`,
    collection: "designer_assignments",
    document: {
      ...spell,
      createdAt: now,
      updatedAt: now,
      version: 1,
      createdById: input.reassignedById,
      createdByName: input.reassignedByName,
      brandId,
      storeId,
      orderDetailId,
      orderId,
      ...terms,
      ...redo,
      assignedAt: now,
      outcome: "in_progress",
    },
    idempotency: [{ field: "clientDesignerAssignmentId", value: spell.clientDesignerAssignmentId }],
    compensation: { kind: "cancel", fields: { outcome: "cancelled", endedAt: now } },
  });
}

const recordDecision = (decision: DesignerPayCorrection, input: Input): SagaStep =>
  insertStep({
    id: "record-first-artisan-pay-decision",
    description: `Record the decision on ${decision.designerName}’s pay`,
    collection: "designer_pay_corrections",
    document: decision,
    idempotency: [{ field: "clientDesignerPayCorrectionId", value: decision.clientDesignerPayCorrectionId }],
    compensation: { kind: "cancel", fields: cancellation(input, "The hand-over it belonged to did not complete.") },
  });

function cancelDecision(id: string, input: Input): SagaStep {
  const cancelled = cancellation(input, "The redo it belonged to was taken back.");
  return patchStep({
    id: `cancel-pay-decision-${id}`,
    description: "Cancel the decision on the first artisan’s pay",
    collection: "designer_pay_corrections",
    documentId: id,
    fields: { ...cancelled, ...modifiedBy(input) },
    compensation: { kind: "restore", fields: {}, clearFields: Object.keys(cancelled) },
  });
}

function updateGarmentHolder(input: Input): SagaStep {
  const { newAssignment, previousStatus } = input;
  const pooledAt = newAssignment ? undefined : input.withdrawFromPool;
  const previousHolder = holderOf(input.currentAssignment ?? input.previousGarmentHolder ?? {});
  return patchStep({
    id: "point-garment-at-new-designer",
    description: newAssignment
      ? "Update the garment to show its new designer"
      : "Clear the garment’s designer and return it to the queue",
    collection: "order_details",
    documentId: input.orderDetailId,
    expectedVersion: input.garmentVersion,
    fields: {
      ...placeAfter(input),
      ...(pooledAt && removing(["readyForDesignAt"])),
      ...input.garmentTrials,
      ...modifiedBy(input),
    },
    compensation: {
      kind: "restore",
      fields: { status: previousStatus, ...(pooledAt && { readyForDesignAt: pooledAt }), ...previousHolder },
      ...(!previousHolder && { clearFields: HOLDER_FIELDS }),
    },
  });
}

function placeAfter({ newAssignment, returnToMaker, now }: Input): Partial<OrderDetail> {
  if (newAssignment) return { status: "with_designer", ...holderOf({ ...newAssignment, assignedAt: now }) };
  if (returnToMaker) return { status: "returned_from_designer", ...returnToMaker };
  return { status: "pending", ...removing(HOLDER_FIELDS) };
}

const removing = (fields: readonly (keyof OrderDetail)[]): Partial<OrderDetail> =>
  Object.fromEntries(fields.map((field) => [field, undefined]));
